import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import type { OwnPosition } from '../../engine/features/location';
import { useEngine, useEngineValue, useLinkStatus, useStations } from '../../engine/use-engine';
import { trackEvent } from '../../foundation/analytics';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { carModule } from '../../native/car';
import type { CarModule, CarSessionState } from '../../native/car/api';
import { useUnits } from '../../ui/formats';
import { CAR_NEIGHBOURS, type CarNeighbours } from './car-neighbours';
import { nearbyPlaces } from './car-places';
import { carOptions, carStatus, linkTexts, placesTexts } from './car-texts';
import { useCarMap } from './use-car-map';
import { useCarRequests } from './use-car-requests';
import { usePushed } from './use-pushed';

const STATUS_REFRESH_MS = 30_000;

interface CarBridgeProps {
  readonly car?: CarModule | null;
  readonly neighbours?: CarNeighbours | null;
}

/** Feeds the display of the car that the phone is connected to. Shows nothing here. */
export function CarBridge({ car = carModule, neighbours = CAR_NEIGHBOURS }: CarBridgeProps) {
  return car && neighbours ? <CarWatch car={car} neighbours={neighbours} /> : null;
}

interface CarProps {
  readonly car: CarModule;
  readonly neighbours: CarNeighbours;
}

function CarWatch({ car, neighbours }: CarProps) {
  const [{ active, darkMode }, setSession] = useState(() => sessionOf(car));
  useEffect(() => {
    const subscription = car.addListener('onSessionChanged', setSession);
    // It may have changed before anybody listened.
    setSession(sessionOf(car));
    return () => subscription.remove();
  }, [car]);
  return active ? <CarFeed car={car} neighbours={neighbours} darkMode={darkMode} /> : null;
}

function sessionOf(car: CarModule): CarSessionState {
  try {
    return car.sessionState();
  } catch {
    // The car's own app may be missing or out of date.
    return { active: false, darkMode: false };
  }
}

function CarFeed({ car, neighbours, darkMode }: CarProps & { readonly darkMode: boolean }) {
  const own = useOwnPosition(neighbours);
  const { stations, objects } = useShown(neighbours);
  useSession(car);
  useCarMap(neighbours, { car, darkMode, stations, objects, own });
  useCarRequests(neighbours, car, own);
  useCarTexts(neighbours, car, { stations, objects, own });

  const latitude = own?.latitude;
  const longitude = own?.longitude;
  useEffect(() => {
    if (latitude === undefined || longitude === undefined) car.clearOwnPosition();
    else car.setOwnPosition(latitude, longitude);
  }, [car, latitude, longitude]);
  return null;
}

function useSession(car: CarModule): void {
  const { updateConfig } = useEngine();
  const count = useEffectEvent(() => {
    trackEvent('car', 'session');
    const lastUsedAt = Date.now();
    detached(
      'car.session',
      updateConfig(({ carUsage }) => ({ carUsage: { ...carUsage, sessions: carUsage.sessions + 1, lastUsedAt } })),
    );
  });
  useEffect(() => {
    car.holdTimers?.(true);
    count();
    return () => {
      car.setReady(false);
      car.holdTimers?.(false);
    };
  }, [car]);
}

function useOwnPosition({ subscribePosition }: CarNeighbours): OwnPosition | null {
  const [own, setOwn] = useState<OwnPosition | null>(null);
  useEffect(() => subscribePosition(setOwn), [subscribePosition]);
  return own;
}

/** What passes the filter that the phone's own map shows by. */
function useShown({ stationMatches, objectMatches }: CarNeighbours) {
  const view = useStations();
  const filter = useEngineValue(({ viewFilter }) => viewFilter);
  const overIss = useEngineValue(({ viaIssStations }) => viaIssStations);
  return useMemo(() => {
    const now = Date.now();
    const viaIss = (callsign: string) => overIss.has(callsign.toUpperCase());
    return {
      stations: view.stations.filter((one) => hasPosition(one) && stationMatches(filter, one, now, viaIss)),
      objects: view.objects.filter((one) => hasPosition(one) && objectMatches(filter, one, now)),
    };
  }, [view, filter, overIss, stationMatches, objectMatches]);
}

function hasPosition(place: { readonly latitude: number | null; readonly longitude: number | null }): boolean {
  return place.latitude !== null && place.longitude !== null;
}

/** The status line, the options and the list of what is near. */
function useCarTexts(
  { symbolImageRef }: CarNeighbours,
  car: CarModule,
  { stations, objects, own }: ReturnType<typeof useShown> & { readonly own: OwnPosition | null },
): void {
  const t = useT();
  const { system } = useUnits();
  const { callsign, mapLayers, carAppearance } = useEngineValue(({ config }) => config);
  const beacon = useEngineValue((engine) => engine.beacon);
  const links = linkTexts(useLinkStatus(), t);
  const now = useTime(STATUS_REFRESH_MS);

  const { title, line } = carStatus({ callsign, beacon, stations: stations.length, links }, t, now);
  useEffect(() => void car.setStatus({ title, line }), [car, title, line]);

  const options = useMemo(() => carOptions({ mapLayers, carAppearance }, t), [mapLayers, carAppearance, t]);
  useEffect(() => void car.setOptions?.(JSON.stringify(options)), [car, options]);

  // The list needn't follow every metre.
  const latitude = own && Number(own.latitude.toFixed(2));
  const longitude = own && Number(own.longitude.toFixed(2));
  const ownCallsign = callsign.trim();
  const { stations: showsStations, objects: showsObjects } = mapLayers;
  const places = useMemo(() => {
    const input = {
      stations: showsStations ? stations : [],
      objects: showsObjects ? objects : [],
      here: latitude === null || longitude === null ? null : { latitude, longitude },
      ownCallsign,
      t,
      symbolImageRef,
    };
    return { ...placesTexts(t), units: system, ...nearbyPlaces(input) };
  }, [stations, objects, showsStations, showsObjects, latitude, longitude, ownCallsign, t, system, symbolImageRef]);
  usePushed(places, (text) => car.setPlaces?.(text));
}

function useTime(everyMs: number): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
  return now;
}

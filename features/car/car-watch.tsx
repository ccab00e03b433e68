/*
 * Feeds the car for as long as its session is active. CarWatch follows the session and mounts
 * CarFeed, which draws nothing itself: its hooks send the map, the texts and the own position to
 * the car module from effects. Stations and objects are filtered once and shared by the map and
 * the list, so both show the same selection. When the session ends, unmounting the feed runs the
 * cleanups, which stop the timers and take back the ready state.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useEngine, useEngineValue, useLinkStatus, useStations } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import type { CarModule, CarSessionState } from '../../native/car/api';
import { useUnits } from '../../ui/formats';
import { useFollowedPlace } from '../location/use-own-location';
import { shownOnMap } from '../map/shown-stations';
import type { UserPosition } from '../map-drawing/own-place';
import { nearbyPlaces } from './car-places';
import { carOptions, carStatus, linkTexts, placesTexts } from './car-texts';
import { useCarMap } from './use-car-map';
import { useCarRequests } from './use-car-requests';
import { usePushed } from './use-pushed';

/**
 * The age in the status line grows although nothing else changes, so it needs a clock of its own.
 */
const CAR_STATUS_REFRESH_MS = 30_000;

interface CarProps {
  readonly car: CarModule;
}

/** Sends the car what it shows for as long as it shows anything. */
export function CarWatch({ car }: CarProps) {
  const [{ active, darkMode }, setSession] = useState(() => sessionOf(car));
  useEffect(() => {
    const subscription = car.addListener('onSessionChanged', setSession);
    // It may have changed before anybody listened.
    setSession(sessionOf(car));
    return () => subscription.remove();
  }, [car]);
  // Mounting marks the start of a session and unmounting its end, and useSession counts on that.
  return active ? <CarFeed car={car} darkMode={darkMode} /> : null;
}

/**
 * A call that throws counts as no session, so CarWatch renders nothing instead of failing.
 */
function sessionOf(car: CarModule): CarSessionState {
  try {
    return car.sessionState();
  } catch {
    // The car's own app may be missing or out of date.
    return { active: false, darkMode: false };
  }
}

function CarFeed({ car, darkMode }: CarProps & { readonly darkMode: boolean }) {
  const own = useFollowedPlace(true);
  const { stations, objects } = useShown();
  // Effects run in the order of these calls: the timers are held before useCarMap sends the style
  // and reports the car ready.
  useSession(car);
  useCarMap({ car, darkMode, stations, objects, own });
  useCarRequests(car, own);
  useCarTexts(car, { stations, objects, own });

  const latitude = own?.latitude;
  const longitude = own?.longitude;
  // Depends on the two numbers and not on the position object, so a new fix at the same spot sends
  // nothing.
  useEffect(() => {
    if (latitude === undefined || longitude === undefined) car.clearOwnPosition();
    else car.setOwnPosition(latitude, longitude);
  }, [car, latitude, longitude]);
  return null;
}

function useSession(car: CarModule): void {
  const { updateConfig } = useEngine();
  // As an effect event it sees the current updateConfig without being a dependency. Otherwise a
  // new function from the engine could count the same session again.
  const count = useEffectEvent(() => {
    trackEvent('car', 'session');
    const lastUsedAt = timeOfDay();
    // Passing a function lets the update add to the count that is then in force. Nobody waits for
    // the result.
    detached(
      'car.session',
      updateConfig(({ carUsage }) => ({ carUsage: { ...carUsage, sessions: carUsage.sessions + 1, lastUsedAt } })),
    );
  });
  useEffect(() => {
    car.holdTimers?.(true);
    count();
    // The car is told that the map is no longer kept up before the timers are let go.
    return () => {
      car.setReady(false);
      car.holdTimers?.(false);
    };
  }, [car]);
}

/** What passes the filter that the phone's own map shows by. */
function useShown() {
  const view = useStations();
  const viewFilter = useEngineValue((engine) => engine.viewFilter);
  const viaIssStations = useEngineValue((engine) => engine.viaIssStations);
  // Keeps the same arrays from render to render while the inputs stand, which the memos for
  // markers and places depend on.
  return useMemo(
    () => shownOnMap(view, { viewFilter, viaIssStations }, null, timeOfDay()),
    [view, viewFilter, viaIssStations],
  );
}

interface ShownInCar extends Pick<ReturnType<typeof useShown>, 'stations' | 'objects'> {
  readonly own: UserPosition | null;
}

/** The status line, the options and the list of what is near. */
function useCarTexts(car: CarModule, { stations, objects, own }: ShownInCar): void {
  const t = useT();
  const { system } = useUnits();
  const { callsign, mapLayers, carAppearance } = useEngineValue(({ config }) => config);
  const beacon = useEngineValue((engine) => engine.beacon);
  const links = linkTexts(useLinkStatus(), t);
  const now = useTime(CAR_STATUS_REFRESH_MS);

  const { title, line } = carStatus({ callsign, beacon, stations: stations.length, links }, t, now);
  // carStatus returns a new object on each render, so the two strings are compared instead and
  // equal texts aren't sent again.
  useEffect(() => void car.setStatus({ title, line }), [car, title, line]);

  const options = useMemo(() => carOptions({ mapLayers, carAppearance }, t), [mapLayers, carAppearance, t]);
  useEffect(() => void car.setOptions?.(JSON.stringify(options)), [car, options]);

  // The list needn't follow every metre.
  const latitude = own && Number(own.latitude.toFixed(2));
  // Two decimals make steps of about 1.1 km in latitude: 47.1234 and 47.1249 both become 47.12,
  // and the list below isn't built again.
  const longitude = own && Number(own.longitude.toFixed(2));
  const ownCallsign = callsign.trim();
  const { stations: showsStations, objects: showsObjects } = mapLayers;
  // A layer that is switched off empties its part of the list too, so the driver isn't offered
  // places that the map hides.
  const places = useMemo(() => {
    const input = {
      stations: showsStations ? stations : [],
      objects: showsObjects ? objects : [],
      here: latitude === null || longitude === null ? null : { latitude, longitude },
      ownCallsign,
      t,
    };
    return { ...placesTexts(t), units: system, ...nearbyPlaces(input) };
  }, [stations, objects, showsStations, showsObjects, latitude, longitude, ownCallsign, t, system]);
  usePushed(places, (text) => car.setPlaces?.(text));
}

/**
 * Causes a render at each interval by putting the new time into state. The cleanup stops the
 * interval on unmount or when its length changes.
 */
function useTime(everyMs: number): number {
  const [now, setNow] = useState(timeOfDay);
  useEffect(() => {
    const timer = setInterval(() => setNow(timeOfDay()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
  return now;
}

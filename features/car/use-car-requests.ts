/*
 * Subscribes to the car module's events while the calling component is mounted and answers them
 * from the app's own state: config changes, cards, search results, a beacon. Cards and results go
 * back through the module as JSON text. Handlers sit in one hook, and a small helper ties each to
 * its event, so they read the latest render's stations, units and config without a new
 * subscription.
 */
import { useEffect, useEffectEvent } from 'react';
import { useEngine, useStations } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { noteApp } from '../../foundation/logs/app-log';
import { trackEvent } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import type { CarEvents, CarModule } from '../../native/car/api';
import { useUnits } from '../../ui/formats';
import { searchPlaces } from './car-places';
import { objectCard, stationCard } from './station-card';

/**
 * What follows the prefix is the layer's name: "layer:x" switches "x".
 */
const LAYER_KEY = 'layer:';

/** Does what the driver asks for on the car's display. */
export function useCarRequests(car: CarModule, here: LatLon | null): void {
  const engine = useEngine();
  const { stations, objects } = useStations();
  const units = useUnits();
  const t = useT();

  useCarEvent(car, 'onOptionChanged', true, ({ key, value }) => {
    if (key === 'theme' && typeof value === 'string') {
      // Text other than "light" or "dark" is stored as "auto", so the config gets one of three
      // values.
      const carAppearance = value === 'light' || value === 'dark' ? value : 'auto';
      detached('car.theme', engine.updateConfig({ carAppearance }));
      trackEvent('car', 'theme', carAppearance);
    }
    if (!key.startsWith(LAYER_KEY) || typeof value !== 'boolean') return;
    const layer = key.slice(LAYER_KEY.length);
    // The name comes from outside the app, and an object also answers to names that nobody gave it.
    if (!Object.hasOwn(engine.config.mapLayers, layer)) return;
    detached(
      'car.layer',
      engine.updateConfig(({ mapLayers }) => ({ mapLayers: { ...mapLayers, [layer]: value } })),
    );
    trackEvent('car', 'layer', `${layer}:${value ? 'on' : 'off'}`);
  });

  useCarEvent(car, 'onStationRequested', car.showStation !== undefined, ({ callsign, kind }) => {
    const { lookupDevice, lookupMicEDevice } = engine;
    const input = { here, units, t, now: timeOfDay(), lookupDevice, lookupMicEDevice };
    // Kind "object" is looked up by name among the objects, everything else by callsign among the
    // stations. Without a match there is no card and no answer.
    const station = kind === 'object' ? undefined : stations.find((one) => one.callsign === callsign);
    const object = kind === 'object' ? objects.find(({ name }) => name === callsign) : undefined;
    const card = station ? stationCard(station, input) : object && objectCard(object, input);
    if (!card) return;
    car.showStation?.(JSON.stringify(card));
    trackEvent('car', 'station');
  });

  useCarEvent(car, 'onSearchRequested', car.setSearchResults !== undefined, ({ query }) => {
    const { callsign: ownCallsign } = engine.config;
    // The query goes back beside its items, so that the results say what they were found for.
    const items = searchPlaces(query, { stations, objects, here, ownCallsign, t });
    car.setSearchResults?.(JSON.stringify({ query, items }));
  });

  useCarEvent(car, 'onNavigated', true, ({ from, ok }) => {
    trackEvent('car', 'navigate', ok ? from : 'failed');
    if (!ok) noteApp('car', `navigate from ${from}: no navigation app took the destination`);
  });

  useCarEvent(car, 'onBeaconRequested', true, () => detached('car.beacon', beacon()));

  async function beacon(): Promise<void> {
    // Null means that it was sent. A problem is reported in its own words and leaves the count of
    // beacons as it was.
    const problem = await engine.beaconNow({ everywhere: true });
    car.reportBeaconResult(problem ?? t('car.beacon.sent'));
    trackEvent('car', 'beacon', problem === null ? 'sent' : 'failed');
    if (problem !== null) return;
    await engine.updateConfig(({ carUsage }) => ({ carUsage: { ...carUsage, beacons: carUsage.beacons + 1 } }));
  }
}

function useCarEvent<Name extends keyof CarEvents & string>(
  car: CarModule,
  name: Name,
  isAnswered: boolean,
  handler: (event: CarEvents[Name]) => void,
): void {
  // Runs the handler of the latest render, which is why the effect below doesn't depend on it.
  const handle = useEffectEvent(handler);
  useEffect(() => {
    // Hooks can't be called conditionally, so an event without an answer is skipped in here.
    if (!isAnswered) return;
    const subscription = car.addListener(name, (event) => handle(event));
    return () => subscription.remove();
  }, [car, name, isAnswered]);
}

/*
 * Runs the whole car feed against a fake car and checks what reaches it. startSession renders
 * CarWatch with a still engine, a fixed own position and a list of stations that the test can
 * publish to. From there a test acts in two ways: hear changes the stations, and tell raises an
 * event as the car would. The fake notes each call in one log, which the tests read by name.
 * Waiting is done with pass, as the timers are fake.
 */
import { act } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AppConfig, type ConfigChange, DEFAULT_CONFIG, patchedConfig, patchOf } from '../../config/app-config';
import { viewsAtStart } from '../../engine/holdings';
import type { StationServices } from '../../engine/station';
import { EngineContext } from '../../engine/use-engine';
import { StationContext } from '../../engine/use-station';
import type { CarEvents, CarModule, CarSessionState } from '../../native/car/api';
import type { FeatureCollection, MapStyle } from '../../native/map-view/api';
import { Published } from '../../seam/service';
import type { Station } from '../../storage';
import { renderScreen } from '../../test/render-screen';
import { stillDevices } from '../../test/still-devices';
import { stillEngine } from '../../test/still-engine';
import { pass } from '../../test/use-screen';
import type { StationPlace } from '../location/location-service';
import { CarWatch } from './car-watch';

// As on a phone, whose maps name no towns by themselves.
vi.mock('../../native/place-finder', () => ({ townTiles: () => null }));

// The status is refreshed on an interval and map data is held back for a while, so the tests must
// control the time.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What was sent to the car, newest last. */
class FakeCar implements CarModule {
  /**
   * Active from the start, so the feed mounts on the first render without an event.
   */
  session: CarSessionState = { active: true, darkMode: true };
  /**
   * The name comes first in each entry and the values follow.
   */
  readonly sent: (readonly [string, ...unknown[]])[] = [];
  /**
   * Holds one listener for each name: a second one would replace the first.
   */
  private readonly listeners = new Map<string, (event: never) => void>();

  sessionState = () => this.session;
  setReady = (ready: boolean) => this.note('ready', ready);
  /**
   * Parsed again so that a test can compare objects instead of JSON text.
   */
  setStyle = (style: string) => this.note('style', JSON.parse(style));
  setImages = (images: unknown) => this.note('images', images);
  /**
   * Logged under the id of the source, so the markers are found with of('markers').
   */
  setSourceData = (id: string, data: string) => this.note(id, JSON.parse(data));
  setOwnPosition = (...place: number[]) => this.note('own', ...place);
  /**
   * An entry without values, which of returns as undefined; a set position comes back as a pair.
   */
  clearOwnPosition = () => this.note('own');
  setStatus = ({ line }: { readonly line: string }) => this.note('status', line);
  reportBeaconResult = (text: string) => this.note('beacon', text);

  addListener<Name extends keyof CarEvents & string>(name: Name, listener: (event: CarEvents[Name]) => void) {
    this.listeners.set(name, listener);
    return { remove: () => void this.listeners.delete(name) };
  }

  /**
   * Waits inside act, so that the state changes and effects an event causes are done before the
   * test goes on. Without a listener nothing happens.
   */
  async tell<Name extends keyof CarEvents & string>(name: Name, event: CarEvents[Name]): Promise<void> {
    await act(async () => this.listeners.get(name)?.(event as never));
  }

  /** What was sent under one name. */
  of(name: string): readonly unknown[] {
    // A single value is returned bare and several as an array: a status is a string, a position is
    // [47.1, 8.2]. The outer brackets keep flatMap from taking such an array apart.
    return this.sent.flatMap(([what, ...values]) => (what === name ? [values.length > 1 ? values : values[0]] : []));
  }

  private note(what: string, ...values: unknown[]): void {
    this.sent.push([what, ...values]);
  }
}

const place: StationPlace = {
  position: { latitude: 47.1, longitude: 8.2, timestamp: 0, accuracy: 5, course: null, speedKnots: null },
  measured: null,
  home: null,
};
/**
 * The place never changes unless a test publishes another, and following it ends with a function
 * that does nothing.
 */
const location = { place: new Published(place), follow: async () => async () => {} };
const services = { ...stillDevices, location } as unknown as StationServices;

function startSession(config: Partial<AppConfig> = {}) {
  const car = new FakeCar();
  const engine = stillEngine({
    config: { ...DEFAULT_CONFIG, callsign: 'Q0OWN', ...config },
    // Reads the config at the time of the call, so changes in a row build on one another and both
    // usage counts survive. A change that yields no patch publishes nothing.
    updateConfig: async (change: ConfigChange) => {
      const { config } = engine.engine.get();
      const patch = patchOf(change, config);
      if (patch) engine.show({ config: patchedConfig(config, patch) });
    },
    // Null is the result for which the driver is told "Beacon sent".
    beaconNow: async () => null,
  });
  const stations = new Published(viewsAtStart.stations);
  const hear = async (callsigns: readonly string[]) => {
    const symbol = { table: '/', code: '>' };
    // Only the fields that these tests need. The stations stand one degree apart and share one
    // symbol, hence the single picture expected later.
    const heard = callsigns.map(
      (callsign, index) => ({ callsign, latitude: 47, longitude: 8 + index, symbol }) as Station,
    );
    await act(async () => stations.set({ stations: heard, objects: [] }));
  };
  const { unmount } = renderScreen(
    <StationContext value={services}>
      <EngineContext value={{ ...engine, stations }}>
        <CarWatch car={car} />
      </EngineContext>
    </StationContext>,
  );
  // The config is handed out as a function because each update puts a new object in place.
  return { car, hear, pass, unmount, config: () => engine.engine.get().config };
}

test('the car has a map in its colours, and of many changes only the newest data, once', async () => {
  const { car, hear, pass, unmount, config } = startSession();
  const [style] = car.of('style') as readonly MapStyle[];
  expect(style).toMatchObject({ version: 8, sprite: expect.stringContaining('dark') });
  // Layers without a source are skipped. The set keeps the order of first use, so the next check
  // also proves what is drawn over what: the ground lowest, the markers on top.
  const drawn = new Set(style?.layers.flatMap(({ source }) => source ?? []));
  expect([...drawn]).toEqual(['ground', 'trails', 'own-accuracy', 'own-position', 'markers']);
  expect(Object.keys(style?.sources ?? {})).toEqual([...drawn]);
  expect(car.of('ready')).toEqual([true]);

  // Three changes fall into one waiting time, and the markers go out once with the last of them.
  // The same callsigns are then heard again as new objects, which must send nothing, since the
  // content is equal.
  for (const heard of [['Q1ABC'], ['Q1ABC', 'Q2ABC'], ['Q1ABC', 'Q2ABC', 'Q3ABC']]) await hear(heard);
  await pass(750);
  await hear(['Q1ABC', 'Q2ABC', 'Q3ABC']);
  await pass(750);
  const markers = car.of('markers') as readonly FeatureCollection[];
  expect(markers.map(({ features }) => features.map(({ properties }) => properties.label))).toEqual([
    ['Q1ABC', 'Q2ABC', 'Q3ABC'],
  ]);
  expect(car.of('images')).toEqual([{ p29: expect.any(String) }]);
  expect(car.of('own')).toEqual([[47.1, 8.2]]);
  expect(car.of('status').at(-1)).toBe('Q0OWN · Beaconing is off · 3 stations');
  expect(config().carUsage.sessions).toBe(1);

  // The empty list is still waiting when the session ends, and must not be sent in the minute
  // after. The status is left out of the comparison because the new count of stations changes it
  // at once.
  const { length } = car.sent;
  await hear([]);
  await car.tell('onSessionChanged', { active: false, darkMode: true });
  await pass(60_000);
  expect(car.sent.slice(length).filter(([what]) => what !== 'status')).toEqual([['ready', false]]);
  unmount();
});

test('the driver changes the map, and sends a beacon', async () => {
  const { car, config, unmount } = startSession();
  await car.tell('onOptionChanged', { key: 'theme', value: 'light' });
  await car.tell('onOptionChanged', { key: 'layer:radar', value: true });
  // Names that every object inherits, an empty layer name and a key that is no option must all
  // leave the config as it was.
  for (const key of ['layer:constructor', 'layer:toString', 'layer:', 'callsign']) {
    await car.tell('onOptionChanged', { key, value: true });
  }
  expect(config()).toMatchObject({ carAppearance: 'light', callsign: 'Q0OWN' });
  expect(config().mapLayers).toEqual({ ...DEFAULT_CONFIG.mapLayers, radar: true });
  // The session still says dark, so this shows that the driver's choice wins.
  expect(car.of('style').at(-1)).toMatchObject({ sprite: expect.stringContaining('light') });

  await car.tell('onBeaconRequested', {});
  expect(car.of('beacon')).toEqual(['Beacon sent']);
  // The beacon's count is added without losing the session's.
  expect(config().carUsage).toMatchObject({ beacons: 1, sessions: 1 });
  unmount();
});

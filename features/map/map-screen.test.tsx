/*
 * Drives the whole map screen against a still engine and a stub of the native map. The stub keeps
 * the props of its latest render in `drawn`, so a test reads overlays from there and touches the
 * map by calling its handlers with a longitude and latitude. `showMap` renders the screen with two
 * stations and one object on latitude 48, and returns the engine, through which a test shows later
 * states. What the screen does is then read from its sheets, from the engine's config and from the
 * recorded `visits`. `drawn`, `world` and `orbit` are shared by the tests, so a test that changes
 * them affects those that follow.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import { useEffect, useImperativeHandle } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type AppConfig, DEFAULT_CONFIG, patchedConfig, patchOf } from '../../config/app-config';
import type { AppEngine } from '../../engine/app-engine';
import type { StationServices } from '../../engine/station';
import { EngineContext } from '../../engine/use-engine';
import { StationContext } from '../../engine/use-station';
import type { FeatureCollection, LngLat, MapViewProps, MovingFeatures } from '../../native/map-view/api';
import type { StationLink } from '../../seam/attach';
import { Published, type Snapshot } from '../../seam/service';
import type { AprsObject, Station, StoredPacket } from '../../storage';
import { renderScreen } from '../../test/render-screen';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { stillDevices } from '../../test/still-devices';
import { type StillEngine, stillEngine } from '../../test/still-engine';
import { press } from '../../test/use-screen';
import { setAnimations } from '../../ui/motion';
import { type IssTleState, NO_TLE } from '../iss/orbit-service';
import { openOtaMapFocus } from '../ota/people/map-focus';
import type { WorldLayerOptions } from '../world/use-world-layer';
import type { WorldMapData } from '../world/world-features';
import { MapScreen } from './map-screen';

// The map itself needs a graphics card: this one tells what it is given, and is touched by calling what it was told.
const drawn = vi.hoisted(() => ({ map: null as MapViewProps | null }));
// Vitest lifts this call above the imports, and `drawn` comes from `vi.hoisted` so that it exists
// by the time the factory runs.
vi.mock('../../native/map-view', () => {
  function MapView(props: MapViewProps) {
    // Replaced at each render: handlers have to be read from here at the moment of a touch, since
    // an older copy would still close over older state.
    drawn.map = props;
    // The screen may move the camera through this handle; here the move resolves at once and
    // changes nothing.
    useImperativeHandle(props.ref, () => ({ easeTo: async () => {} }), []);
    // biome-ignore lint/correctness/useExhaustiveDependencies: it comes to rest once
    useEffect(() => props.onSettle?.({ ...props.home, bearing: 0 }), []);
    return null;
  }
  return { maplibre: () => ({ MapView }) };
});

// Without a back-end there is no world beyond what was heard here.
const world = vi.hoisted(() => {
  // Set inside the hoisted block so that it is in place before the imported modules are evaluated,
  // in case one reads it while loading.
  process.env.EXPO_PUBLIC_API_BASE_URL = 'https://api.example';
  return { data: null as WorldMapData | null, hideLocal: new Set<string>(), hideObjects: new Set(), rings: [] };
});
vi.mock('../world/use-world-layer', () => ({
  // `world` is spread again at each call, so a test fills the shared object in place. Data is
  // handed out only while the hook is asked to be on, which lets a test see the layer vanish.
  useWorldLayer: ({ on }: WorldLayerOptions) => ({ ...world, asOf: null, data: on ? world.data : null }),
}));

beforeEach(() => setAnimations(false));
afterEach(leaveScreen);

/**
 * A station heard just now over the radio, unpinned, with three packets. The latitude is fixed at
 * 48, so a test touches it at `[longitude, 48]`.
 */
function heard(callsign: string, longitude: number): Station {
  const now = Date.now();
  return {
    callsign,
    symbol: { table: '/', code: '>' },
    latitude: 48,
    longitude,
    ambiguity: null,
    lastHeardAt: now,
    firstHeardAt: now,
    lastPositionAt: now,
    packetCount: 3,
    heardRF: true,
    heardInternet: false,
    heardOn: ['tnc'],
    micEStatus: null,
    lastTocall: null,
    comment: null,
    pinned: false,
  } as unknown as Station;
}

/**
 * Takes its place and its count of 3 from `heard`, which is where the "3 reports" in its sheet
 * come from.
 */
const OBJECT = { ...heard('', 17), name: 'Rest 3', owner: 'N3CALL', live: true } as unknown as AprsObject;

const orbit = new Published<IssTleState>(NO_TLE);

/**
 * `change` is spread last over the engine's values and so wins over the defaults below; `config`
 * is merged into the default config. To alter one setting use `config`, because a `config` inside
 * `change` would replace the whole of it, callsign included.
 */
function showMap(
  change: Partial<AppEngine> = {},
  config: Partial<AppConfig> = {},
  link: Snapshot<StationLink> = new Published<StationLink>({ kind: 'attached' }),
): StillEngine {
  // `updateConfig` names `engine` inside its own initialiser. That works because it runs after the
  // assignment, and it is why the type is written out.
  const engine: StillEngine = stillEngine(
    {
      config: { ...DEFAULT_CONFIG, callsign: 'N1CALL', ...config },
      // Plays the saving of settings: the patch is made against the config of that moment and
      // shown at once, so the screen renders with it. A change that yields no patch shows nothing.
      async updateConfig(change) {
        const patch = patchOf(change, engine.engine.get().config);
        if (patch) engine.show({ config: patchedConfig(engine.engine.get().config, patch) });
      },
      stationTracks: async () => new Map(),
      stationTrack: async () => [],
      listPackets: async () => [],
      messagesFor: async () => [],
      stationTrackFull: async () => [],
      stationSsids: async () => [],
      lookupDevice: () => null,
      ...change,
    },
    { stations: { stations: [heard('N2CALL', 16), heard('N3CALL-9', 16.5)], objects: [OBJECT] } },
  );
  // No position and no home are known, so the map has to find its start from something else, such
  // as the stations heard.
  const location = {
    place: new Published({ position: null, measured: null, home: null }),
    source: new Published(null),
    askForPermission: async () => ({ granted: false }),
  };
  renderScreen(
    <StationContext
      value={{ ...stillDevices, location, iss: { orbit, ensure: async () => {} } } as unknown as StationServices}
    >
      <EngineContext value={{ ...engine, link }}>
        <MapScreen />
      </EngineContext>
    </StationContext>,
  );
  return engine;
}

/**
 * The handler is looked up at the time of the call, and the async `act` lets state updates and
 * promises that are already resolved settle before the test goes on.
 */
const touch = (at: LngLat) => act(async () => drawn.map?.onPress?.(at));

test('a map that is opened while the station is away is drawn once that is back', async () => {
  // `drawn` outlives a test, so props left by an earlier render would make the null check below
  // meaningless.
  drawn.map = null;
  const link = new Published<StationLink>({ kind: 'lost', since: 0 });
  showMap({}, {}, link);
  expect(drawn.map).toBeNull();
  await act(async () => link.set({ kind: 'attached' }));
  expect(drawn.map).not.toBeNull();
});

test('a touched station or object shows its sheet, and a touch beside them closes it', async () => {
  showMap();
  await touch([16.5, 48]);
  const sheet = screen.getByRole('region', { name: 'N3CALL-9' });
  fireEvent.click(within(sheet).getByRole('button', { name: 'Message N3CALL-9' }));
  // The conversation belongs to the bare callsign, while the address of the message keeps its
  // suffix: N3CALL-9 gives `direct:N3CALL` and `to: 'N3CALL-9'`.
  expect(visits).toMatchObject([{ how: 'push', to: { params: { id: 'direct:N3CALL', to: 'N3CALL-9' } } }]);
  expect(screen.queryByRole('region')).toBeNull();

  await touch([17, 48]);
  expect(screen.getByRole('region', { name: 'Rest 3' }).textContent).toContain('placed by N3CALL · 3 reports');
  // Far from everything on the map, so the touch hits nothing and clears the selection.
  await touch([20, 40]);
  expect(screen.queryByRole('region')).toBeNull();
});

test('a place that was pressed long becomes a beacon that is off, and opens its editor', async () => {
  const engine = showMap();
  // The longitude has more digits than a beacon keeps: 16.1234567 is rounded to five decimals,
  // 16.12346.
  await act(async () => drawn.map?.onLongPress?.([16.1234567, 48.5]));
  await act(async () => fireEvent.click(screen.getByText('Place an object')));
  expect(engine.engine.get().config.beacons.at(-1)).toMatchObject({
    id: 'beacon-1',
    name: 'Object 1',
    enabled: false,
    fixedLongitude: 16.12346,
  });
  expect(visits).toEqual([{ how: 'push', to: '/radio/beacon/beacon-1' }]);
});

test('an address opens a station once, also one that the filter hides', async () => {
  // Written in small letters on purpose: the station is found as N2CALL all the same.
  place.params = { focus: 'n2call', at: '1' };
  // The second engine only lends its default filter, so that `pinnedOnly` is the one difference.
  // Neither heard station is pinned, hence the filter hides both.
  const engine = showMap({ viewFilter: { ...stillEngine().engine.get().viewFilter, pinnedOnly: true } });
  expect(screen.getByRole('region', { name: 'N2CALL' })).toBeTruthy();
  await touch([20, 40]);
  // Any new engine state renders the screen again while the address still names the station. The
  // sheet that was closed must not come back.
  await act(async () => engine.show({ configVersion: 7 }));
  expect(screen.queryByRole('region')).toBeNull();
});

test('the panel switches the layers that there are, and Escape leads from it back to its button', async () => {
  const engine = showMap();
  const button = screen.getByRole('button', { name: 'Map layers' });
  fireEvent.click(button);
  expect(screen.queryByRole('checkbox', { name: 'Weather radar' })).toBeNull();
  await act(async () => fireEvent.click(screen.getByRole('checkbox', { name: 'Trails' })));
  const beacon = screen.getByRole('radio', { name: 'Beacon' });
  await act(async () => fireEvent.click(beacon));
  const { mapLayers, mapFollowSource } = engine.engine.get().config;
  // One click turned the trails off, so they are on by default; the other layers must be left as
  // they were.
  expect([mapLayers, mapFollowSource]).toEqual([{ ...DEFAULT_CONFIG.mapLayers, trails: false }, 'beacon']);

  // `fireEvent.click` does not move the focus as a real click would, so it is set by hand before
  // the key is pressed.
  beacon.focus();
  fireEvent.keyDown(beacon, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(document.activeElement).toBe(button);
});

test('the beacon button says how it went, and offers to take over from another device', async () => {
  // A text is a refusal to be shown, null means that it was sent. Once the list is used up `shift`
  // gives undefined, which `?? null` turns into another success for the third call.
  const answers = ['No position yet.', null];
  const beaconNow = vi.fn(async () => answers.shift() ?? null);
  const engine = showMap({ beaconNow, takeOverStation: async () => true });
  await press('Beacon now');
  expect(screen.getByText('No position yet.')).toBeTruthy();
  await press('Beacon now');
  expect(screen.getByText('Beacon sent')).toBeTruthy();

  await act(async () => engine.show({ leaseHolder: 'Phone' }));
  await press('Beaconing from Phone.');
  // Still two: while another device holds the lease, the button offers the takeover and sends
  // nothing by itself.
  expect(beaconNow).toHaveBeenCalledTimes(2);
  await press('Take over and beacon');
  expect(beaconNow).toHaveBeenCalledTimes(3);
});

test('opened on the people of an op, the map shows nobody else until it is told to', async () => {
  const person = { role: 'chasing', grid: null } as const;
  // Three ways to be placed: N2CALL was heard and has a position, N8CALL has a grid from which its
  // place is estimated, and N9CALL, added below, has neither and is the "1 not placed".
  const people = [
    { ...person, callsign: 'N2CALL' },
    { ...person, callsign: 'N8CALL', grid: 'JO40' },
  ];
  place.params = { ota: openOtaMapFocus('N2CALL op 3', [...people, { ...person, callsign: 'N9CALL' }]) };
  showMap();
  screen.getByText('Showing N2CALL op 3 · 1 not placed');
  const estimates = () => drawn.map?.overlays?.find(({ id }) => id === 'ota-estimates');
  expect(JSON.stringify(estimates()?.data)).toContain('N8CALL');
  // N3CALL-9 was heard here but is not among the people, so a touch on its place finds nothing
  // until everything is shown again.
  await touch([16.5, 48]);
  expect(screen.queryByRole('region')).toBeNull();

  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Show everything' })));
  expect(estimates()).toBeUndefined();
  await touch([16.5, 48]);
  screen.getByRole('region', { name: 'N3CALL-9' });
});

test('a selected station shows the ways of its packets, and its coverage for as long as somebody wants it', async () => {
  // The asterisk marks N3CALL-9 as the digipeater that repeated the packet, so the way runs from
  // the sender at 16° to it at 16.5°.
  const packet = { id: 1, source: 'N2CALL', path: 'N3CALL-9*', digipeated: true, receivedAt: 0 } as StoredPacket;
  const engine = showMap({ listPackets: async () => [packet], copiesFor: async () => new Map() });
  await touch([16, 48]);
  const ways = drawn.map?.overlays.find(({ id }) => id === 'digi-paths')?.data as MovingFeatures;
  expect(ways.get().features.find(({ properties }) => properties.kind === 'base')?.geometry.coordinates).toEqual([
    [16, 48],
    [16.5, 48],
  ]);
  // Half a degree of longitude at latitude 48 is about 55.6 km × cos 48° ≈ 37.2 km, or 23.1 miles.
  expect(screen.getByRole('region').textContent).toContain('Longest route 23.1 mi');

  const isCovered = () => engine.engine.get().config.mapLayers.coverage;
  await press('Coverage of N2CALL');
  expect([isCovered(), screen.getByText('Showing coverage for N2CALL') !== null]).toEqual([true, true]);
  await touch([16, 48]);
  await press('Hide coverage');
  // The layer was off before the station's coverage was asked for, so hiding that switches it off
  // again.
  expect(isCovered()).toBe(false);
});

test('from a digipeater’s coverage the map goes back to the operator’s own, and says so', async () => {
  // Here the layer is on from the start, unlike in the test above, so leaving the station's
  // coverage leads back to the operator's own and the layer stays.
  showMap({ copiesFor: async () => new Map() }, { mapLayers: { ...DEFAULT_CONFIG.mapLayers, coverage: true } });
  await touch([16, 48]);
  await press('Coverage of N2CALL');
  await touch([16, 48]);
  await press('Where you have been repeated');
  screen.getByText('Where you have been repeated');
});

test('a touch on the space station opens its page, while the map shows it', async () => {
  const line1 = '1 25544U 98067A   26360.40000000  .00016717  00000-0  30000-3 0  9990';
  const line2 = '2 25544  51.6400 120.0000 0005000  60.0000 330.0000 15.50000000440000';
  orbit.set({ ...NO_TLE, tle: { name: 'ISS', line1, line2 } });
  const engine = showMap({}, { mapLayers: { ...DEFAULT_CONFIG.mapLayers, iss: true } });
  const drawing = () => drawn.map?.overlays.find(({ id }) => id === 'iss')?.data as FeatureCollection | undefined;
  // The place follows from the orbit, so it is read from what was drawn instead of being written
  // down.
  const at = drawing()?.features.find(({ properties }) => properties.kind === 'iss')?.geometry.coordinates as LngLat;
  await touch(at);
  expect(visits).toEqual([{ how: 'push', to: '/iss' }]);

  await act(async () =>
    engine.show({ config: { ...engine.engine.get().config, mapLayers: DEFAULT_CONFIG.mapLayers } }),
  );
  // The same touch with the layer off: nothing is drawn there and the count of visits stays at 1.
  await touch(at);
  expect([drawing(), visits.length]).toEqual([undefined, 1]);
});

test('the world stands beside what was heard here, and a touch tells who it is', async () => {
  const at = { latitude: 48, symbol: '/>', reportedAt: Date.now(), object: false };
  const points = [
    { ...at, id: 'N2CALL', longitude: 16.1 },
    { ...at, id: 'N5CALL', longitude: 16.3 },
    { ...at, id: ';NET', longitude: 16.7, object: true },
  ];
  const clusters = [{ latitude: 49, longitude: 16, count: 1250 }];
  world.data = { points, dots: [], moreDots: [], clusters, dimmed: false };
  // Leaves the station's own marker for N2CALL out, so that it does not stand on the map twice.
  world.hideLocal.add('N2CALL');
  // Registered before the first expectation, so the shared world is emptied even when the test
  // fails.
  onTestFinished(() => {
    world.data = null;
    world.hideLocal.clear();
  });
  const engine = showMap();
  const labels = () =>
    ['markers', 'world'].map((source) => {
      const data = drawn.map?.overlays.find(({ id }) => id === source)?.data as FeatureCollection | undefined;
      return data?.features.map(({ properties }) => properties.label);
    });
  // The semicolon of `;NET` is not part of its label, and a cluster of 1250 is shortened to 1.3k.
  // The overlay may come after the first render, hence the waiting.
  await vi.waitFor(() => expect(labels()[1]).toEqual(['N2CALL', 'N5CALL', 'NET', '1.3k']));
  expect(labels()[0]).not.toContain('N2CALL');

  await touch([16.3, 48]);
  expect(screen.getByRole('region', { name: 'N5CALL' }).textContent).toContain('48.0000, 16.3000');
  // This station knows better what it has heard itself.
  await touch([16.1, 48]);
  expect(screen.getByRole('region', { name: 'N2CALL' }).textContent).toContain('3 packets');
  await touch([16.7, 48]);
  expect(screen.getByRole('region', { name: 'NET' }).textContent).toContain('global object');
  await press('Full details for NET');
  // The id keeps its semicolon, encoded as %3B to fit into a path.
  expect(visits.at(-1)?.to).toBe('/world/%3BNET');

  const { viewFilter } = engine.engine.get();
  await act(async () => engine.show({ viewFilter: { ...viewFilter, hideGlobal: true } }));
  await vi.waitFor(() => expect(labels()[1]).toBeUndefined());
});

test('an address opens a station that only the back-end knows', async () => {
  // No world data is set and N5CALL was not heard here, so the sheet has to be made from these
  // parameters alone.
  place.params = { world: 'N5CALL', lat: '48', lon: '16.3', worldSymbol: '/>', worldReported: '5', at: '1' };
  showMap();
  screen.getByRole('region', { name: 'N5CALL' });
});

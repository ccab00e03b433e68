/*
 * Renders whole screens against a faked world feed and an engine that has heard little or nothing,
 * and checks what they show and where their links lead. The tests share two mutable things:
 * `feed.world`, which the mocked `useWorld` returns, and `place.params`, the route's parameters.
 * Both have to be set before `show` renders, so a test runs `know`, then the parameters, then
 * `show`. Pages opened by a press are collected in `visits`.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../../config/app-config';
import type { StationServices } from '../../../engine/station';
import { EngineContext } from '../../../engine/use-engine';
import { StationContext } from '../../../engine/use-station';
import { Published } from '../../../seam/service';
import type { Station, WorldPoint } from '../../../storage';
import { renderScreen } from '../../../test/render-screen';
import { leaveScreen, place, visits } from '../../../test/screen-router';
import { stillEngine } from '../../../test/still-engine';
import { press, typeInto } from '../../../test/use-screen';
import { setAnimations } from '../../../ui/motion';
import { PacketInspectorScreen } from '../../packet-inspector/packet-inspector-screen';
import type { WorldStation, WorldWeatherHour } from '../../world/world-answers';
import { NO_WORLD, type WorldFeed } from '../../world/world-feed';
import { StationsScreen } from '../list/stations-screen';
import { StationScreen } from './station-page';
import { WorldStationScreen } from './world-station-screen';

/**
 * Vitest moves `vi.mock` calls above the imports, so a plain constant wouldn't exist yet when the
 * factory runs; `vi.hoisted` creates it early enough. The mock reads `feed.world` at each call,
 * which lets every test put its own feed there.
 */
const feed = vi.hoisted(() => ({ world: null as WorldFeed | null }));
vi.mock('../../world/world-provider', () => ({ useWorld: () => feed.world }));
// Without a layout the real list finds room for no row.
vi.mock('../../../native/long-list', () => import('../../../test/whole-list'));

beforeEach(() => setAnimations(false));
afterEach(leaveScreen);

const HOUR = 3_600_000;
/**
 * The position is an hour older than the last packet on purpose: the page leaves out the row for
 * the position's age when both times are equal.
 */
const STATION: WorldStation = {
  ...{ id: 'N2CALL-9', name: 'N2CALL-9', object: false, source: 'N2CALL-9', symbol: '/_' },
  ...{ latitude: 50, longitude: 8, comment: 'On the road', status: null, path: 'TCPIP*' },
  ...{ heardAt: Date.now() - 2 * HOUR, positionAt: Date.now() - 3 * HOUR },
};
/**
 * The space in `5006.6 N` stands where the last digit of the minutes would be, which is how APRS
 * withholds a digit. `090/020` is a course of 90° and a speed of 20 knots, or 23 mph.
 */
const LINE = 'N2CALL-9>APRS,TCPIP*,qAC,T2FAKE:!5006.6 N/00840.9 E>090/020';

/**
 * Fills the feed with one station and its single raw line, as fetched an hour ago; any other id is
 * answered with null. `change` is spread last, so a test can go offline or add answers such as
 * `weather` and `search`.
 */
function know(station: WorldStation, change: Partial<WorldFeed> = {}): void {
  const raw = [{ at: station.heardAt, line: LINE }];
  feed.world = {
    ...{ ...NO_WORLD, enabled: true, online: true },
    detail: async (id) => (id === station.id ? { detail: { station, raw }, fetchedAt: Date.now() - HOUR } : null),
    ...change,
  };
}

async function show(content: ReactNode, stations: readonly Station[] = []): Promise<void> {
  const engine = stillEngine(
    {
      config: { ...DEFAULT_CONFIG, callsign: 'N1CALL' },
      stationSsids: async () => [],
      messagesFor: async () => [],
      lookupDevice: () => null,
    },
    { stations: { stations } },
  );
  const location = { place: new Published({ position: null, measured: null, home: null }) };
  renderScreen(
    <StationContext value={{ location } as unknown as StationServices}>
      <EngineContext value={engine}>{content}</EngineContext>
    </StationContext>,
  );
  // Lets the promises of the feed and the engine settle, so that a test sees the loaded page and
  // not its loading text.
  await act(async () => {});
}

const values = (label: string) => screen.getByText(label).parentElement?.textContent?.replace(label, '');

// There is no Track tab, since a single position hasn't moved. Weather is there because of the
// symbol `/_`, though the line carries no weather. The coordinates come from the station, but the
// withheld digit and the movement can only come from the raw line.
test('a station that only the server heard has a page, with what its packets tell', async () => {
  know(STATION);
  place.params.id = 'N2CALL-9';
  await show(<WorldStationScreen />);
  expect(screen.getAllByRole('tab').map(({ textContent }) => textContent)).toEqual(['Overview', 'Weather', 'Raw']);
  expect(values('Position')).toBe('50.00000, 8.00000 (1 digits withheld by the sender)');
  expect([values('Moving'), values('POSITION AT')]).toEqual(['90° at 23 mph', '3h ago']);
  screen.getByText('Heard by our server, not by this device.');

  await press('Raw', 'tab');
  await press(/090.020/, 'link');
  await press('Find N2CALL-9 on the map');
  expect(visits.map(({ to }) => to)).toMatchObject([
    { pathname: '/packet/[id]', params: { id: 'world', line: LINE, at: String(STATION.heardAt) } },
    { pathname: '/map', params: { world: 'N2CALL-9', lat: '50', lon: '8', worldSymbol: '/_', focus: '' } },
  ]);
});

// The leading `;` marks the id of an object, while its name goes without. The age of 1h is that of
// `fetchedAt` in `know`, not of the last packet.
test('an object leads to who placed it; without an answer the saved copy says how old it is', async () => {
  know({ ...STATION, id: ';NET', name: 'NET', object: true, source: 'N9OWN' }, { online: false });
  place.params.id = ';NET';
  await show(<WorldStationScreen />);
  screen.getByText(/this is the copy saved 1h ago/);
  expect(screen.queryByText('WHO-IS Lookup')).toBeNull();
  await press('Placed by, N9OWN', 'link');
  expect(visits.at(-1)?.to).toBe('/station/N9OWN');
});

// The feed knows only N2CALL-9, so N7CALL gets null in both cases and just the connection decides
// which reason is given.
test.each([
  [true, 'The server has not heard this station in the last two days.'],
  [false, 'Unable to connect to server, and nothing about this station is saved on this device.'],
])('of an unknown station, the page says why nothing is known (online: %s)', async (online, reason) => {
  know(STATION, { online });
  place.params.id = 'N7CALL';
  await show(<WorldStationScreen />);
  screen.getByText(reason);
});

// The engine lists no station and `stationSsids` answers with none, so everything on this page has
// to come from the feed.
test('the page of a station that was never heard here tells what the server knows', async () => {
  know(STATION);
  place.params.callsign = 'N2CALL-9';
  await show(<StationScreen />);
  screen.getByText('Global · reported 2h ago');
  screen.getByText('On the road');
  expect(screen.queryByText('Request position')).toBeNull();
});

// The packet travels whole in the route's parameters, with 'world' in place of a log id. 'hello'
// can't be read as a packet, and then the page says the same as for one that has left the log.
test('a packet that only the server heard is looked at without a log', async () => {
  know(STATION);
  Object.assign(place.params, { id: 'world', line: LINE, at: '5000' });
  await show(<PacketInspectorScreen />);
  screen.getByText('heard by our server');
  expect(screen.queryByRole('button', { name: /map|Edit|station page/ })).toBeNull();
  place.params.line = 'hello';
  await show(<PacketInspectorScreen />);
  screen.getByText('That packet is no longer in the log.');
});

test('hours of weather are shown as far back as one likes', async () => {
  const hour = (ago: number, change: Partial<WorldWeatherHour>): WorldWeatherHour => ({
    ...{ at: Date.now() - ago * HOUR, samples: 4, tempMin: 40, tempMax: 60, tempAvg: null, wind: null, gust: null },
    ...{ direction: null, rain: null, humidity: null, pressure: null, ...change },
  });
  // Only the hour of 1h ago lies in the range shown first, so there is a chart for wind alone.
  // '3D' reaches back 72 hours and takes in those of 70h and 30h. Each hour has a lowest and a
  // highest temperature, yet the chart waits for an average. Rain of 12 hundredths of an inch
  // reads 0.12.
  const hours = [hour(70, { tempAvg: 50 }), hour(30, { rain: 12 }), hour(1, { wind: 5, direction: 90 })];
  know(STATION, { weather: async () => ({ hours, fetchedAt: 0 }) });
  place.params.id = 'N2CALL-9';
  await show(<WorldStationScreen />);
  await press('Weather', 'tab');
  const charts = () => screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent);
  expect([charts(), screen.getByText('Temp').previousSibling?.textContent]).toEqual([['Wind mph'], '—']);
  screen.getByText('5 mph E');
  await press('3D', 'radio');
  expect(charts()).toEqual(['Temperature °F', 'Wind mph', 'Rain, last hour in']);
  screen.getByText('0.12');
});

test('the list of stations takes in the world, without those that were heard here', async () => {
  const point = (id: string): WorldPoint =>
    ({ ...STATION, id, symbol: '/>', reportedAt: Date.now(), object: id[0] === ';' }) as never;
  const search = vi.fn(async () => [{ ...STATION, id: 'N8CALL', name: 'N8CALL' }]);
  // N3CALL is both in the feed and heard here, and must count once: the one station heard, plus
  // N2CALL-9 and the object, makes 3 shown.
  know(STATION, { recent: async () => [point('N2CALL-9'), point('N3CALL'), point(';NET')], search });
  const here = { callsign: 'N3CALL', latitude: null, longitude: null, lastHeardAt: Date.now(), comment: 'Here' };
  await show(<StationsScreen />, [here as unknown as Station]);
  screen.getByText('1 shown · 1 heard');
  await press('GLOBAL', 'checkbox');
  screen.getByText('3 shown · 1 heard');
  await press('OBJECTS', 'radio');
  await press(/NET.*object heard by our server/);

  // Fake timers start only now, after the list has loaded, and end before the click. Advancing by
  // 400 ms passes the delay after typing, so the two letters make one search, in capitals.
  vi.useFakeTimers();
  await typeInto('Search', 'n8');
  await act(() => vi.advanceTimersByTimeAsync(400));
  vi.useRealTimers();
  expect(search).toHaveBeenCalledExactlyOnceWith('N8');
  fireEvent.click(screen.getByRole('button', { name: /N8CALL/ }));
  expect(visits.map(({ to }) => to)).toEqual(['/world/%3BNET', '/world/N8CALL']);
});

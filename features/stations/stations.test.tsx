import { act, fireEvent, renderHook, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import type { AppEngine, StationsView } from '../../engine/app-engine';
import type { StationServices } from '../../engine/station';
import { EngineContext } from '../../engine/use-engine';
import { StationContext } from '../../engine/use-station';
import { DEFAULT_VIEW_FILTER } from '../../engine/view-filter';
import { Published } from '../../seam/service';
import type { AprsObject, Station, TrackPoint } from '../../storage';
import { renderScreen } from '../../test/render-screen';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { stillEngine } from '../../test/still-engine';
import { press } from '../../test/use-screen';
import { setAnimations } from '../../ui/motion';
import { StationsScreen } from './list/stations-screen';
import { ObjectScreen } from './page/object-screen';
import { StationScreen } from './page/station-page';
import { useTrack } from './page/use-station';

// Without a layout the real list finds room for no row.
vi.mock('../../native/long-list', () => import('../../test/whole-list'));

beforeEach(() => setAnimations(false));
afterEach(leaveScreen);

const MINUTE = 60_000;

function heard(callsign: string, change: Partial<Station> = {}): Station {
  const now = Date.now();
  return {
    callsign,
    symbol: { table: '/', code: '>' },
    latitude: 50,
    longitude: 8,
    ambiguity: null,
    course: null,
    speed: null,
    altitude: null,
    comment: null,
    status: null,
    micEStatus: null,
    isWeather: false,
    isTelemetry: false,
    firstHeardAt: now - 5 * MINUTE,
    lastHeardAt: now - 2 * MINUTE,
    lastPositionAt: now - 2 * MINUTE,
    packetCount: 3,
    heardRF: true,
    heardInternet: false,
    heardOn: ['tnc'],
    lastTocall: null,
    lastPath: '',
    pinned: false,
    ...change,
  };
}

function show(content: ReactNode, view: Partial<StationsView>, shown: Partial<AppEngine> = {}) {
  const answers: Partial<AppEngine> = {
    config: { ...DEFAULT_CONFIG, callsign: 'N1CALL' },
    lookupDevice: () => null,
    lookupMicEDevice: () => null,
    stationTrackFull: async () => [],
    stationSsids: async () => [],
    messagesFor: async () => [],
    listPackets: async () => [],
    ...shown,
  };
  const location = { place: new Published({ position: null, measured: null, home: null }) };
  renderScreen(
    <StationContext value={{ location } as unknown as StationServices}>
      <EngineContext value={stillEngine(answers, { stations: view })}>{content}</EngineContext>
    </StationContext>,
  );
  return act(async () => {});
}

test('the list finds what one types, and its rows lead to their pages', async () => {
  const net = {
    ...heard(''),
    name: 'NET 1',
    owner: 'N9OWN',
    live: true,
    comment: '145.5 MHz',
  } as unknown as AprsObject;
  const stations = [heard('N2CALL-9', { comment: 'On the road' }), heard('N1CALL', { latitude: 50.1 })];
  await show(<StationsScreen />, { stations, objects: [net] });
  expect(screen.getByText('3 shown · 3 heard')).toBeTruthy();
  expect(screen.getByRole('button', { name: /N2CALL-9.*On the road.*6\.9 mi S/ })).toBeTruthy();

  await act(async () => fireEvent.change(screen.getByRole('textbox'), { target: { value: 'road' } }));
  expect(screen.getByText('1 shown · 3 heard')).toBeTruthy();
  await press(/N2CALL-9/);
  await press('OBJECTS', 'radio');
  expect(screen.getByText('Nothing matches this filter.')).toBeTruthy();
  await act(async () => fireEvent.change(screen.getByRole('textbox'), { target: { value: '' } }));
  await press(/NET 1/);
  expect(visits.map(({ to }) => to)).toEqual(['/station/N2CALL-9', '/object/NET%201']);
});

test('whoever has been quiet for longer than the filter lets through leaves the list, though nobody else is heard', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  await show(<StationsScreen />, { stations: [heard('N2CALL')] });
  expect(screen.getByText('1 shown · 1 heard')).toBeTruthy();
  await act(async () => vi.advanceTimersByTime(DEFAULT_VIEW_FILTER.maxAgeMin! * MINUTE));
  expect(screen.getByText('0 shown · 1 heard')).toBeTruthy();
});

test('without a place to measure from the list has one order only', async () => {
  await show(<StationsScreen />, { stations: [heard('N2CALL')] });
  expect(screen.getByRole('button', { name: 'NEWEST' }).getAttribute('aria-disabled')).toBe('true');
  expect(screen.getByText('—')).toBeTruthy();
});

test('a station that was never heard can be asked where it is', async () => {
  place.params.callsign = 'N2CALL-9';
  const asked: unknown[] = [];
  await show(
    <StationScreen />,
    {},
    {
      sendTransient: async (...query) => {
        asked.push(query);
        return asked.length === 1 ? { ok: false, problem: 'No link' } : { ok: true, id: 'q1' };
      },
      watchStations: async (...watched) => void asked.push(watched),
      transientDelivery: async () => ({ state: 'transmitted', via: 'rf' }),
    },
  );
  expect(screen.getByText(/^Nothing from N2CALL-9 has reached us/)).toBeTruthy();
  await press('Request position');
  expect(screen.getByRole('alert').textContent).toBe('No link');
  await press('Request position');
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByText('Query · Sent · just now')).toBeTruthy();
  expect(asked).toEqual([
    ['N2CALL-9', '?APRSP'],
    ['N2CALL-9', '?APRSP'],
    [['N2CALL-9'], 'query'],
  ]);
});

test('a station that ten thousand others have pushed off the list is still known', async () => {
  place.params.callsign = 'N2CALL-9';
  await show(<StationScreen />, { stations: [] }, { stationSsids: async () => [heard('N2CALL'), heard('N2CALL-9')] });
  expect(screen.getAllByRole('tab').map(({ textContent }) => textContent)).toEqual(['Overview', 'Raw']);
});

test('a station shows the tabs that it has something for, and one report at a time', async () => {
  place.params.callsign = 'N2CALL-9';
  const now = Date.now();
  const report = (minutesAgo: number, change: Partial<TrackPoint>) => {
    const point = { course: 90, speed: 20, altitude: null, ambiguity: null, reportedAt: null, packetId: null };
    return { ...point, at: now - minutesAgo * MINUTE, latitude: 50 + minutesAgo / 100, longitude: 8, ...change };
  };
  const pinned: unknown[] = [];
  await show(
    <StationScreen />,
    { stations: [heard('N2CALL-9', { micEStatus: 'Emergency', lastPositionAt: now - 9 * MINUTE })] },
    {
      stationTrackFull: async () => [report(9, { speed: 30 }), report(2, { reportedAt: now - 7 * MINUTE })],
      setPinned: async (...pin) => void pinned.push(pin),
    },
  );
  expect(screen.getAllByRole('tab').map(({ textContent }) => textContent)).toEqual(['Overview', 'Track', 'Raw']);
  expect(screen.queryByText('Request position')).toBeNull();
  expect(screen.getByText('not identified (no id in its Mic-E packets)')).toBeTruthy();
  expect(screen.getByText('50.00000, 8.00000').parentElement?.textContent).toMatch(/9m ago$/);
  await press(/^Pin N2CALL-9/);
  await press('Unpin N2CALL-9');
  expect(pinned).toEqual([
    ['N2CALL-9', true],
    ['N2CALL-9', false],
  ]);

  await press('Track', 'tab');
  await press(/23 mph/);
  expect(screen.getByText(/\(5m in transit\)$/)).toBeTruthy();
  await press(/35 mph/);
  expect(screen.queryByText(/in transit/)).toBeNull();
  expect(screen.getByText(/^The raw packet behind this report/)).toBeTruthy();
});

test('of a long track only what is new is read again, as long as the log is the same', async () => {
  const point = (at: number) => ({ at, packetId: at }) as TrackPoint;
  const asked: unknown[] = [];
  let log = [1, 2, 3].map(point);
  const engine = stillEngine({
    async stationTrackFull(_, since = 0) {
      asked.push(since);
      return log.filter(({ at }) => at >= since);
    },
  });
  const wrapper = ({ children }: { children: ReactNode }) => <EngineContext value={engine}>{children}</EngineContext>;
  const { result, rerender } = renderHook((heardAt: number) => useTrack('N2CALL', heardAt), {
    wrapper,
    initialProps: 3,
  });
  for (const next of [log, [...log, point(4)], [point(5)]]) {
    log = next;
    await act(async () => rerender(next.at(-1)!.at));
    expect(result.current).toEqual(log);
  }
  expect(asked).toEqual([0, 3, 4, 0]);
});

test('an object is known by its exact name', async () => {
  place.params.name = 'Net 1';
  const objects = [{ ...heard(''), name: 'NET 1', owner: 'N9OWN' } as unknown as AprsObject];
  await show(<ObjectScreen />, { objects });
  expect(screen.getByRole('heading').textContent).toBe('Net 1');
  expect(screen.getByText(/^Nothing heard about Net 1/)).toBeTruthy();
});

/*
 * Checks two animated overlays against a fake clock: rings around what was just heard, and the
 * ways that packets take. Each test hands over packets, stations or ways, moves the clock on and
 * counts the features drawn at that moment. Each also ends by checking that no timer is left
 * running once nothing moves.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MovingFeatures } from '../../../native/map-view/api';
import type { AprsObject, Station, StoredPacket } from '../../../storage';
import type { LngLat } from '../../map-drawing/map-geometry';
import { DigiPathDrawing } from './digi-path-drawing';
import { PacketPulses } from './packet-pulses';

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 0, 1) }));
afterEach(() => void vi.useRealTimers());

/**
 * `ago` is in milliseconds before the fake present, so the same call gives a later time once the
 * clock has moved.
 */
const heard = (callsign: string, ago: number, longitude = 8) =>
  ({ callsign, lastHeardAt: Date.now() - ago, latitude: 50, longitude }) as Station;
const drawn = ({ get }: MovingFeatures, kind?: string) =>
  get().features.filter(({ properties }) => kind === undefined || properties.kind === kind);

test('what is heard while the map shows has a ring for a moment, and one at a time', () => {
  const pulses = new PacketPulses();
  const calls = Array.from({ length: 30 }, (_, i) => `Q${i}`);
  const look = (...stations: Station[]) =>
    pulses.look({
      heard: { stations, objects: [] as AprsObject[] },
      stations: new Set(calls),
      objects: new Set(),
      isInView: ([longitude]) => longitude < 90,
    });
  // The first look only learns what there is, so even a station heard this very moment gets no
  // ring.
  look(heard('Q1', 0), heard('Q2', 5000));
  expect(drawn(pulses.drawing)).toHaveLength(0);

  // Without this step Q1 would carry the same time as in the first look and wouldn't be news.
  vi.advanceTimersByTime(100);
  // Only Q1 and Q3 get a ring. One station isn't on the map, Q5 is out of view, and Q4 is older
  // than the ten seconds that count as news.
  look(heard('Q1', 0), heard('unknown', 0), heard('Q5', 0, 100), heard('Q3', 9000), heard('Q4', 11_000));
  expect(drawn(pulses.drawing)).toHaveLength(2);
  // Two thirds of the 1500 ms have gone, so a ninth of the growth towards 34 is left.
  vi.advanceTimersByTime(1000);
  const [ring] = drawn(pulses.drawing);
  expect(ring!.properties.radius).toBeGreaterThan(30);
  // Q1 starts over in place of its old ring, so there are still two. After 600 ms more, Q3's is
  // 1600 ms old and gone.
  look(heard('Q1', 0));
  expect(drawn(pulses.drawing)).toHaveLength(2);
  vi.advanceTimersByTime(600);
  expect(drawn(pulses.drawing)).toHaveLength(1);

  // Thirty stations are news at once, but only the last twenty rings are kept.
  look(...calls.map((call) => heard(call, 0)));
  expect(drawn(pulses.drawing)).toHaveLength(20);
  vi.advanceTimersByTime(1600);
  expect([drawn(pulses.drawing).length, vi.getTimerCount()]).toEqual([0, 0]);
});

test('each new packet goes its way once, also one that is repeated later', () => {
  const paths = new DigiPathDrawing();
  const stations = [heard('Q1', 0), heard('DIGI', 0, 8.2), heard('NEAR', 0, 8.001)];
  const stationIndex = new Map(stations.map((one) => [one.callsign, one]));
  const packet = (id: number, path: string, ago = 0, source = 'Q1') =>
    ({ id, source, path, digipeated: path.includes('*'), receivedAt: Date.now() - ago }) as StoredPacket;
  const look = (packets: StoredPacket[], muted: string | null = null) =>
    paths.look({ packets, stations: new Set(['Q1']), stationIndex, muted, self: null, zoom: 11, isInView: () => true });

  look([packet(1, 'DIGI*')]);
  // None of these is drawn: one is 11 seconds old, one comes from a station not on the map, one
  // was repeated only some 70 m away, and one not at all. The next look mutes the source.
  look([packet(2, 'DIGI*', 11_000), packet(3, 'DIGI*', 0, 'Q2'), packet(4, 'NEAR*'), packet(5, 'WIDE1-1')]);
  look([packet(6, 'DIGI*')], 'Q1');
  expect(drawn(paths.drawing)).toHaveLength(0);

  look([packet(5, 'WIDE1-1', 20_000)]);
  // Packet 5 was seen before without a repeat. It now has one under the same id, and goes its way
  // although it is 20 seconds old.
  look([packet(5, 'DIGI*,WIDE1*', 20_000), packet(7, 'DIGI*')]);
  expect([drawn(paths.drawing, 'base').length, drawn(paths.drawing, 'head').length]).toEqual([2, 2]);
  vi.advanceTimersByTime(2000);
  expect([drawn(paths.drawing, 'base').length, drawn(paths.drawing, 'head').length]).toEqual([2, 0]);
  vi.advanceTimersByTime(1200);
  expect([drawn(paths.drawing).length, vi.getTimerCount()]).toEqual([0, 0]);
});

test('the ways of the selected station are swept together, the longest for 1.6 of every 3.2 seconds', () => {
  const paths = new DigiPathDrawing();
  const to = (longitude: number) => ({
    points: [
      [8, 50],
      [longitude, 50],
    ] as LngLat[],
    receiver: null,
  });
  paths.sweep([to(8.1), to(8.02)]);
  // Each call moves the clock on from the last, so the heads are counted at 0, 480, 560 and 1760
  // ms. The later 1480 ms lead to 3240, just into the second round.
  const headsAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return drawn(paths.drawing, 'head').length;
  };
  expect([0, 480, 80, 1200].map(headsAfter)).toEqual([2, 2, 1, 0]);
  expect(drawn(paths.drawing, 'sweep')).toHaveLength(2);
  expect(headsAfter(1480)).toBe(2);
  paths.sweep([]);
  expect([drawn(paths.drawing).length, vi.getTimerCount()]).toEqual([0, 0]);
});

import { expect, test } from 'vitest';
import { normalizeConfig } from './load-config';

/** A record with something in each of its lists. */
const WHOLE = normalizeConfig(
  {
    callsign: 'N0CALL',
    emergencyCallsigns: ['N0CALL'],
    extraIdentities: [{ callsign: 'N0CALL-5', mergeThreads: true }],
    channels: [
      { id: 'server', type: 'aprs-is', enabled: true },
      { id: 'radio', type: 'usb', enabled: true, customPath: ['WIDE1-1'] },
    ],
    usbDtrByDevice: { '2166:9023': false },
    beacons: [{ id: 'primary' }, { id: 'beacon-2', sendVia: ['radio'], fixedLatitude: 1, fixedLongitude: 1 }],
    savedPackets: [{ id: 'packet-1', path: ['WIDE1-1'], payload: '>on', sendVia: ['radio'] }],
    messageSendVia: ['radio'],
    messageGroups: [{ name: 'CQ', receiveVia: ['radio'], sendVia: ['radio'], offAt: 1 }],
    longMessageStations: { N1XYZ: 'on' },
    serviceFavorites: ['WLNK'],
    igate: { txPath: ['WIDE1-1'], roster: ['N0CALL-*'] },
    digipeater: { rules: [{ alias: 'WIDE', fromChannelIds: ['radio'], toChannelIds: ['radio'] }], sources: ['N0*'] },
    kissServer: { channels: ['radio'] },
    issPassPicks: [1],
    netReminderSlugs: ['net'],
    otaSavedMessages: [{ id: 'm1', kind: 'qsl', label: '', text: '73' }],
    archivedOtaOps: ['op'],
    dashboard: [{ id: 'heard', size: 'wide' }],
    carUsage: { lastUsedAt: 1 },
  },
  null,
);
const OLDER_KEYS = { btEnabled: true, aprsIsHost: 'x', aprsIsRangeKm: 5, backgroundReception: true, demoMode: true };

test('any JSON whatever loads into a whole record, and changes no more once that was saved', () => {
  const problems = new Set<string>();
  const damaged = damager([WHOLE, OLDER_KEYS]);
  for (let count = 0; count < 2000; count++) {
    const config = normalizeConfig(damaged({ ...WHOLE, ...OLDER_KEYS }), 'DE');
    for (const path of misfits(config, WHOLE)) problems.add(path);
    const saved = JSON.stringify(config);
    expect(JSON.stringify(normalizeConfig(JSON.parse(saved), null))).toBe(saved);
  }
  expect([...problems]).toEqual([]);
});

/**
 * Makes copies in which values at any depth are missing, in each other's place, or replaced by other JSON. The seed
 * makes each run the same.
 */
function damager(sources: readonly unknown[]): (value: unknown) => unknown {
  let seed = 7;
  const random = (below: number) => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
    return Math.floor((seed / 2 ** 32) * below);
  };
  const odd = JSON.parse(
    '[null, true, false, -0, -1, 0.5, 1e999, "", " ", "x", [], {}, [[]], [null], {"__proto__": 1}]',
  );
  const parts = [...odd, ...sources.flatMap(partsOf)];
  return function damaged(value: unknown): unknown {
    if (random(15) === 0) return parts[random(parts.length)];
    if (Array.isArray(value)) return value.filter(() => random(15) > 0).map(damaged);
    if (typeof value !== 'object' || value === null) return value;
    const members = Object.entries(value).filter(() => random(15) > 0);
    return Object.fromEntries(members.map(([key, member]) => [key, damaged(member)]));
  };
}

function partsOf(value: unknown): readonly unknown[] {
  const members = typeof value === 'object' && value !== null ? Object.values(value) : [];
  return [value, ...members.flatMap(partsOf)];
}

const MAPS = new Set(['usbDtrByDevice', 'longMessageStations']);
const OPTIONAL = new Set(['mergeThreads']);
const NULLABLE = new Set([
  'packetLogDays',
  'trackDays',
  'coverageDays',
  'dashboard',
  'offAt',
  'lastUsedAt',
  'fixedLatitude',
  'fixedLongitude',
]);

/** The paths at which a value is of another kind than its model; the last entry of a list is the model of them all. */
function misfits(value: unknown, model: unknown, name = ''): readonly string[] {
  if (value === null && NULLABLE.has(name)) return [];
  if (typeof model !== 'object' || model === null) {
    return typeof value === typeof model && (typeof value !== 'number' || Number.isFinite(value)) ? [] : [name];
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value) !== Array.isArray(model)) return [name];
  const members = new Map(Object.entries(value));
  const isAlike = Array.isArray(model) || MAPS.has(name);
  const expected = isAlike
    ? [...members.keys()].map((key) => [key, Object.values(model).at(-1)])
    : Object.entries(model);
  return expected
    .filter(([key]) => members.has(key) || !OPTIONAL.has(key))
    .flatMap(([key, part]) => misfits(members.get(key), part, key).map((path) => `${name}.${path}`));
}

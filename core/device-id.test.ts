/*
 * Runs a small made-up database through the parser and checks the lookups against it. The entries
 * overlap on purpose, so that the cases show which pattern or code wins, and several are malformed
 * to show that the parser leaves them out. All lookup tests share the one parsed database, which
 * none of them changes.
 */
import { expect, test } from 'vitest';
import { describeDevice, looksLikeTocall, lookupMicEDevice, lookupTocall, parseDeviceIdDatabase } from './device-id';

/**
 * The blanks around the vendor and the empty os check that texts are trimmed and that empty ones
 * become null.
 */
const device = (model: string) => ({ vendor: ' Acme ', model, os: '', class: 'rig' });

const json = {
  meta: { generation_time: '2026-01-01' },
  tocalls: {
    'AP*': device('any'),
    'APX*': device('X family'),
    'APX1??': device('X100'),
    'APX1*': device('X1 family'),
    APX1Z: device('X1Z'),
    'APX1Q?': device('first'),
    'APX1?Q': device('second'),
    APRS: { vendor: 'Unknown', model: 'Unknown' },
    'APVR??': { vendor: 'unknown', model: 'IRLP' },
    '': device('no pattern'),
    APY: 'no device',
  },
  mice: { _7: device('HT7'), '_ ': device('HT8'), _: device('short'), _77: device('long') },
  micelegacy: {
    any: { prefix: '>', ...device('D7') },
    exact: { prefix: '>', suffix: '=', ...device('D72') },
    odd: { prefix: '>>', ...device('odd') },
  },
  classes: { rig: { shown: 'Mobile rig' }, ht: {} },
};
const database = parseDeviceIdDatabase(json)!;

// "APX1??" and "APX1*" both have four literals, so for APX100 the one without "*" wins. APX1A is
// too short for the first and falls to the second. APX1QQ fits two equal patterns, and the earlier
// entry stays.
test.each([
  [' apx100 ', 'X100'],
  ['APX1Z', 'X1Z'],
  ['APX1A', 'X1 family'],
  ['APX1QQ', 'first'],
  ['APX9', 'X family'],
  ['AP', 'any'],
  ['XYZ', undefined],
  ['', undefined],
])('"%s" is sent by the model %s', (call, model) => expect(lookupTocall(database, call)?.model).toBe(model));

// Legacy codes are tried first, so ">hello_7" is a D7 although it ends in "_7". "hello_" matches
// "_ " only once a blank has been added.
test.each([
  ['>hello=', 'D72', 'hello', '>='],
  ['>hello_7', 'D7', 'hello_7', '>'],
  ['>', 'D7', '', '>'],
  ['hello _7', 'HT7', 'hello', '_7'],
  ['hello_', 'HT8', 'hello', '_ '],
])('the Mic-E comment "%s" comes from the model %s', (text, model, comment, matched) => {
  expect(lookupMicEDevice(database, text)).toMatchObject({ info: { model, matched }, comment });
});

test('a comment without codes tells nothing', () => {
  for (const comment of ['', '7', 'hello']) expect(lookupMicEDevice(database, comment)).toBeNull();
});

test('a device is called by its maker and model, or else by its class', () => {
  const info = lookupTocall(database, 'APX1Z')!;
  expect(info).toEqual({
    vendor: 'Acme',
    model: 'X1Z',
    os: null,
    deviceClass: 'rig',
    className: 'Mobile rig',
    matched: 'APX1Z',
  });
  expect(describeDevice(info)).toBe('Acme X1Z');
  expect(describeDevice({ ...info, vendor: null })).toBe('X1Z');
  expect(describeDevice({ ...info, vendor: null, model: null })).toBe('Mobile rig');
  expect(database.classes.get('ht')).toEqual({ shown: 'ht', description: '' });
});

test('a device whose maker nobody knows is called by its model, and one that nobody knows at all stays unknown', () => {
  expect(describeDevice(lookupTocall(database, 'APVR30')!)).toBe('IRLP');
  // The exact entry beats "AP*", and its unknown names give null instead of a fall back to the
  // wider pattern.
  expect(lookupTocall(database, 'APRS')).toBeNull();
});

test('refuses what is no database', () => {
  // An array passes as a record but holds no entries, which is refused like a missing list.
  for (const value of [null, 'x', {}, { tocalls: [] }, { tocalls: { APX: 'x' } }])
    expect(parseDeviceIdDatabase(value)).toBeNull();
  expect(parseDeviceIdDatabase({ tocalls: { APX: {} } })).toMatchObject({
    generatedAt: null,
    micE: [],
    micELegacy: [],
  });
});

test('destination calls that may name a device', () => {
  expect(['apx', 'APX123', 'AP', 'APX1234', 'AP-1'].map(looksLikeTocall)).toEqual([true, true, false, false, false]);
});

/*
 * Checks how beacon profiles are repaired, migrated, compared and put into words. The cases derive
 * their profiles from one shared station profile by spreading changes over it, so a changed
 * default can shift several expectations at once. The expected texts are English and depend on the
 * language in force.
 */
import { describe, expect, test } from 'vitest';
import { normalizeChannels } from '../../links/channels/stored-channels';
import {
  beaconCommentText,
  beaconConflict,
  beaconProfileProblem,
  defaultBeaconProfile,
  describeBeaconProfile,
  describePhg,
  enableBeaconProfile,
  migrateBeaconRoute,
  newBeaconProfile,
  normalizeBeaconProfile,
  withPrimaryBeacon,
} from './beacon-profile';

const look = { symbolTable: '/', symbolCode: '-', path: ['WIDE1-1'] };
/**
 * Its one-hop path differs from the path that repaired and new profiles start with, which shows
 * where a result got its path.
 */
const station = defaultBeaconProfile(look);

describe('stored profiles', () => {
  test('the station beacon stays the station, whatever was stored under its id', () => {
    const stored = { id: 'primary', name: 'Mine', kind: 'object', callsign: 'N0CALL', objectName: 'NET', later: 1 };
    expect(normalizeBeaconProfile(stored)).toMatchObject({
      name: 'Station beacon',
      kind: 'position',
      callsign: '',
      objectName: '',
      later: 1,
    });
  });

  // The wrong type costs only that member: the numeric comment and the text "9" give way to
  // defaults, 2.9 is cut to 2, and the repeated "a" and the 5 drop out of `sendVia`.
  test('damaged members take their defaults, the rest is kept', () => {
    const stored = {
      id: 'beacon-2',
      comment: 7,
      positionAmbiguity: 2.9,
      sendVia: ['a', 'b', 'a', 5],
      smart: { slowRateSeconds: 60, fastRateSeconds: '9', later: 1 },
    };
    expect(normalizeBeaconProfile(stored)).toEqual({
      ...station,
      id: 'beacon-2',
      path: ['WIDE1-1', 'WIDE2-1'],
      positionAmbiguity: 2,
      sendVia: ['a', 'b'],
      smart: { ...station.smart, slowRateSeconds: 60, later: 1 },
    });
    // Anything but a record counts as an empty one, and so takes the station's id.
    expect(normalizeBeaconProfile(null).id).toBe('primary');
  });

  test('an old route becomes the channels that it stood for', () => {
    const channels = normalizeChannels([
      { id: 'aprs-is', type: 'aprs-is' },
      { id: 'usb-tnc', type: 'usb' },
    ]);
    // The station's `sendVia` is empty, which the migration needs: channels already chosen there
    // would win over the route.
    const migrated = (route: 'rf' | 'is', list = channels) => migrateBeaconRoute({ ...station, route }, list).sendVia;
    // With no channels to pick from, "rf" falls back to a fixed id, so the list doesn't end up
    // empty, which would mean every link.
    expect([migrated('rf'), migrated('is'), migrated('rf', [])]).toEqual([['usb-tnc'], ['aprs-is'], ['bt-tnc']]);
  });

  test('a list without the station beacon gains it, on air only when it was empty', () => {
    const other = newBeaconProfile([station]);
    expect(withPrimaryBeacon([], look)).toEqual([station]);
    expect(withPrimaryBeacon([other], look)).toEqual([{ ...station, enabled: false }, other]);
  });
});

// An offset is sent in tens of kHz: 600 becomes 060, and 4 rounds to 000 but keeps its sign. Tones
// lose their fraction. For 10368, the leading 103 turns into J and 68 stays; 470 has no letter, so
// 47088 is written in GHz, padded to seven characters. Without a readable frequency, tone and
// offset are dropped too.
test.each([
  ['146.94', '100', '-600', 'Net at 8', '146.940MHz T100 -060 Net at 8'],
  ['146,52', '88.5', '600', '', '146.520MHz T088 +060'],
  ['7.15', '', '4', 'x', '007.150MHz +000 x'],
  ['10368', '', '', '', 'J68.000MHz'],
  ['47088', '', '', '', '_47.088GHz'],
  ['abc', '88.5', '600', 'only this', 'only this'],
])('frequency "%s", tone "%s", offset "%s" and "%s" go out as "%s"', (frequency, tone, offsetKhz, comment, sent) => {
  expect(beaconCommentText({ ...station, frequency, tone, offsetKhz, comment })).toBe(sent);
});

test('a comment from elsewhere, longer than can be typed, does not go out whole', () => {
  // Each "é" takes two bytes in UTF-8, so 180 bytes hold 90.
  expect(beaconCommentText({ ...station, comment: 'é'.repeat(5000) })).toBe('é'.repeat(90));
});

test('two beacons of one identity: the second is told, and switching one on switches the other off', () => {
  // New profiles start switched off, and one that is off conflicts with nothing. Trimming and
  // upper case make "net " and "NET" the same object.
  const net = { ...newBeaconProfile([station]), kind: 'object', objectName: 'net ', enabled: true } as const;
  const same = { ...net, id: 'beacon-3', objectName: 'NET' };
  const list = [station, net, same];
  expect(beaconConflict(same, list, 'N0CALL')).toBe(net);
  expect(beaconConflict(station, list, 'N0CALL')).toBeUndefined();
  expect(enableBeaconProfile(list, 'beacon-3', 'N0CALL').map((profile) => profile.enabled)).toEqual([
    true,
    false,
    true,
  ]);
});

test('what lists say of a beacon, and what keeps it off the air', () => {
  expect(describeBeaconProfile(station, 'imperial')).toBe('position · smart rate · GPS');
  const fixed = { ...station, source: 'fixed', rateMode: 'fixed', positionAmbiguity: 1, sendVia: ['a'] } as const;
  expect(describeBeaconProfile(fixed, 'metric')).toBe(
    'position · every 10 min · fixed location · 200 m blur · 1 channel only',
  );
  expect(beaconProfileProblem(station)).toBeNull();
  expect(beaconProfileProblem(fixed)).toBe('Set the fixed location');
  // For 5132: 5 × 5 = 25 W, 10 × 2¹ = 20 ft or about 6 m, and 2 × 45 = 90°. A last digit of 8
  // means no direction.
  expect([describePhg('5132', 'metric'), describePhg('5138', 'imperial'), describePhg('513', 'metric')]).toEqual([
    '25 W · 6 m · 3 dBi · 90°',
    '25 W · 20 ft · 3 dBi · omni',
    null,
  ]);
});

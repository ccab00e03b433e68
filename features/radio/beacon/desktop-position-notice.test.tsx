/*
 * Checks which of the three notices a desktop shows for a mix of receiver status, beacon state,
 * position source and measured position. Each case feeds these through a configured station with
 * still devices, then looks for all three titles, so a wrong notice fails as surely as a missing
 * one. No timers are advanced, because a trouble that exists at the first render is shown at once.
 */
import { screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppEngine } from '../../../engine/app-engine';
import { Published } from '../../../seam/service';
import { showConfigured } from '../../../test/configured-station';
import { stillDevices } from '../../../test/still-devices';
import { defaultBeaconProfile } from '../../beacon/beacon-profile';
import { type GpsReceiverStatus, NO_DESKTOP_GPS } from '../../location/gps/gps-setting';
import { DesktopPositionNotice } from './desktop-position-notice';

// Stands in for the desktop host before each case and is removed after it, so that the global
// doesn't leak into other tests.
beforeEach(() => {
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const STATION = defaultBeaconProfile({ symbolTable: '/', symbolCode: '-', path: [] });
const MEASURED = { latitude: 48, longitude: 16, timestamp: 0, fresh: true };
const FIX: GpsReceiverStatus = {
  kind: 'fix',
  port: 'COM3',
  satellites: 9,
  hdop: 1,
  fixMode: '3d',
  accuracyM: 4,
  accuracyMeasured: true,
};
const MISSING = 'No position for the station beacon';
const WAITING = 'Waiting for the GPS receiver';
const RESTART = 'The GPS receiver has a fix. Turn Beaconing off and on again to use it.';

// The columns are the case's name, receiver status, beacon state, source of the station beacon,
// measured position and expected title. Without a title, none of the three may appear.
test.each<[string, GpsReceiverStatus, AppEngine['beacon']['kind'], 'gps' | 'fixed', typeof MEASURED | null, string?]>([
  ['neither receiver nor position', { kind: 'off' }, 'off', 'gps', null, MISSING],
  ['a position from the browser', { kind: 'off' }, 'off', 'gps', MEASURED],
  ['a position that is typed', { kind: 'off' }, 'off', 'fixed', null],
  ['beacons that were refused one', { kind: 'off' }, 'no-permission', 'fixed', MEASURED, MISSING],
  ['a receiver that looks for satellites', { kind: 'no-data', port: 'COM3' }, 'off', 'gps', MEASURED, WAITING],
  ['a receiver that nobody waits for', { kind: 'no-data', port: 'COM3' }, 'off', 'fixed', null],
  ['a fix', FIX, 'no-fix', 'gps', null],
  ['a fix that came after beacons were refused one', FIX, 'no-permission', 'gps', null, RESTART],
])('with %s', (_, status, kind, source, measured, text) => {
  // A port counts as chosen unless the receiver is off, and a null port leads the notice to its
  // branch without a receiver.
  const port = status.kind === 'off' ? null : 'COM3';
  const receiver = new Published({ setting: { ...NO_DESKTOP_GPS, port }, status });
  const place = new Published({ position: null, measured, home: null });
  const devices = { gps: { ...stillDevices.gps, receiver }, location: { place } };
  // The kind alone is enough here: none of the cases is running, and `beaconingKind` returns any
  // other kind without reading further fields.
  const beacon = { kind } as AppEngine['beacon'];
  showConfigured(<DesktopPositionNotice />, { beacons: [{ ...STATION, source }] }, { beacon }, devices);
  const shown = [MISSING, WAITING, RESTART].filter((title) => screen.queryByText(title));
  expect(shown).toEqual(text === undefined ? [] : [text]);
});

/*
 * Sets the two globals through which the host makes itself known, and checks what the helpers
 * derive from them.
 */
import { afterEach, expect, test } from 'vitest';
import {
  describeKeyStore,
  desktopBundleId,
  desktopOs,
  desktopOsName,
  invoke,
  isDesktop,
  listen,
  trayMessageKey,
} from './desktop';

// The helpers read the globals at each call, so a value left behind would reach the next test.
afterEach(() => {
  globalThis.__APRS_DESKTOP__ = undefined;
  globalThis.__APRS_BRIDGE__ = undefined;
});

// Only an object whose "os" is a string counts as a host. With no bridge set, both functions
// reject rather than throw, because they are async.
test.each([undefined, null, 'linux', {}, { os: 7 }])('%j is no host', async (info) => {
  globalThis.__APRS_DESKTOP__ = info;
  expect([isDesktop(), desktopOs(), desktopOsName(), desktopBundleId(), describeKeyStore()]).toEqual([
    false,
    null,
    null,
    null,
    null,
  ]);
  await expect(invoke('serial_list')).rejects.toThrow(/^not inside the desktop app/);
  await expect(listen('serial-data', () => {})).rejects.toThrow(/^not inside the desktop app/);
});

// An id counts only for a bundle that isn't built in, and an empty id counts as none.
test.each([
  [null, null],
  [{ builtIn: true, id: 'b7' }, null],
  [{ builtIn: false }, null],
  [{ builtIn: false, id: '' }, null],
  [{ builtIn: false, id: 'b7' }, 'b7'],
])('the bundle %j has the id %j', (bundle, id) => {
  globalThis.__APRS_DESKTOP__ = { os: 'macos', keyStore: 'keychain', bundle, version: '1', cw: false };
  expect(desktopBundleId()).toBe(id);
});

test('macOS has a menu bar where the others have a tray', () => {
  globalThis.__APRS_DESKTOP__ = { os: 'macos' };
  expect(trayMessageKey('about.tray')).toBe('about.tray.mac');
  globalThis.__APRS_DESKTOP__ = { os: 'windows' };
  expect(trayMessageKey('about.tray')).toBe('about.tray');
});

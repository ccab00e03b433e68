/*
 * Checks how much of an address reaches the log, and which addresses go over the desktop bridge
 * rather than to the native opener. The log and the opener are mocks.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { linkSite, openExternal } from './external-links';

/**
 * Vitest lifts vi.mock above the imports, so what its factories use has to be made by vi.hoisted,
 * which is lifted too.
 */
const log = vi.hoisted(() => vi.fn());
const open = vi.hoisted(() => vi.fn());
vi.mock('../../foundation/logs/app-log', () => ({ noteApp: log }));
vi.mock('../../native/link-opener', () => ({ linkOpener: { open } }));
afterEach(() => void vi.unstubAllGlobals());

test.each([
  ['https://forum.example:8443/t/1?user=N0CALL', 'https://forum.example:8443'],
  ['MailTo:op@example.org', 'mailto'],
  ['no address', 'an unreadable address'],
])('the log tells "%s" as "%s"', (address, site) => expect(linkSite(address)).toBe(site));

test('a link that will not open is logged without the address, and nobody hears of it', async () => {
  const address = 'https://example.org/search?q=N0CALL';
  open.mockRejectedValueOnce(new Error(`no app for ${address}`));
  await openExternal(address);
  expect(log).toHaveBeenCalledWith('app', 'link not opened: https://example.org: no app for https://example.org');
});

test('the desktop host opens web and mail addresses, and nothing else', async () => {
  const invoke = vi.fn(async () => null);
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
  vi.stubGlobal('__APRS_BRIDGE__', { invoke });
  await openExternal('mailto:op@example.org');
  expect(invoke).toHaveBeenCalledWith('plugin:opener|open_url', { url: 'mailto:op@example.org' });
  // Forgets the call from the test above: the mail address then accounts for the one bridge call,
  // the file address for the one native call.
  open.mockClear();
  await openExternal('file:///etc/passwd');
  expect([invoke.mock.calls.length, open.mock.calls.length]).toEqual([1, 1]);
});

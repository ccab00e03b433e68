/*
 * Runs a station and a window in one process and checks what passes between them once
 * `followStation` has joined them. Each side has its own copies of the modules, so what one side
 * holds in memory doesn't show up on the other by itself. Alerts and links travel to the window;
 * log lines, crashes and the state of being in front travel to the station.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { SharedServices } from '../engine/shared-services';
import { type AttachedWindow, attachWindow } from '../test/attached-window';

const data = mkdtempSync(join(tmpdir(), 'quilvane-window-'));
let attached: AttachedWindow<SharedServices>;

// Set before the tests import the modules dynamically, so that those which read the environment
// while loading find these values.
beforeAll(() => {
  process.env.QUILVANE_DATA = data;
  vi.stubEnv('EXPO_PUBLIC_FORUM_ORIGIN', 'https://forum.example');
});
afterAll(async () => {
  // Comes before the folder is deleted, since both sides keep their files there.
  await attached.close();
  rmSync(data, { recursive: true });
  delete process.env.QUILVANE_DATA;
  vi.unstubAllEnvs();
});

/** Station and window have each their own modules, as in two runtimes. */
async function loadStation() {
  const { sharedServices } = await import('../engine/shared-services');
  const [flags, alerts, forum, { forumLinks }, { readAppLog }, { queuedCrashes }, { appFront }] = await Promise.all([
    import('../foundation/remote/feature-flags'),
    import('../foundation/remote/service-alerts'),
    import('../foundation/remote/forum-handoff'),
    import('../foundation/remote/forum-links'),
    import('../foundation/logs/app-log'),
    import('../foundation/reports/crash-reports'),
    import('../native/app-front'),
  ]);
  return { sharedServices, ...flags, ...alerts, ...forum, forumLinks, readAppLog, queuedCrashes, appFront };
}

async function loadWindow() {
  const { followStation } = await import('./follow-station');
  const [flags, alerts, forum, { forumLinks }, { noteApp }, { captureCrash }, { trackScreen }, { appFront }] =
    await Promise.all([
      import('../foundation/remote/feature-flags'),
      import('../foundation/remote/service-alerts'),
      import('../foundation/remote/forum-handoff'),
      import('../foundation/remote/forum-links'),
      import('../foundation/logs/app-log'),
      import('../foundation/reports/crash-reports'),
      import('../foundation/reports/analytics'),
      import('../native/app-front'),
    ]);
  return { followStation, ...flags, ...alerts, ...forum, forumLinks, noteApp, captureCrash, trackScreen, appFront };
}

test('a window and its station have the same flags and notices, one log and one crash queue', async () => {
  const station = await loadStation();
  // Without this the imports for the window would return the station's own instances, and the
  // checks below would prove nothing.
  vi.resetModules();
  const window = await loadWindow();
  // Noted before the window attaches, so the window has to get it as something already there. The
  // links further down are published afterwards and have to arrive as a change.
  station.noteAlertAnswer({ alerts: [{ id: 7, rev: 1, place: 'service:winlink', text: 'Down until noon' }] });
  attached = await attachWindow(station.sharedServices);
  window.followStation(attached);
  const links = new Map([['help', 'https://forum.example/help']]);
  station.forumLinks.publish(links);

  // Both keep their files in one folder here, so the station reads its own before the window has any.
  expect(station.queuedCrashes()).toEqual([]);
  // '7.1' is made of the alert's id 7 and its revision 1.
  expect(window.describeServiceAlerts()).toBe('1 listed: 7.1 service:winlink');
  window.closeAlert(station.ownAlerts.get().alerts[0]!);
  window.appFront.hostSays(true);
  window.noteApp('map', 'opened');
  window.trackScreen('/map');
  window.captureCrash(new Error('in a window'), 'nonfatal', { where: 'map.open' });

  // What the window reports arrives some time later, so the checks on the station's side wait for
  // the crash first.
  await vi.waitFor(() => expect(station.queuedCrashes()).toHaveLength(1));
  expect(station.queuedCrashes()[0]).toMatchObject({
    errorMessage: 'in a window',
    context: { where: 'map.open', window: expect.any(String) },
    breadcrumbs: [{ c: 'nav', m: '/map' }],
  });
  // Leaves out the first 24 characters of each line and compares the rest, in order. The visit to
  // '/map' has no line here; it is found among the crash's breadcrumbs above.
  expect(station.readAppLog().map((line) => line.slice(24))).toEqual([
    expect.stringContaining('listed by the server'),
    expect.stringContaining('closed here'),
    'map     opened',
    'app     Error (map.open): in a window',
  ]);
  expect(station.appFront.isInFront()).toBe(true);
  expect(existsSync(join(data, 'documents', 'page-language.json'))).toBe(true);
  expect(window.forumLinks.get()).toEqual(links);
  await vi.waitFor(() => expect(window.describeServiceAlerts()).toMatch('(closed)'));

  // Only the station knows that somebody is signed in. It has no back-end to ask here.
  station.setForumHandoffSignedIn(true);
  station.setForumHandoffAuth(() => ({}));
  // The sign-in was set on the station alone, yet the question is put to the window. The reason in
  // the answer is that of a station that tried to ask its server.
  const asked = window.askForumHandoff('https://forum.example/help');
  expect(await asked).toEqual({ kind: 'plain', why: 'the server could not be reached' });
});

/*
 * Sends notifications through the app's own layer, the lent host commands and a fake desktop on
 * D-Bus, and follows clicks back to the waiting tap. The two tests share one desktop, one set of
 * commands and one openPage mock, so the second builds on what the first left behind. The first
 * covers a desktop that is there, the second one that goes and comes back.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { desktopNotificationsShim } from '../../engine/notifications/desktop-back-end';
import { createNotifications } from '../../engine/notifications/notifications';
import { notificationTaps } from '../../engine/notifications/taps';
import { listen } from '../../foundation/desktop';
import { HAS_DBUS } from '../../test/dbus-daemon';
import { FakeDesktop } from '../../test/fake-desktop';
import { lendHostCommands } from '../../test/host-bridge';
import { notificationCommands } from './notifications';

/**
 * Stands for bringing up the station's page. It records the activation token it was called with.
 */
const openPage = vi.fn(async (_activationToken: string | null) => {});

describe.skipIf(!HAS_DBUS || process.platform !== 'linux')('notifications, where there is a D-Bus', () => {
  const desktop = new FakeDesktop();
  let takeBack: () => Promise<void>;
  beforeAll(async () => {
    await desktop.start();
    takeBack = lendHostCommands((emit) => {
      const group = notificationCommands(emit, openPage);
      globalThis.__APRS_DESKTOP__ = {
        os: 'linux',
        // A getter, because the answer changes when the desktop comes or goes. A plain value would
        // stay at what it was when the commands were lent.
        get notices() {
          return group.shownBy();
        },
      };
      return group;
    });
  });
  afterAll(async () => {
    await takeBack();
    globalThis.__APRS_DESKTOP__ = undefined;
    await desktop.stop();
  });

  test('the desktop shows a notification at once, and a click on it leads to its thread', async () => {
    const notifications = createNotifications(desktopNotificationsShim());
    // Without focus, a click also has to ask for the page to be opened.
    const taps = notificationTaps(notifications, { hasFocus: () => false });
    expect(await notifications.requestNotificationPermission()).toBe(true);
    // The body holds markup, an ampersand and a zero byte. The first two must arrive escaped, so
    // that they show as text, and the zero byte must be gone.
    await notifications.notifyBackgroundMessage('Q1ABC', 'see <a href="x">this</a> & that\0', 'direct:Q1ABC');
    await notifications.notifyBackgroundMessage('Q2ABC', 'hello', 'direct:Q2ABC');
    expect(desktop.shown).toEqual([
      { title: 'Q1ABC', body: 'see &lt;a href="x"&gt;this&lt;/a&gt; &amp; that' },
      { title: 'Q2ABC', body: 'hello' },
    ]);

    // The older of two notifications is clicked, which shows that each keeps its own thread.
    desktop.click(0);
    await vi.waitFor(() => expect(taps.waiting.get()?.tap).toEqual({ threadId: 'direct:Q1ABC', route: null }));
    expect(openPage.mock.calls).toEqual([['click-0']]);
    const { id } = taps.waiting.get()!;
    // A tap can be taken once; the second attempt gets false, so one click can't lead to the
    // thread twice.
    expect([await taps.take(id), await taps.take(id)]).toEqual([true, false]);
  });

  test('without a desktop the windows show it, and the desktop again when somebody has logged in', async () => {
    const shownByWindows: unknown[] = [];
    // The way round the desktop: the host emits this event with the notice when the desktop could
    // not show it.
    await listen('notification-to-show', (notice) => shownByWindows.push(notice));
    const notifications = createNotifications(desktopNotificationsShim());
    await desktop.logOut();
    await notifications.notifyBackgroundMessage('Q3ABC', 'anybody?');
    await notifications.notifyBackgroundMessage('Q3ABC', 'hello?');
    expect(shownByWindows).toMatchObject([{ body: 'anybody?' }, { title: 'Q3ABC', body: 'hello?' }]);
    expect(await notifications.requestNotificationPermission()).toBe(false);
    await desktop.logIn();
    // Nobody asks for the permission again first: each notification tries the desktop anew, so
    // this one finds it by itself.
    await notifications.notifyBackgroundMessage('Q3ABC', 'good morning');
    expect(desktop.shown.at(-1)).toEqual({ title: 'Q3ABC', body: 'good morning' });

    desktop.click(desktop.shown.length - 1);
    // Two calls in all, as the click in the first test counts too.
    await vi.waitFor(() => expect(openPage).toHaveBeenCalledTimes(2));
  });
});

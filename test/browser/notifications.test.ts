/*
 * Checks in a real browser how notifications are shown and where a click on them leads. The app's
 * modules run in a small served page that puts them on globalThis, where the callbacks given to
 * evaluate reach them. Most steps go through the service worker: a page shows a notification,
 * click() sends the event inside the worker, and the tap is read from the taps list of a page. The
 * last test takes the other way, in which a desktop host sends a notice to the window and hears of
 * the click.
 */
import type { Browser, BrowserContext, Page, Worker } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Notifications, NotificationTap } from '../../engine/notifications/api';
import type { TabLock } from '../../native/tab-lock/api';
import { openBrowser } from './browser';
import { type ModulePage, serveModules } from './module-page';

declare global {
  var notifications: Notifications;
  var taps: NotificationTap[];
  var showStationNotices: () => void;
  var holdTabLock: TabLock['holdTabLock'];
  var tabLockState: TabLock['tabLockState'];
  var onTabLockChange: TabLock['onTabLockChange'];
}

/**
 * The tap listener is registered while the module loads, so a page that opens after the click
 * still records a tap that was kept for it.
 */
const PAGE = `
  import { createNotifications } from './engine/notifications/notifications';
  import { loadNotifications } from './engine/notifications/platform';
  import { showStationNotices } from './engine/notifications/window-notices';
  import { holdTabLock, onTabLockChange, tabLockState } from './native/tab-lock';
  // Nobody looks at this page.
  document.hasFocus = () => false;
  globalThis.taps = [];
  globalThis.notifications = createNotifications(loadNotifications());
  notifications.onNotificationTap((tap) => taps.push(tap));
  Object.assign(globalThis, { showStationNotices, holdTabLock, tabLockState, onTabLockChange });
`;

let browser: Browser;
let served: ModulePage;
/**
 * One context for the tests of the worker, because pages share a service worker and its
 * notifications only within a context. The permission is granted here, so no prompt appears.
 */
let context: BrowserContext;

beforeAll(async () => {
  [browser, served] = await Promise.all([
    openBrowser(),
    serveModules(PAGE, { sw: 'public/sw.js', 'map-cache': 'public/map-cache.js' }),
  ]);
  context = await browser.newContext({ permissions: ['notifications'] });
});
afterAll(async () => {
  await browser.close();
  served.stop();
});

async function open(): Promise<Page> {
  const page = await context.newPage();
  await page.goto(served.address);
  // Callbacks use these globals by their bare names and would throw a ReferenceError if they ran
  // before the module.
  await page.waitForFunction(() => 'notifications' in globalThis);
  return page;
}

/** As the browser does it when the user clicks; only that it lets a script open or focus no window. */
function click(worker: Worker): Promise<void> {
  return worker.evaluate(async () => {
    const { registration } = globalThis as unknown as { readonly registration: ServiceWorkerRegistration };
    // Takes the first notification listed, so at least one must be showing.
    const [notification] = await registration.getNotifications();
    const click = Reflect.construct(Reflect.get(globalThis, 'NotificationEvent'), [
      'notificationclick',
      { notification },
    ]);
    globalThis.dispatchEvent(click as Event);
  });
}

test('a page tells of a message while nobody looks, and a click leads there, also after the page was closed', async () => {
  const page = await open();
  // The text also makes the thread id: "one" is told in thread direct:one, which the tap must then
  // carry.
  const tell = (page: Page, text: string) =>
    page.evaluate(async (text) => {
      await notifications.notifyBackgroundMessage('Q1ABC', text, `direct:${text}`);
      const shown = await (await navigator.serviceWorker.ready).getNotifications();
      return shown.map(({ title, body }) => `${title}: ${body}`);
    }, text);
  expect(await tell(page, 'one')).toEqual(['Q1ABC: one']);
  const [worker] = context.serviceWorkers();
  await click(worker!);
  await page.waitForFunction(() => taps.length > 0);
  expect(await page.evaluate(() => taps)).toEqual([{ threadId: 'direct:one', route: null }]);

  await tell(page, 'two');
  // With its page closed, no window can take the tap, so it has to wait for the next one. As
  // click() takes the first notification, "direct:two" also shows that "one" has left the list.
  await page.close();
  await click(worker!);
  const next = await open();
  await next.waitForFunction(() => taps.length > 0);
  expect(await next.evaluate(() => taps)).toEqual([{ threadId: 'direct:two', route: null }]);
});

test('two emergencies of one moment are both told, and a click goes to the tab that runs the station', async () => {
  const station = await open();
  // The station must hold the lock before the other tab asks for it, or the roles could be
  // reversed.
  await station.evaluate(() => holdTabLock(async () => {}));
  const other = await open();
  await other.evaluate(() => {
    void holdTabLock(async () => {});
    // Goes on only when this tab knows that the lock is held elsewhere. Its own request is not
    // awaited, since it may stay open as long as the station has the lock.
    return new Promise<void>((elsewhere) => {
      onTabLockChange(() => tabLockState() === 'elsewhere' && elsewhere());
    });
  });
  const shown = await station.evaluate(async () => {
    // Both calls start before either has finished. A count of 1 would mean that one notification
    // had replaced the other.
    await Promise.all(['Q1ABC', 'Q2ABC'].map((callsign) => notifications.notifyEmergency(callsign)));
    return (await (await navigator.serviceWorker.ready).getNotifications()).length;
  });
  expect(shown).toBe(2);
  const [worker] = context.serviceWorkers();
  await click(worker!);
  // Polls by timer, because the default waits for animation frames, which a tab behind another may
  // not get.
  await station.waitForFunction(() => taps.length > 0, null, { polling: 100 });
  expect(await other.evaluate(() => taps)).toEqual([]);
});

test('a window shows what its host can’t get the system to show, and tells the host of the click', async () => {
  const page = await open();
  const clicks = await page.evaluate(async () => {
    const clicks: unknown[] = [];
    // Plays the host: what is dispatched here reaches the handler given to listen, with the detail
    // as its argument.
    const host = new EventTarget();
    globalThis.__APRS_DESKTOP__ = { os: 'macos', notices: 'windows' };
    globalThis.__APRS_BRIDGE__ = {
      invoke: async (command, args) => clicks.push([command, args]),
      listen: async (event, handler) => {
        host.addEventListener(event, (shown) => handler((shown as CustomEvent).detail));
        return () => {};
      },
    };
    const shown: Notification[] = [];
    // Still shows real notifications, but keeps each one so that the test can read it and call its
    // onclick.
    globalThis.Notification = class extends Notification {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options);
        shown.push(this);
      }
    };
    showStationNotices();
    // The identifier in this string becomes the tag, and the click must hand the same string back
    // to the host unchanged.
    const data = JSON.stringify({ identifier: 'message:1', data: { threadId: 'direct:Q1ABC' } });
    const detail = { title: 'Q1ABC', body: 'hello', data };
    host.dispatchEvent(new CustomEvent('notification-to-show', { detail }));
    clicks.push([shown[0]?.title, shown[0]?.body, shown[0]?.tag]);
    shown[0]?.onclick?.(new Event('click'));
    return clicks;
  });
  expect(clicks).toEqual([
    ['Q1ABC', 'hello', 'message:1'],
    ['notification_clicked', { data: '{"identifier":"message:1","data":{"threadId":"direct:Q1ABC"}}' }],
  ]);
});

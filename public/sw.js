// The page's service worker. It shows notifications also while the page sleeps, and brings the page back on a click.

const READY = 'aprs-notify-ready';
const CLICK = 'aprs-notify-click';

/** The click that has opened a page, until that page can listen. */
let unheard = null;

self.addEventListener('install', () => self.skipWaiting());
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

self.addEventListener('notificationclick', (event) => {
  const { notification, action } = event;
  notification.close();
  const { identifier, data } = notification.data ?? {};
  event.waitUntil(tell({ type: CLICK, action, identifier, data, opened: false }));
});

self.addEventListener('message', ({ data, source }) => {
  if (data?.type !== READY || !unheard) return;
  source.postMessage({ ...unheard, opened: true });
  unheard = null;
});

async function tell(click) {
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const page =
    pages.find(({ focused }) => focused) ??
    pages.find(({ visibilityState }) => visibilityState === 'visible') ??
    pages[0];
  if (page) {
    page.postMessage(click);
    // A button does its work without the page.
    if (!click.action) await page.focus();
    return;
  }
  unheard = click;
  await self.clients.openWindow('/');
}

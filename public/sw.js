// The page's service worker. It shows notifications also while the page sleeps, and brings the page back on a click.
// It also keeps what the map has read.

importScripts('/map-cache.js');

const READY = 'aprs-notify-ready';
const CLICK = 'aprs-notify-click';
/** A browser lets a click bring a page to the front for a second at most. */
const ANSWER_MS = 500;

/** The last click that no page has taken, until one can listen. */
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
  unheard = click;
  const taker = await takerOf(click, pages);
  if (pages.length === 0) await self.clients.openWindow('/');
  // A button does its work without the page.
  else if (!click.action) await (taker ?? pages[0]).focus();
}

/** Of several tabs one runs the station, and only that one answers. A page that is still loading can't yet. */
function takerOf(click, pages) {
  return new Promise((found) => {
    for (const page of pages) {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        unheard = null;
        found(page);
      };
      page.postMessage(click, [port2]);
    }
    setTimeout(() => found(null), pages.length > 0 ? ANSWER_MS : 0);
  });
}

/** The page's service worker: it shows notifications, and keeps what the map has read. */
export const NOTIFY_WORKER_URL = '/sw.js';

// What pages have read of the map files, kept up to the limit that the user has chosen, so that the map draws without a
// network. Part of the page's service worker.

{
  const REQUEST = 'aprs-map-cache';
  const EVENT = 'aprs-map-cache-event';
  const MB = 1024 * 1024;
  /** A page asks for fewer bytes than a file's header only to learn whether the server is there. */
  const HEADER_BYTES = 127;
  /** Erasing a little more than needed spares every next piece from erasing again. */
  const AFTER_EVICTION = 0.9;
  const USE_NOTED_MS = 60_000;
  /** So long a server may take to begin its answer, and is left alone when it doesn't. */
  const PATIENCE_MS = 8000;
  const PAUSE_MS = 30_000;

  // The bytes lie apart from what is known of them: the oldest are found without reading any.
  let opened = null;
  /** Bytes held; null until they were counted. */
  let held = null;
  let restsUntil = 0;

  self.addEventListener('fetch', (event) => {
    const piece = pieceOf(event.request);
    if (piece) event.respondWith(answer(event, piece));
  });

  self.addEventListener('message', (event) => {
    const { type, op, mb } = event.data ?? {};
    if (type !== REQUEST) return;
    const [port] = event.ports;
    const done = Promise.resolve(OPERATIONS[op]?.(mb) ?? Promise.reject(new Error(`no operation "${op}"`)))
      .then((facts) => port.postMessage({ ok: true, ...facts }))
      .catch((error) => port.postMessage({ ok: false, error: error?.message ?? String(error) }));
    event.waitUntil(done);
  });

  const OPERATIONS = {
    async limit(mb) {
      const previousMb = await limitMb();
      await within(['settings'], 'readwrite', ({ settings }) => settings.put(mb, 'limitMb'));
      const freed = await evict(mb * MB);
      return { mb, freed, ...(previousMb !== undefined && { previousMb }) };
    },
    clear: async () => ({ freed: await evict(0) }),
    measure: async () => ({ bytes: await count() }),
  };

  /** A piece of a map file that lies elsewhere. Those beside the page need no copy. */
  function pieceOf({ method, url, headers }) {
    const [range, from, to] = /^bytes=(\d+)-(\d+)$/.exec(headers.get('range') ?? '') ?? [];
    const { pathname, origin } = new URL(url);
    const isMapFile = pathname.endsWith('.pmtiles') && origin !== self.location.origin;
    if (method !== 'GET' || !range || !isMapFile || (from === '0' && Number(to) < HEADER_BYTES)) return null;
    return { key: `${url} ${range}`, file: url };
  }

  async function answer(event, piece) {
    // The map reloads a piece when the file has changed under it.
    const found = event.request.cache === 'reload' ? null : await find(piece.key).catch(() => null);
    if (found) return found;
    if (Date.now() < restsUntil) return new Response(null, { status: 204 });
    const response = await patiently(event.request);
    if (response.status === 206) event.waitUntil(keep(piece, response.clone()).catch((error) => refuse(error)));
    return response;
  }

  /** Without a network the map doesn't wait at each of its tiles. */
  async function patiently(request) {
    const canceller = new AbortController();
    const giveUp = () => canceller.abort();
    const timer = setTimeout(giveUp, PATIENCE_MS);
    request.signal.addEventListener('abort', giveUp);
    try {
      return await fetch(request, { signal: canceller.signal });
    } catch (error) {
      if (!request.signal.aborted) restsUntil = Date.now() + PAUSE_MS;
      throw error;
    } finally {
      clearTimeout(timer);
    }
  }

  async function find(key) {
    const [fact, bytes] = await within(['facts', 'pieces'], 'readonly', ({ facts, pieces }) =>
      Promise.all([asked(facts.get(key)), asked(pieces.get(key))]),
    );
    if (!fact || !bytes) return null;
    const used = Date.now();
    if (used - fact.used > USE_NOTED_MS) {
      // A full disk doesn't take this, and what it holds can be read all the same.
      await within(['facts'], 'readwrite', ({ facts }) => facts.put({ ...fact, used })).catch(() => {});
    }
    return new Response(bytes, { status: 206, headers: fact.headers });
  }

  async function keep({ key, file }, response) {
    const limit = ((await limitMb()) ?? 0) * MB;
    if (limit === 0) return;
    // The map no longer wants a piece that has moved out of view.
    const bytes = await response.arrayBuffer().catch(() => null);
    if (!bytes) return;
    const etag = response.headers.get('etag');
    await dropOtherVersions(file, etag);
    await count();
    const headers = [...response.headers].filter(([name]) => name !== 'content-encoding');
    const fact = { key, file, etag, headers, bytes: bytes.byteLength, used: Date.now() };
    await within(['facts', 'pieces'], 'readwrite', async ({ facts, pieces }) => {
      const before = await asked(facts.get(key));
      facts.put(fact);
      pieces.put(bytes, key);
      held += fact.bytes - (before?.bytes ?? 0);
    });
    if (held <= limit) return;
    const freed = await evict(limit * AFTER_EVICTION);
    await tell({ event: 'evicted', limitMb: limit / MB, freed });
  }

  /** The browser's storage is full before the limit is reached. */
  async function refuse(error) {
    // Counted anew: what was being written isn't there.
    held = null;
    const isFull = error?.name === 'QuotaExceededError';
    const freed = isFull ? await evict((await count()) * AFTER_EVICTION).catch(() => 0) : 0;
    await tell({ event: 'refused', reason: error?.name ?? String(error), freed, bytes: await count().catch(() => 0) });
  }

  /** Pieces of two versions of a file don't fit together. */
  async function dropOtherVersions(file, etag) {
    if (!etag) return;
    const one = await within(['facts'], 'readonly', ({ facts }) => asked(facts.index('file').get(file)));
    if (!one?.etag || one.etag === etag) return;
    const freed = await erase('file', IDBKeyRange.only(file), () => true);
    await tell({ event: 'replaced', freed });
  }

  /** Erases what was not looked at for longest until so many bytes are left; answers how many went. */
  async function evict(bytesLeft) {
    await count();
    return erase('used', null, () => held > bytesLeft);
  }

  async function erase(index, range, isMore) {
    let freed = 0;
    await within(['facts', 'pieces'], 'readwrite', async ({ facts, pieces }) => {
      const request = facts.index(index).openCursor(range);
      for (let cursor = await asked(request); cursor && isMore(); cursor = await asked(request)) {
        freed += cursor.value.bytes;
        held -= cursor.value.bytes;
        pieces.delete(cursor.primaryKey);
        cursor.delete();
        cursor.continue();
      }
    });
    return freed;
  }

  async function count() {
    if (held === null) {
      const all = await within(['facts'], 'readonly', ({ facts }) => asked(facts.getAll()));
      held ??= all.reduce((sum, { bytes }) => sum + bytes, 0);
    }
    return held;
  }

  const limitMb = () => within(['settings'], 'readonly', ({ settings }) => asked(settings.get('limitMb')));

  async function tell(event) {
    const pages = await self.clients.matchAll({ type: 'window' });
    // One page writes it into the log.
    pages[0]?.postMessage({ type: EVENT, ...event });
  }

  /** Resolves with the work's answer once all that it wrote is kept. */
  async function within(stores, mode, work) {
    opened ??= open();
    const transaction = (await opened).transaction(stores, mode);
    const kept = new Promise((done, failed) => {
      transaction.oncomplete = done;
      transaction.onabort = () => failed(transaction.error);
    });
    const answer = await Promise.all([
      work(Object.fromEntries(stores.map((name) => [name, transaction.objectStore(name)]))),
      kept,
    ]);
    return answer[0];
  }

  function open() {
    const request = indexedDB.open('map-cache', 1);
    request.onupgradeneeded = () => {
      const facts = request.result.createObjectStore('facts', { keyPath: 'key' });
      facts.createIndex('used', 'used');
      facts.createIndex('file', 'file');
      request.result.createObjectStore('pieces');
      request.result.createObjectStore('settings');
    };
    return asked(request)
      .then((database) => {
        // The browser closes it when the disk fails, and when the user clears the site's data.
        database.onclose = () => {
          opened = null;
          held = null;
        };
        return database;
      })
      .catch((error) => {
        opened = null;
        throw error;
      });
  }

  function asked(request) {
    return new Promise((done, failed) => {
      request.onsuccess = () => done(request.result);
      request.onerror = () => failed(request.error);
    });
  }
}

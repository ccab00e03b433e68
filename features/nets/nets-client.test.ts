/*
 * Runs the nets client against a fake back-end, from the request it sends to the answer it makes
 * of the reply, and checks what is kept on the device. The back-end, its record of requests and
 * the saved list are shared by the tests. The first test therefore has to stay first: it expects
 * no request so far and nothing in the cache.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../../test/fake-back-end';
import { FakeNets } from '../../test/fake-nets';
import { keepNetDraft, lastCheckInWords, netDraft, rememberCheckInWords } from './check-ins/kept-words';
import { cachedNets, doorsLeftOutLine, fetchNetCheck, refreshNets } from './nets-client';
import { refreshRoomHistory } from './room/room-client';

/**
 * Mock factories are lifted above the imports, so the object they use has to be hoisted with them.
 * The factory copies the real settings into this same object and returns it, which lets beforeAll
 * put in the address of the started back-end afterwards.
 */
const settings = vi.hoisted(() => ({ API_BASE_URL: '' }));
vi.mock('../../foundation/build-settings', async (original) =>
  Object.assign(settings, { ...(await original<object>()) }),
);

const backEnd = new FakeBackEnd();
let nets: FakeNets;
beforeAll(async () => {
  await backEnd.start();
  settings.API_BASE_URL = backEnd.url;
  nets = new FakeNets(backEnd, Date.now());
});
afterAll(() => backEnd.stop());
const auth = async () => ({ authorization: 'Bearer token' });

// Without credentials the client gives up before it sends anything, hence the zero requests.
test('the list of nets is kept for when it cannot be read', async () => {
  expect(await refreshNets(async () => null)).toEqual({ kind: 'failed', reason: 'unreachable', cached: null });
  expect(backEnd.requests).toHaveLength(0);
  const fresh = await refreshNets(auth);
  const list = fresh.kind === 'ok' ? fresh.list : null;
  expect(list?.nets.map(({ slug }) => slug)).toEqual(['hikers', 'aprsthursday', 'harbour-watch', 'repeater-talk']);
  expect(backEnd.requests[0]?.headers).toMatchObject({ authorization: 'Bearer token' });

  // A 503 means off only if its body says enabled: false. An answer of 200 that the reader can't
  // make sense of counts as unreachable, just like a broken connection.
  for (const [reply, reason] of [
    [{ status: 503, body: { enabled: false } }, 'off'],
    [{ status: 503 }, 'unavailable'],
    [{ status: 500 }, 'unreachable'],
    [{ body: { fetchedAt: 'never' } }, 'unreachable'],
    ['break', 'unreachable'],
  ] as const) {
    backEnd.reply('/api/nets', reply);
    expect(await refreshNets(auth)).toEqual({ kind: 'failed', reason, cached: list });
  }
  // The failed replies, the unreadable one among them, have not overwritten the list saved by the
  // one good answer.
  expect(await cachedNets()).toEqual(list);
});

// The call is trimmed and put in upper case before it is sent, so ' n1call-9' finds N1CALL-9.
test('a check-in is asked for by callsign', async () => {
  nets.checkedIn.push({ callsign: 'N1CALL-9', at: Date.now(), words: 'Hello' });
  expect(await fetchNetCheck(auth, 'hikers', ' n1call-9')).toMatchObject({ kind: 'ok', value: { kind: 'yes' } });
  expect(await fetchNetCheck(auth, 'no net', 'N1CALL')).toEqual({ kind: 'failed', reason: 'not-found' });
});

// The second call still gets the posts, but from what the first one fetched, as the single request
// shows.
test('a room asks at most once a minute', async () => {
  nets.posts.push({ at: Date.now(), from: 'K1ABC', text: 'Hello' });
  for (const _ of [1, 2]) {
    expect((await refreshRoomHistory(auth, 'hikers', null))?.posts).toMatchObject([{ from: 'K1ABC', text: 'Hello' }]);
  }
  expect(backEnd.to('/api/rooms/HIKERS/posts')).toHaveLength(1);
});

// Writing net-0 again makes it the newest of the 50, so the 51st net pushes out net-1 instead.
// Words are cut to 200 characters. A draft is dropped by keeping null.
test('the words of the last 50 nets are kept', () => {
  for (let n = 0; n < 50; n++) rememberCheckInWords(`net-${n}`, 'x'.repeat(250));
  rememberCheckInWords('net-0', 'again');
  rememberCheckInWords('one-more', 'hello');
  expect(lastCheckInWords('net-0')).toBe('again');
  expect(lastCheckInWords('net-1')).toBeNull();
  expect(lastCheckInWords('net-2')).toBe('x'.repeat(200));

  keepNetDraft('room:HOTG', 'half a');
  expect(netDraft('room:HOTG')).toBe('half a');
  keepNetDraft('room:HOTG', null);
  expect(netDraft('room:HOTG')).toBeNull();
});

// Of the 13 that lack something 12 are named and one is counted; the net with nothing left out
// appears in neither number.
test('the log names a dozen nets whose ways to check in are lacking', () => {
  const lacking = Array.from({ length: 13 }, (_, n) => ({ slug: `n${n}`, doorsLeftOut: 1 }));
  expect(doorsLeftOutLine([...lacking, { slug: 'whole', doorsLeftOut: 0 }])).toMatch(
    /^n0 1, .*, n11 1 and 1 more nets$/,
  );
});

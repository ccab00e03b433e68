/*
 * Drives LiveSync without a network: DrivenTime moves its timers, and each socket it asks for is a
 * FakeSocket on which the test plays the back-end. The callbacks all write to news, which
 * therefore shows their order too. The token is fetched asynchronously, so a test has to await
 * settled after start before there is a socket.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TextSocket } from '../../../native/web-socket/api';
import { DrivenTime, settled } from '../../../test/driven-time';
import { LiveSync } from './live-sync';

class FakeSocket implements TextSocket {
  readonly address: string;
  readonly sent: string[] = [];
  closedWith: number | undefined;
  private readonly handlers = new Map<string, (message: { readonly data: unknown }) => void>();

  constructor(address: string) {
    this.address = address;
  }

  addEventListener(event: string, handler: (message: { readonly data: unknown }) => void): void {
    // Keeps one handler per event; a second one would replace the first.
    this.handlers.set(event, handler);
  }

  send(text: string): void {
    this.sent.push(text);
  }

  close(code?: number): void {
    // Only notes the code and raises no close event, so a test that needs one calls happens
    // itself.
    this.closedWith = code;
  }

  happens(event: 'open' | 'close' | 'message', data?: unknown): void {
    this.handlers.get(event)?.({ data });
  }

  says(frame: object): void {
    this.happens('message', JSON.stringify(frame));
  }
}

let time: DrivenTime;
let sockets: FakeSocket[];
let news: unknown[];
let token: string | null;
let line: LiveSync;

beforeEach(() => {
  time = new DrivenTime();
  [sockets, news, token] = [[], [], 'secret'];
  line = new LiveSync({
    timing: time,
    baseUrl: 'https://back.end//',
    token: async () => token,
    onChanged: (collection) => news.push(collection),
    onNewVersion: () => news.push('new version'),
    onLine: (event) => news.push(event),
    createSocket: (address) => {
      const socket = new FakeSocket(address);
      sockets.push(socket);
      return socket;
    },
  });
});

/** How long the line waits before it is made anew, once its socket has closed. */
async function waitAfterClose(): Promise<number | undefined> {
  sockets.at(-1)!.happens('close');
  // Closing has cleared the ping timer, so the first wait left is the one before the next attempt.
  const [wait] = time.waits;
  await time.advance(wait ?? 0);
  return wait;
}

test('it tells what has changed, and comes back later and later while nobody answers', async () => {
  line.start();
  await settled();
  const waits = [];
  for (let n = 0; n < 6; n++) waits.push(await waitAfterClose());
  // The wait doubles from 5000, and 80,000 is capped at 60,000. None of these lines was ever
  // ready, so no drop is reported.
  expect(waits).toEqual([5000, 10_000, 20_000, 40_000, 60_000, 60_000]);
  expect(news).toEqual([]);

  const socket = sockets.at(-1)!;
  expect(socket.address).toBe('wss://back.end/api/sync/live');
  socket.happens('open');
  socket.says({ type: 'ready' });
  socket.happens('message', 'pong');
  socket.says({ type: 'changed', collection: 'messages' });
  socket.says({ type: 'changed' });
  socket.says({ type: 'update' });
  await time.advance(50_000);
  // The token goes out on open, then a ping at 25,000 and at 50,000 ms.
  expect(socket.sent).toEqual(['secret', 'ping', 'ping']);
  // Being ready has set the wait back from 60,000 to the first step.
  expect(await waitAfterClose()).toBe(5000);
  expect(news).toEqual([{ kind: 'ready' }, null, 'messages', null, 'new version', { kind: 'dropped' }]);
});

test.each([
  [{ reason: 'too-many' }, 'too-many', 5000],
  [{ reason: 'signed-out' }, 'signed-out', 600_000],
  [{}, 'no reason given', 600_000],
])('refused with %o, it reports "%s" and comes back after %d ms', async (refusal, reason, wait) => {
  line.start();
  await settled();
  sockets[0]!.says({ type: 'refused', ...refusal });
  expect(news).toEqual([{ kind: 'refused', reason }]);
  expect(await waitAfterClose()).toBe(wait);
});

test('without credentials it waits, and once stopped it is silent', async () => {
  token = null;
  line.start();
  await settled();
  expect(time.waits).toEqual([600_000]);
  token = 'secret';
  line.restart();
  // The restarted attempt is still waiting for its token. Once stopped it is no longer the current
  // one, and opens no socket when the token arrives.
  line.stop();
  await settled();
  expect(sockets).toEqual([]);

  line.start();
  await settled();
  line.restart();
  await settled();
  const [old, current] = sockets;
  expect(old!.closedWith).toBe(1000);
  old!.happens('open');
  old!.says({ type: 'ready' });
  old!.happens('close');
  // The old socket's events are ignored, else its close would start a retry beside the new line.
  expect([old!.sent, news, time.waits]).toEqual([[], [], []]);
  current!.says({ type: 'ready' });
  line.stop();
  current!.happens('close');
  expect(news).toEqual([{ kind: 'ready' }, null]);
  expect(time.waits).toEqual([]);
});

test('a line that brings nothing any more is made anew', async () => {
  line.start();
  await settled();
  const [socket] = sockets as [FakeSocket];
  socket.says({ type: 'ready' });
  // A back-end may not answer pings at all.
  await time.advance(200_000);
  // Eight pings have gone unanswered, but silence counts only after a first pong.
  expect(socket.closedWith).toBeUndefined();
  socket.happens('message', 'pong');
  // Pings go out at 25,000 and 50,000 ms; at 75,000 two are unanswered, so the line is given up.
  // The drop is told at once, without a close event.
  await time.advance(75_000);
  expect(socket.closedWith).toBe(1000);
  expect(news.at(-1)).toEqual({ kind: 'dropped' });
  await time.advance(5000);
  expect(sockets).toHaveLength(2);
});

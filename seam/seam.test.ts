/*
 * Runs a station and its windows in one process and checks what a window gets to see of the
 * station. Tests change the station's own state or call its functions through a window, then
 * compare the window's likeness with the original. The likeness follows with a delay, so tests
 * poll for it, except after an answered call, when it has to be up to date already. Stations and
 * windows are undone through `closing`.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { type WebSocket as HostSocket, WebSocketServer } from 'ws';
import { openSocket } from '../test/attached-window';
import { type Attachment, attachToStation, type EarlySocket, takeUpSocket } from './attach';
import { serveWindow } from './serve-window';
import { Announced, type Events, Published, type Snapshot } from './service';

interface Heard {
  readonly id: string;
  readonly at: number;
}

interface RadioService {
  readonly heard: Snapshot<{ readonly rows: readonly Heard[]; readonly note: string }>;
  readonly alarms: Events<string>;
  send(text: string): Promise<string>;
  exportLog(write: (line: string) => Promise<void>): Promise<number>;
  openSession(peer: string): Promise<{ say(text: string): Promise<string> }>;
  describe(value: unknown): Promise<unknown>;
}

/** A station with one small service, and any number of windows attached to it over real sockets. */
class TestStation {
  readonly heard = new Published({
    rows: [
      { id: 'a', at: 1 },
      { id: 'b', at: 1 },
    ] as readonly Heard[],
    note: '',
  });
  readonly alarms = new Announced<string>();
  readonly attached = new Set<AbortSignal>();
  private server: WebSocketServer | null = null;
  /**
   * Zero lets the system pick a free port at the first start. `start` stores the port it got, so a
   * station started again listens where its windows look for it.
   */
  port = 0;

  readonly radio: RadioService = {
    heard: this.heard,
    alarms: this.alarms,
    send: async (text) => {
      if (text === '') throw new Error('Nothing to send');
      this.heard.update((heard) => ({ ...heard, note: text }));
      return `sent ${text}`;
    },
    exportLog: async (write) => {
      // Each write is a call back into the window and is awaited, so a writer that never answers
      // holds up the export.
      for (const { id } of this.heard.get().rows) await write(id);
      return this.heard.get().rows.length;
    },
    openSession: async (peer) => ({ say: async (text) => `${peer}: ${text}` }),
    describe: async (value) => value,
  };

  async start(): Promise<void> {
    const server = new WebSocketServer({ port: this.port, host: '127.0.0.1' });
    server.on('connection', (socket) =>
      serveWindow(socket, (gone) => {
        this.attached.add(gone);
        gone.addEventListener('abort', () => this.attached.delete(gone));
        return { radio: this.radio };
      }),
    );
    await once(server, 'listening');
    this.port = (server.address() as AddressInfo).port;
    this.server = server;
  }

  get sockets(): readonly HostSocket[] {
    return [...(this.server?.clients ?? [])];
  }

  async stop(): Promise<void> {
    // Closing the server leaves its clients connected and its callback waits for them, so they
    // have to go first.
    for (const socket of this.sockets) socket.terminate();
    await new Promise((closed) => this.server?.close(closed));
  }
}

const closing: (() => unknown)[] = [];
afterEach(async () => {
  // The reverse order closes windows before their station; `splice(0)` empties the list, so
  // nothing is closed again after the next test.
  for (const close of closing.splice(0).reverse()) await close();
});

async function startStation(): Promise<TestStation> {
  const station = new TestStation();
  await station.start();
  closing.push(() => station.stop());
  return station;
}

async function openWindow(station: TestStation): Promise<Attachment<{ radio: RadioService }>> {
  const closed = new AbortController();
  closing.push(() => closed.abort());
  return attachToStation(() => openSocket(station.port), closed.signal);
}

test('a window holds the state from the start and follows it, and keeps what has not changed', async () => {
  const station = await startStation();
  const { heard } = (await openWindow(station)).services.radio;
  const [a, b] = heard.get().rows;
  expect([a, b]).toEqual(station.heard.get().rows);

  const changed = vi.fn();
  heard.subscribe(changed);
  station.heard.set({
    rows: [
      { id: 'c', at: 2 },
      { id: 'b', at: 1 },
      { id: 'a', at: 2 },
    ],
    note: '',
  });
  await vi.waitFor(() => expect(heard.get()).toEqual(station.heard.get()));
  // The station was given a new object for b with the same content, yet the window must go on
  // holding its earlier one.
  expect(heard.get().rows[1]).toBe(b);

  station.heard.set({
    rows: [
      { id: 'c', at: 2 },
      { id: 'b', at: 1 },
      { id: 'a', at: 2 },
    ],
    note: '',
  });
  // Nothing tells that a change did not come, so this waits longer than the station's pause of 20
  // ms between messages.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(changed).toHaveBeenCalledTimes(1);
});

test('a window whose scripts take their time misses nothing of what the station has told meanwhile', async () => {
  const station = await startStation();
  const socket = (await openSocket(station.port)) as unknown as WebSocket;
  const heard: EarlySocket['heard'] = [];
  socket.onmessage = (message) => heard.push(message);
  await vi.waitFor(() => expect(heard).toHaveLength(1));
  station.heard.update((state) => ({ ...state, note: 'while it loads' }));
  // The description is still unanswered here, but the first change doesn't wait for that. Further
  // changes would wait until the window has answered this one.
  await vi.waitFor(() => expect(heard).toHaveLength(2));

  const closed = new AbortController();
  closing.push(() => closed.abort());
  const connect = async () => takeUpSocket({ socket, heard });
  const { radio } = (await attachToStation<{ radio: RadioService }>(connect, closed.signal)).services;
  expect(radio.heard.get()).toEqual(station.heard.get());
  await radio.send('73');
  expect(radio.heard.get().note).toBe('73');
});

test('functions answer, fail with the words of the station, and have taken effect when they answer', async () => {
  const { radio } = (await openWindow(await startStation())).services;
  await expect(radio.send('73')).resolves.toBe('sent 73');
  // This needs no polling: the station posts changed states before the answer, and messages keep
  // their order.
  expect(radio.heard.get().note).toBe('73');
  await expect(radio.send('')).rejects.toThrow('Nothing to send');
});

test('writers, handed-out objects and every kind of plain data cross', async () => {
  const { radio } = (await openWindow(await startStation())).services;
  const lines: string[] = [];
  await expect(radio.exportLog(async (line) => void lines.push(line))).resolves.toBe(2);
  expect(lines).toEqual(['a', 'b']);

  const session = await radio.openSession('OE1ABC');
  await expect(session.say('hello')).resolves.toBe('OE1ABC: hello');

  // Each member is something JSON would lose or confuse: an infinite number, an undefined row,
  // bytes. The member `$` looks like a packed map, so the whole record crosses as a "record",
  // whose members are unpacked without taking `$` for a mark.
  const data = {
    map: new Map([['a', { since: Number.NEGATIVE_INFINITY }]]),
    set: new Set([1, undefined]),
    bytes: new Uint8Array([0, 200]),
    $: ['map', []],
    list: [null, undefined, 'x'],
  };
  await expect(radio.describe(data)).resolves.toEqual(data);
  await expect(radio.describe(new Date())).rejects.toThrow("a Date can't cross");
});

test('long lists cross both ways at once in parts, and nothing overtakes them', async () => {
  const station = await startStation();
  let longest = 0;
  const closed = new AbortController();
  closing.push(() => closed.abort());
  const { services } = await attachToStation<{ radio: RadioService }>(async () => {
    const socket = await openSocket(station.port);
    socket.addEventListener('message', ({ data }) => {
      longest = Math.max(longest, String(data).length);
    });
    return socket;
  }, closed.signal);
  // At 500 rows a part, each crossing of this list takes 40 parts of roughly 16,000 characters; in
  // one message it would be over 600,000, far beyond the limit checked below.
  const rows = Array.from({ length: 20_000 }, (_, at): Heard => ({ id: `heard-${at}`, at }));
  const lists = { rows, sorted: new Map([['by time', rows]]) };
  const answers = Promise.all([services.radio.describe(lists), services.radio.describe(rows)]);
  station.heard.update((heard) => ({ ...heard, rows }));
  // This call is posted behind three crossings of the list, two in `lists` and one alone. Its
  // answer must still come after the changed rows.
  await services.radio.send('73');
  expect(services.radio.heard.get()).toEqual({ rows, note: '73' });
  await expect(answers).resolves.toEqual([lists, rows]);
  expect(longest).toBeLessThan(50_000);
});

test('events reach every window that is attached', async () => {
  const station = await startStation();
  const windows = [await openWindow(station), await openWindow(station)];
  const heard: string[] = [];
  for (const { services } of windows) services.radio.alarms.listen((alarm) => heard.push(alarm));
  station.alarms.announce('Emergency');
  await vi.waitFor(() => expect(heard).toEqual(['Emergency', 'Emergency']));
});

test('a window that loses its station says so, and attaches again by itself', async () => {
  const station = await startStation();
  const { services, link } = await openWindow(station);
  const { heard, describe } = services.radio;
  const [a] = heard.get().rows;

  const unanswered = services.radio.exportLog(() => new Promise(() => {}));
  // The expectation comes first in the array, so the rejection is already handled when stopping
  // the station causes it.
  await Promise.all([expect(unanswered).rejects.toThrow('connection to the station was lost'), station.stop()]);
  expect(link.get().kind).toBe('lost');
  await vi.waitFor(() => expect(station.attached.size).toBe(0));
  await expect(describe(1)).rejects.toThrow('connection to the station was lost');

  station.heard.set({ rows: [{ id: 'a', at: 1 }], note: 'restarted' });
  await station.start();
  await vi.waitFor(() => expect(link.get().kind).toBe('attached'));
  expect(heard.get().note).toBe('restarted');
  // The row is a new object at the station, but the window's own survives even the loss of the
  // connection.
  expect(heard.get().rows[0]).toBe(a);
  await expect(describe(1)).resolves.toBe(1);
  expect(station.attached.size).toBe(1);
});

test('a window says that its station hangs, until it goes on', async () => {
  // Only these two are faked, so the sockets themselves go on working in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  closing.push(() => vi.useRealTimers());
  const station = await startStation();
  const { link } = await openWindow(station);
  // A paused socket stays open but reads nothing, so no close event tells the window.
  for (const socket of station.sockets) socket.pause();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(link.get().kind).toBe('lost');
  for (const socket of station.sockets) socket.resume();
  await vi.waitFor(() => expect(link.get().kind).toBe('attached'));
});

// The first text fails in unpacking: the string is taken apart like a pair, which gives the
// unknown kind "n". The second unpacks to null and fails when `take` looks for members in it. Both
// end in `receive`, which closes only this socket.
test.each(['{"$":"nonsense"}', 'null'])('whoever says %s is shown out, and the station goes on', async (said) => {
  const station = await startStation();
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const stranger = await openSocket(station.port);
  stranger.send(said);
  await once(stranger, 'close');
  await expect((await openWindow(station)).services.radio.send('73')).resolves.toBe('sent 73');
});

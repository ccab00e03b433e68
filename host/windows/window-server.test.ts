import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type OutgoingHttpHeaders, request } from 'node:http';
import type { Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { smallFiles } from '../../native/files';
import { openWindowServer, type WindowServer } from './window-server';

let server: WindowServer;
let origin: string;
let cookie: string;

beforeAll(async () => {
  // As a power cut may leave it.
  smallFiles.write('documents', 'window-key', '\0'.repeat(32));
  server = await openWindowServer(0, { answer: (_, response) => void response.end('the page') });
  server.attachWindows((socket) => socket.send('the station'));
  origin = new URL(server.startAddress).origin;
  cookie = (await get(server.startAddress)).cookie;
});
afterAll(() => server.stop());

test('the address that the station prints lets a browser in', async () => {
  expect(cookie).toMatch(/HttpOnly; SameSite=Strict$/);
  expect(await get(origin, { cookie })).toMatchObject({ status: 200, said: 'the page' });
  expect(await attach({ cookie, origin })).toBe('the station');
});

const strangers: [string, () => OutgoingHttpHeaders][] = [
  ['without the cookie', () => ({})],
  ['with the cookie of another station', () => ({ cookie: cookie.replace(/=[^;]*/, '=guessed') })],
  ['from a page of another origin', () => ({ cookie, origin: 'https://elsewhere.example' })],
  ['from a page on another port of this machine', () => ({ cookie, origin: 'http://127.0.0.1:3000' })],
  [
    'under a foreign name that points at this machine',
    () => ({ cookie, host: `elsewhere.example:${new URL(origin).port}` }),
  ],
];

test.each(strangers)('a request %s gets neither the page nor a socket', async (_, headers) => {
  expect((await get(`${origin}/`, headers())).status).toBe(403);
  expect(await attach(headers())).toBe('Unexpected server response: 403');
});

test('a tunnel may begin at another port, and the cookies of two tunnels have two names', async () => {
  const host = 'localhost:8080';
  const { cookie: ofTunnel } = await get(server.startAddress, { host });
  expect(await attach({ cookie: ofTunnel, host, origin: `http://${host}` })).toBe('the station');
  expect((await get(origin, { cookie: ofTunnel, host: 'localhost:8081' })).status).toBe(403);
});

test('a browser moves the key to where no other port gets it, and keeps a cookie for the page alone', async () => {
  const moved = await get(`${origin}/map`, { cookie, 'sec-fetch-mode': 'navigate' });
  const [, key] = /localStorage\.setItem\('[\w.-]+', '([\w-]+)'\)/.exec(moved.said) ?? [];
  expect(await get(`${origin}/map`, { cookie: moved.cookie, 'sec-fetch-mode': 'navigate' })).toMatchObject({
    said: 'the page',
  });
  expect(await attach({ cookie: moved.cookie })).toBe('Unexpected server response: 403');
  expect(await attach({ cookie: moved.cookie }, `?key=${key}`)).toBe('the station');
});

test('a browser is let in by its next load, whichever breaks off', async () => {
  const storesKey = { said: expect.stringContaining('localStorage.setItem') };
  // The answer to the load that follows replaces the cookie, and may end after its head.
  expect(await get(server.startAddress)).toMatchObject(storesKey);
});

test('a window learns when it is time to open its socket, and whether it may', async () => {
  const starting = await openWindowServer(0, { answer: (_, response) => void response.end() });
  const { origin } = new URL(starting.startAddress);
  const { cookie } = await get(starting.startAddress);
  const { cookie: pass } = await get(origin, { cookie, 'sec-fetch-mode': 'navigate' });
  const ask = async (held: string) => (await get(origin, { cookie: held }, 'HEAD')).status;
  expect(await ask(cookie)).toBe(503);
  starting.attachWindows(() => {});
  expect([await ask(cookie), await ask(pass)]).toEqual([200, 403]);
  await starting.stop();
});

test('the station of a second user of the computer takes another port, but not in place of one that was asked for', async () => {
  const taken = Number(new URL(origin).port);
  const page = { answer: () => {} };
  await expect(openWindowServer(taken, page)).rejects.toThrow(`Port ${taken} is taken`);
  const second = await openWindowServer(taken, page, { orAnother: true });
  expect(new URL(second.startAddress).port).not.toBe(String(taken));
  await second.stop();
});

test('the address that a browser is started with lets in once', async () => {
  const address = server.addressForOnce();
  expect(await get(address)).toMatchObject({ status: 200, cookie });
  expect(await get(address)).toMatchObject({ status: 403, cookie: '' });
});

test.runIf(process.platform === 'linux' && process.getuid?.() === 0)(
  'another account of the computer gets nowhere with that address',
  async () => {
    const address = server.addressForOnce();
    const knock = `fetch(${JSON.stringify(address)}).then(({ status }) => console.log(status))`;
    const neighbour = spawn(process.execPath, ['-e', knock], { uid: 65534, cwd: '/' });
    expect(await text(neighbour.stdout)).toBe('403\n');
    expect(await get(address)).toMatchObject({ status: 200, cookie });
  },
);

test('a wrong token, or the right one from a foreign page, gives no cookie', async () => {
  expect(await get(`${origin}/?start=guessed`)).toMatchObject({ status: 403, cookie: '' });
  expect(await get(server.startAddress, { origin: 'null' })).toMatchObject({ status: 403, cookie: '' });
});

test('a client that breaks the rules of WebSockets loses its socket, and nobody else does', async () => {
  const [broken, sound] = [0, 1].map(() => new WebSocket(`${origin}/station`, { headers: { cookie } }));
  await Promise.all([once(broken!, 'message'), once(sound!, 'message')]);
  const raw = (broken as unknown as { _socket: Socket })._socket;
  raw.write(Buffer.from([0xff, 0xff, 0xff, 0xff]));
  await once(broken!, 'close');
  expect(sound!.readyState).toBe(WebSocket.OPEN);
  sound!.terminate();
});

// Not `fetch`, which sets Host and Origin itself.
async function get(url: string, headers: OutgoingHttpHeaders = {}, method = 'GET') {
  const [response] = await once(request(url, { headers, method }).end(), 'response');
  return {
    status: response.statusCode,
    said: await text(response),
    cookie: String(response.headers['set-cookie'] ?? ''),
  };
}

async function attach(headers: OutgoingHttpHeaders, query = ''): Promise<string> {
  const socket = new WebSocket(`${origin}/station${query}`, { headers });
  try {
    const [first] = await once(socket, 'message');
    return String(first);
  } catch (error) {
    return (error as Error).message;
  } finally {
    socket.terminate();
  }
}

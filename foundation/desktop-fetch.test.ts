/*
 * Runs the replacement for fetch with a fake host and a fake fallback. The tests follow a request
 * to one or the other, then look at what crosses to the host, how cancelling ends the wait, and
 * how the host's record becomes a Response.
 */
import { expect, test, vi } from 'vitest';
import { createDesktopFetch, type HostRequest } from './desktop-fetch';

const BASE = 'https://station.example/';
const answer = { status: 200, statusText: 'OK', headers: [['x-hop', '1']], body: 'NzM=' };

test('sends the back-end’s addresses through the host and every other one past it', async () => {
  const invoke = vi.fn(async () => answer);
  const fallback = vi.fn(async () => new Response('past the host'));
  const fetch = createDesktopFetch(BASE, fallback, invoke);

  // The text body makes Request add the content type itself, and Headers lists names in lower
  // case. "µ" is two bytes in UTF-8, hence "wrU=".
  const response = await fetch('https://station.example/api/crash', { method: 'POST', body: 'µ', headers: { X: 'y' } });
  expect([response.status, response.headers.get('x-hop'), await response.text()]).toEqual([200, '1', '73']);
  expect(invoke).toHaveBeenCalledWith('api_fetch', {
    request: {
      method: 'POST',
      url: 'https://station.example/api/crash',
      headers: [
        ['content-type', 'text/plain;charset=UTF-8'],
        ['x', 'y'],
      ],
      body: 'wrU=',
    } satisfies HostRequest,
  });
  await fetch('https://station.example');
  expect(invoke).toHaveBeenCalledTimes(2);

  // This host name begins like the base but goes on with ".net", so it isn't below it. Its body
  // must stay readable, which is why the address is read without building a new Request from it.
  const elsewhere = new Request('https://station.example.net/', { method: 'POST', body: 'untouched' });
  await fetch(elsewhere, { keepalive: true });
  expect(fallback).toHaveBeenCalledWith(elsewhere, { keepalive: true });
  expect(await elsewhere.text()).toBe('untouched');
  expect(invoke).toHaveBeenCalledTimes(2);
});

test('a cancelled request fails at once, before or while the host is at it', async () => {
  // The host never answers, so only the abort signal can settle the second request.
  const invoke = vi.fn(() => new Promise<never>(() => {}));
  const fetch = createDesktopFetch(BASE, globalThis.fetch, invoke);
  const abortError = { name: 'AbortError', message: 'The operation was aborted.' };

  await expect(fetch(BASE, { signal: AbortSignal.abort() })).rejects.toMatchObject(abortError);
  expect(invoke).not.toHaveBeenCalled();

  const cancel = new AbortController();
  const asked = fetch(BASE, { signal: cancel.signal });
  await vi.waitFor(() => expect(invoke).toHaveBeenCalled());
  cancel.abort();
  await expect(asked).rejects.toMatchObject(abortError);
});

test.each([204, 205, 304])('a %i has no body, whatever the host sent', async (status) => {
  const fetch = createDesktopFetch(BASE, globalThis.fetch, async () => ({ ...answer, status }));
  expect(await (await fetch(BASE)).text()).toBe('');
});

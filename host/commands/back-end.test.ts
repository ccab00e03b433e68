/*
 * Sends requests the way a window does, through the command table's window side to the host
 * command, and on to a fake back-end that runs over HTTP. The base address ends in /app/, which
 * leaves room on the same server for addresses that must stay out of reach.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createDesktopFetch } from '../../foundation/desktop-fetch';
import { FakeBackEnd } from '../../test/fake-back-end';
import { CommandTable } from '../command-table';
import { backEndCommands } from './back-end';

const backEnd = new FakeBackEnd();
const table = new CommandTable();
/**
 * Hides the global fetch in these tests, so that what they call goes through the host command.
 */
let fetch: typeof globalThis.fetch;

beforeAll(async () => {
  await backEnd.start();
  table.add(backEndCommands(`${backEnd.url}/app/`));
  fetch = createDesktopFetch(`${backEnd.url}/app/`, globalThis.fetch, table.forWindows.invoke);
});
afterAll(() => backEnd.stop());

test('a window’s request reaches the back-end and its answer the window', async () => {
  backEnd.reply('/app/notes', ({ method, body, headers }) => ({
    status: 422,
    body: [method, body, headers['x-call']],
  }));
  const response = await fetch(`${backEnd.url}/app/notes`, {
    method: 'PUT',
    body: 'Grüße',
    headers: { 'X-Call': 'N0CALL' },
  });
  // A status of 422 is an answer like any other and must not turn into a failure.
  expect([response.status, await response.json()]).toEqual([422, ['PUT', 'Grüße', 'N0CALL']]);
});

test('a back-end that breaks off is a failed request to the window, with the reason', async () => {
  backEnd.reply('/app/notes', 'break');
  await expect(fetch(`${backEnd.url}/app/notes`)).rejects.toThrow(TypeError);
  await expect(fetch(`${backEnd.url}/app/notes`)).rejects.toThrow(/could not be reached: .+/);
});

test('no other address is asked for a window, also not by way of a redirect', async () => {
  // Calls the command directly, so that it is the host's own check that refuses.
  const ask = (url: string) =>
    table.forWindows.invoke('api_fetch', { request: { method: 'GET', url, headers: [], body: null } });
  // The second address starts with the base, but parsing turns it into /admin before the two are
  // compared.
  for (const url of [`${backEnd.url}/admin`, `${backEnd.url}/app/../admin`, 'file:///etc/passwd'])
    await expect(ask(url)).rejects.toThrow('is not the back-end');

  // This address passes the check; only the refusal to follow redirects keeps the request from
  // /admin.
  backEnd.reply('/app/moved', { status: 302, headers: { location: `${backEnd.url}/admin` } });
  await expect(ask(`${backEnd.url}/app/moved`)).rejects.toThrow('could not be reached');
  expect(backEnd.to('/admin')).toEqual([]);
});

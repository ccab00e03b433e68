import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser } from 'playwright-core';
import sirv from 'sirv';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { complaintsOf, openBrowser } from './browser';

let browser: Browser;
let server: Server;

beforeAll(async () => {
  browser = await openBrowser();
  const servePage = sirv('build/page', { single: true });
  server = createServer((request, response) => servePage(request, response));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
});
afterAll(async () => {
  await browser.close();
  server.close();
});

test('a page without a host runs a station of its own, and has its database again after a reload', async () => {
  const page = await browser.newPage();
  const complaints = complaintsOf(page);
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  for (const _visit of ['first', 'second']) {
    await page.getByRole('heading', { name: 'Messages' }).waitFor();
    await page.reload();
  }
  expect(complaints).toEqual([]);
});

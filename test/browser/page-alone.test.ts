import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, Page } from 'playwright-core';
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

test('one tab has the station; another one can take it over', async () => {
  const context = await browser.newContext();
  const tabs = [await context.newPage(), await context.newPage()] as const;
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const claim = (tab: Page) => tab.getByRole('button', { name: 'Use here' });
  await tabs[0].goto(address);
  await tabs[0].getByRole('heading', { name: 'Messages' }).waitFor();
  await tabs[1].goto(address);
  await claim(tabs[1]).click();
  await claim(tabs[1]).waitFor({ state: 'detached' });
  await claim(tabs[0]).waitFor();
});

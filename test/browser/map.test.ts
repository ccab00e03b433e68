import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { FakeAprsIs } from '../fake-aprs-is';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
const server = new FakeAprsIs();
let browser: Browser;

beforeAll(async () => {
  await server.start();
  const internet = DEFAULT_CONFIG.channels.find(({ type }) => type === 'aprs-is')!;
  const channel = { ...internet, enabled: true, isHost: '127.0.0.1', isPort: server.port };
  await host.configure({ callsign: 'N1CALL', channels: [channel] });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await server.stop();
});

test('a station that is heard stands on the map, and a click on it tells who it is', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await page.clock.install();
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  // At sea, where the map has nothing else to draw.
  server.say('N2CALL-9>APRS,TCPIP*,qAC,T2FAKE:!5430.00N/00624.00EsOn the way home');
  server.say('N4CALL-9>APRS,TCPIP*,qAC,T2FAKE:!5430.00N/00636.00EsFishing');
  await page.getByRole('link', { name: 'Stations' }).click();
  for (const call of ['N2CALL-9', 'N4CALL-9']) await page.getByText(call).first().waitFor();

  // The map opens in the middle of the stations that it knows.
  await page.getByRole('link', { name: 'Map' }).click();
  const map = page.getByRole('region', { name: 'Map' });
  // Above the map, which then has less room.
  await page.getByText('Set your position to see stations near you').waitFor();
  const { x, y, width, height } = (await map.boundingBox())!;
  const [middle, top] = [x + width / 2, y + height / 2];
  // A tenth of a degree to the west.
  const left = middle - 73;
  const pictureOf = (at: number, down: number) =>
    page.screenshot({ clip: { x: at - 10, y: top + down - 10, width: 20, height: 20 } });
  const isDrawn = (at: number) =>
    expect.poll(async () => !(await pictureOf(at, 0)).equals(await pictureOf(at, -200)), { timeout: 20_000 });
  await isDrawn(left).toBe(true);

  // A computer that wakes up may take the graphics away for a while, and the station goes on.
  const graphics = await map.evaluateHandle(
    (canvas: HTMLCanvasElement) => canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!,
  );
  await graphics.evaluate((lent) => lent.loseContext());
  await isDrawn(left).toBe(false);
  server.say('N5CALL-9>APRS,TCPIP*,qAC,T2FAKE:!5430.00N/00630.00EsStill awake');
  await page.getByRole('link', { name: 'Packets' }).click();
  await page.getByText(/Still awake/).waitFor();
  await page.getByRole('link', { name: 'Map' }).click();
  await graphics.evaluate((lent) => lent.restoreContext());
  for (const at of [left, middle]) await isDrawn(at).toBe(true);
  // After two failures in a row browsers keep them, and another map takes the place of this one, where it was sent to.
  await graphics.evaluate((lent) => lent.loseContext());
  await isDrawn(left).toBe(false);
  await page.getByRole('button', { name: 'Zoom in' }).click();
  await page.clock.fastForward(30_000);
  const twiceAsFar = 2 * left - middle;
  for (const at of [twiceAsFar, middle]) await isDrawn(at).toBe(true);

  await page.mouse.click(twiceAsFar, top);
  await page.getByText('On the way home').waitFor();

  // One that was heard since, from its packet to the map and back.
  await page.getByRole('link', { name: 'Packets' }).click();
  server.say('N3CALL-7>APRS,TCPIP*,qAC,T2FAKE:!4806.60N/01140.92E[Just set out');
  await page.getByText(/Just set out/).click();
  await page.getByRole('button', { name: 'Show this position report on the map' }).click();
  await page.getByRole('region', { name: 'N3CALL-7' }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('heading', { name: 'Packet', exact: true }).waitFor();
  expect(complaints).toEqual([]);
});

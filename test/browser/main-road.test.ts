/*
 * Goes the way of a new user: first steps, a TNC added, a message heard by radio, the answer and
 * its acknowledgement, then a killed host that starts again. Radio packets go in through tnc.hear
 * and are read from tnc.packets, while the page is checked for what a person would see. The fakes
 * start before the host, whose environment is made from the fake server.
 */
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { FakeAprsIs } from '../fake-aprs-is';
import { FakeKissTnc } from '../fake-kiss-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';
import { MOUSE, setUpStation, towardsFakeServer } from './first-steps';

declare global {
  /** The notifications of the page, the latest one last. */
  var shown: Notification[];
}

const internet = new FakeAprsIs();
const tnc = new FakeKissTnc();
const host = new DesktopHost();
let browser: Browser;
let context: BrowserContext;

beforeAll(async () => {
  await Promise.all([internet.start(), tnc.start()]);
  [browser] = await Promise.all([openBrowser(), host.start(surroundings())]);
  context = await browser.newContext({ viewport: { width: 1280, height: 800 }, permissions: ['notifications'] });
  await context.addInitScript(() => {
    globalThis.shown = [];
    // The page gets a class that still shows real notifications but also records them, so that the
    // test can read and click them. The list starts empty in each page.
    globalThis.Notification = class extends Notification {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options);
        shown.push(this);
      }
    };
  });
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await Promise.all([internet.stop(), tnc.stop()]);
});

/** Without a desktop that shows notifications, the windows do. */
const surroundings = () => ({ ...towardsFakeServer(internet), DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' });

test('from the first start to an acknowledged answer, and after a power cut all of it is there', async () => {
  let page = await context.newPage();
  let complaints = complaintsOf(page);
  await page.goto(host.address);
  await setUpStation(page, MOUSE);
  await addTnc(page);
  // The list must match in length too, so there has been exactly one login, also after the TNC was
  // added.
  expect(internet.logins).toMatchObject([{ verified: true }]);

  // A message is told of while nobody looks at its conversation, and a click leads there.
  const place = (name: string) => page.getByRole('link', { name, exact: true });
  tnc.hear('N2CALL-7>APRS,WIDE1-1::N1CALL-9 :Are you on the hill?{12');
  await page.waitForFunction(() => shown.at(-1)?.body === 'Are you on the hill?');
  // The count of unread messages is part of the link's name. Once the conversation is open, the
  // name is plain Messages again.
  await place('Messages, 1').waitFor();
  // A notification lies outside the page, where the test can't click, so its handler is called
  // directly.
  await page.evaluate(() => shown.at(-1)?.onclick?.(new Event('click')));
  await page.getByRole('article').getByText('Are you on the hill?').waitFor();
  await place('Messages').waitFor();

  await page.getByRole('textbox', { name: 'Message N2CALL-7' }).fill('Yes, since ten');
  await page.keyboard.press('Enter');
  const answer = (state: string) =>
    page.getByRole('article').filter({ hasText: new RegExp(`Yes, since ten.*${state}`) });
  await answer('Sent').waitFor();
  await expect.poll(() => tnc.packets.at(-1)).toMatch(/^N1CALL-9>.*::N2CALL-7 :Yes, since ten\{/);
  // The station chooses the number, and the acknowledgement has to repeat it: a message that ends
  // in {07 is answered by ack07.
  const [, number] = /\{(\w+)/.exec(tnc.packets.at(-1)!)!;
  tnc.hear(`N2CALL-7>APRS,WIDE1-1::N1CALL-9 :ack${number}`);
  await answer('Delivered').waitFor();
  expect(complaints).toEqual([]);

  await page.close();
  // The host gets no orderly stop here, so what the next page shows must have been stored before.
  await host.kill();
  await host.start(surroundings());
  page = await context.newPage();
  complaints = complaintsOf(page);
  await page.goto(host.address);
  await page.getByRole('button', { name: /^N2CALL/ }).click();
  await answer('Delivered').waitFor();
  await place('Radio').click();
  for (const channel of ['APRS-IS', 'Shack']) await row(page, channel).waitFor();
  expect(complaints).toEqual([]);
});

async function addTnc(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Radio' }).click();
  await page.getByRole('button', { name: 'Add channel' }).click();
  await page.getByRole('menuitem', { name: /^Network TNC/ }).click();
  // Host and port go into one field together.
  await page.getByRole('textbox', { name: 'Host', exact: true }).fill(`127.0.0.1:${tnc.port}`);
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Shack');
  await page.getByRole('switch', { name: 'Off' }).click();
  // Returns only when the channel is connected, since the test lets the TNC hear a packet soon
  // after.
  await row(page, 'Shack').waitFor();
}

/** A channel in the list of the radio screen, connected. */
function row(page: Page, name: string) {
  // The name is followed by the state, so finding the row also proves the connection.
  return page.getByRole('button', { name: new RegExp(`^${name}, CONNECTED`) });
}

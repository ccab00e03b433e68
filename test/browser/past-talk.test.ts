/*
 * Reads long conversations in a narrow window and checks that scrolling, searching and jumping
 * lead to the right message. Before the host starts, fill() writes a history whose times and
 * counts the tests rely on: 700 reports from N2CALL, a file among them, and later one message from
 * each of 250 others. The tests share one page and open their own address first. Complaints of the
 * page are gathered throughout and checked at the end.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseCallsign, parseLine } from '../../core';
import { writeRadioFilesState } from '../../features/radio-files/transfers/radio-files-state';
import type { AprsStore } from '../../storage';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
let browser: Browser;
let page: Page;
let complaints: readonly string[];

beforeAll(async () => {
  await host.configure({ callsign: 'N1CALL-9', beaconNoticeDismissed: true }, fill);
  [browser] = await Promise.all([openBrowser(), host.start()]);
  page = await browser.newPage({ viewport: { width: 390, height: 800 } });
  complaints = complaintsOf(page);
});
afterAll(async () => {
  await browser.close();
  await host.stop();
  expect(complaints).toEqual([]);
});

/** What one station reported for days, with a file from the second hour, and after it a word from each of many. */
async function fill(store: AprsStore): Promise<void> {
  // Three days back leaves room for all that follows: the last message comes at minute 1250, about
  // 21 hours after the start.
  const start = Date.now() - 3 * 86_400_000;
  for (let i = 1; i <= 700; i++) {
    await hear(store, 'N2CALL', `Report ${i} from the shelter`, start + i * 60_000);
    // Reports 201 to 700 stay unread, which gives the "500 new messages" looked for below.
    if (i === 200) await store.threads.markThreadRead('direct:N2CALL', start + i * 60_000);
  }
  const roof = { id: 'roof', name: 'roof.txt', mimeType: 'text/plain', size: 900, channelId: '', transferId: '' };
  // Minute 100.5 puts the file between reports 100 and 101.
  const received = [{ ...roof, from: 'N2CALL', toAll: false, receivedAt: start + 100.5 * 60_000 }];
  writeRadioFilesState({ received, alwaysAccept: [], partials: [], sent: [], links: {} });
  // Minutes 1001 to 1250 are later than every report, so N2CALL has the oldest conversation and
  // stands at the end of the list.
  for (let i = 1; i <= 250; i++) await hear(store, `N3C${i}`, `Station ${i} is on`, start + (1000 + i) * 60_000);
}

async function hear(store: AprsStore, from: string, text: string, receivedAt: number): Promise<void> {
  // The space after N1CALL-9 is needed: an APRS message has nine characters for the addressee, and
  // this call has eight.
  const packet = parseLine(`${from}>APRS,TCPIP*::N1CALL-9 :${text}`, receivedAt)!;
  await store.inbound.recordInbound(packet, { receivedAt }, parseCallsign('N1CALL-9')!, null);
}

test('scrolling up leads to the first message, and nothing jumps', async () => {
  await host.open(page, '/thread/direct%3AN2CALL');
  const report = (number: number) => page.getByText(`Report ${number} from`);
  await report(501).waitFor({ state: 'attached' });
  await expect.poll(() => isInSight(page, 'Report 700 from')).toBe(true);
  // The file belongs above report 101, far from the newest messages that are drawn at first.
  expect(await page.getByText('roof.txt').count()).toBe(0);

  // A finger that sets out in the moment in which more is drawn above has not left the end.
  const belowSight = await page.getByRole('log').evaluate(async (log) => {
    const earlier = document.createElement('div');
    earlier.style.flex = '0 0 3000px';
    // The finger moves 20 pixels, then 3000 more are added above. If the view were not moved
    // along, about 3020 would remain below it, well over the 80 allowed.
    log.scrollTop -= 20;
    log.firstElementChild!.prepend(earlier);
    // Gives the page three frames to notice the change in size and correct its position.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    const left = log.scrollHeight - log.clientHeight - log.scrollTop;
    earlier.remove();
    return left;
  });
  expect(belowSight).toBeLessThan(80);

  // To the very top of what is there, where browsers by themselves keep nobody's place.
  await page.getByRole('log').hover();
  await page.mouse.wheel(0, -100_000);
  await report(450).waitFor({ state: 'attached' });
  // This report was near the top before the earlier ones were added, so it is still in sight only
  // if the view kept its place.
  expect(await isInSight(page, 'Report 502 from')).toBe(true);

  // Each turn at the top has more drawn, until the first report is there.
  while (!(await report(1).count())) await page.mouse.wheel(0, -100_000);
  const lines = (await page.getByRole('log').innerText())
    .split('\n')
    .filter((line) => /^Report|new messages|roof/.test(line));
  // If the divider were missing, indexOf would give -1 and the first line would be compared, which
  // is not report 201 either, so the check fails as it should.
  expect(lines[lines.indexOf('500 new messages') + 1]).toMatch(/^Report 201 /);
  expect(lines[lines.indexOf('roof.txt') + 1]).toMatch(/^Report 101 /);
  await page.mouse.wheel(0, -100_000);
  await expect.poll(() => isInSight(page, 'Report 1 from')).toBe(true);
  await page.getByRole('button', { name: 'Jump to most recent message' }).click();
  await expect.poll(() => isInSight(page, 'Report 700 from')).toBe(true);
});

test('the list of conversations goes on to the oldest', async () => {
  await host.open(page, '/');
  const oldest = page.getByRole('button', { name: /^N2CALL/ });
  // The wheel acts on what is under the pointer, so the pointer has to be over the list.
  await page.getByRole('button', { name: /^N3C250/ }).hover();
  await expect
    .poll(async () => {
      // Scrolls again on each try, because the list grows only as its end comes near.
      await page.mouse.wheel(0, 5000);
      return oldest.count();
    })
    .toBe(1);
});

test('words from long ago are found over the list, a hit opens at its message, and back leads to the hits', async () => {
  await host.open(page, '/');
  // In lower case, while the report has a capital. The word "from" keeps reports 420 to 429 out.
  await page.getByRole('textbox', { name: 'Search callsign or text' }).fill('report 42 from');
  await page.getByRole('link', { name: /Report 42 from/ }).click();
  await page.getByRole('log').waitFor();
  await expect.poll(() => isInSight(page, 'Report 42 from')).toBe(true);
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('link', { name: /Report 42 from/ }).waitFor();
});

test('a conversation that opens at its newest message is at its end', async () => {
  await host.open(page, '/');
  await page.getByRole('textbox', { name: 'Search callsign or text' }).fill('report 700 from');
  await page.getByRole('link', { name: /Report 700 from/ }).click();
  await expect.poll(() => isInSight(page, 'Report 700 from')).toBe(true);
  // The button is offered only away from the end, so its absence shows that the view is there.
  await expect.poll(() => page.getByRole('button', { name: 'Jump to most recent message' }).count()).toBe(0);
});

/**
 * True only if the whole element lies within the height of the window. The text must match a
 * single element, or evaluate throws; "Report 1 from" does not match report 501.
 */
function isInSight(shown: Page, text: string): Promise<boolean> {
  return shown
    .getByRole('log')
    .getByText(text)
    .evaluate((element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return top >= 0 && bottom <= innerHeight;
    });
}

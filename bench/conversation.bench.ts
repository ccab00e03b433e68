/*
 * Gives a desktop host two conversations of very different length and times, in a real browser,
 * how soon each shows its newest message. The runs alternate between the two, so each click leaves
 * the other conversation. The clock runs inside the page, which keeps the exchange between this
 * process and the browser out of the result.
 */
import { parseCallsign, parseLine } from '../core';
import type { AprsStore } from '../storage';
import { openBrowser } from '../test/browser/browser';
import { DesktopHost } from '../test/browser/desktop-host';

const OWN = 'Q0OWN';
const LENGTHS = [20, 20_000];
/**
 * An odd number has a true middle: of 15 sorted times it is the one at index 7.
 */
const RUNS = 15;

/** How long it takes from the click on a conversation to its newest message, by how long the conversation is. */
export default async function (): Promise<void> {
  const host = new DesktopHost();
  await host.configure({ callsign: OWN, beaconNoticeDismissed: true }, fill);
  const [browser] = await Promise.all([openBrowser(), host.start()]);
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await host.open(page, '/');
  const times = new Map(LENGTHS.map((length) => [length, [] as number[]]));
  for (let run = 0; run <= RUNS; run++) {
    for (const length of LENGTHS) {
      // The word boundary keeps the short conversation's pattern from matching the long one, since
      // Q20 is also how Q20000 begins.
      await page.getByRole('button', { name: new RegExp(`^Q${length}\\b`) }).waitFor();
      const took = await page.evaluate(async (count) => {
        const start = performance.now();
        const rows = [...document.querySelectorAll<HTMLElement>('[role=button]')];
        rows.find((row) => row.textContent.includes(`the last of ${count} messages`))!.click();
        const isOpen = () =>
          document.querySelector('[role=log]')?.textContent.includes(`the last of ${count} messages`);
        // Looks once per frame, so a time is only as fine as the screen's frame rate.
        while (!isOpen()) await new Promise(requestAnimationFrame);
        return performance.now() - start;
      }, length);
      // The first time, the page loads what it needs for any conversation.
      if (run > 0) times.get(length)!.push(took);
    }
  }
  for (const [length, took] of times) {
    took.sort((a, b) => a - b);
    console.log(`a conversation of ${length} messages is open after ${took[(RUNS - 1) / 2]!.toFixed(0)} ms`);
  }
  await browser.close();
  await host.stop();
}

async function fill(store: AprsStore): Promise<void> {
  const now = Date.now();
  for (const length of LENGTHS) {
    // Counts down to store the oldest message first. With 20 messages the first is 19 minutes old,
    // and the last, at i = 0, is from now and carries the text the page is searched for.
    for (let i = length - 1; i >= 0; i--) {
      const receivedAt = now - i * 60_000;
      const text = i === 0 ? `the last of ${length} messages` : `message ${i} about the weather`;
      const packet = parseLine(`Q${length}>APRS,TCPIP*::${OWN.padEnd(9)}:${text}`, receivedAt)!;
      await store.inbound.recordInbound(packet, { receivedAt }, parseCallsign(OWN)!, null, { readAt: receivedAt });
    }
  }
}

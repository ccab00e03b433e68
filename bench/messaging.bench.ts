/*
 * Plays a day of radio traffic to a station over a loopback channel, on a clock that moves only
 * when it is told to. The day is cut into six reports of four hours, so that a rise in time or
 * memory from one to the next becomes visible. Every tick sends its packets, moves the clock, lets
 * the station finish its queue and only then lets it do its regular work.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { nextMessageId, parseTnc2 } from '../core';
import { HOUR_MS, MINUTE_MS } from '../foundation/time/durations';
import { DrivenTime } from '../test/driven-time';
import { LoopbackChannel } from '../test/loopback';
import { startStation } from '../test/messaging-station';
import { openTestStore } from '../test/test-store';
import { seededRandom, traffic } from '../test/traffic';

const TICK_MS = 5_000;
/**
 * A minute has 12 ticks of 5 seconds, which gives 24 packets.
 */
const PACKETS_PER_TICK = 2;
const REPORTS = 6;
const PEERS = 50;

/**
 * A day on a busy channel: 24 packets a minute, each of them repeated by a digipeater, and among them a message to the
 * station and one from it, of whose copies every fourth is answered. Tells how long the hours take from first to last,
 * and what they leave in memory.
 */
export default async function (): Promise<void> {
  const time = new DrivenTime();
  const random = seededRandom(9);
  const channel = new LoopbackChannel({ timing: time });
  const others = channel.createTransport('others');
  const send = async (line: string) => {
    const parsed = parseTnc2(line);
    if (parsed.ok) await others.send(parsed.value.frame);
  };
  others.onFrame(({ payload }) => {
    // Picks the addressee and the two characters after the brace from a message: ':N7PEER
    // :Answer 7{AB' gives N7PEER and AB. A line without such a number leaves both undefined and
    // gets no answer.
    const [, peer, number] = /^:(\S+) *:.*\{(..)$/.exec(payload) ?? [];
    // The chance is drawn anew for each copy, so a message that is sent again can still be
    // answered later.
    if (number && random() < 0.25) void send(`${peer}>APRS::N0CALL   :ack${number}`);
  });
  await others.connect();
  const store = await openTestStore('N0CALL');
  const links = [channel.createTransport('tnc')];
  const { messaging, tracker, events } = await startStation({ callsign: 'N0CALL', store, time, random, links });

  const feed = traffic(9);
  const begin = performance.now();
  for (let report = 1; report <= REPORTS; report++) {
    const start = performance.now();
    let longestQueue = 0;
    for (let elapsed = 0; elapsed < (24 * HOUR_MS) / REPORTS; elapsed += TICK_MS) {
      // True on every twelfth tick, beginning with the first of each report.
      if (elapsed % MINUTE_MS === 0) {
        const minute = Math.floor(time.now() / MINUTE_MS);
        // The peers take turns, so each of the 50 has an exchange every 50 minutes.
        const peer = `N${minute % PEERS}PEER`;
        await send(`${peer}>APRS::N0CALL   :Question ${minute}{${nextMessageId(minute)}`);
        await messaging.send(peer, `Answer ${minute}`);
      }
      for (let packet = 0; packet < PACKETS_PER_TICK; packet++) {
        const { line } = feed.next().value;
        await send(line);
        // Only the first colon is replaced, which ends the header: A>B:text becomes
        // A>B,N1DIGI*:text. Colons in the text stay.
        await send(line.replace(':', ',N1DIGI*:'));
      }
      time.sleep(TICK_MS);
      const heardAt = performance.now();
      await messaging.settle();
      // Real time, not the driven clock: how long the station needs to work off what this tick
      // brought.
      longestQueue = Math.max(longestQueue, performance.now() - heardAt);
      await messaging.tick();
    }
    // What only this measurement keeps.
    channel.transmitted.length = 0;
    events.length = 0;
    const seconds = ((performance.now() - start) / 1000).toFixed(1);
    const waiting = tracker.pending().length;
    console.log(
      `until hour ${(24 / REPORTS) * report}: ${seconds} s, ${usedMegabytes()} MB in use, ${waiting} messages waiting, ` +
        `queue empty after ${Math.round(longestQueue)} ms at most`,
    );
  }
  const threads = await store.threads.listThreads({ limit: 2 * PEERS });
  console.log(`a day in ${((performance.now() - begin) / 1000).toFixed(1)} s; ${threads.length} conversations`);
}

/**
 * The flag has to be set before the new context is made, because only a context created after it
 * offers the collector.
 */
const collectGarbage = (() => {
  setFlagsFromString('--expose-gc');
  return runInNewContext('gc') as () => void;
})();

function usedMegabytes(): number {
  // Collecting first leaves only what is still referenced, which makes the reports comparable.
  collectGarbage();
  return Math.round(process.memoryUsage().heapUsed / 1_000_000);
}

/*
 * Two stations send each other 500 messages over a channel that drops half of the frames, in time
 * that the test drives itself. First the state of each sent message is checked against the
 * acknowledgements its sender really heard. Then the failed ones are queued again until none fail,
 * and both stores must hold the same texts.
 */
import { expect, test } from 'vitest';
import { DrivenTime } from '../test/driven-time';
import { LoopbackChannel } from '../test/loopback';
import { startStation, type TestStation } from '../test/messaging-station';
import { openTestStore } from '../test/test-store';
import { seededRandom } from '../test/traffic';
import { storedRecord } from './stored-record';

const TICK_MS = 5_000;
const LONG_TEXT =
  'is one of those that take three parts, since nobody could say all this in the few words that one packet has room for, and few would try to';

test('a thousand messages over a channel that loses half of the frames', async () => {
  const time = new DrivenTime();
  // One seeded source serves the channel and both stations, so that a run can be repeated.
  const random = seededRandom(9);
  const channel = new LoopbackChannel({ timing: time, lossRate: 0.5, random });
  const calls = ['N1ONE', 'N2TWO-7'] as const;
  const stations = await Promise.all(
    calls.map(async (callsign, index) => {
      const links = [channel.createTransport('tnc')];
      const station = await startStation({ callsign, store: await openTestStore(callsign), time, random, links });
      const acksHeard = new Set<string>();
      // Other frames add an empty string, which does no harm to the lookup by number.
      station.hub.onFrame(({ frame }) => acksHeard.add(/^:.{9}:ack(..)$/.exec(frame.payload)?.[1] ?? ''));
      return { ...station, peer: calls[1 - index]!, acksHeard };
    }),
  );
  const pass = async () => {
    await time.advance(TICK_MS);
    for (const { messaging } of stations) await messaging.tick();
    await quiet(channel, stations);
  };
  const allPasses = async () => {
    // Ends because a message that gets no answer fails in time and is then no longer pending.
    while (stations.some(({ tracker }) => tracker.pending().length > 0)) await pass();
  };
  // A thread grows to 1,200 messages, 600 each way, so the limit is set well above that.
  const sentBy = async ({ store, peer }: (typeof stations)[number]) =>
    (await store.messages.listMessages(`direct:${peer}`, { limit: 10_000 })).filter(
      ({ direction }) => direction === 'out',
    );

  for (let number = 1; number <= 500; number++) {
    for (const { messaging, peer } of stations) {
      await messaging.send(peer, number % 10 === 0 ? `Number ${number} ${LONG_TEXT}` : `Number ${number}`);
    }
    await pass();
    await pass();
  }
  await allPasses();

  let failures = 0;
  for (const station of stations) {
    for (const { wireId, state } of await sentBy(station)) {
      // The number stands on both sides so that a mismatch shows which message it was.
      expect([wireId, state]).toEqual([wireId, station.acksHeard.has(wireId!) ? 'acked' : 'failed']);
      if (state === 'failed') failures++;
    }
  }
  // Without failures the loop below would have nothing to send again.
  expect(failures).toBeGreaterThan(0);

  // Both operators send again what was not answered, until everything is.
  while (failures > 0) {
    failures = 0;
    for (const station of stations) {
      for (const message of await sentBy(station)) {
        if (message.state !== 'failed') continue;
        failures++;
        // The store and the tracker are both reset. The message was read before this update and
        // still says failed, so its state is overridden below, while its number stays the same.
        await station.store.outbound.updateDelivery(message.id, { state: 'queued', attempts: 0, at: time.now() });
        station.tracker.adopt({ ...storedRecord(message)!, state: 'queued', attempts: 0, lastSentAt: null });
      }
    }
    await allPasses();
  }
  const threads = await Promise.all(
    stations.map(({ store, peer }) => store.messages.listMessages(`direct:${peer}`, { limit: 10_000 })),
  );
  // Sorted, since losses change the order of arrival. Repeats are kept, so a text taken in twice
  // would show.
  const texts = (thread: number, direction: 'in' | 'out') =>
    threads[thread]!.flatMap((message) => (message.direction === direction ? [message.text] : [])).sort();
  // Of the 500 messages, 450 are single and every tenth, 50 in all, goes out in three parts: 600.
  expect(texts(0, 'out')).toHaveLength(450 + 3 * 50);
  expect(texts(1, 'in')).toEqual(texts(0, 'out'));
  expect(texts(0, 'in')).toEqual(texts(1, 'out'));
});

/** Whatever one station does about a frame of the other has been done. */
async function quiet(channel: LoopbackChannel, stations: readonly TestStation[]): Promise<void> {
  // Settling one station can make the other transmit, so the rounds go on until one adds no frame.
  // Starting at -1 makes sure of at least one round.
  for (let heard = -1; heard < channel.transmitted.length; ) {
    heard = channel.transmitted.length;
    for (const { messaging } of stations) await messaging.settle();
  }
}

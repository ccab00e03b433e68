/*
 * Kills a station after 0, 1, 2 and more counted deeds, then starts it again on the same database
 * and checks that nothing was half taken or renumbered. Life counts the deeds, which are database
 * calls, transaction boundaries and frames sent, and throws once they run out. The peer outlives
 * the stations, acknowledges numbered messages and remembers under which numbers each text came.
 * The loop ends with the first run that gets through its whole task alive.
 */
import { expect, test } from 'vitest';
import { parseCallsign, parseTnc2 } from '../core';
import { AprsStore, type DatabaseLease, type SqlDatabase } from '../storage';
import { openDatabase } from '../storage/database';
import { DrivenTime, settled } from '../test/driven-time';
import { LoopbackChannel, type LoopbackTransport } from '../test/loopback';
import { startStation, type TestStation } from '../test/messaging-station';

test('a station killed at any moment sends the rest later, under the same numbers', async () => {
  const time = new DrivenTime();
  const channel = new LoopbackChannel({ timing: time });
  const heard = await peerOn(channel);

  // Runs one station from opening the database to closing it, and answers whether it lived to the
  // end.
  const live = async (life: Life, task: (station: TestStation) => Promise<unknown>): Promise<boolean> => {
    const db = await openDatabase('killed-station.db');
    const store = new AprsStore(mortal(db, life), { identities: [parseCallsign('N0CALL')!] });
    await store.open();
    const link = channel.createTransport('tnc');
    // Bound before send is replaced; otherwise the replacement would call itself.
    const transmit = link.send.bind(link);
    link.send = async (frame) => {
      // Spent before transmitting, so the frame at which the station dies is not sent.
      life.spend();
      await transmit(frame);
    };
    // Opening the store comes before this and costs nothing, so moment 0 dies at the first deed of
    // the station itself.
    life.begin();
    try {
      const station = await startStation({ callsign: 'N0CALL', store, time, links: [link] });
      await task(station);
      await station.messaging.stop();
    } catch (error) {
      // An error from a station that still had deeds left is a real failure of the test.
      if (!life.isOver) throw error;
    }
    await settled();
    await link.close();
    await db.close();
    // Asked of the life and not of the catch, since the station may handle the error of its own
    // death without throwing.
    return !life.isOver;
  };
  const passes = async ({ messaging }: TestStation, count: number) => {
    for (let pass = 0; pass < count; pass++) {
      await messaging.tick();
      await messaging.settle();
      await time.advance(5_000);
    }
  };

  let survived = false;
  for (let moment = 0; !survived; moment++) {
    const accepted: string[] = [];
    survived = await live(new Life(moment), async (station) => {
      await station.messaging.send('N1PEER', `moment-${moment} `.repeat(10));
      // Noted once send has returned: the long text makes two messages, and both must end up
      // acknowledged.
      accepted.push('acked', 'acked');
      await station.messaging.sendBulletin({ text: `moment-${moment}` });
      accepted.push('transmitted');
      await passes(station, 3);
    });
    await live(new Life(Number.POSITIVE_INFINITY), async (station) => {
      await passes(station, 4);
      // The direct thread comes first, so that the states line up with the order in accepted.
      const lists = ['direct:N1PEER', 'bulletin:general'].map((thread) => station.store.messages.listMessages(thread));
      // The database still holds the messages of earlier moments.
      const messages = (await Promise.all(lists)).flat().filter(({ text }) => text.startsWith(`moment-${moment}`));
      // What was not accepted from the user was at least taken whole or not at all.
      expect([accepted, [...accepted, 'acked', 'acked'], [...accepted, 'transmitted']]).toContainEqual(
        messages.map(({ state }) => state),
      );
      // A copy sent again under another number would make the set larger than one. A bulletin has
      // no number and is heard under ''.
      for (const { text, wireId } of messages) expect([text, heard.get(text)]).toEqual([text, new Set([wireId ?? ''])]);
    });
  }
}, 120_000);

/** A station that acknowledges what it hears. Answers the numbers under which each text came. */
async function peerOn(channel: LoopbackChannel): Promise<ReadonlyMap<string, ReadonlySet<string>>> {
  const heard = new Map<string, Set<string>>();
  const link: LoopbackTransport = channel.createTransport('peer');
  await link.connect();
  link.onFrame(({ payload }) => {
    // Nine characters of addressee, the text, then perhaps a number of two characters: ":N1PEER
    // :hello{01" gives "hello" and "01".
    const [, text = '', number = ''] = /^:.{9}:([^{]*)(?:\{(..))?$/.exec(payload) ?? [];
    heard.set(text, (heard.get(text) ?? new Set()).add(number));
    const ack = parseTnc2(`N1PEER>APRS::N0CALL   :ack${number}`);
    if (number !== '' && ack.ok) void link.send(ack.value.frame);
  });
  return heard;
}

/** How many more things a station does before it is killed. */
class Life {
  private left: number;
  private hasBegun = false;

  constructor(deeds: number) {
    this.left = deeds;
  }

  /**
   * With 0 left the station still lives; it dies at the next deed it tries.
   */
  get isOver(): boolean {
    return this.left < 0;
  }

  begin(): void {
    this.hasBegun = true;
  }

  spend(): void {
    // Counts on below zero, so after the first failure later deeds fail as well.
    if (this.hasBegun && --this.left < 0) throw new Error('killed');
  }
}

/** A database that the station no longer reaches once its life is over. What was not committed by then is lost. */
function mortal<Database extends SqlDatabase>(db: Database, life: Life): Database & DatabaseLease {
  // Taken out for their parameter types; the calls below go through db, which keeps its own this.
  const { execute, query, transaction } = db;
  return Object.assign(Object.create(db), {
    execute: async (...statement: Parameters<typeof execute>) => {
      life.spend();
      return db.execute(...statement);
    },
    query: async (...statement: Parameters<typeof query>) => {
      life.spend();
      return db.query(...statement);
    },
    transaction: (body: Parameters<typeof transaction>[0]) =>
      db.transaction(async (inner) => {
        // A transaction with two statements costs four deeds: one to begin, the two statements and
        // one before the commit. With three granted, it fails with its body done but nothing
        // committed.
        life.spend();
        const value = await body(mortal(inner, life));
        life.spend();
        return value;
      }),
  });
}

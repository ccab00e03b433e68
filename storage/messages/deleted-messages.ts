import { isRecord } from '../../foundation/json';
import { MINUTE_MS } from '../../foundation/time/durations';
import { SettingsStore } from '../settings-store';
import type { SqlDatabase } from '../sql';
import { hashOf } from '../sync/record-ledger';
import { groupThreadName } from '../threads/thread-ids';
import { type Message, readMessages } from './message-rows';
import { BULLETIN_REPEATS_MS } from './same-message';

/**
 * What others sent and the user has deleted. Bulletins are repeated for days, other messages until their sender hears
 * that they have arrived, and the back-end may bring one once more: no copy is a new message.
 */
export const DELETED_KEY = 'messages.deleted';
const MOST_REMEMBERED = 500;
const MOST_OF_A_THREAD = 100;
/** Whoever uses the same number for the same words later may well mean them again. */
const REPEATED_FOR_MS = 15 * MINUTE_MS;

/** Never fails: on a full disk, what is deleted makes room. */
export async function rememberDeleted(database: SqlDatabase, messages: readonly Message[]): Promise<void> {
  const received = messages.filter(({ direction }) => direction === 'in');
  if (received.length === 0) return;
  const remember = async (transaction: SqlDatabase) => {
    const deleted = await readDeleted(transaction);
    for (const message of received) {
      const key = keyOf(message);
      // What goes on for longer is filed anew every few days, and the last one tells how long it may still come.
      deleted.set(key, Math.max(message.createdAt, deleted.get(key) ?? 0));
    }
    const newest = [...deleted].sort(([, one], [, other]) => other - one).slice(0, MOST_REMEMBERED);
    await new SettingsStore(transaction).setJson(DELETED_KEY, Object.fromEntries(newest), newest[0]![1]);
  };
  await database.transaction(remember).catch(() => undefined);
}

export async function rememberDeletedThread(database: SqlDatabase, threadId: string): Promise<void> {
  const newest = "WHERE thread_id = ? AND direction = 'in' ORDER BY created_at DESC LIMIT ?";
  await rememberDeleted(database, await readMessages(database, newest, [threadId, MOST_OF_A_THREAD]));
}

export async function isCopyOfDeleted(database: SqlDatabase, message: Message): Promise<boolean> {
  const deletedOne = (await readDeleted(database)).get(keyOf(message));
  return deletedOne !== undefined && Math.abs(message.createdAt - deletedOne) <= repeatedFor(message);
}

function repeatedFor({ kind, wireId }: Message): number {
  if (isBulletin(kind)) return BULLETIN_REPEATS_MS;
  // Nobody repeats what has no number, and a service that is asked again may give the same answer.
  return wireId === null ? MINUTE_MS : REPEATED_FOR_MS;
}

/** By what makes two messages the same, when each was sent. */
async function readDeleted(database: SqlDatabase): Promise<Map<string, number>> {
  const stored = await new SettingsStore(database).getJson<unknown>(DELETED_KEY, {});
  return new Map(Object.entries(isRecord(stored) ? stored : {}).map(([key, at]) => [key, Number(at)]));
}

function keyOf({ kind, threadId, peer, own, wireId, text }: Message): string {
  // What everybody is told is the same on devices that have callsigns of their own.
  const to = isBulletin(kind) ? null : (groupThreadName(threadId) ?? own);
  return hashOf(JSON.stringify([peer, to, wireId, text]));
}

function isBulletin(kind: string): boolean {
  return kind === 'bulletin' || kind === 'announcement';
}

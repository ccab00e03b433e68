import { maySayAgain, type ReceivedMessage, sameMessage } from '../messages/same-message';
import type { SqlDatabase, SqlRow } from '../sql';
import { queryOne, textOf } from '../sql-values';
import { parseThreadId } from '../threads/thread-ids';
import type { MessageValue } from './message-value';

/** What another device tells of a message, as far as it tells which one it is. */
type ToldMessage = ReceivedMessage & Pick<MessageValue, 'direction' | 'peerCall' | 'peerSsid'>;

const HEARD_WITHIN_MS = 300_000;

/** The message on this device that another device's copy stands for: both may have heard it. */
export async function findSameMessage(
  database: SqlDatabase,
  key: string,
  message: ToldMessage,
): Promise<string | undefined> {
  const byId = await queryOne(database, 'SELECT id FROM messages WHERE id = ?', [key]);
  if (byId) return key;
  const otherSide = await findOtherSide(database, message);
  if (otherSide !== undefined) return otherSide;
  if (message.direction === 'out') return findMerged(database, key, message);
  const { createdAt } = message;
  const { window, condition, params } = sameMessage(message);
  // What the other device has filed twice, it was told twice.
  const writer = maySayAgain(message) ? (/^in:[^:]*:/.exec(key)?.[0] ?? null) : null;
  const row = await queryOne(
    database,
    `SELECT id FROM messages
     WHERE direction = 'in' AND peer_call = ? AND peer_ssid = ? AND ${condition} AND created_at BETWEEN ? AND ?
       AND NOT EXISTS (
         SELECT 1 FROM sync_records
         WHERE collection = 'messages' AND local_key = messages.id AND substr(key, 1, length(?)) = ?
       )
     ORDER BY abs(created_at - ?), id LIMIT 1`,
    [message.peerCall, message.peerSsid, ...params, createdAt - window, createdAt + window, writer, writer, createdAt],
  );
  return row && textOf(row.id);
}

/** What was sent keeps its time in a merged backup, but not its id. */
async function findMerged(database: SqlDatabase, key: string, message: ToldMessage): Promise<string | undefined> {
  const row = await queryOne(
    database,
    `SELECT id FROM messages
     WHERE direction = 'out' AND peer_call = ? AND peer_ssid = ? AND wire_id IS ? AND created_at = ?
       AND own_call = ? AND own_ssid = ? AND text = ? AND (id GLOB 'imp:*' OR ? GLOB 'imp:*')
     LIMIT 1`,
    [
      message.peerCall,
      message.peerSsid,
      message.wireId,
      message.createdAt,
      message.ownCall,
      message.ownSsid,
      message.text,
      key,
    ],
  );
  return row && textOf(row.id);
}

/** What one device says to everybody, another one with a callsign of its own hears and files as received. */
async function findOtherSide(database: SqlDatabase, message: ToldMessage): Promise<string | undefined> {
  const { threadId, direction, text, createdAt } = message;
  if (!['bulletin', 'group', 'net'].includes(parseThreadId(threadId)?.kind ?? '')) return undefined;
  const [speaker, other, column] =
    direction === 'out'
      ? [[message.ownCall, message.ownSsid], 'in', 'peer']
      : [[message.peerCall, message.peerSsid], 'out', 'own'];
  const row = await queryOne(
    database,
    `SELECT id FROM messages
     WHERE thread_id = ? AND created_at BETWEEN ? AND ?
       AND direction = ? AND ${column}_call = ? AND ${column}_ssid = ? AND text = ?
     ORDER BY abs(created_at - ?), id LIMIT 1`,
    [threadId, createdAt - HEARD_WITHIN_MS, createdAt + HEARD_WITHIN_MS, other, ...speaker, text, createdAt],
  );
  return row && textOf(row.id);
}

/**
 * The relay request that a message carries out: the device that holds the station puts the request's creation time
 * into the id of what it sends.
 */
export async function findRelayRequest(
  database: SqlDatabase,
  key: string,
  message: MessageValue,
): Promise<SqlRow | undefined> {
  if (message.direction !== 'out' || message.relay) return undefined;
  const [, stamp, part] = /^out:[^:]*:(\d+):([^:]*)$/.exec(key) ?? [];
  if (part === 'relay' || !Number.isSafeInteger(Number(stamp))) return undefined;
  return queryOne(
    database,
    `SELECT id, thread_id FROM messages
     WHERE direction = 'out' AND peer_call = ? AND peer_ssid = ? AND wire_id IS NULL AND created_at = ?
       AND origin = 'relay' ORDER BY id LIMIT 1`,
    [message.peerCall, message.peerSsid, Number(stamp)],
  );
}

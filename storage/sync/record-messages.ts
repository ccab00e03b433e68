import type { DeliveryEvidence, DeliveryVia } from '../messages/delivery-states';
import { insertMessage, type MessageColumns } from '../messages/message-rows';
import { sameMessage } from '../messages/same-message';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import { numberOf, numberOrNull, queryOne, textOf, textOrNull } from '../sql-values';
import { parseThreadId } from '../threads/thread-ids';
import { insertThread } from '../threads/thread-rows';
import {
  type DeliveryFacts,
  foldEvidence,
  isAnswered,
  type MessageValue,
  messageValue,
  readMessageValue,
  sameMessageValue,
} from './message-value';
import { isAppThread, type RecordRules, type RoundNews } from './record-apply';
import { DELETED, type RecordLedger } from './record-ledger';

const HEARD_WITHIN_MS = 300_000;

interface ThisDevice {
  readonly installId: () => string;
  readonly deviceLabel: () => string | null;
}

/**
 * Messages go both ways between the devices: each publishes what it received and sent, keeps one copy of what several
 * heard, and takes from the others the evidence that its own messages arrived.
 */
export function messageRules(
  database: SqlDatabase,
  ledger: RecordLedger,
  { installId, deviceLabel }: ThisDevice,
): RecordRules {
  const messageRow = (id: string) => queryOne(database, 'SELECT * FROM messages WHERE id = ?', [id]);
  return {
    async currentValue(id) {
      const row = await messageRow(id);
      return row ? messageValue(row, deviceLabel()) : null;
    },

    async apply({ key, value, known }, news) {
      const message = readMessageValue(value);
      if (!message || isAppThread(message.threadId)) return null;
      // A message that was deleted here stays deleted.
      if (known?.hash === DELETED) return { changed: false, localKey: known.localKey, hash: DELETED };
      const localKey = known?.localKey ?? (await findSameMessage(database, key, message));
      if (localKey === undefined) {
        await addMessage(database, key, message, news);
        return { changed: true };
      }
      const row = await messageRow(localKey);
      if (!row) return { changed: false, localKey, hash: DELETED };
      const copy = { database, localKey, message, row, news };
      // Who has said something has read it; of everything else, each device tells its own side.
      const isOtherSide = row.direction !== message.direction;
      const { changed, knowsMore } =
        row.origin === null || isOtherSide
          ? await updateOwn(copy)
          : await updateOther(copy, messageValue(row, deviceLabel()));
      // A restored backup leaves two devices with a message as their own, and only its writer knows better than the other.
      const mayTell = row.origin !== null || key.startsWith(`out:${installId()}:`);
      if (knowsMore && mayTell) await ledger.mark('messages', localKey);
      news.touchedThreads.add(message.threadId);
      return { changed, localKey };
    },

    async remove({ localKey }, news) {
      const row = await messageRow(localKey);
      const threadId = textOf(row?.thread_id);
      if (!row || isAppThread(threadId)) return false;
      await database.execute('DELETE FROM messages WHERE id = ?', [localKey]);
      news.touchedThreads.add(threadId);
      return true;
    },
  };
}

/** The message on this device that another device's record stands for: both may have heard it. */
async function findSameMessage(database: SqlDatabase, key: string, message: MessageValue): Promise<string | undefined> {
  const byId = await queryOne(database, 'SELECT id FROM messages WHERE id = ?', [key]);
  if (byId) return key;
  const otherSide = await findOtherSide(database, message);
  if (otherSide !== undefined || message.direction === 'out') return otherSide;
  const { createdAt } = message;
  const { window, condition, params } = sameMessage(message);
  const row = await queryOne(
    database,
    `SELECT id FROM messages
     WHERE direction = 'in' AND peer_call = ? AND peer_ssid = ? AND ${condition} AND created_at BETWEEN ? AND ?
     ORDER BY abs(created_at - ?), id LIMIT 1`,
    [message.peerCall, message.peerSsid, ...params, createdAt - window, createdAt + window, createdAt],
  );
  return row && textOf(row.id);
}

/** What one device says to everybody, another one with a callsign of its own hears and files as received. */
async function findOtherSide(database: SqlDatabase, message: MessageValue): Promise<string | undefined> {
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

async function addMessage(database: SqlDatabase, key: string, message: MessageValue, news: RoundNews): Promise<void> {
  await openThread(database, message.threadId, message.createdAt);
  const columns: MessageColumns = {
    id: key,
    thread_id: message.threadId,
    direction: message.direction,
    kind: message.kind,
    peer_call: message.peerCall,
    peer_ssid: message.peerSsid,
    own_call: message.ownCall,
    own_ssid: message.ownSsid,
    text: message.text,
    wire_id: message.wireId,
    state: message.state,
    attempts: message.attempts,
    created_at: message.createdAt,
    transmitted_at: message.transmittedAt,
    digipeated_at: message.digipeatedAt,
    resolved_at: message.resolvedAt,
    transmitted_via: message.transmittedVia,
    digipeated_via: message.digipeatedVia,
    resolved_via: message.resolvedVia,
    cancelled_at: message.cancelledAt,
    group_id: message.groupId,
    part_index: message.partIndex,
    part_total: message.partTotal,
    read_at: message.readAt,
    edited_at: message.editedAt,
    origin: message.relay ? 'relay' : 'sync',
    sent_by: message.sentBy ?? null,
    failure_reason: message.failureReason ?? null,
    tocall: message.tocall ?? null,
    via: message.via ?? null,
  };

  const request = await findRelayRequest(database, key, message);
  if (request) {
    const id = textOf(request.id);
    await database.transaction(async (transaction) => {
      await insertMessage(transaction, columns, { ifNew: true });
      await transaction.execute('DELETE FROM messages WHERE id = ?', [id]);
    });
    news.touchedThreads.add(textOf(request.thread_id));
    news.relayed.push({ request: id, sentAs: key });
  } else {
    await insertMessage(database, columns, { ifNew: true });
  }
  news.touchedThreads.add(message.threadId);
  if (message.direction === 'in' && message.readAt === null && !message.relay) news.arrived.push(key);
}

/**
 * The relay request that a message carries out: the device that holds the station puts the request's creation time
 * into the id of what it sends.
 */
async function findRelayRequest(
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

async function openThread(database: SqlDatabase, threadId: string, at: number): Promise<void> {
  const colon = threadId.indexOf(':');
  const kind = colon > 0 ? threadId.slice(0, colon) : 'direct';
  const rest = colon > 0 ? threadId.slice(colon + 1) : threadId;
  // A direct thread may name the station's own identity after an at sign.
  const peer = kind === 'direct' ? rest.split('@', 1)[0]! : rest;
  await insertThread(database, { id: threadId, kind, peer, displayName: peer, at });
}

/** A received record and the message here that it stands for. */
interface Copy {
  readonly database: SqlDatabase;
  readonly localKey: string;
  readonly message: MessageValue;
  readonly row: SqlRow;
  readonly news: RoundNews;
}

interface Update {
  readonly changed: boolean;
  /** This device has something to tell about the message that the record lacks. */
  readonly knowsMore: boolean;
}

/** A message of this device's own takes evidence of its delivery, an earlier read time and a stop, and nothing else. */
async function updateOwn({ database, localKey, message, row, news }: Copy): Promise<Update> {
  const readAt = earliest(numberOrNull(row.read_at), message.readAt);
  if (readElsewhere(row, readAt)) news.readElsewhere.add(textOf(row.thread_id));

  const local = factsOf(row);
  const bothSent = row.direction === 'out' && message.direction === 'out';
  const folded = bothSent ? foldEvidence(local, message) : null;
  const facts = folded ?? local;
  // The user may stop it on any device, and only this one can stop sending it.
  const stoppedAt = bothSent && !isAnswered(facts.state) ? message.cancelledAt : null;
  const cancelledAt = numberOrNull(row.cancelled_at) ?? stoppedAt;
  const changed = folded !== null || readAt !== row.read_at || cancelledAt !== row.cancelled_at;
  if (changed) {
    const answered = isAnswered(facts.state) && !isAnswered(local.state);
    await database.execute(
      `UPDATE messages SET state = ?, digipeated_at = ?, digipeated_via = ?, resolved_at = ?, resolved_via = ?,
         read_at = ?, cancelled_at = ?, failure_reason = ${answered ? 'NULL' : 'failure_reason'} WHERE id = ?`,
      [...valuesOf(facts), readAt, cancelledAt, localKey],
    );
  }
  if (folded) {
    news.heardElsewhere.push({ id: localKey, evidence: evidenceOf(folded, local, numberOf(row.created_at)) });
  }

  const differs =
    valuesOf(message).some((value, index) => value !== valuesOf(facts)[index]) ||
    message.attempts !== numberOf(row.attempts) ||
    message.transmittedAt !== row.transmitted_at ||
    message.transmittedVia !== row.transmitted_via ||
    message.cancelledAt !== cancelledAt;
  return { changed, knowsMore: bothSent && differs };
}

/** A message of another device follows its newest record, but nothing that is known of its delivery gets lost. */
async function updateOther({ database, localKey, message, row, news }: Copy, current: MessageValue): Promise<Update> {
  const readAt = earliest(numberOrNull(row.read_at), message.readAt);
  if (readElsewhere(row, readAt)) news.readElsewhere.add(message.threadId);

  const bothSent = row.direction === 'out' && message.direction === 'out';
  const folded = bothSent ? foldEvidence(message, factsOf(row)) : null;
  const { failureReason, ...rest } = message;
  const answeredHere = folded !== null && isAnswered(folded.state) && !isAnswered(message.state);
  const merged: MessageValue = {
    ...rest,
    ...folded,
    readAt,
    ...(failureReason !== undefined && !answeredHere && { failureReason }),
  };

  const changed = !sameMessageValue(current, merged);
  if (changed) {
    if (merged.threadId !== current.threadId) {
      await openThread(database, merged.threadId, merged.createdAt);
      news.touchedThreads.add(current.threadId);
    }
    await database.execute(
      `UPDATE messages SET thread_id = ?, text = ?, attempts = ?, transmitted_at = ?, transmitted_via = ?,
         cancelled_at = ?, edited_at = ?, sent_by = ?, failure_reason = ?, tocall = ?, via = ?,
         state = ?, digipeated_at = ?, digipeated_via = ?, resolved_at = ?, resolved_via = ?, read_at = ?
       WHERE id = ?`,
      [
        merged.threadId,
        merged.text,
        merged.attempts,
        merged.transmittedAt,
        merged.transmittedVia,
        merged.cancelledAt,
        merged.editedAt,
        merged.sentBy ?? null,
        merged.failureReason ?? null,
        merged.tocall ?? null,
        merged.via ?? null,
        ...valuesOf(merged),
        readAt,
        localKey,
      ],
    );
  }
  return { changed, knowsMore: folded !== null || readAt !== message.readAt };
}

function earliest(a: number | null, b: number | null): number | null {
  if (a === null || b === null) return a ?? b;
  return Math.min(a, b);
}

/** Another device read a message that was still unread here. */
function readElsewhere(row: SqlRow, readAt: number | null): boolean {
  return row.direction === 'in' && row.read_at === null && readAt !== null;
}

function factsOf(row: SqlRow): DeliveryFacts {
  return {
    state: textOrNull(row.state),
    digipeatedAt: numberOrNull(row.digipeated_at),
    digipeatedVia: textOrNull(row.digipeated_via),
    resolvedAt: numberOrNull(row.resolved_at),
    resolvedVia: textOrNull(row.resolved_via),
  };
}

/** In the order in which the statements above name the columns. */
function valuesOf(facts: DeliveryFacts): SqlValue[] {
  return [facts.state, facts.digipeatedAt, facts.digipeatedVia, facts.resolvedAt, facts.resolvedVia];
}

/** What is new in the folded facts, for whoever still tracks the message. */
function evidenceOf(folded: DeliveryFacts, local: DeliveryFacts, createdAt: number): DeliveryEvidence {
  const { state, digipeatedAt } = folded;
  return {
    ...(local.digipeatedAt === null &&
      digipeatedAt !== null && { digipeated: { at: digipeatedAt, via: viaOf(folded.digipeatedVia) } }),
    ...(isAnswered(state) &&
      !isAnswered(local.state) && {
        resolved: { state, at: folded.resolvedAt ?? createdAt, via: viaOf(folded.resolvedVia) },
      }),
  };
}

function viaOf(value: string | null): DeliveryVia | null {
  return value === 'rf' || value === 'is' ? value : null;
}

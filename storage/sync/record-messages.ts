import { dequal } from 'dequal';
import type { DeliveryEvidence, DeliveryVia } from '../messages/delivery-states';
import { insertMessage, type MessageColumns, messageOf, updateMessage } from '../messages/message-rows';
import type { SqlDatabase, SqlRow } from '../sql';
import { numberOf, numberOrNull, queryOne, textOf, textOrNull } from '../sql-values';
import { deleteThreadIfEmpty, insertThread } from '../threads/thread-rows';
import { findRelayRequest, findSameMessage } from './message-matches';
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
      if (!row) {
        // What was deleted here is newer than what the others tell of it; they may have yet to hear of that.
        const isKnown = !(await ledger.markAgain('messages', localKey));
        return { changed: false, localKey, ...(isKnown && { hash: DELETED }) };
      }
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
      news.deleted.push(messageOf(row));
      news.touchedThreads.add(threadId);
      return true;
    },
  };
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
    ...deliveryColumns(message),
    attempts: message.attempts,
    created_at: message.createdAt,
    transmitted_at: message.transmittedAt,
    transmitted_via: message.transmittedVia,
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
  const readAt = earliestRead(row, message);
  if (wasReadElsewhere(row, readAt)) news.readElsewhere.add(textOf(row.thread_id));

  const bothSent = areBothSent(row, message);
  const known = factsOf(row);
  const folded = bothSent ? foldEvidence(known, message) : null;
  const facts = folded ?? known;
  // The user may stop it on any device, and only this one can stop sending it.
  const stoppedAt = bothSent && !isAnswered(facts.state) ? message.cancelledAt : null;
  const cancelledAt = numberOrNull(row.cancelled_at) ?? stoppedAt;
  const changed = folded !== null || readAt !== row.read_at || cancelledAt !== row.cancelled_at;
  if (changed) {
    await updateMessage(database, localKey, {
      ...deliveryColumns(facts),
      read_at: readAt,
      cancelled_at: cancelledAt,
      ...(isNewlyAnswered(facts, known) && { failure_reason: null }),
    });
  }
  if (folded) {
    news.heardElsewhere.push({ id: localKey, evidence: evidenceOf(folded, known, numberOf(row.created_at)) });
  }

  const isTold =
    dequal(deliveryColumns(message), deliveryColumns(facts)) &&
    message.attempts === numberOf(row.attempts) &&
    message.transmittedAt === row.transmitted_at &&
    message.transmittedVia === row.transmitted_via &&
    message.cancelledAt === cancelledAt;
  return { changed, knowsMore: bothSent && !isTold };
}

/** A message of another device follows its newest record, but nothing that is known of its delivery gets lost. */
async function updateOther({ database, localKey, message, row, news }: Copy, current: MessageValue): Promise<Update> {
  const readAt = earliestRead(row, message);
  if (wasReadElsewhere(row, readAt)) news.readElsewhere.add(message.threadId);

  const folded = areBothSent(row, message) ? foldEvidence(message, factsOf(row)) : null;
  const { failureReason, ...rest } = { ...message, ...folded, readAt };
  const isFailure = failureReason !== undefined && !(folded && isNewlyAnswered(folded, message));
  const merged: MessageValue = isFailure ? { ...rest, failureReason } : rest;

  const changed = !sameMessageValue(current, merged);
  if (changed) {
    if (merged.threadId !== current.threadId) {
      await openThread(database, merged.threadId, merged.createdAt);
      news.touchedThreads.add(current.threadId);
    }
    await updateMessage(database, localKey, {
      thread_id: merged.threadId,
      text: merged.text,
      attempts: merged.attempts,
      transmitted_at: merged.transmittedAt,
      transmitted_via: merged.transmittedVia,
      cancelled_at: merged.cancelledAt,
      edited_at: merged.editedAt,
      sent_by: merged.sentBy ?? null,
      failure_reason: merged.failureReason ?? null,
      tocall: merged.tocall ?? null,
      via: merged.via ?? null,
      ...deliveryColumns(merged),
      read_at: readAt,
    });
    // The last message has moved out, as when stations' SSIDs are grouped.
    if (merged.threadId !== current.threadId) await deleteThreadIfEmpty(database, current.threadId);
  }
  return { changed, knowsMore: folded !== null || readAt !== message.readAt };
}

function areBothSent(row: SqlRow, message: MessageValue): boolean {
  return row.direction === 'out' && message.direction === 'out';
}

function earliestRead(row: SqlRow, message: MessageValue): number | null {
  const times = [numberOrNull(row.read_at), message.readAt].filter((time) => time !== null);
  return times.length === 0 ? null : Math.min(...times);
}

/** Another device read a message that was still unread here. */
function wasReadElsewhere(row: SqlRow, readAt: number | null): boolean {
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

function deliveryColumns({ state, digipeatedAt, digipeatedVia, resolvedAt, resolvedVia }: DeliveryFacts) {
  return {
    state,
    digipeated_at: digipeatedAt,
    digipeated_via: digipeatedVia,
    resolved_at: resolvedAt,
    resolved_via: resolvedVia,
  };
}

function isNewlyAnswered(facts: DeliveryFacts, before: DeliveryFacts): boolean {
  return isAnswered(facts.state) && !isAnswered(before.state);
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

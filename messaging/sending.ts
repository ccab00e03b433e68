import {
  BULLETIN_SLOTS,
  type Callsign,
  callsignEquals,
  encodeMessage,
  formatCallsign,
  parseCallsign,
  sanitizeMessageText,
  splitMessageText,
} from '../core';
import { asError } from '../foundation/as-error';
import { netRouting, type SqlDatabase, smsRouting } from '../storage';
import type { MessageToTrack } from './delivery-tracker';
import { type MessagingContext, syncSoon } from './messaging-context';
import type {
  BulletinOptions,
  SendMessageOptions,
  SendResult,
  TransientOutcome,
  TransmitOutcome,
} from './messaging-types';
import { buildFrame, linksFor, numberFor, singleTarget } from './settings-per-message';
import { failureText, sendOnce, type Transmitter } from './transmitting';

const LONGEST_BULLETIN_GROUP = 5;

/** Whoever has written a message goes on writing while a radio still waits for its turn. */
const LONGEST_WAIT_MS = 3000;

const NOT_ACCEPTED = 'No transport accepted it.';

/** Turns what the user wrote into messages on the air. */
export class Sender {
  private readonly context: MessagingContext;
  private readonly transmitter: Transmitter;

  constructor(context: MessagingContext, transmitter: Transmitter) {
    this.context = context;
    this.transmitter = transmitter;
  }

  async send(to: Callsign | string, text: string, options: SendMessageOptions = {}): Promise<SendResult> {
    const config = this.context.config();
    const { from = config.identity, request, maxText, heldTo, toGroup } = options;
    const addressee = typeof to === 'string' ? parseCallsign(to) : to;
    if (!addressee) throw new Error('cannot send to an unparseable callsign');
    const { opening, body } = openingOf(addressee, text);
    const parts = splitMessageText(body, { maxText, opening });
    if (parts.length === 0) throw new Error('cannot send an empty message');
    return this.sendParts(
      parts.map((part) => ({ to: addressee, text: part })),
      {
        from,
        heldTo,
        request,
        toGroup,
        isNumbered: options.requestAck !== false && numberFor(config, addressee),
        separateThread: !callsignEquals(from, config.identity),
      },
    );
  }

  async sendBulletin({ text, group = '', startSlot = 1 }: BulletinOptions): Promise<SendResult> {
    const lines = splitMessageText(text, { counters: false });
    if (lines.length === 0) throw new Error('cannot send an empty bulletin');
    if (lines.length > BULLETIN_SLOTS) {
      throw new Error('This bulletin would need more than the ten slots APRS has. Shorten it.');
    }
    const parts = lines.map((line, index) => {
      const call = `BLN${(startSlot + index) % BULLETIN_SLOTS}${bulletinGroup(group)}`;
      return { to: { call, ssid: 0 }, text: line };
    });
    return this.sendParts(parts, { from: this.context.config().identity, isNumbered: false });
  }

  /** Sends a message once and keeps it in no thread. What becomes of it can be followed under its id. */
  async sendTransient(to: string, text: string): Promise<TransientOutcome> {
    const { store, hub, tracker, ids, now } = this.context;
    const addressee = parseCallsign(to);
    if (!addressee) return { ok: false, problem: `"${to}" is not a callsign that can be addressed.` };
    const sanitized = sanitizeMessageText(text).trim();
    if (sanitized === '') return { ok: false, problem: 'There is nothing to send.' };
    const blocked = hub.transmitBlockedReason();
    if (blocked !== null) return { ok: false, problem: blocked };

    const messageId = await ids.next();
    const config = this.context.config();
    const from = config.identity;
    const numbered = numberFor(config, addressee);
    const id = `${TRANSIENT_PREFIX}${store.installId}:${now()}:${messageId}`;
    tracker.track({ id, to: addressee, from, text: sanitized, messageId, unnumbered: !numbered });
    // Stopped before it leaves, so that no retry pass takes it for a message that waits.
    tracker.cancel(id);
    try {
      const payload = encodeMessage({
        addressee: formatCallsign(addressee),
        text: sanitized,
        ...(numbered && { messageId }),
      });
      const frame = buildFrame(config, from, payload);
      const outcome = await this.transmitter.sendTracked(id, frame, singleTarget(config), linksFor(config));
      if (outcome.accepted.length > 0) return { ok: true, id };
      return { ok: false, problem: failureText(hub, outcome) || NOT_ACCEPTED };
    } catch (error) {
      return { ok: false, problem: asError(error).message };
    }
  }

  /** Answers a station's query: once, without a number. */
  async sendAnswer(payload: string): Promise<TransmitOutcome> {
    const { hub, config } = this.context;
    const problem = hub.transmitHeld ?? hub.transmitBlockedReason();
    if (problem !== null) return { ok: false, problem };
    try {
      // Whoever answers queries lets enough time pass between two of them, wherever they come from.
      const outcome = await sendOnce(this.context, config().identity, payload, 'radio');
      if (outcome.accepted.length > 0) return { ok: true };
      return { ok: false, problem: failureText(hub, outcome) || NOT_ACCEPTED };
    } catch (error) {
      return { ok: false, problem: asError(error).message };
    }
  }

  /** Sends the first part now; the others follow in the retry passes, at a distance. */
  private async sendParts(parts: readonly MessagePart[], options: PartOptions): Promise<SendResult> {
    const { store, hub, tracker, ids, now } = this.context;
    const { from, isNumbered, request, heldTo, separateThread, toGroup } = options;
    const createdAt = now();
    const numbers: string[] = [];
    while (numbers.length < parts.length) numbers.push(await ids.next());
    const groupId = `g:${store.installId}:${createdAt}:${numbers[0]}`;
    const messages = parts.map(
      ({ to, text }, index): MessageToTrack => ({
        id: `out:${store.installId}:${request?.writtenAt ?? createdAt}:${numbers[index]}`,
        to,
        from,
        text,
        messageId: numbers[index]!,
        unnumbered: !isNumbered,
        heldTo,
        ...(parts.length > 1 && { groupId, part: { index: index + 1, total: parts.length } }),
      }),
    );

    // All or none: whatever happens to the station now, nobody receives half a text.
    const recordAll = async (transaction: SqlDatabase) => {
      const { outbound } = store.within(transaction);
      for (const [index, { messageId, ...message }] of messages.entries()) {
        await outbound.recordOutbound({
          ...message,
          wireId: isNumbered ? messageId : null,
          createdAt,
          separateThread,
          toGroup,
          replaces: index === 0 ? request?.id : undefined,
        });
      }
    };
    await store.room.take(() => store.db.transaction(recordAll));
    syncSoon(this.context);
    const tracked = messages.map((message) => tracker.track(message));
    const wasSent = await hub.inTime(this.transmitter.transmit(tracked[0]!), LONGEST_WAIT_MS).catch(() => false);
    const messageIds = tracked.map(({ id }) => id);
    return { groupId, messageIds, queued: wasSent ? messageIds.slice(1) : messageIds };
  }
}

/** Begins the ids of messages that are not in the store. */
export const TRANSIENT_PREFIX = 'transient:';

/** A server that passes texts on does so part by part, so each of them has to name the phone or the net. */
function openingOf(addressee: Callsign, text: string): { readonly opening: string; readonly body: string } {
  const post = smsRouting(formatCallsign(addressee), text) ?? netRouting(addressee, text, true);
  if (!post) return { opening: '', body: text };
  const { body } = post;
  return { opening: text.slice(0, text.lastIndexOf(body)).trimStart().replace(/\s+/g, ' '), body };
}

/** The group as a bulletin's addressee can carry it. */
export function bulletinGroup(name: string): string {
  return name
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, LONGEST_BULLETIN_GROUP);
}

interface MessagePart {
  readonly to: Callsign;
  readonly text: string;
}

interface PartOptions extends Pick<SendMessageOptions, 'request' | 'heldTo' | 'toGroup'> {
  readonly from: Callsign;
  readonly isNumbered: boolean;
  /** Whether the conversation may be one apart from the station's own. */
  readonly separateThread?: boolean;
}

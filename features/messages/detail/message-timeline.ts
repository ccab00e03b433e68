/*
 * Turns a stored message and what is known about its delivery into rows for a timeline, without
 * any state or calls to the engine. A sent message starts with its queued row, followed by
 * sendings and repeats sorted by time, then a stop by the user, then how it ended or what it waits
 * for, and last a watch for its station. A received message gets its reception, the digipeaters
 * that repeated it, and whether an acknowledgement was asked for. The current time and the clock
 * format are passed in, so the same facts give the same rows.
 */
import { type PathHop, pathHops } from '../../../core';
import type { DeliveryDetail } from '../../../engine/app-engine';
import { countdown, dateShort } from '../../../foundation/locale/format-time';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import { canRetransmit, isResolved } from '../../../messaging/delivery-status';
import { describeWatch, type HeardWatch } from '../../../messaging/watches';
import { type DeliveryVia, isRestoredUnsent, type Message, type StoredPacket } from '../../../storage';
import type { Relay } from '../../cloud/remote-station/use-relay';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { isUnnumbered } from '../bubbles/message-actions';

/** One thing that became of a message. */
export interface TimelineRow {
  /** Null where nobody knows when. */
  readonly time: number | 'now' | null;
  readonly title: string;
  /** Empty where the title says it all. */
  readonly detail: string;
  readonly tone?: 'muted' | 'repeated';
}

export interface OutboundFacts {
  readonly message: Message;
  /** The copies that the packet log still holds, oldest first. */
  readonly copies: readonly StoredPacket[];
  /** What the station knows of a message whose answer it awaits. */
  readonly delivery: DeliveryDetail | null;
  /** It waits for its station to be heard again. */
  readonly watch: HeardWatch | null;
  /** Another of the user's devices is to send it. */
  readonly relay: Pick<Relay, 'label' | 'line'> | null;
  /**
   * Milliseconds, on the same scale as the message times; countdowns are the difference between
   * the two.
   */
  readonly now: number;
  readonly clockSeconds: (time: number) => string;
}

/** What the tracker tries when nothing else is known. */
export const USUAL_ATTEMPTS = 6;

/**
 * The tracker's count goes before the one stored in the message. The result is at least 1, so a
 * message with 0 attempts and no delivery detail still reads as attempt 1.
 */
export function attemptsOf({ message, delivery }: Pick<OutboundFacts, 'message' | 'delivery'>): number {
  return Math.max(1, delivery?.attempts ?? message.attempts);
}

/** The road of a message that was sent from here. */
export function outboundTimeline(facts: OutboundFacts, t: Translate): readonly TimelineRow[] {
  const { message } = facts;
  const queued = { time: message.createdAt, title: stateWord('queued', t), detail: t('messageDetail.queuedDetail') };
  // Only these rows have a time that is sure to be a number. The closing rows may carry null or
  // "now", which can't be subtracted, so they are appended after the sort. On equal times a
  // sending stays before a repeat, as the sort is stable.
  const underWay = [...sentRows(facts, t), ...digipeatRows(message, t)].sort((a, b) => a.time - b.time);
  return [queued, ...underWay, ...stopRows(message, t), ...closingRows(facts, t), ...watchRows(facts, t)];
}

/**
 * Narrows the time to a number, which the sort by subtraction relies on.
 */
interface TimedRow extends TimelineRow {
  readonly time: number;
}

function sentRows(facts: OutboundFacts, t: Translate): readonly TimedRow[] {
  const { message, copies } = facts;
  const title = stateWord('transmitted', t);
  const via = (way: DeliveryVia | 'other') => {
    const words = t(`messageDetail.sent.${way}`);
    const device = message.sentBy;
    return device === null ? words : t('messageDetail.sent.onDevice', { via: words, device });
  };
  const { transmittedAt } = message;
  // Without a logged copy the message's own sending time gives a single row, however many attempts
  // were counted. A message that never went out gets none.
  if (copies.length === 0) {
    return transmittedAt === null
      ? []
      : [{ time: transmittedAt, title, detail: via(message.transmittedVia ?? 'other') }];
  }
  // The larger of the two, because the log can hold more copies than were counted. That way the
  // number of lost copies can't become negative.
  const total = Math.max(attemptsOf(facts), copies.length);
  const gone = total - copies.length;
  // The oldest copies are taken to be the lost ones. With 3 attempts and 2 logged copies, gone is
  // 1 and the rows are numbered 2 and 3. A single copy gets no number.
  const rows = copies.map((copy, index) => ({
    time: copy.receivedAt,
    title: total > 1 ? `${title} · ${t('messageDetail.copy', { n: gone + index + 1 })}` : title,
    detail: via(copy.isLocalRF ? (copy.onInternet ? 'both' : 'rf') : copy.onInternet ? 'is' : 'other'),
  }));
  // One muted row at the first sending time stands for all lost copies together. If that time is
  // unknown the row is left out, but the numbering still counts them.
  if (gone === 0 || transmittedAt === null) return rows;
  const lost = t('messageDetail.copiesGone', { count: gone });
  return [{ time: transmittedAt, title, detail: lost, tone: 'muted' }, ...rows];
}

function digipeatRows({ digipeatedAt, digipeatedVia }: Message, t: Translate): readonly TimedRow[] {
  if (digipeatedAt === null) return [];
  // Any other value, null included, gets the wording that names no way.
  const way = digipeatedVia === 'rf' || digipeatedVia === 'is' ? digipeatedVia : 'other';
  const detail = t(`messageDetail.digipeated.${way}`);
  return [{ time: digipeatedAt, title: stateWord('digipeated', t), detail, tone: 'repeated' }];
}

function stopRows({ cancelledAt, transmittedAt }: Message, t: Translate): readonly TimelineRow[] {
  if (cancelledAt === null) return [];
  // Whether anything had gone out before the stop decides the wording, here and in the closing
  // row.
  const detail = t(`messageDetail.youStopped.${transmittedAt === null ? 'notSent' : 'sent'}`);
  return [{ time: cancelledAt, title: t('messageDetail.youStopped'), detail }];
}

/** How it ended, or what it waits for. */
function closingRows(facts: OutboundFacts, t: Translate): readonly TimelineRow[] {
  const { message, relay } = facts;
  const { state, peer, kind, resolvedAt, cancelledAt, transmittedAt } = message;
  // The order of these checks matters, as the first that fits gives the one closing row. An
  // outcome goes before a stop, so a message that was stopped and then acknowledged after all ends
  // as delivered.
  if (isResolved(state)) {
    return [{ time: resolvedAt, title: stateWord(state, t), detail: outcomeText(message, t) }];
  }
  const open = (title: string, detail: string): readonly TimelineRow[] => [
    { time: 'now', title, detail, tone: 'muted' },
  ];
  if (cancelledAt !== null) {
    const sent = transmittedAt === null ? 'notSent' : 'sent';
    return open(t('messageDetail.notRetrying'), t(`messageDetail.notRetrying.${sent}`, { peer }));
  }
  // Stands before the check for a number, so that an unnumbered message left to another device
  // shows what that device is doing rather than that no acknowledgement was asked for.
  if (relay) return open(relay.label, relay.line ?? '');
  if (!isUnnumbered(message)) return open(t('messageDetail.waiting'), waitingText(facts, t));
  // From here on the message has no number and awaits no answer. If it was repeated or is still
  // queued, the rows above already say how it stands, so nothing is added.
  if (message.digipeatedAt !== null || (state ?? 'queued') === 'queued') return [];
  return kind === 'bulletin' || kind === 'announcement'
    ? open(t('messageDetail.broadcast'), t('messageDetail.broadcastDetail'))
    : open(t('messageDetail.noAckAsked'), t('messageDetail.noAckAsked.detail', { peer }));
}

function outcomeText(message: Message, t: Translate): string {
  const { state, resolvedVia, failureReason, attempts } = message;
  if (state === 'acked' || state === 'rejected') {
    const way = resolvedVia === 'rf' || resolvedVia === 'is' ? resolvedVia : 'other';
    return t(`messageDetail.${state}.${way}`);
  }
  // Has to come before the general failure text, which would claim a number of sendings for a
  // message restored from a backup.
  if (isRestoredUnsent(message)) {
    return t(canRetransmit(message) ? 'messageDetail.restoredDetail' : 'messageDetail.restoredDetail.noResend');
  }
  if (failureReason === 'elsewhere') return t('messageDetail.elsewhereDetail');
  return t('messageDetail.failedDetail', { count: Math.max(1, attempts) });
}

function waitingText(facts: OutboundFacts, t: Translate): string {
  const { message, delivery, now, clockSeconds } = facts;
  const n = attemptsOf(facts);
  const max = delivery?.maxAttempts ?? USUAL_ATTEMPTS;
  const lastTry = delivery?.lastSentAt ?? message.transmittedAt;
  // Parts that don't apply are false or null and are filtered out before joining. Without delivery
  // detail the text ends after the last try, as nothing is known about the next one.
  return [
    t('messageDetail.waiting.forAck', { peer: message.peer }),
    t('messageDetail.waiting.attempt', { n, max }),
    lastTry !== null && t('messageDetail.waiting.lastTry', { time: clockSeconds(lastTry) }),
    delivery && nextTryText(delivery.nextRetryAt, n >= max, now, t),
  ]
    .filter(Boolean)
    .join(' · ');
}

function nextTryText(at: number | null, isLast: boolean, now: number, t: Translate): string | null {
  // Null both when no time is set and when it has passed; the branches below tell these apart.
  // With the time at 125 s and now at 60 s, the countdown shows 1:05.
  const ahead = at !== null && at > now ? countdown(at - now) : null;
  // After the last attempt the same time no longer means another try but the moment of giving up.
  // This is asked before the check for null, so a last attempt without a time still says that no
  // more tries follow.
  if (isLast) {
    return ahead ? t('messageDetail.waiting.givesUpIn', { countdown: ahead }) : t('messageDetail.waiting.noMore');
  }
  if (at === null) return null;
  return ahead ? t('messageDetail.waiting.nextIn', { countdown: ahead }) : t('messageDetail.waiting.nextAnyMoment');
}

/**
 * Comes in addition to the closing row, so a message that has failed can show both its failure and
 * the wait for its station.
 */
function watchRows({ watch, now }: OutboundFacts, t: Translate): readonly TimelineRow[] {
  if (!watch) return [];
  const { peer, triesLeft, expiresAt } = describeWatch(watch, now);
  const detail = t('messageDetail.watchWaiting', { peer, count: triesLeft, date: dateShort(expiresAt, now) });
  return [{ time: 'now', title: t('messageDetail.watchWaiting.title'), detail, tone: 'muted' }];
}

/** The road of a message that came in. */
export function inboundTimeline(message: Message, packet: StoredPacket | null, t: Translate): readonly TimelineRow[] {
  const { peer, wireId, createdAt, via } = message;
  // The server is checked first, whether or not there is a packet. Without a packet it can't be
  // told whether radio or internet brought the message, so a neutral wording is used.
  const way = via === 'server' ? 'server' : !packet ? 'decoded' : packet.isLocalRF ? 'rf' : 'is';
  const rows: TimelineRow[] = [
    { time: createdAt, title: t('messageDetail.received'), detail: t(`messageDetail.received.${way}`, { peer }) },
  ];
  // Only hops that really repeated the packet are named. With none, the row is left out
  // altogether.
  const hops = hopsOf(packet).filter(({ kind }) => kind === 'used');
  if (hops.length > 0) {
    const names = hops.map(({ name }) => name).join(', ');
    const detail = t('messageDetail.digipeatedHops', { hops: names });
    rows.push({ time: null, title: stateWord('digipeated', t), detail, tone: 'repeated' });
  }
  const asked = wireId === null ? 'noAck' : 'ackRequested';
  const detail = t(`messageDetail.${asked}Detail`, { peer, id: wireId ?? '' });
  return [...rows, { time: null, title: t(`messageDetail.${asked}`), detail, tone: 'muted' }];
}

/** The digipeaters in a packet's path: those that repeated it, and those that were asked to and didn't. */
export function hopsOf(packet: Pick<StoredPacket, 'path'> | null): readonly PathHop[] {
  return pathHops(packet?.path ?? '').filter(({ kind }) => kind === 'used' || kind === 'unused');
}

/**
 * Falls back to the bare name of the state where there is no label, so a row has a title in any
 * case.
 */
function stateWord(state: NonNullable<Message['state']>, t: Translate): string {
  return deliveryStateLabel(state, t) ?? state;
}

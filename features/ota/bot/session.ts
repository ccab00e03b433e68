import { HOUR_MS, MINUTE_MS } from '../../../foundation/time/durations';
import type { Message } from '../../../storage';
import { saysAtMax } from './bot-replies';
import { blastsOn, type OtaReceivedBlast } from './broadcasts';
import { sameStation } from './calls';
import { answerCalls, type ChaserCall } from './session-qsls';
import { byTime, isBetween, isInbound, type Line, lastOnAirAt, lineOf, linesOf } from './thread-lines';

/** An op that the user hosts, as the conversation with the bot tells it. */
export interface OtaSession {
  readonly status: 'live' | 'pending' | 'position-needed' | 'rejected' | 'ended';
  /** Picked up from the bot's replies, with no HOST command behind it. */
  readonly adopted: boolean;
  /** The bot's words where it refused. */
  readonly rejection: string | null;
  readonly startedAt: number;
  readonly comment: string;
  readonly host: Message | null;
  readonly endedAt: number | null;
  /** Null also for an op whose end nobody has told. */
  readonly endedBy: 'done' | 'bot' | null;
  /** What came later has nothing to do with it. */
  readonly closedAt: number;
  readonly contacts: readonly OtaContact[];
  readonly statedMinutesLeft: number | null;
  readonly statedAt: number | null;
  /** The op has run for as long as an op may. */
  readonly atMax: boolean;
  readonly atMaxReply: string | null;
  readonly unreadBotLines: readonly Message[];
  readonly blasts: readonly OtaReceivedBlast[];
}

/** One call of a chaser to the op. */
export interface OtaContact {
  readonly id: string;
  readonly callsign: string;
  readonly message: string;
  readonly grid: string | null;
  readonly at: number;
  /** The QSL command that answers the call. */
  readonly qsl: Message | null;
  readonly qslMessage: string | null;
  readonly qslRefusal: string | null;
  readonly qslRefusalId: string | null;
  /** The bot refused a QSL that it had logged already. */
  readonly qslRepeat: boolean;
  /** The station's next call, where that stands in the place of this one. */
  readonly supersededBy: string | null;
  readonly supersededAt: number | null;
}

export interface OtaSessionExpiry {
  readonly expiresAt: number;
  /** The bot has said so. */
  readonly stated: boolean;
}

/** How long an op runs by itself, how long each contact keeps it up, and how long it may run at all. */
export interface OtaSessionLimits {
  readonly sessionMs: number;
  readonly qsoWindowMs: number;
  readonly maxSessionMs: number;
}

export type OtaHostingCheck =
  | { readonly kind: 'hosting' | 'not-hosting'; readonly at: number }
  | { readonly kind: 'waiting'; readonly askedAt: number };

interface SessionOptions {
  /** The callsign of the station's identity; without one, every op that the bot tells of counts as its own. */
  readonly ownCall?: string | null;
  /** The whole conversation, where the messages are a part of it. */
  readonly thread?: readonly Message[];
}

/** An op runs no longer. */
export const LONGEST_OP_MS = 2 * HOUR_MS;
/** The bot still tells how it went, and passes on who called at the last moment. */
const AFTER_END_MS = 300_000;

/** The op of the HOST command that counts, or one that runs without a command in view. */
export function deriveOtaSession(messages: readonly Message[], options: SessionOptions): OtaSession | null {
  const { ownCall = null, thread = messages } = options;
  const command = commandThatCounts(messages, ownCall);
  if (!command) return adoptRunningOp(messages, ownCall, thread);

  const { message: host, line } = command;
  const times = timesOf(host, messages, ownCall);
  const { startedAt, endedAt, closedAt } = times;
  // What was said while it ran.
  const lines = messages.filter((message) => isBetween(message, startedAt, Math.min(endedAt ?? closedAt, closedAt)));
  const isConfirmed = lines.some((message) => tellsHosting(lineOf(message), ownCall));
  return {
    ...times,
    ...(endedAt === null ? answerTo(lines, ownCall) : { status: 'ended', rejection: null }),
    adopted: false,
    comment: line.comment,
    host,
    contacts: answerCalls(messages, chaserCalls(lines, thread), endedAt),
    ...timeLeftIn(lines, ownCall),
    unreadBotLines: lines.filter((message) => isInbound(message) && isUnread(lineOf(message), ownCall)),
    blasts: isConfirmed ? blastsOn(ownCall ?? host.own, lines) : [],
  };
}

/** The session that the hosting screen shows: that of the last HOST, or an op that has been running since. */
export function deriveCurrentOtaSession(messages: readonly Message[], options: SessionOptions): OtaSession | null {
  const session = deriveOtaSession(messages, options);
  if (!session || session.adopted) return session;
  const { endedAt, closedAt } = session;
  const cutOff = endedAt === null ? closedAt : Math.min(endedAt + AFTER_END_MS, closedAt);
  const later = messages.filter(({ createdAt }) => createdAt > cutOff);
  const running = adoptRunningOp(later, options.ownCall ?? null, messages);
  return running?.status === 'live' ? running : session;
}

/**
 * Ends an op that can't be running any more. The bot's summary may get lost on the air, and without it nothing in the
 * conversation ends an op that another device has started.
 */
export function endOverdue(session: OtaSession, now: number): OtaSession {
  const { status, startedAt, closedAt } = session;
  const isDenied = closedAt < startedAt + LONGEST_OP_MS;
  const isRunning = now <= (isDenied ? closedAt : closedAt + AFTER_END_MS);
  return status !== 'live' || isRunning ? session : { ...session, status: 'ended', endedAt: closedAt, endedBy: null };
}

/** Whether the bot may still start an op for this HOST. */
export function mayStillStart({ status, host }: OtaSession, now: number): boolean {
  return status !== 'ended' && host !== null && now <= lastOnAirAt(host) + LONGEST_OP_MS;
}

// ---- An op that a HOST command has asked for.

/** The newest that has begun an op. Where each of them only met a running one, the first stands for that. */
function commandThatCounts(messages: readonly Message[], ownCall: string | null) {
  const commands = linesOf(messages.toSorted(byTime), 'host');
  const opening = commands.findLast(
    ({ message }, index) => !hostStartedNothing(messages, message, commands[index + 1]?.message ?? null, ownCall),
  );
  return opening ?? commands[0];
}

/** HOST asks for an op, the bot announces it, DONE or the bot ends it, and for a while the bot still speaks of it. */
function timesOf(
  host: Message,
  messages: readonly Message[],
  ownCall: string | null,
): Pick<OtaSession, 'startedAt' | 'endedAt' | 'endedBy' | 'closedAt'> {
  const startedAt = host.createdAt;
  // What the bot says of an end before it announces this op is late, and about the one before.
  const announcedAt = firstSince(messages, startedAt, (line) => announcesOwnOp(line, ownCall)) ?? startedAt;
  const { endedAt, endedBy } = endOf(messages, startedAt, announcedAt, ownCall);
  const latest = Math.max(lastOnAirAt(host) + LONGEST_OP_MS, endedAt === null ? 0 : endedAt + AFTER_END_MS);
  return { startedAt, endedAt, endedBy, closedAt: cutAtDenial(messages, announcedAt, latest, ownCall) };
}

/** What the bot has made of a HOST so far. Its newest word counts. */
function answerTo(lines: readonly Message[], ownCall: string | null): Pick<OtaSession, 'status' | 'rejection'> {
  const confirmed = newest(lines, (line) => tellsHosting(line, ownCall) === true);
  const refused = newest(lines, ({ kind }) => kind === 'host-refused');
  if (confirmed && (!refused || confirmed.createdAt > refused.createdAt)) return { status: 'live', rejection: null };
  if (refused) return { status: 'rejected', rejection: refused.text.trim() };
  const isPlaceWanted = linesOf(lines, 'position-request').some(({ line }) => line.toHost);
  return { status: isPlaceWanted ? 'position-needed' : 'pending', rejection: null };
}

// ---- An op that runs without one.

/** Finds an op that runs without a HOST command in view: another device started it, or the command is too long ago. */
function adoptRunningOp(
  messages: readonly Message[],
  ownCall: string | null,
  thread: readonly Message[],
): OtaSession | null {
  const startedAt = ownCall ? newestRunStart(messages, ownCall) : null;
  if (!ownCall || startedAt === null) return null;
  const closedAt = cutAtDenial(messages, startedAt, startedAt + LONGEST_OP_MS, ownCall);
  const lines = messages.filter((message) => isBetween(message, startedAt, closedAt));
  const endedAt = completedAt(messages, startedAt, ownCall);
  return {
    status: endedAt === null ? 'live' : 'ended',
    adopted: true,
    rejection: null,
    startedAt,
    comment: '',
    host: null,
    endedAt,
    endedBy: endedAt === null ? null : 'bot',
    closedAt,
    contacts: answerCalls(messages, chaserCalls(lines, thread), null),
    ...timeLeftIn(lines, ownCall),
    unreadBotLines: [],
    blasts: blastsOn(ownCall, lines),
  };
}

function newestRunStart(messages: readonly Message[], ownCall: string): number | null {
  let startedAt: number | null = null;
  let isOver = false;
  for (const message of messages.toSorted(byTime)) {
    const { createdAt: at } = message;
    const line = lineOf(message);
    const isHosting = tellsHosting(line, ownCall);
    if (isHosting === false || completesOwnOp(line, ownCall)) isOver = true;
    else if (isHosting && (startedAt === null || isOver || at > startedAt + LONGEST_OP_MS)) {
      startedAt = at;
      isOver = false;
    }
  }
  return startedAt;
}

// ---- What the lines of a session tell.

function timeLeftIn(
  lines: readonly Message[],
  ownCall: string | null,
): Pick<OtaSession, 'statedMinutesLeft' | 'statedAt' | 'atMax' | 'atMaxReply'> {
  const stated = newest(lines, (line) => minutesLeftIn(line, ownCall) !== null);
  const atMax = newest(lines.filter(isInbound), (_, { text }) => saysAtMax(text));
  return {
    statedMinutesLeft: stated && minutesLeftIn(lineOf(stated), ownCall),
    statedAt: stated?.createdAt ?? null,
    atMax: atMax !== null,
    atMaxReply: atMax?.text.trim() ?? null,
  };
}

function minutesLeftIn(line: Line, ownCall: string | null): number | null {
  return 'minutesLeft' in line && tellsHosting(line, ownCall) ? line.minutesLeft : null;
}

function chaserCalls(lines: readonly Message[], thread: readonly Message[]): readonly ChaserCall[] {
  return linesOf(lines, 'relay').flatMap(({ message: { id, createdAt: at }, line }) => {
    const { callsign, grid, message, isQsl } = line;
    return isQsl && hasCalled(thread, callsign, at) ? [] : [{ id, callsign, message, grid, at }];
  });
}

/** A host whom the user chases sends the same words as a chaser would. */
function hasCalled(thread: readonly Message[], host: string, at: number): boolean {
  return linesOf(thread, 'call').some(
    ({ message, line }) => sameStation(line.callsign, host) && isBetween(message, at - LONGEST_OP_MS, at),
  );
}

/** The bot said something that the session doesn't show in another way. */
function isUnread(line: Line, ownCall: string | null): boolean {
  switch (line.kind) {
    case 'blast':
    case 'relay':
    case 'host-refused':
    case 'complete':
    case 'blast-sent':
    case 'blast-refused':
    case 'now-chasing':
      return false;
    case 'position-request':
      return !line.toHost && line.chasing === null;
    default:
      return !tellsHosting(line, ownCall);
  }
}

// ---- How long it lasts.

export function sessionExpiry(session: OtaSession, limits: OtaSessionLimits): OtaSessionExpiry {
  const { startedAt, statedAt, statedMinutesLeft, contacts } = session;
  if (statedAt !== null && statedMinutesLeft !== null) {
    return { expiresAt: statedAt + statedMinutesLeft * MINUTE_MS, stated: true };
  }
  const kept = countedContacts(contacts).flatMap(({ qsl, qslRefusal }) =>
    qsl?.state === 'acked' && qslRefusal === null ? (qsl.resolvedAt ?? qsl.createdAt) + limits.qsoWindowMs : [],
  );
  const expiresAt = Math.min(Math.max(startedAt + limits.sessionMs, ...kept), startedAt + limits.maxSessionMs);
  return { expiresAt, stated: false };
}

export function countedContacts(contacts: readonly OtaContact[]): readonly OtaContact[] {
  return contacts.filter(({ supersededBy }) => supersededBy === null);
}

export function qslGaveUp({ qsl }: Pick<OtaContact, 'qsl'>): boolean {
  return qsl?.state === 'failed' || qsl?.state === 'rejected';
}

/** The station still waits for its QSL. */
export function qslOutstanding(contact: OtaContact): boolean {
  return contact.qsl === null || contact.qslRefusal !== null || qslGaveUp(contact);
}

// ---- Whether the station is hosting, in the bot's own words.

/** What the bot said when the user last asked it whether they are hosting. */
export function deriveHostingCheck(
  messages: readonly Message[],
  ownCall: string | null | undefined,
): OtaHostingCheck | null {
  if (!ownCall) return null;
  const question = newest(
    messages,
    (line) => line.kind === 'ask-info' && (line.callsign === null || sameStation(line.callsign, ownCall)),
  );
  if (!question) return null;
  for (const message of messages) {
    const isHosting = message.createdAt < question.createdAt ? null : tellsHosting(lineOf(message), ownCall);
    if (isHosting !== null) return { kind: isHosting ? 'hosting' : 'not-hosting', at: message.createdAt };
  }
  return question.state === 'failed' ? null : { kind: 'waiting', askedAt: question.createdAt };
}

/** Whether a line says that the user's op runs, or that it doesn't; null for one that says nothing about it. */
function tellsHosting(line: Line, ownCall: string | null): boolean | null {
  const isOwn = (callsign: string) => sameStation(callsign, ownCall ?? '');
  switch (line.kind) {
    case 'already-hosting':
      return true;
    case 'on-air':
      return !ownCall || isOwn(line.callsign) || null;
    case 'info':
      return line.callsign === null || isOwn(line.callsign) ? !line.notHosting : null;
    case 'not-on-air':
      return isOwn(line.callsign) ? false : null;
    default:
      return null;
  }
}

function announcesOwnOp(line: Line, ownCall: string | null): boolean {
  return line.kind === 'on-air' && tellsHosting(line, ownCall) === true;
}

function completesOwnOp(line: Line, ownCall: string | null): boolean {
  return line.kind === 'complete' && (!ownCall || line.callsign === null || sameStation(line.callsign, ownCall));
}

/** The bot answered this HOST only by saying that there is an op already. */
export function hostStartedNothing(
  messages: readonly Message[],
  host: Message,
  next: Message | null,
  ownCall: string | null,
): boolean {
  const lines = messages
    .filter(({ createdAt }) => createdAt >= host.createdAt && (!next || createdAt < next.createdAt))
    .map(lineOf);
  const isAnnounced = lines.some((line) => announcesOwnOp(line, ownCall));
  return !isAnnounced && lines.some(({ kind }) => kind === 'already-hosting');
}

function endOf(
  messages: readonly Message[],
  startedAt: number,
  announcedAt: number,
  ownCall: string | null,
): Pick<OtaSession, 'endedAt' | 'endedBy'> {
  const doneAt = firstSince(messages, startedAt, ({ kind }) => kind === 'done');
  const completed = completedAt(messages, announcedAt, ownCall);
  if (doneAt !== null && doneAt <= (completed ?? doneAt)) return { endedAt: doneAt, endedBy: 'done' };
  return { endedAt: completed, endedBy: completed === null ? null : 'bot' };
}

function completedAt(messages: readonly Message[], startedAt: number, ownCall: string | null): number | null {
  return firstSince(messages, startedAt, (line) => completesOwnOp(line, ownCall));
}

/** The bot's word that the station isn't hosting closes a session early. */
function cutAtDenial(messages: readonly Message[], from: number, until: number, ownCall: string | null): number {
  const deniedAt = firstSince(messages, from, (line) => tellsHosting(line, ownCall) === false);
  return Math.min(deniedAt ?? until, until);
}

function firstSince(messages: readonly Message[], from: number, counts: (line: Line) => boolean): number | null {
  const times = messages.flatMap((message) =>
    message.createdAt >= from && counts(lineOf(message)) ? message.createdAt : [],
  );
  return times.length === 0 ? null : Math.min(...times);
}

function newest(messages: readonly Message[], counts: (line: Line, message: Message) => boolean): Message | null {
  return (
    messages
      .filter((message) => counts(lineOf(message), message))
      .toSorted(byTime)
      .at(-1) ?? null
  );
}

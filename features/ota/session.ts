import type { Message } from '../../storage';
import {
  isNotHostingReply,
  type OtaRelay,
  parseChaseRefusal,
  parseHostInfo,
  parseNowChasing,
  parseOpComplete,
  parseOwnCall,
  parseOwnOpInfo,
  parsePositionRequest,
  parseRelay,
  phrase,
} from './bot-replies';
import { isOnOp, parseBlast, parseBlastReceipt, parseBlastRefusal } from './broadcasts';
import { CALL, sameStation } from './calls';
import { opLink, SITE_PATTERN } from './programme-site';
import { answerCalls, type ChaserCall, QSL_REFUSED } from './session-qsls';
import { byTime, isBetween, isCommand, isInbound, lastOnAirAt } from './thread-lines';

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
  readonly blasts: readonly OtaSessionBlast[];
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
  readonly qslRefusalAt: number | null;
  /** The bot refused a QSL that it had logged already. */
  readonly qslRepeat: boolean;
  /** The station's next call, where that stands in the place of this one. */
  readonly supersededBy: string | null;
  readonly supersededAt: number | null;
}

export interface OtaSessionBlast {
  readonly id: string;
  readonly at: number;
  readonly sender: string;
  readonly message: string;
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

export interface OtaOnAir {
  readonly station: string;
  readonly from: string | null;
  readonly url: string | null;
}

interface SessionOptions {
  /** The callsign of the station's identity; without one, every op that the bot tells of counts as its own. */
  readonly ownCall?: string | null;
  /** The whole conversation, where the messages are a part of it. */
  readonly thread?: readonly Message[];
}

const HOUR_MS = 3_600_000;
/** An op runs no longer. */
const LONGEST_OP_MS = 2 * HOUR_MS;
/** The bot still tells how it went, and passes on who called at the last moment. */
const AFTER_END_MS = 300_000;

/** Picks the HOST command that counts and follows the conversation from there. */
export function deriveOtaSession(messages: readonly Message[], options: SessionOptions): OtaSession | null {
  const { ownCall = null, thread = messages } = options;
  const commands = messages.filter((message) => isCommand(message, 'HOST')).toSorted(byTime);
  const host =
    commands.findLast(
      (command, index) => !hostStartedNothing(messages, command, commands[index + 1] ?? null, ownCall),
    ) ?? commands[0];
  if (!host) return adoptRunningOp(messages, ownCall, thread);

  const { endedAt, endedBy } = endOf(messages, host, ownCall);
  const longest = Math.max(lastOnAirAt(host) + LONGEST_OP_MS, endedAt === null ? 0 : endedAt + AFTER_END_MS);
  const closedAt = cutAtDenial(messages, host.createdAt, longest, ownCall);
  const lastAt = Math.min(endedAt ?? closedAt, closedAt);
  const lines = messages.filter((message) => isInbound(message) && isBetween(message, host.createdAt, lastAt));

  const told = new SessionLines({ ownCall, sentAs: host.own, thread });
  for (const line of lines) told.read(line);
  const { confirmedAt, rejected, positionAt } = told;
  const status = (): OtaSession['status'] => {
    if (endedAt !== null) return 'ended';
    if (confirmedAt !== null && confirmedAt > (rejected?.createdAt ?? Number.NEGATIVE_INFINITY)) return 'live';
    if (rejected) return 'rejected';
    return positionAt === null ? 'pending' : 'position-needed';
  };
  return {
    status: status(),
    adopted: false,
    rejection: status() === 'rejected' ? (rejected?.text.trim() ?? null) : null,
    startedAt: host.createdAt,
    comment: host.text.trim().slice('HOST'.length).trim(),
    host,
    endedAt,
    endedBy,
    closedAt,
    contacts: answerCalls(messages, told.calls, endedAt),
    statedMinutesLeft: told.stated?.minutesLeft ?? null,
    statedAt: told.stated?.at ?? null,
    ...atMaxOf(lines),
    unreadBotLines: told.unread,
    blasts: confirmedAt === null ? [] : told.blasts,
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

// ---- What the lines of a session tell.

interface Stated {
  readonly minutesLeft: number;
  readonly at: number;
}

interface SessionSetting {
  readonly ownCall: string | null;
  /** The callsign that sent HOST. */
  readonly sentAs: string;
  readonly thread: readonly Message[];
}

const HOST_REFUSED = phrase('must transmit via RF|beacon has no usable position|no beacon received');
const POSITION_NEEDED = phrase('send a position report.*\\bto go on the air');
const AT_MAX = phrase('\\bat the 2[\\s-]*hour max');
const ALREADY_AN_OP = phrase('you already have an op');

class SessionLines {
  confirmedAt: number | null = null;
  rejected: Message | null = null;
  positionAt: number | null = null;
  stated: Stated | null = null;
  readonly calls: ChaserCall[] = [];
  readonly blasts: OtaSessionBlast[] = [];
  readonly unread: Message[] = [];
  private readonly setting: SessionSetting;

  constructor(setting: SessionSetting) {
    this.setting = setting;
  }

  read(line: Message): void {
    const { ownCall, sentAs, thread } = this.setting;
    const { text, createdAt: at } = line;
    if (confirmsOwnOp(text, ownCall)) {
      this.confirmedAt = latest(this.confirmedAt, at);
      return;
    }
    const isEvidence = isOwnOpEvidence(text, ownCall);
    if (isEvidence) this.confirmedAt = latest(this.confirmedAt, at);
    if (refusesHost(text)) {
      if (at > (this.rejected?.createdAt ?? Number.NEGATIVE_INFINITY)) this.rejected = line;
    } else if (POSITION_NEEDED.test(text)) {
      this.positionAt = latest(this.positionAt, at);
    } else if (!this.readPassedOn(line, ownCall ?? sentAs, thread) && !isSummary(text)) {
      const minutesLeft = minutesLeftIn(text, ownCall);
      if (minutesLeft !== null && at > (this.stated?.at ?? Number.NEGATIVE_INFINITY)) this.stated = { minutesLeft, at };
      if (minutesLeft === null && !isEvidence && !isAboutOwnChase(text)) this.unread.push(line);
    }
  }

  /** What other stations have sent through the bot. */
  private readPassedOn(line: Message, own: string, thread: readonly Message[]): boolean {
    const blast = ownBlast(line, own);
    if (blast) this.blasts.push(blast);
    const call = chaserCall(line, thread);
    if (call) this.calls.push(call);
    return parseBlast(line.text) !== null || parseRelay(line.text) !== null;
  }
}

/** The bot refuses QSLs and chases in much the same words. */
function refusesHost(text: string): boolean {
  return HOST_REFUSED.test(text) && !QSL_REFUSED.test(text) && parseChaseRefusal(text) === null;
}

function isSummary(text: string): boolean {
  return [parseOpComplete, parseBlastReceipt, parseBlastRefusal].some((read) => read(text) !== null);
}

function isAboutOwnChase(text: string): boolean {
  return parseNowChasing(text) !== null || (parsePositionRequest(text)?.chasing ?? null) !== null;
}

function latest(known: number | null, at: number): number {
  return Math.max(known ?? at, at);
}

function ownBlast({ id, text, createdAt: at }: Message, own: string): OtaSessionBlast | null {
  const blast = parseBlast(text);
  return blast && isOnOp(blast, own) ? { id, at, sender: blast.sender, message: blast.message } : null;
}

function chaserCall({ id, text, createdAt: at }: Message, thread: readonly Message[]): ChaserCall | null {
  const relay = parseRelay(text);
  if (!relay || isOwnChaseTraffic(thread, relay, at)) return null;
  return { id, callsign: relay.callsign, message: relay.message, grid: relay.grid, at };
}

/** A host whom the user chases sends the same words as a chaser would. */
function isOwnChaseTraffic(thread: readonly Message[], relay: OtaRelay, at: number): boolean {
  return (
    relay.isQsl &&
    thread.some((message) => {
      const call =
        message.direction === 'out' && isBetween(message, at - LONGEST_OP_MS, at) && parseOwnCall(message.text);
      return call && sameStation(call.callsign, relay.callsign);
    })
  );
}

function atMaxOf(lines: readonly Message[]): Pick<OtaSession, 'atMax' | 'atMaxReply'> {
  const reply = lines
    .filter(({ text }) => AT_MAX.test(text))
    .toSorted(byTime)
    .at(-1);
  return { atMax: reply !== undefined, atMaxReply: reply?.text.trim() ?? null };
}

// ---- An op that nobody started from here.

/** Finds an op that runs without a HOST command in view: another device started it, or the command is too long ago. */
function adoptRunningOp(
  messages: readonly Message[],
  ownCall: string | null,
  thread: readonly Message[],
): OtaSession | null {
  if (!ownCall) return null;
  const run = newestRun(messages, ownCall);
  if (!run) return null;
  const { startedAt, stated } = run;
  const closedAt = cutAtDenial(messages, startedAt, startedAt + LONGEST_OP_MS, ownCall);
  const lines = messages.filter((message) => isInbound(message) && isBetween(message, startedAt, closedAt));
  const endedAt = botCompletedAt(messages, startedAt, ownCall);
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
    contacts: answerCalls(
      messages,
      lines.flatMap((line) => chaserCall(line, thread) ?? []),
      null,
    ),
    statedMinutesLeft: stated?.minutesLeft ?? null,
    statedAt: stated?.at ?? null,
    ...atMaxOf(lines),
    unreadBotLines: [],
    blasts: lines.flatMap((line) => ownBlast(line, ownCall) ?? []),
  };
}

interface Run {
  readonly startedAt: number;
  readonly stated: Stated | null;
  readonly isOver: boolean;
}

function newestRun(messages: readonly Message[], ownCall: string): Run | null {
  return messages
    .filter(isInbound)
    .toSorted(byTime)
    .reduce<Run | null>((run, line) => {
      const { text, createdAt: at } = line;
      if (run && (saysNotHosting(line, ownCall) || completesOwnOp(text, ownCall))) return over(run);
      if (confirmsOwnOp(text, ownCall)) return continued(run, at, null);
      return isOwnOpEvidence(text, ownCall) ? continued(run, at, minutesLeftIn(text, ownCall)) : run;
    }, null);
}

function over(run: Run): Run {
  return { ...run, isOver: true };
}

function continued(run: Run | null, at: number, minutesLeft: number | null): Run {
  const isNew = !run || run.isOver || at > run.startedAt + LONGEST_OP_MS;
  const before = isNew ? { startedAt: at, stated: null, isOver: false } : run;
  return minutesLeft === null ? before : { ...before, stated: { minutesLeft, at } };
}

// ---- How long it lasts.

export function sessionExpiry(session: OtaSession, limits: OtaSessionLimits): OtaSessionExpiry {
  const { startedAt, statedAt, statedMinutesLeft, contacts } = session;
  if (statedAt !== null && statedMinutesLeft !== null) {
    return { expiresAt: statedAt + statedMinutesLeft * 60_000, stated: true };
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

const NOT_HOSTING_AN_OP = phrase("\\b(?:isn't|is not) hosting an op\\b");

/** What the bot said when the user last asked it whether they are hosting. */
export function deriveHostingCheck(
  messages: readonly Message[],
  ownCall: string | null | undefined,
): OtaHostingCheck | null {
  if (!ownCall) return null;
  const questions = messages.filter(({ direction, text }) => direction === 'out' && askedAboutOwnOp(text, ownCall));
  const question = questions.toSorted(byTime).at(-1);
  if (!question) return null;
  for (const line of messages) {
    if (!isInbound(line) || line.createdAt < question.createdAt) continue;
    const isHosting = tellsHosting(line.text, ownCall);
    if (isHosting !== null) return { kind: isHosting ? 'hosting' : 'not-hosting', at: line.createdAt };
  }
  return { kind: 'waiting', askedAt: question.createdAt };
}

function askedAboutOwnOp(text: string, ownCall: string): boolean {
  const question = /^INFO!?(?:\s+(\S+))?$/i.exec(text.trim());
  return question !== null && (question[1] === undefined || sameStation(question[1], ownCall));
}

function tellsHosting(text: string, ownCall: string): boolean | null {
  if (isNotHostingReply(text)) return false;
  if (parseOwnOpInfo(text)) return true;
  const info = parseHostInfo(text);
  if (!info || !sameStation(info.callsign, ownCall)) return null;
  return !info.notHosting && !NOT_HOSTING_AN_OP.test(text);
}

// ---- Single lines.

const ANNOUNCED = phrase(`^\\s*(${CALL}) is on the air`);
const ANNOUNCED_FROM = phrase(`on the air from (.*?)(?:\\. |\\.$|\\s+(?:https?://)?${SITE_PATTERN}|$)`);

export function parseOnTheAir(text: string): OtaOnAir | null {
  const station = ANNOUNCED.exec(text)?.[1]?.toUpperCase();
  if (station === undefined) return null;
  return { station, from: ANNOUNCED_FROM.exec(text)?.[1]?.trim() || null, url: opLink(text) };
}

function confirmsOwnOp(text: string, ownCall: string | null): boolean {
  const call = ANNOUNCED.exec(text)?.[1];
  return call !== undefined && (!ownCall || sameStation(call, ownCall));
}

function isOwnOpEvidence(text: string, ownCall: string | null): boolean {
  return ALREADY_AN_OP.test(text) || parseOwnOpInfo(text) !== null || ownHostInfo(text, ownCall)?.notHosting === false;
}

function ownHostInfo(text: string, ownCall: string | null) {
  const info = ownCall ? parseHostInfo(text) : null;
  return info && ownCall && sameStation(info.callsign, ownCall) ? info : null;
}

function minutesLeftIn(text: string, ownCall: string | null): number | null {
  return parseOwnOpInfo(text)?.minutesLeft ?? ownHostInfo(text, ownCall)?.minutesLeft ?? null;
}

function saysNotHosting(message: Message, ownCall: string | null): boolean {
  return (
    isInbound(message) && (isNotHostingReply(message.text) || ownHostInfo(message.text, ownCall)?.notHosting === true)
  );
}

const OP_OWNER = phrase(`${SITE_PATTERN}/([A-Z0-9-]+)`);

function completesOwnOp(text: string, ownCall: string | null): boolean {
  const complete = parseOpComplete(text);
  if (!complete) return false;
  const owner = OP_OWNER.exec(complete.url ?? '')?.[1];
  return !ownCall || owner === undefined || sameStation(owner, ownCall);
}

/** The bot answered this HOST only by saying that there is an op already. */
export function hostStartedNothing(
  messages: readonly Message[],
  host: Message,
  next: Message | null,
  ownCall: string | null,
): boolean {
  const lines = messages.filter(
    (message) =>
      isInbound(message) && message.createdAt >= host.createdAt && (!next || message.createdAt < next.createdAt),
  );
  return !lines.some(({ text }) => confirmsOwnOp(text, ownCall)) && lines.some(({ text }) => ALREADY_AN_OP.test(text));
}

function endOf(
  messages: readonly Message[],
  host: Message,
  ownCall: string | null,
): Pick<OtaSession, 'endedAt' | 'endedBy'> {
  const doneAt = earliest(messages, (message) => isCommand(message, 'DONE') && message.createdAt >= host.createdAt);
  const completedAt = botCompletedAt(messages, host.createdAt, ownCall);
  if (doneAt !== null && doneAt <= (completedAt ?? doneAt)) return { endedAt: doneAt, endedBy: 'done' };
  return { endedAt: completedAt, endedBy: completedAt === null ? null : 'bot' };
}

function botCompletedAt(messages: readonly Message[], from: number, ownCall: string | null): number | null {
  return earliest(
    messages,
    (message) => isInbound(message) && message.createdAt >= from && completesOwnOp(message.text, ownCall),
  );
}

/** The bot's word that the station isn't hosting closes a session early. */
function cutAtDenial(messages: readonly Message[], from: number, until: number, ownCall: string | null): number {
  const deniedAt = earliest(
    messages,
    (message) => message.createdAt >= from && message.createdAt < until && saysNotHosting(message, ownCall),
  );
  return deniedAt ?? until;
}

function earliest(messages: readonly Message[], counts: (message: Message) => boolean): number | null {
  const times = messages.filter(counts).map(({ createdAt }) => createdAt);
  return times.length === 0 ? null : Math.min(...times);
}

/*
 * Rebuilds the user's hosted and chased ops from the stored conversation each time it is asked,
 * and puts an op into words. The thread is sorted once; hosted ops come from cutting it at HOST
 * commands and deriving a session from each piece, chased ops from grouping calls to the same
 * host. Both sides then pick the lines that concern them and turn these into events, so a line may
 * appear in two ops. The helpers rely on the sorted order wherever they take the first or last
 * match.
 */
import { t } from '../../../foundation/locale/language';
import type { Message } from '../../../storage';
import { blastsOn, isOnOp, type OtaReceivedBlast } from './broadcasts';
import { sameStation } from './calls';
import { countedContacts, deriveOtaSession, hostStartedNothing, type OtaContact, type OtaSession } from './session';
import { byTime, isBetween, isInbound, type Line, lineOf, linesOf } from './thread-lines';

/** An op that the user hosted or chased. */
export type OtaHistoryOp = OtaHostedOp | OtaChasedOp;

interface OpCommon {
  /** Stored in `archivedOtaOps`, so its form stays. */
  readonly key: string;
  readonly startedAt: number;
  /**
   * For a chase, the time of the host's last QSL, and null as long as none has come.
   */
  readonly endedAt: number | null;
  /**
   * Time of the last event, or 0 if the op has none.
   */
  readonly lastAt: number;
  readonly blasts: readonly OtaReceivedBlast[];
  readonly events: readonly OtaHistoryEvent[];
  readonly unread: number;
  readonly url: string | null;
}

export interface OtaHostedOp extends OpCommon {
  readonly role: 'hosted';
  readonly comment: string;
  readonly status: OtaSession['status'];
  readonly adopted: boolean;
  readonly contacts: readonly OtaContact[];
  /**
   * The callsign as the bot announced it, with its SSID if it had one.
   */
  readonly station: string | null;
  /** The place that the bot named. */
  readonly from: string | null;
  readonly confirmed: number;
  readonly score: OtaHostedScore | null;
}

export interface OtaChasedOp extends OpCommon {
  readonly role: 'chased';
  /**
   * As written in the first call of the run; a later call to another SSID of the same station
   * doesn't change it.
   */
  readonly host: string;
  readonly grid: string | null;
  readonly message: string;
  /**
   * The strongest result that the lines show, from worked down to called, whatever order they came
   * in.
   */
  readonly outcome: 'worked' | 'unconfirmed' | 'position-needed' | 'refused' | 'called';
  readonly call: Message;
  /**
   * Begins with the word QSL, as the relay carried it: "DE N1CALL FN42 QSL thanks" gives "QSL
   * thanks".
   */
  readonly qslMessage: string | null;
}

export interface OtaHostedScore {
  readonly qsos: number | null;
  readonly points: number | null;
  /**
   * Only the summary tells this, so it is null in a score that isn't final.
   */
  readonly unanswered: number | null;
  /** The op's page on the programme's site, as the summary names it. */
  readonly url: string | null;
  /** From the bot's summary at the end. */
  readonly final: boolean;
}

/**
 * Many of these are line kinds that eventKind passes on under their own name, so renaming one here
 * means mapping it there.
 */
export type OtaHistoryEventKind =
  | 'call'
  | 'host'
  | 'done'
  | 'qsl'
  | 'blast'
  | 'command'
  | 'on-air'
  | 'complete'
  | 'now-chasing'
  | 'position-request'
  | 'contact'
  | 'worked'
  | 'status'
  | 'host-refused'
  | 'qsl-refused'
  | 'other';

export interface OtaHistoryEvent {
  readonly id: string;
  readonly at: number;
  readonly direction: 'in' | 'out';
  readonly text: string;
  readonly unread: boolean;
  readonly kind: OtaHistoryEventKind;
}

interface HistoryOptions {
  /**
   * Without it, an announcement of any station is taken for the user's own.
   */
  readonly ownCall?: string | null;
}

/** Every op of the conversation with the bot, newest first. */
export function deriveOtaHistory(
  messages: readonly Message[],
  { ownCall = null }: HistoryOptions,
): readonly OtaHistoryOp[] {
  const thread = messages.toSorted(byTime);
  const hosted = hostedWindows(thread, ownCall).flatMap((window) => hostedOp(window, thread, ownCall) ?? []);
  // The sort is stable: of two ops that began in the same millisecond, the hosted one stays first.
  return [...hosted, ...chasedOps(thread)].sort((a, b) => b.startedAt - a.startedAt);
}

/**
 * Derives the whole history to find one op, so callers with many keys do better to derive it once.
 */
export function findOtaOp(messages: readonly Message[], key: string, options: HistoryOptions): OtaHistoryOp | null {
  return deriveOtaHistory(messages, options).find((op) => op.key === key) ?? null;
}

// ---- Hosted ops.

/** The thread cut before every HOST command that could have begun an op. */
function hostedWindows(thread: readonly Message[], ownCall: string | null): readonly (readonly Message[])[] {
  const commands = linesOf(thread, 'host').map(({ message }) => message);
  // The first HOST cuts in any case. A later one that started nothing doesn't, and its messages
  // stay with the op before: with HOST at 100, 200 and 300 and nothing started at 200, the cuts
  // are at 100 and 300.
  const opening = commands.filter(
    (command, index) => index === 0 || !hostStartedNothing(thread, command, commands[index + 1] ?? null, ownCall),
  );
  // What precedes the first HOST gets a window too, since a session can be found without a HOST
  // message.
  const starts = [Number.NEGATIVE_INFINITY, ...opening.map(({ createdAt }) => createdAt)];
  return starts
    .map((start, index) => {
      // The end is exclusive, so no message falls into two windows. Two commands with the same
      // time leave an empty window, which is dropped below.
      const end = starts[index + 1] ?? Number.POSITIVE_INFINITY;
      return thread.filter(({ createdAt }) => createdAt >= start && createdAt < end);
    })
    .filter((window) => window.length > 0);
}

function hostedOp(window: readonly Message[], thread: readonly Message[], ownCall: string | null): OtaHostedOp | null {
  const session = deriveOtaSession(window, { ownCall, thread });
  if (!session) return null;
  const { host, status, startedAt, endedAt, comment, adopted, contacts, blasts } = session;
  // A QSL can be refused after the session has closed. These refusals are let through by id, or
  // the contact would show one that is missing from the events.
  const lateRefusals = new Set(contacts.map(({ qslRefusalId }) => qslRefusalId));
  // The window runs on until the next HOST, perhaps long after this op, so closedAt has to cut it.
  const lines = window.filter(({ id, createdAt }) => createdAt <= session.closedAt || lateRefusals.has(id));
  const events = lines.filter((line) => belongsToHostedOp(line, session)).map((line) => eventOf(line, 'hosted'));
  // A HOST that got no reply makes no op. Replies are looked for among the filtered events, so an
  // answer about a chase, such as "now chasing", doesn't save it.
  const wasIgnored =
    host !== null &&
    status === 'pending' &&
    contacts.length === 0 &&
    !events.some(({ direction, at }) => direction === 'in' && at > host.createdAt);
  if (wasIgnored) return null;
  // Without a HOST message the key rests on startedAt, so a change in how the session derives that
  // time also changes the key.
  return {
    key: host ? `host:${host.id}` : `host:adopted:${startedAt}`,
    role: 'hosted',
    startedAt,
    endedAt,
    comment,
    status,
    adopted,
    contacts,
    blasts,
    ...announcedIn(lines, ownCall),
    confirmed: countedContacts(contacts).filter(({ qsl, qslRefusal }) => qsl !== null && qslRefusal === null).length,
    score: opScore(lines, endedAt),
    ...summed(events),
  };
}

/** What the user sends and hears as a chaser goes on through the same conversation. */
function belongsToHostedOp(message: Message, { blasts, contacts }: OtaSession): boolean {
  const line = lineOf(message);
  const isThis = ({ id }: { readonly id: string }) => id === message.id;
  switch (line.kind) {
    case 'call':
    case 'now-chasing':
    case 'already-chasing':
    case 'no-beacon':
    case 'ask-hosts':
    case 'host-page':
    case 'hosts':
      return false;
    case 'not-on-air':
      // About the user's own station this concerns the hosted op; about another it answers a
      // chase.
      return sameStation(line.callsign, message.own);
    case 'blast':
      return blasts.some(isThis);
    case 'relay':
      // A QSL that isn't among the session's contacts is taken as some host confirming the user's
      // chase. Other relays stay.
      return !line.isQsl || contacts.some(isThis);
    case 'position-request':
      return line.chasing === null;
    default:
      return true;
  }
}

function announcedIn(lines: readonly Message[], ownCall: string | null): Pick<OtaHostedOp, 'station' | 'from' | 'url'> {
  let told: Pick<OtaHostedOp, 'station' | 'from' | 'url'> = { station: null, from: null, url: null };
  for (const line of lines.map(lineOf)) {
    if (line.kind === 'on-air' && (!ownCall || sameStation(line.callsign, ownCall))) {
      // A later announcement replaces station and place, even with null, but a link once told is
      // kept if the new line has none.
      told = { station: line.callsign, from: line.from, url: line.url ?? told.url };
    } else if (line.kind === 'complete') told = { ...told, url: line.url ?? told.url };
  }
  return told;
}

/** What the bot says an op has come to: its summary, or else its last word before. */
export function opScore(messages: readonly Message[], endedAt: number | null): OtaHostedScore | null {
  // A summary counts only from the end of the op on, so an op without an end falls through to the
  // last report.
  const summary = linesOf(messages, 'complete').find(({ message }) => endedAt !== null && message.createdAt >= endedAt);
  if (summary) {
    const { qsos, points, unanswered, url } = summary.line;
    return { qsos, points, unanswered, url, final: true };
  }
  // Skips reports without a score: "TIME! 45 60" tells only minutes, so an earlier "7 QSOs, 40
  // pts" still stands.
  const last = linesOf(messages, 'info').findLast(
    ({ line }) => line.callsign === null && (line.qsos !== null || line.points !== null),
  );
  return last ? { qsos: last.line.qsos, points: last.line.points, unanswered: null, url: null, final: false } : null;
}

// ---- Chased ops.

/** How long calls to one host belong together. */
const CHASE_MS = 7_200_000;

function chasedOps(thread: readonly Message[]): readonly OtaChasedOp[] {
  const runs: { readonly call: Message; readonly host: string; readonly message: string }[] = [];
  for (const { message: call, line } of linesOf(thread, 'call')) {
    const run = runs.at(-1);
    // The two hours count from the first call of the run, not the latest: of calls at 0, 90 and
    // 150 minutes, the third begins a new run. Only the newest run can be joined, so calling
    // N1CALL, N2CALL and N1CALL again makes three.
    const joins = run && sameStation(line.callsign, run.host) && call.createdAt <= run.call.createdAt + CHASE_MS;
    if (!joins) runs.push({ call, host: line.callsign, message: line.message });
  }
  return runs.map(({ call, host, message }) => {
    // Runs may overlap in time, so one reply can be an event of more than one chase.
    const lines = thread.filter(
      (one) => isBetween(one, call.createdAt, call.createdAt + CHASE_MS) && concernsHost(lineOf(one), host),
    );
    return {
      key: `chase:${call.id}`,
      role: 'chased',
      startedAt: call.createdAt,
      host,
      message,
      call,
      ...chaseResult(lines, host),
      ...summed(lines.map((line) => eventOf(line, 'chased'))),
    };
  });
}

function concernsHost(line: Line, host: string): boolean {
  switch (line.kind) {
    case 'call':
    case 'relay':
    case 'now-chasing':
    case 'not-on-air':
    case 'no-beacon':
      return sameStation(line.callsign, host);
    case 'position-request':
      // A request that names no host counts for every chase under way at that time.
      return line.chasing === null || sameStation(line.chasing, host);
    case 'blast':
      return isOnOp(line, host);
    default:
      return false;
  }
}

function chaseResult(
  lines: readonly Message[],
  host: string,
): Pick<OtaChasedOp, 'endedAt' | 'grid' | 'qslMessage' | 'url' | 'outcome' | 'blasts'> {
  const relays = linesOf(lines, 'relay');
  const qsl = relays.findLast(({ line }) => line.isQsl);
  const chasing = linesOf(lines, 'now-chasing');
  const isAsked = linesOf(lines, 'position-request').length > 0;
  const unanswered = linesOf(lines, 'not-on-air', 'no-beacon').length > 0 ? 'refused' : 'called';
  // Being accepted outweighs a refusal, even a later one; the request for a position comes next,
  // and a refusal counts only if neither was heard.
  const unworked = chasing.length > 0 ? 'unconfirmed' : isAsked ? 'position-needed' : unanswered;
  return {
    endedAt: qsl?.message.createdAt ?? null,
    grid: relays.findLast(({ line }) => line.grid !== null)?.line.grid ?? null,
    qslMessage: qsl?.line.message ?? null,
    url: chasing.findLast(({ line }) => line.url !== null)?.line.url ?? null,
    outcome: qsl ? 'worked' : unworked,
    blasts: blastsOn(host, lines),
  };
}

// ---- The lines of an op.

function summed(events: readonly OtaHistoryEvent[]): Pick<OtaHistoryOp, 'events' | 'unread' | 'lastAt'> {
  return { events, unread: events.filter(({ unread }) => unread).length, lastAt: events.at(-1)?.at ?? 0 };
}

function eventOf(message: Message, role: OtaHistoryOp['role']): OtaHistoryEvent {
  const { id, createdAt: at, direction, readAt } = message;
  // What the user sent is never unread, whatever its readAt.
  const unread = isInbound(message) && readAt === null;
  return { id, at, direction, text: message.text.trim(), unread, kind: eventKind(lineOf(message), role) };
}

function eventKind(line: Line, role: OtaHistoryOp['role']): OtaHistoryEventKind {
  switch (line.kind) {
    case 'relay':
      // To a chaser, the host's QSL completes the contact. In a hosted op the same words come from
      // a caller and are one contact among others.
      return role === 'chased' && line.isQsl ? 'worked' : 'contact';
    case 'info':
      return line.notHosting ? 'other' : 'status';
    case 'already-hosting':
      return 'status';
    case 'no-chase':
      return 'qsl-refused';
    case 'own-blast':
      return 'blast';
    case 'ask-info':
    case 'ask-hosts':
      return 'command';
    case 'host-page':
    case 'hosts':
    case 'mentioned':
    case 'off-air':
    case 'blast-sent':
    case 'blast-refused':
    case 'already-chasing':
    case 'not-on-air':
    case 'no-beacon':
      return 'other';
    default:
      // The return type guards this: a new line kind that is no event kind fails to compile until
      // it gets a case above.
      return line.kind;
  }
}

// ---- In words.

const OUTCOMES = {
  worked: 'ops.describe.worked',
  unconfirmed: 'ops.describe.unconfirmed',
  'position-needed': 'ops.describe.positionNeeded',
  refused: 'otaChase.refused',
  called: 'ops.describe.called',
} as const;

/** One line about an op. */
export function describeOtaOp(op: OtaHistoryOp): string {
  if (op.role === 'chased') return t(OUTCOMES[op.outcome]);
  switch (op.status) {
    case 'rejected':
      return t('ops.describe.refused');
    case 'position-needed':
      return t('ops.describe.neverOnAir');
    case 'pending':
      return t('ops.describe.unanswered');
    case 'live':
    case 'ended':
      // The bot's own figures go before a count of the contacts in the thread.
      return op.score ? describeScore(op.score) : describeContacts(op);
  }
}

function describeContacts({ confirmed, contacts }: OtaHostedOp): string {
  return t('ops.describe.confirmed', { confirmed, count: countedContacts(contacts).length });
}

function describeScore({ qsos, points, unanswered, final }: OtaHostedScore): string {
  // Compares with null so that a reported 0 is still shown; only figures that the bot left out
  // drop away.
  const parts = [
    qsos !== null && t('ops.describe.qsos', { count: qsos }),
    points !== null && t('ops.describe.points', { count: points }),
    unanswered !== null && t('ops.describe.unansweredCount', { count: unanswered }),
  ].filter((part) => part !== false);
  // Marks figures from before the end as possibly outdated: 7 QSOs and 40 points without a summary
  // give three parts, this one last.
  if (parts.length > 0 && !final) parts.push(t('ops.describe.lastReported'));
  return parts.join(' · ');
}

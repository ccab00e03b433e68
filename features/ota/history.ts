/*
 * Rebuilds the history of ops from the conversation with the bot, with no stored state of its own.
 * The thread is sorted once, then read twice: cut into windows at the HOST commands for hosted
 * ops, and grouped by called station for chased ones. The same stretch of time can serve both, so
 * each side picks out the lines that belong to it. Those lines become events, which supply the
 * unread count and the time of the last activity. Keys come from message ids where possible, so an
 * op can be found again after the history is derived anew.
 */
import { t } from '../../foundation/language';
import type { Message } from '../../storage';
import {
  type OtaRelay,
  parseHostInfo,
  parseNowChasing,
  parseOpComplete,
  parseOwnCall,
  parseOwnOpInfo,
  parsePositionRequest,
  parseRelay,
  phrase,
} from './bot-replies';
import { isOnOp, parseBlast } from './broadcasts';
import { sameStation } from './calls';
import {
  countedContacts,
  deriveOtaSession,
  hostStartedNothing,
  type OtaContact,
  type OtaSession,
  type OtaSessionBlast,
  parseOnTheAir,
} from './session';
import { byTime, isBetween, isCommand, isInbound } from './thread-lines';

/** An op that the user hosted or chased. */
export type OtaHistoryOp = OtaHostedOp | OtaChasedOp;

interface OpCommon {
  /** Stored in `archivedOtaOps`, so its form stays. */
  readonly key: string;
  readonly startedAt: number;
  /**
   * Null while the op is open. For a chase it is the time of the host's QSL, so a chase that was
   * never confirmed has no end.
   */
  readonly endedAt: number | null;
  /**
   * Time of the last event, or 0 for an op without events.
   */
  readonly lastAt: number;
  readonly blasts: readonly OtaSessionBlast[];
  readonly events: readonly OtaHistoryEvent[];
  readonly unread: number;
  readonly url: string | null;
}

export interface OtaHostedOp extends OpCommon {
  readonly role: 'hosted';
  readonly comment: string;
  /**
   * A status of rejected or position-needed means that the op did not get on the air, yet it is
   * still listed.
   */
  readonly status: OtaSession['status'];
  /**
   * True when the op was taken up from the bot's words and not from a HOST command in the thread.
   */
  readonly adopted: boolean;
  readonly contacts: readonly OtaContact[];
  readonly station: string | null;
  /** The place that the bot named. */
  readonly from: string | null;
  /**
   * Contacts with a QSL that the bot did not refuse, out of those that count.
   */
  readonly confirmed: number;
  readonly score: OtaHostedScore | null;
}

export interface OtaChasedOp extends OpCommon {
  readonly role: 'chased';
  readonly host: string;
  readonly grid: string | null;
  readonly message: string;
  /**
   * From furthest to least far: confirmed by the host, taken up by the bot, held up for a
   * position, or only called.
   */
  readonly outcome: 'worked' | 'unconfirmed' | 'position-needed' | 'called';
  /**
   * The first call of the run; its id makes the key and its time starts the window.
   */
  readonly call: Message;
  readonly qslMessage: string | null;
}

/**
 * A null figure is one that the bot did not give, which differs from a reported zero.
 */
export interface OtaHostedScore {
  readonly qsos: number | null;
  readonly points: number | null;
  readonly unanswered: number | null;
  /** From the bot's summary at the end. */
  readonly final: boolean;
  /**
   * When the bot's message with these figures arrived.
   */
  readonly at: number;
}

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
  readonly callsign: string | null;
  readonly grid: string | null;
}

interface HistoryOptions {
  /**
   * Without it, any announcement of a station on the air is taken for the user's own.
   */
  readonly ownCall?: string | null;
}

/** Every op of the conversation with the bot, newest first. */
export function deriveOtaHistory(
  messages: readonly Message[],
  { ownCall = null }: HistoryOptions,
): readonly OtaHistoryOp[] {
  // Sorts a copy, so the caller's list is untouched. The windows, the results and the last event
  // all rely on this order.
  const thread = messages.toSorted(byTime);
  // Windows without an op of their own give null and drop out here.
  const hosted = hostedWindows(thread, ownCall).flatMap((window) => hostedOp(window, thread, ownCall) ?? []);
  return [...hosted, ...chasedOps(thread)].sort((a, b) => b.startedAt - a.startedAt);
}

/**
 * Derives the whole history again for one op, and gives null when the key no longer matches any.
 */
export function findOtaOp(messages: readonly Message[], key: string, options: HistoryOptions): OtaHistoryOp | null {
  return deriveOtaHistory(messages, options).find((op) => op.key === key) ?? null;
}

// ---- Hosted ops.

/** The thread cut before every HOST command that could have begun an op. */
function hostedWindows(thread: readonly Message[], ownCall: string | null): readonly (readonly Message[])[] {
  const commands = thread.filter((message) => isCommand(message, 'HOST'));
  // A HOST that started nothing, such as one that was refused, does not cut the thread; its lines
  // stay with the op before it. The first one always opens a window, having no earlier op to fall
  // back to. Each is judged up to the next HOST, if there is one.
  const opening = commands.filter(
    (command, index) => index === 0 || !hostStartedNothing(thread, command, commands[index + 1] ?? null, ownCall),
  );
  // The extra start at negative infinity holds what came before the first HOST, where an op that
  // began outside this thread may show. With HOST commands at 100, 200 and 300, the second
  // starting nothing, the windows are before 100, 100 to 300, and from 300 on.
  const starts = [Number.NEGATIVE_INFINITY, ...opening.map(({ createdAt }) => createdAt)];
  return starts
    .map((start, index) => {
      // The start belongs to the window and the end does not, so no line falls into two. Commands
      // with the same time leave an empty window between them, which is filtered out.
      const end = starts[index + 1] ?? Number.POSITIVE_INFINITY;
      return thread.filter(({ createdAt }) => createdAt >= start && createdAt < end);
    })
    .filter((window) => window.length > 0);
}

/**
 * The session is derived from the window alone but is given the full thread as well. Null means
 * that the window holds no op worth listing.
 */
function hostedOp(window: readonly Message[], thread: readonly Message[], ownCall: string | null): OtaHostedOp | null {
  const session = deriveOtaSession(window, { ownCall, thread });
  if (!session) return null;
  const { host, status, startedAt, endedAt, comment, adopted, contacts, blasts } = session;
  // A refusal of a QSL can arrive after the op has closed. Its id lets it through the time limit
  // below, or the op would show the contact without the reason it failed.
  const lateRefusals = new Set(contacts.map(({ qslRefusalId }) => qslRefusalId));
  const lines = window.filter(({ id, createdAt }) => createdAt <= session.closedAt || lateRefusals.has(id));
  const events = lines.filter((line) => belongsToHostedOp(line, session)).map((line) => eventOf(line, 'hosted'));
  // A HOST that had no contact and no later reply is left out of the history. The comparison with
  // its time matters, since an earlier reply in the window is no answer to it.
  const wasIgnored =
    host !== null &&
    status === 'pending' &&
    contacts.length === 0 &&
    !events.some(({ direction, at }) => direction === 'in' && at > host.createdAt);
  if (wasIgnored) return null;
  // An adopted op has no HOST message to take an id from, so its start time stands in the key
  // instead.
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
    score: hostedScore(lines, endedAt),
    ...summed(events),
  };
}

/** What the user sends and hears as a chaser goes on through the same conversation. */
function belongsToHostedOp(line: Message, { blasts, contacts }: OtaSession): boolean {
  const { id, text } = line;
  // Of the user's own lines, only calls to other hosts are left out; they make up the chased ops.
  if (!isInbound(line)) return parseOwnCall(text) === null;
  // Blasts from other people's ops arrive in the same words, so the session's own list decides.
  if (parseBlast(text)) return blasts.some((blast) => blast.id === id);
  // A QSL that reaches the user may confirm a contact on their own op or a chase of somebody
  // else's. It is the former only if the session counted it as a contact.
  if (parseRelay(text)?.isQsl) return contacts.some((contact) => contact.id === id);
  // A position request that names a host is part of a chase; one that names nobody is about the
  // user's own op.
  return parseNowChasing(text) === null && (parsePositionRequest(text)?.chasing ?? null) === null;
}

/**
 * Reads the replies in order, later ones replacing earlier, so a repeated announcement brings the
 * station and place up to date.
 */
function announcedIn(lines: readonly Message[], ownCall: string | null): Pick<OtaHostedOp, 'station' | 'from' | 'url'> {
  let told: Pick<OtaHostedOp, 'station' | 'from' | 'url'> = { station: null, from: null, url: null };
  for (const { text } of lines.filter(isInbound)) {
    const onAir = parseOnTheAir(text);
    // An announcement without a link keeps the one already known, as does a summary in the next
    // step.
    if (onAir && (!ownCall || sameStation(onAir.station, ownCall))) told = { ...onAir, url: onAir.url ?? told.url };
    told = { ...told, url: parseOpComplete(text)?.url ?? told.url };
  }
  return told;
}

function hostedScore(lines: readonly Message[], endedAt: number | null): OtaHostedScore | null {
  const replies = lines.filter(isInbound);
  // Looks for the closing summary first, and only when the op has ended. The first one at or after
  // the end wins, so a summary from before it is not mistaken for this op's.
  for (const { text, createdAt: at } of endedAt === null ? [] : replies) {
    const complete = at >= endedAt! ? parseOpComplete(text) : null;
    if (complete) {
      const { qsos, points, unanswered } = complete;
      return { qsos, points, unanswered, final: true, at };
    }
  }
  // Without a summary, the newest status reply that has a figure is used. Walking backwards passes
  // over later replies that have none.
  for (const { text, createdAt: at } of replies.toReversed()) {
    const { qsos = null, points = null } = parseOwnOpInfo(text) ?? {};
    if (qsos !== null || points !== null) return { qsos, points, unanswered: null, final: false, at };
  }
  return null;
}

// ---- Chased ops.

/** How long calls to one host belong together. */
const CHASE_MS = 7_200_000;

/**
 * Folds repeated calls to one host into runs, then gathers the lines of each run. Calls to the
 * same host at 0:00, 1:30 and 2:30 make two runs: the second joins the first, and the third comes
 * more than two hours after the run began.
 */
function chasedOps(thread: readonly Message[]): readonly OtaChasedOp[] {
  const runs: { readonly call: Message; readonly host: string; readonly message: string }[] = [];
  for (const call of thread.filter(({ direction }) => direction === 'out')) {
    const own = parseOwnCall(call.text);
    const run = runs.at(-1);
    // Measured from the run's first call, not its latest, so repeated calling cannot stretch a
    // chase without end. Only the latest run is compared, so a call to another host in between
    // also begins a new one.
    const joins = own && run && sameStation(own.callsign, run.host) && call.createdAt <= run.call.createdAt + CHASE_MS;
    if (own && !joins) runs.push({ call, host: own.callsign, message: own.message });
  }
  return runs.map(({ call, host, message }) => {
    // The same span as for joining calls, so a call that joined the run is also among its lines.
    const lines = thread.filter(
      (line) => isBetween(line, call.createdAt, call.createdAt + CHASE_MS) && concernsHost(line, host),
    );
    return {
      key: `chase:${call.id}`,
      role: 'chased',
      startedAt: call.createdAt,
      host,
      message,
      call,
      ...chaseResult(lines),
      ...summed(lines.map((line) => eventOf(line, 'chased'))),
    };
  });
}

/**
 * Decides whether a line bears on the chase of this host, since replies about several hosts may be
 * mixed in one span.
 */
function concernsHost(line: Message, host: string): boolean {
  const { text } = line;
  if (!isInbound(line)) return sameStation(parseOwnCall(text)?.callsign ?? '', host);
  const blast = parseBlast(text);
  if (blast) return isOnOp(blast, host);
  const request = parsePositionRequest(text);
  // A request that names nobody is taken to concern the host being chased; one that names another
  // is not.
  if (request) return request.chasing === null || sameStation(request.chasing, host);
  return sameStation((parseRelay(text) ?? parseNowChasing(text))?.callsign ?? '', host);
}

/**
 * Goes through the replies in time order, so that a later grid, link or QSL replaces an earlier
 * one, while a reply without one keeps what was known.
 */
function chaseResult(
  lines: readonly Message[],
): Pick<OtaChasedOp, 'endedAt' | 'grid' | 'qslMessage' | 'url' | 'outcome' | 'blasts'> {
  let grid: string | null = null;
  let url: string | null = null;
  let qsl: { readonly at: number; readonly relay: OtaRelay } | null = null;
  // A position request raises this only from the starting value. One that comes after the bot has
  // taken up the chase therefore does not set it back, whereas being taken up does replace an
  // earlier request. A QSL outranks them all at the end.
  let outcome: OtaChasedOp['outcome'] = 'called';
  const blasts: OtaSessionBlast[] = [];
  for (const { id, text, createdAt: at } of lines.filter(isInbound)) {
    const relay = parseRelay(text);
    const chasing = parseNowChasing(text);
    const blast = parseBlast(text);
    if (blast) blasts.push({ id, at, sender: blast.sender, message: blast.message });
    else if (relay) {
      // An ordinary message passed on by the host gives at most a grid; it does not change the
      // outcome, since only a QSL confirms.
      grid = relay.grid ?? grid;
      if (relay.isQsl) qsl = { at, relay };
    } else if (chasing) {
      url = chasing.url ?? url;
      outcome = 'unconfirmed';
    } else if (outcome === 'called') outcome = 'position-needed';
  }
  return {
    endedAt: qsl?.at ?? null,
    grid,
    qslMessage: qsl?.relay.message ?? null,
    url,
    outcome: qsl ? 'worked' : outcome,
    blasts,
  };
}

// ---- The lines of an op.

function summed(events: readonly OtaHistoryEvent[]): Pick<OtaHistoryOp, 'events' | 'unread' | 'lastAt'> {
  // Takes the last event as the latest, so the events must come in time order.
  return { events, unread: events.filter(({ unread }) => unread).length, lastAt: events.at(-1)?.at ?? 0 };
}

type EventReading = Pick<OtaHistoryEvent, 'kind'> & Partial<Pick<OtaHistoryEvent, 'callsign' | 'grid'>>;

/**
 * The role is needed because the same reply reads differently on each side. Only inbound messages
 * can be unread; the user's own never add to the count.
 */
function eventOf(message: Message, role: OtaHistoryOp['role']): OtaHistoryEvent {
  const text = message.text.trim();
  const isIn = isInbound(message);
  const { kind, callsign = null, grid = null } = isIn ? readReply(text, role) : readCommand(text);
  return {
    id: message.id,
    at: message.createdAt,
    direction: isIn ? 'in' : 'out',
    text,
    unread: isIn && message.readAt === null,
    kind,
    callsign,
    grid,
  };
}

function readCommand(text: string): EventReading {
  // Tried first, because a call begins with no fixed command word that the pattern below could
  // find.
  const call = parseOwnCall(text);
  if (call) return { kind: 'call', callsign: call.callsign };
  // Ignores case and lets the rest run over line breaks. Text that does not match leaves the
  // command undefined, which ends in the default case.
  const [, command, rest = ''] = /^(HOST|DONE|QSL|BLAST)(.*)$/is.exec(text) ?? [];
  switch (command?.toUpperCase()) {
    case 'HOST':
      return { kind: 'host' };
    case 'DONE':
      return { kind: 'done' };
    case 'BLAST':
      return { kind: 'blast' };
    case 'QSL':
      // The first word after QSL, in upper case: "qsl n0call tnx" gives N0CALL. A bare QSL leaves
      // an empty word, which becomes null.
      return { kind: 'qsl', callsign: rest.trim().split(/\s+/, 1)[0]?.toUpperCase() || null };
    default:
      return { kind: 'command' };
  }
}

const HOST_REFUSED = phrase(
  'must transmit via RF to host|no beacon received.*HOST|beacon has no usable|to go on the air',
);
const QSL_REFUSED = phrase('must transmit via RF to confirm|QSL needs|no chase from|send QSL from');
/**
 * Also matched by the pattern above; this one captures the callsign, including a hyphen and SSID,
 * so the event can name the station.
 */
const NO_CHASE = phrase('no chase from ([A-Z0-9-]+)');
const OFF_THE_AIR_IN = phrase('\\boff the air in\\b');

/**
 * The first reader to accept the text decides, so the order is part of the result: specific
 * replies are tried before the loose phrases of the refusals, and what nothing recognises is kept
 * as other.
 */
function readReply(text: string, role: OtaHistoryOp['role']): EventReading {
  const blast = parseBlast(text);
  if (blast) return { kind: 'blast', callsign: blast.sender };
  const onAir = parseOnTheAir(text);
  if (onAir) return { kind: 'on-air', callsign: onAir.station };
  if (parseOpComplete(text)) return { kind: 'complete' };
  const chasing = parseNowChasing(text);
  if (chasing) return { kind: 'now-chasing', callsign: chasing.callsign };
  const request = parsePositionRequest(text);
  if (request) return { kind: 'position-request', callsign: request.chasing };
  const relay = parseRelay(text);
  if (relay) {
    // A QSL tells a chaser that the contact is complete. To a host it is one more line from a
    // contact, like any other relay.
    const isWorked = role === 'chased' && relay.isQsl;
    return { kind: isWorked ? 'worked' : 'contact', callsign: relay.callsign, grid: relay.grid };
  }
  if (parseOwnOpInfo(text) || OFF_THE_AIR_IN.test(text)) return { kind: 'status' };
  const info = parseHostInfo(text);
  // A reply that the station is not hosting is no status, so it goes on to the checks below.
  if (info && !info.notHosting) return { kind: 'status', callsign: info.callsign };
  if (HOST_REFUSED.test(text)) return { kind: 'host-refused' };
  if (QSL_REFUSED.test(text)) return { kind: 'qsl-refused', callsign: NO_CHASE.exec(text)?.[1]?.toUpperCase() ?? null };
  return { kind: 'other' };
}

// ---- In words.

const OUTCOMES = {
  worked: 'ops.describe.worked',
  unconfirmed: 'ops.describe.unconfirmed',
  'position-needed': 'ops.describe.positionNeeded',
  called: 'ops.describe.called',
} as const;

/** One line about an op. */
export function describeOtaOp(op: OtaHistoryOp): string {
  // A chase is described by its outcome alone; the rest concerns hosted ops. The switch has no
  // default, so a new status without words is caught by the compiler.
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
      // The bot's own figures go first. Without them, the contacts found in the thread are
      // counted.
      return op.score ? describeScore(op.score) : describeContacts(op);
  }
}

function describeContacts({ confirmed, contacts }: OtaHostedOp): string {
  // Both numbers come from the contacts that count, so the confirmed ones cannot exceed the total.
  return t('ops.describe.confirmed', { confirmed, count: countedContacts(contacts).length });
}

/**
 * Leaves out figures that are null but keeps zeros, which is why the filter tests for false and
 * not for any empty value.
 */
function describeScore({ qsos, points, unanswered, final }: OtaHostedScore): string {
  const parts = [
    qsos !== null && t('ops.describe.qsos', { count: qsos }),
    points !== null && t('ops.describe.points', { count: points }),
    unanswered !== null && t('ops.describe.unansweredCount', { count: unanswered }),
  ].filter((part) => part !== false);
  // Figures from a status reply may have changed since, so they are marked as last reported. With
  // 5 contacts, no points and no summary, the line has two parts: the count and that mark.
  if (parts.length > 0 && !final) parts.push(t('ops.describe.lastReported'));
  return parts.join(' · ');
}

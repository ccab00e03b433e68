/*
 * Derives the state of the user's latest call to a host from the stored thread. The thread is
 * sorted once, parsed into lines by kind, and cut down to the replies about this host since the
 * call; the newest line of each kind then fills one field. statusOf weighs those times against
 * each other and the clock, and the screens read the result. Nothing is stored, so the same
 * messages, host, op start and time give the same chase.
 */
import { t } from '../../../foundation/locale/language';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Message } from '../../../storage';
import { sameStation } from '../bot/calls';
import { byTime, type Line, lineOf, linesOf } from '../bot/thread-lines';

/** How far the user's latest call to a host has got. */
export interface OtaChase {
  readonly status: 'idle' | 'called' | 'position-needed' | 'pending-host' | 'worked' | 'refused' | 'lapsed';
  readonly call: Message | null;
  readonly positionRequestedAt: number | null;
  readonly positionWithinMinutes: number | null;
  readonly chasingConfirmedAt: number | null;
  readonly opUrl: string | null;
  readonly qslAt: number | null;
  readonly qslMessage: string | null;
  readonly grid: string | null;
  readonly refusedAt: number | null;
  readonly refusalText: string | null;
  /** A contact on an earlier op of this host. */
  readonly previous: { readonly workedAt: number; readonly opUrl: string | null } | null;
}

interface ChaseFacts {
  readonly hostCallsign: string;
  readonly now?: number;
  /** When the host's op began: calls from before it belong to another. */
  readonly opStartedAt?: number | null;
}

/** A call means the op that the host has on the air then. */
const CHASE_MS = 120 * MINUTE_MS;
export const POSITION_WINDOW_MINUTES = 5;
const POSITION_GRACE_MS = 2 * MINUTE_MS;

const IDLE: OtaChase = {
  status: 'idle',
  call: null,
  positionRequestedAt: null,
  positionWithinMinutes: null,
  chasingConfirmedAt: null,
  opUrl: null,
  qslAt: null,
  qslMessage: null,
  grid: null,
  refusedAt: null,
  refusalText: null,
  previous: null,
};

export function deriveChase(
  messages: readonly Message[],
  { hostCallsign, now = timeOfDay(), opStartedAt = null }: ChaseFacts,
): OtaChase {
  // The sort must come first: findLast and at(-1) below take the last line as the newest, so late
  // arrivals do no harm.
  const thread = messages.toSorted(byTime);
  const call = linesOf(thread, 'call').findLast(({ line }) => sameStation(line.callsign, hostCallsign))?.message;
  if (!call) return IDLE;
  const replies = thread.filter(
    (message) => message.createdAt >= call.createdAt && isAboutChase(lineOf(message), hostCallsign),
  );
  const relays = linesOf(replies, 'relay');
  // Searches for the last relay that is a QSL, so a later relay without one does not undo the
  // contact.
  const qsl = relays.findLast(({ line }) => line.isQsl);
  const opUrl = linesOf(replies, 'now-chasing').at(-1)?.line.url ?? null;
  if (now - call.createdAt > CHASE_MS || (opStartedAt !== null && call.createdAt < opStartedAt)) {
    // Built from IDLE, so nothing from the old call leaks into the current fields; only a QSL
    // makes a previous contact.
    return { ...IDLE, previous: qsl ? { workedAt: qsl.message.createdAt, opUrl } : null };
  }
  const request = linesOf(replies, 'position-request').at(-1);
  const refusal = linesOf(replies, 'not-on-air', 'no-beacon').at(-1)?.message;
  // The status is still "idle" from the spread here and is replaced in the return, since statusOf
  // needs the other fields first.
  const chase: OtaChase = {
    ...IDLE,
    call,
    positionRequestedAt: request?.message.createdAt ?? null,
    positionWithinMinutes: request?.line.withinMinutes ?? null,
    chasingConfirmedAt: linesOf(replies, 'now-chasing', 'already-chasing').at(-1)?.message.createdAt ?? null,
    opUrl,
    qslAt: qsl?.message.createdAt ?? null,
    qslMessage: qsl?.line.message ?? null,
    grid: relays.findLast(({ line }) => line.grid !== null)?.line.grid ?? null,
    refusedAt: refusal?.createdAt ?? null,
    refusalText: refusal?.text ?? null,
  };
  return { ...chase, status: statusOf(chase, now) };
}

/** The station has given the call up. Where only the acknowledgements were lost, the bot's answer still counts. */
export function isCallLost({ status, call }: OtaChase): boolean {
  // The status stays "called" only while no bot reply has moved it on, which is how an answer
  // overrules a failed delivery.
  return status === 'called' && (call?.state === 'failed' || call?.state === 'rejected');
}

/** What the user said to the host with a call. */
export function callWords(call: Message): string {
  const line = lineOf(call);
  return line.kind === 'call' ? line.message : '';
}

/**
 * Kinds not listed, the user's own calls among them, are dropped, so a new kind of reply has no
 * effect until it is added here.
 */
function isAboutChase(line: Line, host: string): boolean {
  switch (line.kind) {
    case 'relay':
    case 'now-chasing':
    case 'already-chasing':
    case 'not-on-air':
    case 'no-beacon':
      return sameStation(line.callsign, host);
    case 'position-request':
      // The bot may ask without naming a station; such a request is counted for this host.
      return line.chasing === null || sameStation(line.chasing, host);
    default:
      return false;
  }
}

function statusOf(chase: OtaChase, now: number): OtaChase['status'] {
  const { qslAt, chasingConfirmedAt, positionRequestedAt, refusedAt } = chase;
  // A refusal at minute 3 after a confirmation at minute 2 gives "refused", while a request at
  // minute 4 would outdate it. At equal times the refusal loses.
  if (refusedAt !== null && refusedAt > Math.max(qslAt ?? 0, chasingConfirmedAt ?? 0, positionRequestedAt ?? 0)) {
    return 'refused';
  }
  if (qslAt !== null) return 'worked';
  if (chasingConfirmedAt !== null) return 'pending-host';
  if (positionRequestedAt === null) return 'called';
  const window = (chase.positionWithinMinutes ?? POSITION_WINDOW_MINUTES) * MINUTE_MS;
  // If the request names no minutes, 5 + 2 apply: asked at minute 1, the chase lapses after minute
  // 8. Later news of a confirmation or QSL returns earlier, so it lifts a lapse.
  return now > positionRequestedAt + window + POSITION_GRACE_MS ? 'lapsed' : 'position-needed';
}

const WORDS = {
  called: 'otaHost.chase.called',
  'position-needed': 'otaHost.chase.positionNeeded',
  'pending-host': 'otaHost.chase.pendingHost',
  worked: 'otaChase.worked',
  refused: 'otaChase.refused',
  lapsed: 'otaChase.lapsed',
} as const;

export function describeChase({ status, previous }: OtaChase): string | null {
  if (status !== 'idle') return t(WORDS[status]);
  // Gives null when an idle chase has no earlier contact, so callers must expect no text.
  return previous && t('otaChase.workedEarlier');
}

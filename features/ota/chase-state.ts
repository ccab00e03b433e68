/*
 * Works out from a message thread how far the latest call to one host has got, and puts that into
 * words. The newest outgoing call to the host is the anchor, and only inbound messages from its
 * time on count as replies. Each reply is folded into a record of times and texts, from which the
 * status is then computed, so no state is kept between runs. A call that is too old or from before
 * the op gives an idle chase that may still carry an earlier contact.
 */
import { t } from '../../foundation/language';
import type { Message } from '../../storage';
import {
  parseAlreadyChasing,
  parseChaseRefusal,
  parseNowChasing,
  parseOwnCall,
  parsePositionRequest,
  parseRelay,
} from './bot-replies';
import { sameStation } from './calls';
import { byTime, isInbound } from './thread-lines';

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

const MINUTE_MS = 60_000;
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
  { hostCallsign, now = Date.now(), opStartedAt = null }: ChaseFacts,
): OtaChase {
  const isHost = (callsign: string | null | undefined) => sameStation(callsign ?? '', hostCallsign);
  // toSorted makes a copy, so the caller's array keeps its order. Calls to other stations are
  // dropped first, so a later call to another host does not end this chase.
  const call = messages
    .filter(({ direction, text }) => direction === 'out' && isHost(parseOwnCall(text)?.callsign))
    .toSorted(byTime)
    .at(-1);
  if (!call) return IDLE;
  const replies = messages.filter((message) => isInbound(message) && message.createdAt >= call.createdAt);
  // A call exactly 120 minutes old still counts; one millisecond more makes it past. With no known
  // op start, only the age decides.
  const isPast = now - call.createdAt > CHASE_MS || (opStartedAt !== null && call.createdAt < opStartedAt);
  if (isPast) return { ...IDLE, previous: earlierContact(replies, isHost) };

  let chase: OtaChase = { ...IDLE, call };
  // Replies are taken in the order of the messages, not of their times, which is why newsIn
  // compares times itself.
  for (const reply of replies) chase = { ...chase, ...newsIn(reply, chase, isHost) };
  return { ...chase, status: statusOf(chase, now) };
}

type IsHost = (callsign: string | null | undefined) => boolean;

/** What a reply changes. Replies that came late, and out of order, change nothing that is newer. */
function newsIn({ text, createdAt: at }: Message, chase: OtaChase, isHost: IsHost): Partial<OtaChase> {
  // The comparison is strict: of two replies with the same time, the one folded in first stays.
  const isNewer = (known: number | null) => known === null || at > known;
  // The parsers are tried in turn and the first match for this host returns, so one text is never
  // counted as both a refusal and a confirmation.
  if (isHost(parseChaseRefusal(text)?.callsign)) {
    return isNewer(chase.refusedAt) ? { refusedAt: at, refusalText: text } : {};
  }
  if (isHost(parseAlreadyChasing(text))) return isNewer(chase.chasingConfirmedAt) ? { chasingConfirmedAt: at } : {};
  const request = parsePositionRequest(text);
  // A request that names no station is taken to be about this host; one that names another station
  // is passed over.
  if (request && (request.chasing === null || isHost(request.chasing))) {
    if (!isNewer(chase.positionRequestedAt)) return {};
    return { positionRequestedAt: at, positionWithinMinutes: request.withinMinutes };
  }
  const chasing = parseNowChasing(text);
  if (isHost(chasing?.callsign)) {
    return isNewer(chase.chasingConfirmedAt) ? { chasingConfirmedAt: at, opUrl: chasing?.url ?? null } : {};
  }
  const relay = parseRelay(text);
  if (!relay || !isHost(relay.callsign)) return {};
  return {
    ...(relay.grid !== null && { grid: relay.grid }),
    ...(relay.isQsl && isNewer(chase.qslAt) && { qslAt: at, qslMessage: relay.message }),
  };
}

function statusOf(chase: OtaChase, now: number): OtaChase['status'] {
  const { qslAt, chasingConfirmedAt, positionRequestedAt, refusedAt } = chase;
  // A refusal wins only when it is strictly newer than all other news. Missing times count as 0,
  // so a refusal with nothing else beside it wins.
  if (refusedAt !== null && refusedAt > Math.max(qslAt ?? 0, chasingConfirmedAt ?? 0, positionRequestedAt ?? 0)) {
    return 'refused';
  }
  if (qslAt !== null) return 'worked';
  if (chasingConfirmedAt !== null) return 'pending-host';
  if (positionRequestedAt === null) return 'called';
  const window = (chase.positionWithinMinutes ?? POSITION_WINDOW_MINUTES) * MINUTE_MS;
  // With a request for 10 minutes, the chase lapses once more than 12 minutes have passed since
  // the request: the window plus the grace of 2.
  return now > positionRequestedAt + window + POSITION_GRACE_MS ? 'lapsed' : 'position-needed';
}

function earlierContact(replies: readonly Message[], isHost: IsHost): OtaChase['previous'] {
  const qsls = replies.filter(({ text }) => {
    const relay = parseRelay(text);
    return relay?.isQsl && isHost(relay.callsign);
  });
  const workedAt = qsls.toSorted(byTime).at(-1)?.createdAt;
  const chasing = replies.map(({ text }) => parseNowChasing(text)).findLast((reply) => isHost(reply?.callsign));
  // Without a QSL there was no contact, so a bare "now chasing" reply gives null here.
  return workedAt === undefined ? null : { workedAt, opUrl: chasing?.url ?? null };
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
  return previous && t('otaChase.workedEarlier');
}

import { isYoungerThan } from '../../../foundation/time/stored-time';
import type { Message } from '../../../storage';
import { byTime } from '../bot/thread-lines';
import { isListRequest, parseListLine, parseSpot, readReply, type SpotReply } from './spot-replies';
import { asSpotProgram, type SpotProgramId, type SpotService } from './spotting';

/** The gateway takes one spot a minute. */
const SPOT_SPACING_MS = 60_000;
/** A spot without an answer waits for so long. */
const SPOT_REPLY_GRACE_MS = 120_000;
export const ACTIVATION_MAX_MS = 10_800_000;
/** POTA's site shows a spot for so long. */
export const POTA_SPOT_LIFE_MS = 1_800_000;

/** A sent spot as its message tells it. */
export interface ParsedSpot {
  readonly program: SpotProgramId;
  readonly reference: string;
  readonly frequency: string;
  readonly mode: string;
  readonly comment: string;
  readonly spotAs: string | null;
  readonly qrt: boolean;
  readonly test: boolean;
}

export interface SpotProblem {
  readonly kind: 'not-registered' | 'unknown-reference' | 'gateway' | 'rejected';
  /** The code of the site that the gateway names. */
  readonly site: string | null;
  readonly raw: string;
}

export interface SpotEntry extends ParsedSpot {
  readonly id: string;
  readonly at: number;
  readonly message: Message;
  readonly service: SpotService;
  readonly outcome: 'posted' | 'tested' | 'duplicate' | 'refused' | 'waiting' | 'unanswered';
  readonly sites: readonly string[];
  readonly problems: readonly SpotProblem[];
  readonly replies: readonly string[];
}

/** The spots that tell of one and the same stay at a place. */
export interface SpotActivation {
  readonly program: SpotProgramId;
  readonly reference: string;
  readonly spots: readonly SpotEntry[];
  readonly latest: SpotEntry;
}

/** A question who else is on the air, with what came back. */
export interface SpotList {
  readonly id: string;
  readonly askedAt: number;
  readonly query: Message;
  readonly service: SpotService;
  readonly asked: string;
  readonly program: SpotProgramId | null;
  readonly spots: readonly SpotListRow[];
  readonly notes: readonly string[];
}

export interface SpotListRow {
  readonly callsign: string;
  readonly reference: string;
  readonly frequency: string;
  readonly mode: string;
  readonly raw: string;
}

/** How long the gateway may take for an answer. */
const ANSWER_MS = 1_800_000;

/** The spots of one gateway's conversation, oldest first. */
export function deriveSpots(messages: readonly Message[], service: SpotService, now: number): readonly SpotEntry[] {
  const told: { readonly message: Message; readonly spot: ParsedSpot; readonly replies: Map<string, SpotReply> }[] = [];
  let isOpen = false;
  for (const message of messages.toSorted(byTime)) {
    const text = message.text.trim();
    if (message.direction === 'out') {
      const spot = parseSpot(text, service);
      if (spot) told.push({ message, spot, replies: new Map() });
      isOpen = spot !== null || (isOpen && isListRequest(text, service));
      continue;
    }
    const open = isOpen ? told.at(-1) : undefined;
    if (!open || message.createdAt > sentAt(open.message) + ANSWER_MS) continue;
    const reply = readReply(text, service, open.spot.reference);
    // The same answer may arrive over radio and over the internet.
    if (reply.kind !== 'list' && !open.replies.has(text)) open.replies.set(text, reply);
  }
  return told.map(({ message, spot, replies }) => {
    const read = [...replies.values()];
    const at = sentAt(message);
    return {
      ...spot,
      id: message.id,
      at,
      message,
      service,
      outcome: outcomeOf(spot, read, now - at),
      sites: [...new Set(read.flatMap((reply) => ('site' in reply ? [reply.site] : [])))],
      problems: read.flatMap((reply) => (reply.kind === 'problem' ? [reply.problem] : [])),
      replies: [...replies.keys()],
    };
  });
}

/** Without a link, a message waits for up to an hour. */
function sentAt({ transmittedAt, createdAt }: Message): number {
  return transmittedAt ?? createdAt;
}

function outcomeOf({ program }: ParsedSpot, replies: readonly SpotReply[], age: number): SpotEntry['outcome'] {
  const best = (['posted', 'tested', 'duplicate'] as const).find((kind) =>
    replies.some((reply) => reply.kind === kind),
  );
  if (best) return best;
  // A POTA spot also goes to ParksnPeaks, and stands without it.
  const isRefused = replies.some(
    (reply) => reply.kind === 'problem' && !(program === 'POTA' && reply.problem.site === 'PNP'),
  );
  if (isRefused) return 'refused';
  return age < SPOT_REPLY_GRACE_MS ? 'waiting' : 'unanswered';
}

export function mergeSpots(...lists: readonly (readonly SpotEntry[])[]): readonly SpotEntry[] {
  return lists.flat().sort((a, b) => a.at - b.at);
}

/** Until the gateways take the next spot. */
export function spotWaitMs(spots: readonly SpotEntry[], now: number): number {
  const newest = spots.at(-1);
  // One that a clock that was ahead has dated is no reason to wait for that time.
  return newest && isYoungerThan(SPOT_SPACING_MS, newest.at, now) ? newest.at + SPOT_SPACING_MS - now : 0;
}

/** What the user is activating now, from the spots of all gateways. */
export function currentActivation(spots: readonly SpotEntry[], now: number): SpotActivation | null {
  const real = spots.filter(({ test }) => !test);
  const told = real.filter(({ outcome }) => outcome !== 'refused');
  const latest = told.at(-1);
  if (!latest || latest.qrt || real.at(-1)?.qrt || now - latest.at > ACTIVATION_MAX_MS) return null;
  const { program, reference } = latest;
  const run: SpotEntry[] = [];
  for (const spot of told.toReversed()) {
    const isSame = spot.program === program && spot.reference === reference && !spot.qrt;
    if (!isSame || (run[0] ?? spot).at - spot.at > ACTIVATION_MAX_MS) break;
    run.unshift(spot);
  }
  return { program, reference, spots: run, latest };
}

// ---- Who else is on the air.

interface AskedList {
  readonly query: Message;
  readonly lines: Set<string>;
  readonly spots: SpotListRow[];
  readonly notes: string[];
  /** Since then an answer may belong to a spot as well. */
  hasSpotSince: boolean;
}

export function deriveSpotLists(messages: readonly Message[], service: SpotService): readonly SpotList[] {
  const asked: AskedList[] = [];
  let open: AskedList | null = null;
  for (const message of messages.toSorted(byTime)) {
    const text = message.text.trim();
    if (message.direction === 'out') {
      if (isListRequest(text, service)) {
        open = { query: message, lines: new Set(), spots: [], notes: [], hasSpotSince: false };
        asked.push(open);
      } else if (open && parseSpot(text, service)) open.hasSpotSince = true;
      else open = null;
      continue;
    }
    if (!open || message.createdAt > sentAt(open.query) + ANSWER_MS || open.lines.has(text)) continue;
    open.lines.add(text);
    const row = parseListLine(text, service);
    if (row) open.spots.push(row);
    else if (!open.hasSpotSince) open.notes.push(text);
  }
  return asked.map(({ query, spots, notes }) => {
    const request = query.text.trim();
    const program = service === 'aprs2sota' ? 'SOTA' : asSpotProgram(request.split(/\s+/)[1] ?? '');
    return { id: query.id, askedAt: query.createdAt, query, service, asked: request, program, spots, notes };
  });
}

export function latestListFor(lists: readonly SpotList[], program: SpotProgramId): SpotList | null {
  const ofProgram = lists.filter((list) => list.program === program);
  return ofProgram.toSorted((a, b) => b.askedAt - a.askedAt)[0] ?? null;
}

/*
 * Exchanges records with the account in rounds, and lets requests that come during a run follow
 * within it. A request enters through syncNow or sendSoon and starts the run or joins it; rounds
 * then calls deps.round until nothing more is waiting, a round fails or the limit is reached, and
 * tell passes on the news after each. refusedAt keeps whether the last round failed, which holds
 * back sendSoon for a while. The transport turns pulls and pushes into calls to the back-end, and
 * adds the conversations read here to the messages.
 */
import type { RecordSyncerDeps, SyncChoice, SyncChoices } from '../../../engine/features/cloud';
import { detached } from '../../../foundation/detached';
import { DAY_MS } from '../../../foundation/time/durations';
import { DEVICE_COLLECTIONS, RECORD_COLLECTIONS, type RecordCollection } from '../../../storage/sync/record-ledger';
import type { RecordTransport, SyncRoundResult } from '../../../storage/sync/record-sync';
import type { InstallCalls } from '../install-request';
import { CATEGORIES } from './settings-catalogue';
import { pullRecords, pushRecords } from './sync-client';

const TIMEOUT_MS = 20_000;
const MAX_ROUNDS = 5;
const REFUSED_WAIT_MS = 60_000;
/** What the station counts changes with every packet. */
const COVERAGE_EVERY_MS = 300_000;

const WITHOUT_COUNTS = RECORD_COLLECTIONS.filter(
  (collection) => !(DEVICE_COLLECTIONS as readonly RecordCollection[]).includes(collection),
);

interface RecordTransportOptions extends InstallCalls {
  /** Conversations that were read here; they go out with the next messages. */
  readonly read?: () => readonly string[];
  readonly onReadSent?: (threadIds: readonly string[]) => void;
}

/** The way to the records that the devices of an account share. */
export function createRecordTransport(options: RecordTransportOptions): RecordTransport {
  const { read, onReadSent, timeoutMs = TIMEOUT_MS, ...install } = options;
  const calls = { ...install, timeoutMs };
  return {
    pull: (collection, since) => pullRecords(calls, collection, since),
    async push(collection, items) {
      // Another collection, or a missing read, gives an empty list, and then the body gets no read
      // key.
      const readHere = (collection === 'messages' && read?.()) || [];
      const answer = await pushRecords(calls, collection, { items, ...(readHere.length > 0 && { read: readHere }) });
      // Without an ok nothing is reported, so the conversations stay listed for the next push.
      if (answer.status === 'ok' && readHere.length > 0) onReadSent?.(readHere);
      return answer;
    },
  };
}

export function sendsCollection(choices: SyncChoices, collection: string): boolean {
  return choiceFor(choices, collection).send;
}

function choiceFor(choices: SyncChoices, collection: string): SyncChoice {
  // 'threads' and 'messages' both lead to the category 'messages', so one choice governs both.
  // Without a choice both directions are on, like the catalogue's defaults for categories with
  // records.
  const category = CATEGORIES.find(({ records = [] }) => records.some((record) => record === collection));
  return (category && choices[category.id]) ?? { send: true, receive: true };
}

type RunKind = 'full' | 'send';
type RunStatus = SyncRoundResult['status'];

/** Decides when records are exchanged, and how much at a time. One run is under way at most. */
export class RecordSyncer {
  private readonly deps: RecordSyncerDeps;
  private running: Promise<RunStatus> | null = null;
  /** What to run after the run under way. */
  private again: RunKind | null = null;
  /**
   * Uptime of the last round if it failed. Minus infinity makes since() infinite, so nothing is
   * held back.
   */
  private refusedAt = Number.NEGATIVE_INFINITY;
  private coverageAt = Number.NEGATIVE_INFINITY;

  constructor(deps: RecordSyncerDeps) {
    this.deps = deps;
  }

  /** Fetches and sends. */
  syncNow(): Promise<RunStatus> {
    return this.run('full');
  }

  /** Only sends, unless the back-end could not be reached a moment ago. */
  sendSoon(): void {
    if (this.since(this.refusedAt) < REFUSED_WAIT_MS) return;
    // What others have deleted since then has to be known first: what is sent of it would bring it back.
    const wasAway = Number.isFinite(this.refusedAt);
    detached('records.send', this.run(wasAway ? 'full' : 'send'));
  }

  /**
   * A later caller gets the promise of the run under way, which also covers its own request unless
   * a round fails first. A full run includes sending, so a wanted one isn't replaced by a send.
   */
  private run(kind: RunKind): Promise<RunStatus> {
    if (!this.running) this.running = this.runWanted(kind);
    else if (this.again !== 'full') this.again = kind;
    return this.running;
  }

  private async runWanted(first: RunKind): Promise<RunStatus> {
    try {
      let wanted: RunKind | null = first;
      let status: RunStatus = 'ok';
      while (wanted && status === 'ok') {
        // Cleared before the rounds start, so that what is asked for while they wait is kept. It
        // also drops what a failed run left behind.
        this.again = null;
        status = await this.rounds(wanted);
        wanted = this.again;
      }
      return status;
    } finally {
      // No await lies between the last look at again and this line, so no request can slip in
      // between and be lost. If choices or historyDays rejects, this still lets the next call
      // start a new run.
      this.running = null;
    }
  }

  private async rounds(kind: RunKind): Promise<RunStatus> {
    const choices = await this.deps.choices();
    const days = await this.deps.historyDays();
    const receives = (collection: string) => choiceFor(choices, collection).receive;
    for (let round = 1; round <= MAX_ROUNDS; round++) {
      const now = this.deps.timing.now();
      const isCountDue = kind === 'full' && this.since(this.coverageAt) >= COVERAGE_EVERY_MS;
      // Set before the round, so that counts wait five minutes even after a failed one.
      if (isCountDue) this.coverageAt = this.deps.timing.uptime();
      const result = await this.deps
        .round({
          sends: (collection) => sendsCollection(choices, collection),
          receives,
          historySince: days === null ? null : now - days * DAY_MS,
          now,
          pull: kind === 'full',
          ...(!isCountDue && { pushOnly: WITHOUT_COUNTS }),
        })
        // Whoever runs the round has told the log.
        .catch((): SyncRoundResult => ({ status: 'error', applied: false, more: false }));
      // Comes before the status is looked at, since a failed round may have applied records
      // already.
      this.tell(result);
      this.refusedAt = result.status === 'ok' ? Number.NEGATIVE_INFINITY : this.deps.timing.uptime();
      if (result.status !== 'ok') return result.status;
      if (kind === 'full' && round === 1) this.deps.onSynced({ messages: receives('messages') });
      if (!result.more) break;
    }
    // Also reached after five rounds with more still waiting; the rest is left to a later run.
    return 'ok';
  }

  private tell({ applied, arrived = [], relayed, heardElsewhere, readElsewhere, statsPieces }: SyncRoundResult): void {
    const { deps } = this;
    if (relayed) deps.onRelayed(relayed);
    if (heardElsewhere) deps.onHeardElsewhere(heardElsewhere);
    if (applied) deps.onApplied(arrived);
    if (readElsewhere) deps.onReadElsewhere(readElsewhere);
    if (statsPieces !== undefined) deps.onStats(statsPieces);
  }

  private since(time: number): number {
    return this.deps.timing.uptime() - time;
  }
}

import { noteApp } from '../foundation/app-log';
import { asError } from '../links/as-error';
import { REPLAY_TRANSPORT_ID } from '../links/replay';
import type { AprsStore } from '../storage';
import type { Holdings } from './holdings';
import type { HousekeepingModule } from './modules';
import { pruneToRetention } from './retention';
import { spanText } from './span-text';

const CHECKPOINT_EVERY_MS = 60_000;
const PRUNE_EVERY_MS = 3_600_000;
/** Clocks that are kept right over the network go back a little now and then. */
const CLOCK_SLACK_MS = 60_000;

/** Keeps the database in order: takes in its journal, deletes what is too old, and counts what was never counted. */
export class Housekeeping implements HousekeepingModule {
  private readonly engine: Holdings;
  private keptAt = 0;
  private checkpointAt: number;
  private prunedAt = 0;
  private coverageFilled = false;
  private statisticsFilled = false;

  constructor(engine: Holdings) {
    this.engine = engine;
    this.checkpointAt = engine.now();
  }

  async keepHouse(store: AprsStore): Promise<void> {
    const now = this.engine.now();
    if (now < this.keptAt - CLOCK_SLACK_MS) {
      noteApp('app', `the clock was set back by ${spanText(this.keptAt - now)}`);
      this.checkpointAt = 0;
      this.prunedAt = 0;
    }
    this.keptAt = now;
    if (now - this.checkpointAt >= CHECKPOINT_EVERY_MS) {
      this.checkpointAt = now;
      await store.db.query('PRAGMA wal_checkpoint(PASSIVE)');
      await store.db.query('PRAGMA wal_checkpoint(TRUNCATE)');
    }
    if (now - this.prunedAt >= PRUNE_EVERY_MS) this.prune(store);
    if (!this.coverageFilled) this.fillCoverage(store);
    if (!this.statisticsFilled) this.fillStatistics(store);
  }

  prune(store: AprsStore): void {
    const { engine } = this;
    this.prunedAt = engine.now();
    pruneToRetention(store, engine.config, this.prunedAt).then(
      (pruned) => {
        if (pruned > 0) engine.modules.views.refreshAll();
      },
      (error: unknown) => {
        if (!engine.stopped.aborted) noteApp('app', `old records not deleted: ${asError(error).message}`);
      },
    );
  }

  // What fails here is tried again with the next reading.

  private fillCoverage(store: AprsStore): void {
    this.coverageFilled = true;
    store.backfillCoverage().then(
      (counted) => {
        if (counted) this.engine.modules.views.refresh();
      },
      () => {
        this.coverageFilled = false;
      },
    );
  }

  private fillStatistics(store: AprsStore): void {
    this.statisticsFilled = true;
    store.backfillStats({ excludeTransports: [REPLAY_TRANSPORT_ID] }).catch(() => {
      this.statisticsFilled = false;
    });
  }
}

import { asError } from '../../foundation/as-error';
import { noteApp } from '../../foundation/logs/app-log';
import { REPLAY_TRANSPORT_ID } from '../../links/replay';
import { diskRoom } from '../../native/disk-room';
import type { AprsStore } from '../../storage';
import { onRefusal } from '../../storage/database';
import { isRefusal } from '../../storage/room-for-news';
import type { Holdings } from '../holdings';
import type { HousekeepingModule } from '../modules';
import { pruneToRetention } from './retention';

const CHECKPOINT_EVERY_MS = 60_000;
const ROOM_EVERY_MS = 10_000;
const PRUNE_EVERY_MS = 3_600_000;
const TRY_DISK_AGAIN_MS = 5000;

/**
 * Keeps the database in order: takes in its journal, deletes what is too old, fetches what a damaged one still holds, and
 * counts what was never counted.
 */
export class Housekeeping implements HousekeepingModule {
  private readonly engine: Holdings;
  private checkpointAt: number;
  private prunedAt = Number.NEGATIVE_INFINITY;
  private madeRoomAt = Number.NEGATIVE_INFINITY;
  private hasToldOfRoom = false;
  private hasDiskRefused = false;
  private isTryingDisk = false;
  private logFetched = false;
  private coverageFilled = false;
  private statisticsFilled = false;

  constructor(engine: Holdings) {
    this.engine = engine;
    this.checkpointAt = engine.uptime();
  }

  start(): void {
    const { engine } = this;
    engine.whileRunning(
      onRefusal(() => {
        this.hasDiskRefused = true;
        if (!this.isTryingDisk) engine.detach('database.tryDisk', () => this.tryDisk());
      }),
    );
  }

  async keepHouse(store: AprsStore): Promise<void> {
    const now = this.engine.uptime();
    if (now - this.checkpointAt >= CHECKPOINT_EVERY_MS) {
      this.checkpointAt = now;
      // Any other kind waits for whoever reads the file, and the station with it. The journal keeps its length: whoever
      // fills the disk would take the room that it gives away.
      await store.db.query('PRAGMA wal_checkpoint(PASSIVE)');
    }
    if (now - this.madeRoomAt >= ROOM_EVERY_MS) await this.makeRoom(store);
    if (now - this.prunedAt >= PRUNE_EVERY_MS) this.prune(store);
    if (!this.logFetched) this.fetchLog(store);
    if (!this.coverageFilled) this.fillCoverage(store);
    if (!this.statisticsFilled) this.fillStatistics(store);
  }

  prune(store: AprsStore): void {
    const { engine } = this;
    this.prunedAt = engine.uptime();
    pruneToRetention(store, engine.config, engine.timing.steadyNow()).then(
      (pruned) => {
        if (pruned > 0) engine.modules.views.refreshAll();
      },
      (error: unknown) => {
        if (!engine.stopped.aborted) noteApp('app', `old records not deleted: ${asError(error).message}`);
      },
    );
  }

  private async makeRoom(store: AprsStore): Promise<void> {
    this.madeRoomAt = this.engine.uptime();
    if (!diskRoom) return;
    try {
      const deleted = await store.room.make(await diskRoom());
      if (deleted === 0 || this.hasToldOfRoom) return;
      noteApp('app', 'the disk is nearly full: the oldest packets of the log make room for new ones');
      this.hasToldOfRoom = true;
    } catch {
      // A disk that was full when the station started takes no deletions either. Whatever is to be filed says so.
    }
  }

  /**
   * A single statement may fail on a good disk. One that takes nothing is tried again and again, until it does. Each try
   * writes, and a spot that can't be read fails several statements a second.
   */
  private async tryDisk(): Promise<void> {
    const { engine } = this;
    this.isTryingDisk = true;
    this.hasDiskRefused = false;
    const failure: unknown = await engine.store.room.tryOut().catch((error: unknown) => error);
    const storesNothing = isRefusal(failure);
    if (storesNothing !== engine.state.get().storesNothing) {
      noteApp(
        'app',
        storesNothing ? `the disk takes nothing: ${asError(failure).message}` : 'the disk takes data again',
      );
      engine.publish({ storesNothing });
    }
    engine.after(TRY_DISK_AGAIN_MS, () => {
      this.isTryingDisk = false;
      if (this.hasDiskRefused) engine.detach('database.tryDisk', () => this.tryDisk());
    });
  }

  // What fails here is tried again with the next reading.

  private fetchLog(store: AprsStore): void {
    this.logFetched = true;
    store.fetchKeptLog().then(
      (fetched) => {
        if (fetched === 0) return;
        noteApp('app', `database: ${fetched} packets, copies and positions came out of the damaged one`);
        this.engine.modules.views.refreshAll();
      },
      () => {
        this.logFetched = false;
      },
    );
  }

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

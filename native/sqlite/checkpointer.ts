import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';

/**
 * Some 2,000 pages of the journal: filing a packet takes ten statements and writes a dozen pages, and a statement that
 * deletes many rows writes one or two for each.
 */
const WRITES_PER_CHECKPOINT = 1500;

// A text, so that the bundled program needs no second file.
const PROGRAM = `
  const { parentPort, workerData } = require('node:worker_threads');
  const Database = require(workerData.driver);
  const database = new Database(workerData.path);
  // Who begins the journal anew also cuts off what a long transaction has left of it.
  database.pragma('journal_size_limit = ' + workerData.journalLimit);
  // So that a Mac, too, waits for the disk.
  database.pragma('checkpoint_fullfsync = ON');
  const read = (pragma) => database.pragma(pragma, { simple: true });
  let takenIn;
  parentPort.on('message', (message) => {
    if (message === 'stop') {
      database.close();
      parentPort.close();
      return;
    }
    try {
      if (message.startsWith('CREATE')) database.exec(message);
      // It changes when somebody else writes; until then there is nothing more to take in.
      else if (read('data_version') !== takenIn) {
        const [{ log, checkpointed }] = database.pragma(message);
        // The first write to a journal that begins anew waits for the disk too, so it is made here.
        database.pragma('user_version = ' + read('user_version'));
        // Whoever reads the file may have kept some of it in the journal.
        if (checkpointed === log) takenIn = read('data_version');
      }
    } catch {
      // The disk is full, perhaps. What is in the journal is safe there, and the next turn may take it.
    }
    parentPort.postMessage('done');
  });
`;

/**
 * Node.js only: takes what was written from the journal into the database file. That waits for the disk, 15 to 60 ms at
 * a time and longer than everything else about filing packets, so it has a thread of its own. A commit meanwhile would
 * wait for the disk as well, and all timers and links with it, so the file is to be left alone until then.
 */
export class Checkpointer {
  /** Ends when the file may be used again; null when it may. */
  underWay: Promise<void> | null = null;
  private readonly path: string;
  private readonly journalLimit: () => unknown;
  private thread: { readonly worker: Worker; readonly ended: Promise<unknown> } | undefined;
  private hasThreadEnded = false;
  /** Called when the thread has done what it was asked, or never will. */
  private answered = () => {};
  private writes = 0;

  constructor(path: string, journalLimit: () => unknown) {
    this.path = path;
    this.journalLimit = journalLimit;
  }

  /** A statement has run that changed so many rows. */
  wrote({ changes, isCommitted }: { readonly changes: number; readonly isCommitted: boolean }): void {
    this.writes += Math.max(1, changes);
    if (isCommitted && this.writes >= WRITES_PER_CHECKPOINT) void this.make('wal_checkpoint(PASSIVE)');
  }

  /** Runs a pragma that makes a checkpoint, or a statement that makes an index. */
  make(pragma: string): Promise<void> {
    this.underWay ??= this.run(pragma).finally(() => {
      this.underWay = null;
    });
    return this.underWay;
  }

  /**
   * Commits leave their writing to the system, which takes its time. What a checkpoint has taken out of the journal
   * meanwhile is on the disk already.
   */
  async syncJournal(): Promise<void> {
    const path = `${this.path}-wal`;
    // On a disk that allows no such journal, every commit waits for the disk by itself.
    if (!existsSync(path)) return;
    const journal = await open(path, 'r+');
    try {
      await journal.datasync();
    } finally {
      await journal.close();
    }
  }

  async stop(): Promise<void> {
    if (!this.thread) return;
    const { worker, ended } = this.thread;
    worker.ref();
    worker.postMessage('stop');
    await ended;
  }

  private async run(pragma: string): Promise<void> {
    this.writes = 0;
    this.thread ??= this.start();
    // Without the thread the journal grows until SQLite itself makes a checkpoint, in the thread that writes.
    if (this.hasThreadEnded) return;
    const { worker } = this.thread;
    worker.ref();
    worker.postMessage(pragma);
    // A race with the thread's end would stay in the memory until then: weeks, with a checkpoint or more a second.
    await new Promise<void>((resolve) => {
      this.answered = resolve;
    });
    worker.unref();
  }

  private start(): { worker: Worker; ended: Promise<unknown> } {
    const driver = createRequire(import.meta.url).resolve('better-sqlite3');
    const workerData = { driver, path: this.path, journalLimit: this.journalLimit() };
    const worker = new Worker(PROGRAM, { eval: true, workerData });
    worker.on('message', () => this.answered());
    const ended = once(worker, 'exit').catch(() => undefined);
    void ended.then(() => {
      this.hasThreadEnded = true;
      this.answered();
    });
    return { worker, ended };
  }
}

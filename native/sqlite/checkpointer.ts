import { once } from 'node:events';
import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';

/** Some 1,000 pages of the journal at the most: filing a packet takes ten statements and writes a dozen pages. */
const STATEMENTS_PER_CHECKPOINT = 640;
/** A program that only looks something up needs no second thread. */
const STATEMENTS_BEFORE_FIRST = 300;

// A text, so that the bundled program needs no second file.
const PROGRAM = `
  const { parentPort, workerData } = require('node:worker_threads');
  const Database = require(workerData.driver);
  const database = new Database(workerData.path);
  parentPort.on('message', (message) => {
    if (message === 'stop') {
      database.close();
      parentPort.close();
    } else {
      // What is written meanwhile needs another turn. SQLite begins the journal anew only once all of it was taken.
      for (let turn = 0; turn < 5; turn++) {
        const [{ log, checkpointed }] = database.pragma('wal_checkpoint(PASSIVE)');
        if (checkpointed === log) break;
      }
      parentPort.postMessage('done');
    }
  });
`;

/**
 * Node.js only: takes what was written from the journal into the database file. That waits for the disk, 15 to 40 ms at
 * a time and longer than everything else about filing packets, so it has a thread of its own.
 */
export class Checkpointer {
  private readonly path: string;
  private thread: { readonly worker: Worker; readonly ended: Promise<unknown> } | undefined;
  private statements = -STATEMENTS_BEFORE_FIRST;
  private isBusy = false;

  constructor(path: string) {
    this.path = path;
  }

  wrote({ isCommitted }: { readonly isCommitted: boolean }): void {
    this.statements++;
    if (!isCommitted || this.statements < STATEMENTS_PER_CHECKPOINT || this.isBusy) return;
    this.statements = 0;
    this.isBusy = true;
    this.thread ??= this.start();
    this.thread.worker.postMessage('checkpoint');
  }

  async stop(): Promise<void> {
    if (!this.thread) return;
    const { worker, ended } = this.thread;
    worker.ref();
    worker.postMessage('stop');
    await ended;
  }

  private start(): { worker: Worker; ended: Promise<unknown> } {
    const driver = createRequire(import.meta.url).resolve('better-sqlite3');
    const worker = new Worker(PROGRAM, { eval: true, workerData: { driver, path: this.path } });
    worker.on('message', () => {
      this.isBusy = false;
    });
    // Without the thread the journal grows until SQLite itself makes a checkpoint, in the thread that writes.
    const ended = once(worker, 'exit').catch(() => undefined);
    worker.unref();
    return { worker, ended };
  }
}

import { KissDeframer } from '../../core';
import { TaskQueue } from '../../foundation/task-queue';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { TcpClient } from '../../links/streams/tcp-server';

/** Minutes of a radio's time. A program that never stops sending would otherwise fill the memory. */
const MOST_WAITING = 500;

/** A program that uses the station as its TNC. */
export class KissProgram {
  readonly client: TcpClient;
  readonly since: number;
  readonly deframer = new KissDeframer();
  /** Whom it has spoken as in connected mode. */
  readonly callsigns = new Set<string>();
  /** Something has come from it. */
  hasSpoken = false;

  heard = 0;
  sent = 0;
  refused = 0;
  linkFrames = 0;
  notAprs = 0;
  commands = 0;

  private readonly note: (text: string) => void;
  private readonly noted = new Set<string>();
  private readonly tasks = new TaskQueue();
  private waiting = 0;

  constructor(client: TcpClient, since: number, note: (text: string) => void) {
    this.client = client;
    this.since = since;
    this.note = note;
  }

  /**
   * Does one thing after another, so that its frames go out in the order in which they came. False where too many wait
   * already.
   */
  queued(task: () => Promise<void>): boolean {
    if (this.waiting === MOST_WAITING) return false;
    this.waiting += 1;
    const done = () => {
      this.waiting -= 1;
    };
    // Its next frame is none the worse for one that failed.
    this.tasks.run(task).then(done, done);
    return true;
  }

  pass(bytes: Uint8Array): void {
    this.heard += 1;
    this.client.write(bytes).catch(() => {
      // The listener tells when the program is gone.
    });
  }

  /** What a program does over and over stands in the log once. */
  noteOnce(key: string, text: string): void {
    if (this.noted.has(key)) return;
    this.noted.add(key);
    this.note(`the program at ${this.client.peer} ${text}`);
  }

  describeVisit(now: number): string {
    const counted = [
      ['of those, connected-mode frames', this.linkFrames],
      ['frames that were not AX.25', this.notAprs],
      ['TNC settings ignored', this.commands],
    ] as const;
    return [
      `connected ${wholeMinutes(this.since, now)} min`,
      `packets passed to it: ${this.heard}`,
      `packets of its sent: ${this.sent}`,
      `not sent: ${this.refused}`,
      ...counted.filter(([, count]) => count > 0).map(([what, count]) => `${what}: ${count}`),
    ].join(', ');
  }
}

export function wholeMinutes(from: number, to: number): number {
  return Math.max(0, Math.round((to - from) / MINUTE_MS));
}

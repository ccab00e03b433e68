import type { Frame } from '../core';
import type { HeardCopy } from '../links/transport-hub';
import type { HeardPacket } from '../storage';

/** A packet as it came and as it reads. */
export type ReadCopy = HeardCopy &
  HeardPacket & {
    /** It has answered or repeated a message that the station still follows. */
    readonly tellsOfSent: boolean;
  };

/** How long a packet waits for others, so that one commit files them all. Screens show it no later for that. */
const GATHER_MS = 250;
/** What a second's filing takes. More than these would pile up in the memory where the disk doesn't keep up. */
const MOST_WAITING = 2000;

interface HeardPacketsDeps {
  /** Queues a write behind all others. */
  readonly write: (file: () => Promise<void>) => void;
  readonly handle: (copies: readonly ReadCopy[]) => Promise<void>;
  /** Without SSIDs, in capitals. */
  readonly ownCalls: () => readonly string[];
  /** Told when too many wait, and when they have been filed. */
  readonly onFull: (isFull: boolean) => void;
}

/**
 * The packets between being heard and being filed. A busy station hears dozens of them a second, and filing each by
 * itself would write the same pages of the database again and again.
 */
export class HeardPackets {
  private readonly deps: HeardPacketsDeps;
  private waiting: ReadCopy[] = [];
  private isHurried = false;
  private isFull = false;
  private endGathering: () => void = () => {};

  constructor(deps: HeardPacketsDeps) {
    this.deps = deps;
  }

  add(copy: ReadCopy): void {
    this.waiting.push(copy);
    if (this.waiting.length > MOST_WAITING) this.setFull(true);
    const [first] = this.waiting;
    if (first === copy) this.deps.write(() => this.file());
    // The timers of a hidden page run late, but the next packet comes on time.
    const isOverdue = copy.meta.receivedAt - first!.meta.receivedAt > GATHER_MS;
    if (isOverdue || this.isMessageToUs(copy.frame)) this.hurry();
  }

  /** Somebody waits until all is filed. */
  hurry(): void {
    this.isHurried = true;
    this.endGathering();
  }

  private async file(): Promise<void> {
    if (!this.isHurried) await this.gather();
    const { waiting } = this;
    this.waiting = [];
    this.isHurried = false;
    try {
      await this.deps.handle(waiting);
    } finally {
      // Links that wait bring nothing that would have them go on.
      this.setFull(this.waiting.length > MOST_WAITING);
    }
  }

  private setFull(isFull: boolean): void {
    if (isFull === this.isFull) return;
    this.isFull = isFull;
    this.deps.onFull(isFull);
  }

  /** Its sender waits as well. */
  private isMessageToUs({ payload }: Frame): boolean {
    const call = /^:([^-: ]+)/.exec(payload)?.[1];
    return call !== undefined && this.deps.ownCalls().includes(call.toUpperCase());
  }

  private async gather(): Promise<void> {
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, GATHER_MS);
      this.endGathering = () => {
        clearTimeout(timer);
        resolve();
      };
    });
    this.endGathering = () => {};
  }
}

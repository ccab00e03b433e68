import type { RadioTransfer } from '../pacsat/radio-transfer';
import type { StationOnChannel } from './channel-transfer';
import type { RadioFilesDeps } from './radio-files-deps';

/** Between two times that a transfer is kept while its state stays the same. */
const KEEP_EVERY_MS = 15_000;

type KeeperDeps = Pick<RadioFilesDeps, 'keepPartial' | 'dropPartial'>;

/** Has the unfinished transfers kept, so that they can go on after a restart. */
export class PartialKeeper {
  private readonly deps: KeeperDeps;
  /** When each was kept last, by its id. */
  private readonly kept = new Map<string, number>();
  /** What is being sent stays as it is, so its bytes are kept once. */
  private readonly keptFiles = new Set<string>();

  constructor(deps: KeeperDeps) {
    this.deps = deps;
  }

  follow({ station, channelId }: StationOnChannel, transfer: RadioTransfer, hasChanged: boolean, now: number): void {
    const { id, direction } = transfer;
    const keptAt = this.kept.get(id);
    if (!hasChanged && keptAt !== undefined && now - keptAt < KEEP_EVERY_MS) return;
    const snapshot = direction === 'out' ? station.snapshotOutgoing(id) : station.snapshot(id);
    if (!snapshot) return;
    this.deps.keepPartial?.(channelId, snapshot, !this.keptFiles.has(id));
    this.kept.set(id, now);
    if (direction === 'out') this.keptFiles.add(id);
  }

  /** Drops those that have ended. */
  sweep(unfinished: ReadonlySet<string>): void {
    for (const id of this.kept.keys()) if (!unfinished.has(id)) this.drop(id);
  }

  drop(id: string): void {
    this.keptFiles.delete(id);
    if (this.kept.delete(id)) this.deps.dropPartial?.(id);
  }
}

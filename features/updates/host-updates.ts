import type { HostBridge } from '../../foundation/desktop';
import { isRecord } from '../../foundation/json';
import type { Timing } from '../../foundation/time/timing';

// What the two updaters of the desktop host share: the application itself, and the bundle of scripts that it runs.

export const FIRST_CHECK_MS = 60_000;
export const CHECK_EVERY_MS = 21_600_000;
const LOG_PREFIX = 'desktop update: ';

type NoteUpdate = (text: string, at?: number) => void;

export interface HostUpdateDeps {
  /** Where the host asks for newer versions. */
  readonly baseUrl: string;
  readonly timing: Timing;
  readonly host: HostBridge;
  readonly note: NoteUpdate;
  /** Runs what ends this program in favour of the next one, with the database closed. The station goes on if that fails. */
  readonly makeWay: (replace: () => Promise<unknown>) => Promise<void>;
}

/** The log of an updater. A failure that comes again and again stands in it once. */
export class UpdateNotes {
  private readonly write: NoteUpdate;
  private lastFailure: string | null = null;

  constructor(write: NoteUpdate) {
    this.write = write;
  }

  note(text: string, at?: number): void {
    this.write(LOG_PREFIX + text, at);
  }

  failure(text: string): void {
    if (text !== this.lastFailure) this.note(text);
    this.lastFailure = text;
  }

  succeeded(): void {
    this.lastFailure = null;
  }

  /** Takes over what the host has written down of its own work. It gives every line once. */
  async takeHostJournal(host: HostBridge): Promise<void> {
    const journal = await host.invoke('update_journal_take', {}).catch(() => null);
    if (!Array.isArray(journal)) return;
    for (const entry of journal) {
      if (isRecord(entry) && typeof entry.text === 'string') {
        this.note(entry.text, typeof entry.at === 'number' ? entry.at : undefined);
      }
    }
  }
}

/** Follows a download of the host's by its event. The share is null while nobody knows the size. */
export async function withProgress<T>(
  host: HostBridge,
  event: string,
  onShare: (share: number | null) => void,
  download: () => Promise<T>,
): Promise<T> {
  // A download that nobody can follow is still one.
  const end = await host.listen(event, (progress) => onShare(shareOf(progress))).catch(() => null);
  try {
    return await download();
  } finally {
    end?.();
  }
}

function shareOf(progress: unknown): number | null {
  if (!isRecord(progress)) return null;
  const { received, total } = progress;
  if (typeof received !== 'number' || typeof total !== 'number' || !(total > 0)) return null;
  return Math.min(1, received / total);
}

export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

/** The file side of one log. */
export interface LogSink {
  /** The lines that the file holds, oldest first, at once or later. */
  load(): readonly string[] | Promise<readonly string[]>;
  append(line: string): void;
  rewrite(lines: readonly string[]): void;
}

/** The sink of a named log; null where it has none. */
type LogStorage = (name: string) => LogSink | null;

interface Entry {
  readonly text: string;
  /** Kept lines also go to the file. */
  readonly keep: boolean;
}

const MODULE_LOG_LINES = 2000;

/** The newest lines of a log in memory, mirrored to a file that never holds more than twice as many. */
export class PersistentLog {
  private readonly sink: LogSink | null;
  private readonly capacity: number;
  private ring: Entry[] = [];
  private inFile = 0;

  constructor(sink: LogSink | null, capacity: number) {
    this.sink = sink;
    this.capacity = capacity;
    if (sink) this.load(sink);
  }

  note(text: string, keep = true): void {
    // What was heard on the air may hold line ends, and behind one a remote sender could write entries of his own.
    const line = text.replace(/[\r\n]+/g, ' ');
    this.ring.push({ text: line, keep });
    this.trim();
    if (!keep || !this.sink) return;
    try {
      this.mirror(this.sink, line);
    } catch {
      // A full disk costs the file this line, not the station its log: the ring has it.
    }
  }

  /** Lines from the file are older than everything noted since it was opened. */
  adopt(lines: readonly string[]): void {
    this.inFile += lines.length;
    const kept = lines.slice(-this.capacity).map((text) => ({ text, keep: true }));
    this.ring = [...kept, ...this.ring];
    this.trim();
  }

  lines(): string[] {
    return this.ring.map((entry) => entry.text);
  }

  private load(sink: LogSink): void {
    try {
      const loaded = sink.load();
      if ('then' in loaded) {
        loaded.then(
          (lines) => this.adopt(lines),
          () => {},
        );
      } else {
        this.adopt(loaded);
      }
    } catch {
      // An unreadable log begins anew.
    }
  }

  private mirror(sink: LogSink, line: string): void {
    if (this.inFile + 1 > 2 * this.capacity) {
      const kept = this.ring.filter((entry) => entry.keep).map((entry) => entry.text);
      // Counted first: Windows replaces no file that another program has open, and every packet would try it again.
      this.inFile = kept.length;
      sink.rewrite(kept);
    } else {
      sink.append(line);
      this.inFile += 1;
    }
  }

  private trim(): void {
    const surplus = this.ring.length - this.capacity;
    if (surplus > 0) this.ring.splice(0, surplus);
  }
}

let storage: LogStorage | null = null;

/** A log that is opened before this stays in memory for the whole run. */
export function installLogStorage(factory: LogStorage): void {
  storage = factory;
}

export function openSink(name: string): LogSink | null {
  try {
    return storage?.(name) ?? null;
  } catch {
    return null;
  }
}

export interface LazyLog {
  note(text: string, keep?: boolean): void;
  lines(): string[];
  /** Forgets what is in memory; the next use opens the file again. */
  clear(): void;
}

/** A named log that is opened when it is first used. */
export function lazyLog(name: string, capacity = MODULE_LOG_LINES): LazyLog {
  let log: PersistentLog | null = null;
  const opened = () => (log ??= new PersistentLog(openSink(name), capacity));
  return {
    note: (text, keep) => opened().note(text, keep),
    lines: () => opened().lines(),
    clear: () => {
      log = null;
    },
  };
}

/** Local time as log lines begin with it: "2025-03-09 14:05:07.042". */
export function logStamp(time: number): string {
  const at = new Date(time);
  const two = (n: number) => String(n).padStart(2, '0');
  const date = `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`;
  const clock = `${two(at.getHours())}:${two(at.getMinutes())}:${two(at.getSeconds())}`;
  return `${date} ${clock}.${String(at.getMilliseconds()).padStart(3, '0')}`;
}

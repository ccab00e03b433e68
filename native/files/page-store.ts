import { answerOf } from '../database-answer';
/**
 * One change of a file. A file is everything since its last `whole` part, in order, so a part may be stored twice or late
 * without harm: that is what lets several tabs, and a page that died half-way, share one database.
 */
export interface Part {
  readonly file: string;
  /** Grows with every change of the file, in all tabs. */
  readonly order: number;
  readonly page: string;
  /** Replaces the file; otherwise the text is added at its end. */
  readonly whole: boolean;
  /** Null where the file was deleted. */
  readonly text: string | null;
}

/** What a file's parts come to; null where the last one deleted it. */
interface StoredFile {
  readonly file: string;
  readonly order: number;
  readonly text: string | null;
}

const PARTS = 'parts';
const JOURNAL = 'quilvane.file:';

/**
 * Parts in IndexedDB, written in order a moment after they are noted. Since a page may die in that moment, each part first
 * goes to a journal in localStorage, which takes it at once, and leaves it when the database has it.
 */
export class PageStore {
  /** The browser closes it when the disk fails; the next write opens it again. */
  private opened: IDBDatabase | null = null;
  private waiting: Part[] = [];
  private writing = false;

  static async open(): Promise<PageStore> {
    const store = new PageStore();
    await store.reopen();
    return store;
  }

  private async reopen(): Promise<IDBDatabase> {
    const opening = indexedDB.open('quilvane-files', 1);
    opening.onupgradeneeded = () => {
      opening.result.createObjectStore(PARTS, { keyPath: ['file', 'order', 'page'] });
    };
    const database = await answerOf(opening);
    database.onclose = () => {
      this.opened = null;
    };
    this.opened = database;
    return database;
  }

  /** All files, with what an earlier page could only write to the journal. */
  async load(): Promise<StoredFile[]> {
    const journal = readJournal();
    const transaction = (this.opened ?? (await this.reopen())).transaction(PARTS, 'readwrite');
    const parts = transaction.objectStore(PARTS);
    for (const part of journal) parts.put(part);
    const files = foldParts(await answerOf<Part[]>(parts.getAll()));
    for (const { file, order, text, parts: count, page } of files) {
      if (count > 1 || text === null) parts.delete(partsOf(file, order, page));
      // Half a step later than its last part, which a tab that is still at work may be about to store once more.
      if (count > 1 && text !== null) parts.put({ file, order: order + 0.5, page, whole: true, text } satisfies Part);
    }
    try {
      await endOf(transaction);
      clearJournal(journal);
    } catch {
      // A full disk. The parts can be read all the same, and stay as they are.
    }
    return files;
  }

  note(part: Part): void {
    try {
      localStorage.setItem(journalKey(part), JSON.stringify(part));
    } catch {
      // Too long for the journal: the database still gets it, only not in this very moment.
    }
    this.waiting.push(part);
    if (!this.writing) void this.writeBehind();
  }

  private async writeBehind(): Promise<void> {
    this.writing = true;
    while (this.waiting.length > 0) {
      const batch = this.waiting;
      this.waiting = [];
      try {
        await this.write(batch);
        clearJournal(batch);
      } catch {
        // A full disk. The journal keeps the parts for the next start.
      }
    }
    this.writing = false;
  }

  private async write(batch: readonly Part[]): Promise<void> {
    const transaction = (this.opened ?? (await this.reopen())).transaction(PARTS, 'readwrite');
    const parts = transaction.objectStore(PARTS);
    for (const part of batch) {
      if (part.whole) parts.delete(partsOf(part.file, part.order, part.page));
      parts.put(part);
    }
    transaction.commit();
    await endOf(transaction);
  }
}

interface FoldedFile extends StoredFile {
  readonly page: string;
  /** How many parts there were. */
  readonly parts: number;
}

/** Parts in the order of their keys, so that those of a file stand together. */
function foldParts(parts: readonly Part[]): FoldedFile[] {
  const files = new Map<string, FoldedFile>();
  for (const { file, order, page, whole, text } of parts) {
    const before = files.get(file);
    const joined = whole ? text : (before?.text ?? '') + (text ?? '');
    files.set(file, { file, order, page, text: joined, parts: (before?.parts ?? 0) + 1 });
  }
  return [...files.values()];
}

/** Everything of a file up to one part and including it. */
function partsOf(file: string, order: number, page: string): IDBKeyRange {
  return IDBKeyRange.bound([file], [file, order, page]);
}

function journalKey({ file, order, page }: Part): string {
  return `${JOURNAL}${file}:${order}:${page}`;
}

function readJournal(): Part[] {
  try {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(JOURNAL));
    return keys.map((key) => JSON.parse(localStorage.getItem(key) ?? '') as Part);
  } catch {
    return [];
  }
}

function clearJournal(parts: readonly Part[]): void {
  try {
    for (const part of parts) localStorage.removeItem(journalKey(part));
  } catch {
    // A page without localStorage has no journal either.
  }
}

function endOf(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });
}

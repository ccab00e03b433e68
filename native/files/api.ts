/** "documents" is kept for good; "cache" may be cleared by the platform, logs live there. */
export type FileFolder = 'documents' | 'cache';

export interface WriteOptions {
  /** The desktop host then doesn't wait for the disk, and all its links with it. A power cut may leave an empty file. */
  readonly mayBeLost?: boolean;
}

/**
 * The station's small files: settings of one feature, queues, logs. Read and written at once, some while modules load.
 * A path is relative to its folder, with "/" between names; one that would leave the folder is refused by an exception.
 */
export interface SmallFiles {
  exists(folder: FileFolder, path: string): boolean;
  /** The whole text, or null where there is no such file. */
  read(folder: FileFolder, path: string): string | null;
  /** Replaces the file whole, making missing folders: a crash in the middle leaves the old text or the new one. */
  write(folder: FileFolder, path: string, text: string, options?: WriteOptions): void;
  append(folder: FileFolder, path: string, text: string): void;
  delete(folder: FileFolder, path: string): void;
  /** Moves a file that can't be read out of the way, beside itself, and answers its new path. */
  setAside(folder: FileFolder, path: string): string | null;
  /** The names of the files directly inside a folder; none where it doesn't exist. */
  list(folder: FileFolder, path: string): readonly string[];
}

/**
 * Makes the small files readable at once. A page has to wait for this before it imports the app's own modules;
 * elsewhere the files are there anyway.
 */
export type FillSmallFiles = () => Promise<void>;

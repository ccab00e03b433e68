/** How the system is told what a file holds. */
export interface OutsideFileKind {
  readonly mimeType: string;
  /** Without it the system goes by the name. */
  readonly uti?: string;
}

/** A file written to be handed to another app. */
export interface WrittenFile {
  /** Empty on a page. */
  readonly uri: string;
  share(kind: OutsideFileKind, dialogTitle: string | undefined): Promise<ShareOutcome>;
  /** Has another app show it; on a page it goes to the downloads, to be opened from there. False where no app takes it. */
  open(kind: Pick<OutsideFileKind, 'mimeType'>): Promise<boolean>;
  /** Nobody needs it any more. */
  discard(): void;
}

/** "nowhere": the device has no other app to offer. "dismissed": the operator thought better of it. */
type ShareOutcome = 'shared' | 'dismissed' | 'downloaded' | 'nowhere';

export interface PickedFolder {
  /** Null for the downloads folder of a browser that won't say which one that is. */
  readonly name: string | null;
  readonly downloads: boolean;
  create(fileName: string, mimeType: string): Promise<OutsideFile>;
}

export interface OutsideFile {
  /** The name that the folder gave it. */
  readonly name: string;
  /** Opens the file for pieces to follow, in order; each one is in the file before its promise resolves. */
  open(): Promise<OutsideWriter>;
}

export interface OutsideWriter {
  write(piece: string | Uint8Array<ArrayBuffer>): Promise<void>;
  close(): Promise<void>;
}

interface PickedFile {
  readonly name: string | null;
  /** Null where the system doesn't know it. */
  readonly mimeType: string | null;
  readonly size: number | null;
  /** Where the phone's modules find it; null on a page. */
  readonly uri: string | null;
  /** Browsers answer nothing for a file that is too long for one text: `mostBytes` of its beginning may do. */
  text(mostBytes?: number): Promise<string>;
  bytes(): Promise<Uint8Array<ArrayBuffer>>;
}

/** Files that go to and come from outside the app, always by the operator's own hand. */
export interface OutsideFiles {
  canShare(fileName: string, kind: OutsideFileKind): boolean;
  writeForSharing(fileName: string, content: string | Uint8Array<ArrayBuffer>): Promise<WrittenFile>;
  /** Whether files are saved to the downloads, without a question for the folder. */
  savesToDownloads(): boolean;
  /** Null when the operator backs out. */
  pickFolder(): Promise<PickedFolder | null>;
  pickFile(mimeTypes: readonly string[]): Promise<PickedFile | null>;
}

/** How the system is told what a file holds. */
export interface OutsideFileKind {
  readonly mimeType: string;
  readonly uti: string;
}

/** A file written to be handed to another app. */
export interface WrittenFile {
  readonly uri: string;
  share(kind: OutsideFileKind, dialogTitle: string | undefined): Promise<ShareOutcome>;
}

/** "nowhere": the device has no other app to offer. "dismissed": the operator thought better of it. */
export type ShareOutcome = 'shared' | 'dismissed' | 'downloaded' | 'nowhere';

export interface PickedFolder {
  /** Null for the downloads folder of a browser that won't say which one that is. */
  readonly name: string | null;
  readonly downloads: boolean;
  create(fileName: string, mimeType: string): Promise<OutsideFile>;
}

export interface OutsideFile {
  /** The name that the folder gave it. */
  readonly name: string;
  /** Opens the file for text to follow, in order; each piece is in the file before its promise resolves. */
  open(): Promise<TextWriter>;
}

export interface TextWriter {
  write(text: string): Promise<void>;
  close(): Promise<void>;
}

export interface PickedFile {
  readonly name: string | null;
  text(): Promise<string>;
}

/** Files that go to and come from outside the app, always by the operator's own hand. */
export interface OutsideFiles {
  canShare(fileName: string, kind: OutsideFileKind): boolean;
  writeForSharing(fileName: string, content: string | Uint8Array<ArrayBuffer>): Promise<WrittenFile>;
  /** Null when the operator backs out. */
  pickFolder(): Promise<PickedFolder | null>;
  pickFile(mimeTypes: readonly string[]): Promise<PickedFile | null>;
}

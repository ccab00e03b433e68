import type { Snapshot } from '../../../seam/service';
import type { PieceCell } from '../pacsat/piece-map';
import type { ChannelLink, ChannelTransfer, FileChannel, SendResult } from './channel-transfer';
import type { PhotoSize, RadioFilesState } from './radio-files-state';

/** Files by radio. The station offers, sends, receives and keeps them with or without a window. */
export interface RadioFilesService {
  readonly shown: Snapshot<ShownRadioFiles>;
  /** Reads the file and offers it to the other stations. It then stands among the sent files. */
  send(file: FileToSend): Promise<SendResult>;

  // Each does nothing to a transfer that is unknown, or in no state for it.
  /** Takes an offered file, or goes on with one that has stalled. */
  accept(id: string): Promise<void>;
  decline(id: string): Promise<void>;
  pause(id: string): Promise<void>;
  resume(id: string): Promise<void>;
  /** Resumes it, and never again pauses it for the traffic of others. */
  keepSending(id: string): Promise<void>;
  cancel(id: string): Promise<void>;
  /** Removes a transfer that has ended. */
  forget(id: string): Promise<void>;
  /** How far each stretch of the file is, in at most so many cells. */
  pieceMap(id: string, cells?: number): Promise<readonly PieceCell[]>;

  setAlwaysAccept(callsign: string, on: boolean): Promise<void>;
  savePhotoSize(size: PhotoSize): Promise<void>;
  /** By the id of its record, with its bytes. */
  deleteReceived(id: string): Promise<void>;
  removeSent(id: string): Promise<void>;
  /**
   * Where this window finds the bytes of a stored file, to show or fetch them; null when they are gone. The key is a
   * received file's id, or `sentBytesKey` of a sent one's.
   */
  address(key: string): Promise<string | null>;
}

export interface ShownRadioFiles {
  /** Null while no file can travel. */
  readonly radio: {
    readonly channels: readonly FileChannel[];
    /** Of every channel that a file can take, or has taken. */
    readonly links: ReadonlyMap<string, ChannelLink>;
  } | null;
  /** The newest one first. */
  readonly transfers: readonly ChannelTransfer[];
  readonly saved: SavedRadioFiles;
}

export type SavedRadioFiles = Pick<RadioFilesState, 'received' | 'sent' | 'alwaysAccept' | 'photoSize'>;

export interface FileToSend {
  readonly channelId: string;
  /** Null for everyone. */
  readonly to: string | null;
  readonly name: string;
  readonly mimeType: string;
  readonly size: number;
  /** The station asks for the bytes piece by piece. */
  readonly read: (offset: number, length: number) => Promise<Uint8Array>;
}

import type { Timing } from '../../foundation/time/timing';
import type { TransportHub } from '../../links/transport-hub';

/** A file that another station offers or sends. */
interface IncomingFile {
  readonly id: string;
  readonly from: string;
  readonly name: string;
  /** In bytes. */
  readonly size: number;
}

/** A file that arrived whole. */
export interface ReceivedFile {
  readonly id: string;
  readonly from: string;
  readonly name: string;
  readonly mimeType: string;
  readonly body: Uint8Array;
  /** It was sent to everyone. */
  readonly toAll: boolean;
}

/** What the engine gives the feature that carries files by radio. */
export interface RadioFilesDeps {
  readonly hub: TransportHub;
  readonly timing: Timing;
  readonly callsign: () => string;
  readonly note: (text: string) => void;
  readonly noteLink: (channelId: string, direction: 'rx' | 'tx', text: string) => void;
  /** Keeps the engine's timers alive behind the screen. */
  readonly holdTimers: (hold: boolean) => void;

  readonly onOffer: (file: IncomingFile) => void;
  /** The file comes in without a question. */
  readonly onAutoAccepted: (file: IncomingFile) => void;
  /** What the operator should know of a file that was sent, in the user's language. */
  readonly onSendOutcome: (notice: { readonly title: string; readonly body: string }) => void;
  readonly onReceived: (file: ReceivedFile, channelId: string) => void;
  /** Something about the transfers has changed. */
  readonly onChange: () => void;
}

/** Carries files between stations. It listens to the hub by itself. */
export interface RadioFilesRuntime {
  tick(): void;
  /** The offers that are over, answered or too old, out of those that have a notification. They leave that set. */
  offersToDismiss(notified: Set<string>, now: number): readonly string[];
  /** Whether a file is on its way right now. */
  isMoving(): boolean;
  stop(): void;
}

interface SavedFile extends ReceivedFile {
  readonly savedId: string;
  readonly receivedAt: number;
  readonly channelId: string;
}

export interface RadioFilesFeature {
  /** Takes up the transfers that were left unfinished. The signal tells that nobody wants it any more. */
  start(deps: RadioFilesDeps, over: AbortSignal): Promise<RadioFilesRuntime>;
  save(file: SavedFile): Promise<void>;
}

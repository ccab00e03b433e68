import type { CwStats, SoundDevice } from '../../native/link-modules/api';
import type { Snapshot } from '../../seam/service';
import type { CwLogLine } from './cw-log';

/** What the station hears and sends of Morse code. */
export interface CwState {
  /** Whether it can do either. */
  readonly available: boolean;
  readonly listening: boolean;
  readonly starting: boolean;
  /** "audio-channel" while it listens through the running audio channel; empty while it doesn't listen. */
  readonly source: string;
  /** The pitch around which it listens; 0 for the whole band. It means nothing while it doesn't listen. */
  readonly listenPitchHz: number;
  /** The log, the oldest line first. */
  readonly lines: readonly CwLogLine[];
  readonly sending: CwSending | null;
  /** Why the last start or text failed, or the listening ended. */
  readonly problem: string | null;
}

/** The text that is on the air. */
interface CwSending {
  /** Of its line in the log. */
  readonly id: string;
  readonly text: string;
  /** How many of its characters have gone out. */
  readonly position: number;
}

export const CW_SILENCE: CwState = {
  available: false,
  listening: false,
  starting: false,
  source: '',
  listenPitchHz: 0,
  lines: [],
  sending: null,
  problem: null,
};

export interface CwListenRequest {
  /** 0 for the whole band. */
  readonly pitchHz: number;
  /** The type of a phone's device; 0 for automatic. */
  readonly inputDeviceType: number;
  /** A computer's device; one without an id is the system's own choice. */
  readonly inputDevice?: SoundDevice;
}

export interface CwTiming {
  readonly text: string;
  readonly wpm: number;
  /** The overall speed with longer gaps; 0 for none. */
  readonly spacingWpm: number;
  readonly pitchHz: number;
}

export interface CwSendRequest extends CwTiming {
  /** Fill the gaps with a quiet tone, so that VOX keeps the radio keyed. */
  readonly hold: boolean;
  /** How far that tone lies below the Morse tone. */
  readonly holdDb: number;
  /** A computer's device; one without an id is the system's own choice. */
  readonly outputDevice?: SoundDevice;
}

/** Morse code. The station listens, sends and keeps the log, with or without a window. */
export interface CwService {
  readonly state: Snapshot<CwState>;

  loadCwLog(): Promise<void>;
  /** How that went shows in the state. */
  startCwListening(request: CwListenRequest): Promise<void>;
  stopCwListening(reason: string): Promise<void>;
  /** Goes on listening in another way; nothing while it doesn't listen. */
  relistenCw(request: CwListenRequest): Promise<void>;
  /**
   * Somebody looks at what is heard, until they leave by the function that this answers: then the last of them stops the
   * listening. A window that closes leaves it on.
   */
  attend(): Promise<() => Promise<void>>;
  /** Null where the station can't listen. */
  cwStats(): Promise<CwStats | null>;

  /** Completes when the text is on its way, and fails when it can't be sent, which also shows in the state. */
  sendCwText(request: CwSendRequest): Promise<void>;
  stopSendingCwText(): Promise<void>;
  /** How long a text takes; 0 where that can't be told. */
  cwSendSeconds(timing: CwTiming): Promise<number>;
  /** Whether a text would go through the radio's own audio channel. */
  isAudioChannelRunning(): Promise<boolean>;

  /** What is being read or sent stays. */
  clearCwLog(): Promise<void>;
}

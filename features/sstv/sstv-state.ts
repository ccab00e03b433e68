import type { SstvPicture } from './gallery/sstv-gallery';

/** How the reason begins where it stops listening because there is no room for pictures, and not because of the sound. */
export const PICTURES_UNKEPT = 'Pictures can’t be kept';

/** What the station hears of pictures. */
export interface SstvState {
  /** Whether it can hear any. */
  readonly available: boolean;
  readonly listening: boolean;
  readonly starting: boolean;
  /** "audio-channel" while it listens through the running audio channel; empty while it doesn't listen. */
  readonly source: string;
  readonly live: SstvLive | null;
  /** The newest one first. */
  readonly pictures: readonly SstvPicture[];
  /** Why it doesn't listen, or stopped. */
  readonly problem: string | null;
  /** The picture whose recording plays. */
  readonly playing: string | null;
  /** Morse code that belongs to no picture yet. */
  readonly heard: string;
  /** The sender of what comes in, by the operator's word. */
  readonly typedSender: string | null;
  /** What became of playing on the speaker what is heard. */
  readonly speaker: string;
}

export const NOTHING_HEARD: SstvState = {
  available: false,
  listening: false,
  starting: false,
  source: '',
  live: null,
  pictures: [],
  problem: null,
  playing: null,
  heard: '',
  typedSender: null,
  speaker: 'off',
};

/** The picture that is coming in. */
export interface SstvLive {
  readonly mode: string;
  readonly height: number;
  readonly linesDone: number;
  /** False for one that was joined late, by its sync pulses. */
  readonly fromVis: boolean;
  readonly id?: string;
  /** Morse code that was heard before it. */
  readonly cw?: string;
  readonly preview?: string;
}

/** The picture that is on the air, and how the last one ended. */
export interface SstvTransmission {
  readonly sending: SstvSending | null;
  readonly last: SstvSendOutcome | null;
  readonly problem: string | null;
  /** What became of playing on the speaker what is sent. */
  readonly speaker: string;
}

export const NOTHING_SENT: SstvTransmission = { sending: null, last: null, problem: null, speaker: 'off' };

export interface SstvSending {
  /** "audio-channel" where that keys the radio. */
  readonly via: string;
  readonly mode: string;
  readonly linesSent: number;
  readonly height: number;
  /** "id" while the callsign follows in Morse code. */
  readonly part: string;
}

interface SstvSendOutcome {
  /** "sent", "stopped" or "failed". */
  readonly result: string;
  readonly mode: string;
  readonly linesSent: number;
  readonly height: number;
  readonly reason?: string;
}

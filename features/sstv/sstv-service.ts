import type { SstvSendOptions } from '../../links/sound/sstv';
import type { SoundDevice } from '../../native/link-modules/api';
import type { Snapshot } from '../../seam/service';
import type { SaveResult } from './sstv-receiver';
import type { SpeakerCopy } from './sstv-sender';
import type { SstvState, SstvTransmission } from './sstv-state';

/** Slow-scan television. The station listens, keeps the pictures and sends them, with or without a window. */
export interface SstvService {
  readonly receiving: Snapshot<SstvState>;
  readonly transmission: Snapshot<SstvTransmission>;

  /** The way it is set up. How that went shows in the state. */
  startListening(): Promise<void>;
  stopListening(reason: string): Promise<void>;
  /**
   * Somebody looks at what comes in, until they leave by the function that this answers: then the last of them stops the
   * listening. A window that closes leaves it on.
   */
  attend(): Promise<() => Promise<void>>;
  /** At once, and before the setting is saved. An empty one leaves the mode to the decoder. */
  setListeningMode(mode: string): Promise<void>;
  /** For what is heard and what is sent, or only for the one that is given. */
  setSpeaker(
    copies: { readonly heard?: boolean; readonly sent?: boolean },
    volume: number,
    output?: SoundDevice,
  ): Promise<void>;
  /** From 0 up; 0.25 is as loud as it should get. */
  level(): Promise<number>;
  /** Who sends what comes in from now on; a blank text leaves it to the Morse code. */
  setTypedSender(text: string): Promise<void>;

  // The gallery, by the ids of its pictures.
  loadGallery(): Promise<void>;
  setPictureSender(id: string, text: string): Promise<void>;
  savePicture(id: string): Promise<SaveResult>;
  deletePicture(id: string): Promise<void>;
  /** False when it can't be played. */
  playRecording(id: string): Promise<boolean>;
  stopPlayback(): Promise<void>;
  /** In seconds. */
  playbackPosition(): Promise<number>;
  saveRecording(id: string): Promise<SaveResult>;

  /** Whether a picture would go through the radio's own audio channel. */
  isAudioChannelRunning(): Promise<boolean>;
  /** How long it takes; 0 where that can't be told. */
  sendSeconds(picture: SstvPictureOnAir): Promise<number>;
  /** Nothing while another one goes out. `height` is the number of its lines. */
  send(picture: SstvPictureOnAir, png: Uint8Array, height: number, copy: SpeakerCopy): Promise<void>;
  stopSending(): Promise<void>;
  forgetOutcome(): Promise<void>;
  /** The address of a file with the sound of the transmission; null when it could not be made. */
  soundFile(picture: SstvPictureOnAir, png: Uint8Array, name: string): Promise<string | null>;
  saveSoundFile(uri: string, name: string): Promise<SaveResult>;
}

/** How a picture goes out. */
export type SstvPictureOnAir = Omit<SstvSendOptions, 'picture'>;

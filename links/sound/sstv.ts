import { desktopInfo } from '../../foundation/desktop';
import type {
  MadePicture,
  ModuleOptions,
  SoundDevice,
  SstvEvents,
  SstvModule,
  SstvStats,
} from '../../native/link-modules/api';
import type { Unsubscribe } from '../listener-set';
import { desktopSstv } from './desktop-sstv';
import { ANY_SOURCE, phoneModem, together } from './phone-modem';

// Pictures as sound. Those that are received or sent belong to the station; picking and making one is a matter of its
// window.

const NO_SSTV = 'SSTV is not available on this device';
const NO_RECORDINGS = 'SSTV recordings are not available on this device';
const NO_SENDING = 'Sending SSTV is not available on this device';

/** Also in the windows of a desktop host, which show what their station can do. */
const pictures: SstvModule | null = phoneModem ?? (desktopInfo()?.sstv ? desktopSstv : null);

export function isSstvAvailable(): boolean {
  return hasForPictures('sstvStart');
}

export function canRecordSstv(): boolean {
  return isSstvAvailable() && hasForPictures('sstvPlay');
}

export function canSaveSstvSound(): boolean {
  return isSstvAvailable() && hasForPictures('sstvSaveRecording');
}

export function canSendSstv(): boolean {
  return isSstvAvailable() && hasForPictures('sstvSend');
}

/** Computers have no camera that one would hold at something. */
export function canTakeSstvPhoto(): boolean {
  return phoneModem !== null && canSendSstv();
}

export function canPlaySstvOnSpeaker(): boolean {
  return isSstvAvailable() && hasForPictures('sstvSetSpeaker');
}

export function canPlaySstvSendOnSpeaker(): boolean {
  return isSstvAvailable() && hasForPictures('sstvSetSendSpeaker');
}

function hasForPictures(operation: keyof SstvModule): boolean {
  return typeof pictures?.[operation] === 'function';
}

let sstvModes = (): string => '[]';

/** Hands in the table of picture modes, as JSON, which belongs to the pictures and not to the links. */
export function provideSstvModes(modesJson: () => string): void {
  sstvModes = modesJson;
}

export interface SstvListening {
  /** Empty for automatic. */
  readonly lockedMode: string;
  /** The type of a phone's device; 0 for automatic. */
  readonly inputDeviceType: number;
  /** A computer's device. */
  readonly inputDevice?: SoundDevice;
  /** Keep the sound as well. */
  readonly record: boolean;
}

/** Answers "audio-channel" when it listens through the running audio channel. */
export async function startSstv(listening: SstvListening): Promise<string> {
  const { lockedMode, inputDeviceType, record } = listening;
  const options = { modesJson: sstvModes(), lockedMode, inputDeviceType, inputSource: ANY_SOURCE, record };
  return picturesWith('sstvStart', NO_SSTV).sstvStart(
    phoneModem ? options : { ...options, inputDevice: listening.inputDevice },
  );
}

export async function stopSstv(): Promise<void> {
  await pictures?.sstvStop?.();
}

export function setSstvLockedMode(mode: string): void {
  pictures?.sstvSetLockedMode?.(mode);
}

export function sstvStats(): SstvStats | null {
  return pictures?.sstvStats?.() ?? null;
}

export function setSstvSpeaker(on: boolean, gain: number, output?: SoundDevice): void {
  pictures?.sstvSetSpeaker?.(on, gain, ...outputOfComputer(output));
}

export function setSstvSendSpeaker(on: boolean, gain: number, output?: SoundDevice): void {
  pictures?.sstvSetSendSpeaker?.(on, gain, ...outputOfComputer(output));
}

/** A phone's module refuses a call with more arguments than it knows. */
function outputOfComputer(output: SoundDevice | undefined): [] | [SoundDevice] {
  return phoneModem || !output ? [] : [output];
}

/** On a computer the album is a folder in the user's pictures. */
export async function saveSstvToPhotos(picture: string, album: string, name: string): Promise<void> {
  await picturesWith('sstvSaveToPhotos', NO_SSTV).sstvSaveToPhotos(picture, album, name);
}

/** On a computer it goes to the user's music. */
export async function saveSstvRecording(recording: string, name: string): Promise<void> {
  if (!canRecordSstv()) throw new Error(NO_RECORDINGS);
  await picturesWith('sstvSaveRecording', NO_RECORDINGS).sstvSaveRecording(recording, name);
}

/** Completes when the sound has begun. */
export async function playSstvRecording(recording: string): Promise<void> {
  await picturesWith('sstvPlay', NO_RECORDINGS).sstvPlay(recording);
}

export function stopSstvPlayback(): void {
  pictures?.sstvStopPlaying?.();
}

/** In seconds. */
export function sstvPlaybackPosition(): number {
  return pictures?.sstvPlaybackPosition?.() ?? 0;
}

/** The picture's address, or null when none was picked. */
export async function pickSstvPicture(source: 'camera' | 'photos'): Promise<string | null> {
  return picturesWith('sstvPickPicture', NO_SENDING).sstvPickPicture(source);
}

export interface SstvPictureToMake {
  /** The photo's address; empty for a card. */
  readonly source: string;
  readonly mode: string;
  readonly callsign: string;
  readonly text: string;
  /** 24 bits of red, green and blue. */
  readonly cardColour: number;
  readonly zoom: number;
  readonly centreX: number;
  readonly centreY: number;
  /** The resolved markup as JSON; empty for none. */
  readonly markupJson: string;
}

/** The picture just as it will be sent, and how large the photo in it is. */
export async function makeSstvPicture(picture: SstvPictureToMake): Promise<MadePicture> {
  const made = await picturesWith('sstvMakePicture', NO_SENDING).sstvMakePicture(withModes(picture));
  // Older modules answer the file alone.
  return typeof made === 'string' ? { uri: made, photoWidth: 0, photoHeight: 0 } : made;
}

export interface SstvSendOptions {
  /** The address of a picture as `makeSstvPicture` makes it. A computer sends what its station keeps. */
  readonly picture: string;
  readonly mode: string;
  /** The text that follows in Morse code; empty for none. */
  readonly cwId: string;
  readonly cwWpm: number;
  readonly cwPitchHz: number;
  /** Fill the gaps of the Morse code with a quiet tone, so that VOX keeps the radio keyed. */
  readonly cwHold: boolean;
  /** Its amplitude, as a share of that of the Morse code. */
  readonly cwHoldLevel?: number;
  /** A computer's device. */
  readonly outputDevice?: SoundDevice;
}

/** With the Morse code behind the picture. */
export async function sstvSendSeconds(sending: SstvSendOptions): Promise<number> {
  return (await pictures?.sstvSendSeconds?.(withModes(sending))) ?? 0;
}

/** Answers "audio-channel" when the picture goes out through the running audio channel. */
export async function sendSstv(sending: SstvSendOptions): Promise<string> {
  return picturesWith('sstvSend', NO_SENDING).sstvSend(withModes(sending));
}

export function stopSendingSstv(): void {
  pictures?.sstvStopSending?.();
}

/** The address of a file that holds the picture's sound. */
export async function exportSstvSound(sending: SstvSendOptions, fileName: string): Promise<string> {
  return picturesWith('sstvExportSound', NO_SENDING).sstvExportSound(withModes(sending), fileName);
}

function withModes(options: object): ModuleOptions {
  return { ...options, modesJson: sstvModes() };
}

function picturesWith<Operation extends keyof SstvModule>(
  operation: Operation,
  missing: string,
): SstvModule & Required<Pick<SstvModule, Operation>> {
  if (!pictures || !isSstvAvailable() || !hasForPictures(operation)) throw new Error(missing);
  return pictures as SstvModule & Required<Pick<SstvModule, Operation>>;
}

export interface SstvHandlers {
  readonly started?: (event: SstvEvents['onSstvStarted']) => void;
  readonly progress?: (event: SstvEvents['onSstvProgress']) => void;
  readonly finished?: (event: SstvEvents['onSstvFinished']) => void;
  readonly recorded?: (event: SstvEvents['onSstvRecording']) => void;
  readonly identified?: (event: SstvEvents['onSstvId']) => void;
  readonly playbackEnded?: (uri: string) => void;
  readonly sendProgress?: (event: SstvEvents['onSstvSendProgress']) => void;
  readonly sendFinished?: (event: SstvEvents['onSstvSendFinished']) => void;
  readonly stopped?: (reason: string) => void;
  readonly speaker?: (event: SstvEvents['onSstvSpeaker']) => void;
}

export function subscribeSstv(handlers: SstvHandlers): Unsubscribe {
  if (!pictures || !isSstvAvailable()) return () => {};
  return together([
    pictures.addListener('onSstvStarted', (event) => handlers.started?.(event)),
    pictures.addListener('onSstvProgress', (event) => handlers.progress?.(event)),
    pictures.addListener('onSstvFinished', (event) => handlers.finished?.(event)),
    pictures.addListener('onSstvRecording', (event) => handlers.recorded?.(event)),
    pictures.addListener('onSstvId', (event) => handlers.identified?.(event)),
    pictures.addListener('onSstvPlayback', ({ uri }) => handlers.playbackEnded?.(uri)),
    pictures.addListener('onSstvSendProgress', (event) => handlers.sendProgress?.(event)),
    pictures.addListener('onSstvSendFinished', (event) => handlers.sendFinished?.(event)),
    pictures.addListener('onSstvStopped', ({ reason }) => handlers.stopped?.(reason)),
    pictures.addListener('onSstvSpeaker', (event) => handlers.speaker?.(event)),
  ]);
}

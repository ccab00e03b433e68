import { desktopInfo } from '../foundation/desktop';
import { linkModules } from '../native/link-modules';
import type {
  AudioDevice,
  AudioModemEvents,
  AudioModemModule,
  AudioModemStats,
  Cm108Device,
  CwStats,
  MadePicture,
  ModuleOptions,
  SmallerPicture,
  SoundDevice,
  SstvEvents,
  SstvModule,
  SstvStats,
} from '../native/link-modules/api';
import {
  AUDIO_DEVICE_SYSTEM_DEFAULT,
  AUDIO_OUTPUTS,
  AUDIO_SOURCES,
  type AudioModemMode,
  CM108_NEEDS_UPDATE,
  type PttMode,
} from './audio-channel';
import type { ByteStream } from './byte-stream';
import {
  desktopCwSendSeconds,
  desktopCwStats,
  isDesktopCwAvailable,
  sendDesktopCw,
  startDesktopCw,
  stopDesktopCw,
  stopSendingDesktopCw,
  subscribeDesktopCw,
} from './desktop-cw';
import { desktopModemLink } from './desktop-modem';
import { desktopSstv } from './desktop-sstv';
import type { Unsubscribe } from './listener-set';
import { moduleStream } from './module-stream';

export type {
  AudioDevice,
  AudioModemEvents,
  AudioModemStats,
  Cm108Device,
  CwStats,
  MadePicture,
  SmallerPicture,
  SoundDevice,
  SstvEvents,
  SstvStats,
} from '../native/link-modules/api';

export const HF_NEEDS_UPDATE = 'This version of the app has no HF modem. Update the app to use HF 300.';

export interface AudioModemOptions {
  readonly sampleRate?: number;
  readonly inputSource?: number;
  readonly outputStream?: number;
  readonly inputDeviceType?: number;
  readonly outputDeviceType?: number;
  /** 0 where no serial adapter keys the radio. */
  readonly pttVendorId?: number;
  readonly pttProductId?: number;
  /** False keys by DTR. */
  readonly pttUseRts?: boolean;
  readonly maximumEffort?: boolean;
  readonly modemMode?: AudioModemMode;
  /** 0 switches FX.25 off. */
  readonly fx25CheckBytes?: number;
  readonly cm108?: (Cm108Device & { readonly pin: number }) | null;
  /** What only the desktop host uses: it tells sound devices apart by ids and names. */
  readonly desktop?: {
    readonly inputId: string;
    readonly inputName: string;
    readonly outputId: string;
    readonly outputName: string;
    readonly pttMode: PttMode;
    readonly pttPort: string;
  };
}

const modem = linkModules.audioModem;

/** Also in the windows of a desktop host, which show what their station can do. */
const pictures: SstvModule | null = modem ?? (desktopInfo()?.sstv ? desktopSstv : null);

// The module that came with the app may be older than this script, so every ability is asked for by its function.

export function isAvailable(): boolean {
  return modem !== null;
}

export function isSstvAvailable(): boolean {
  return hasForPictures('sstvStart');
}

/** The package without which a computer can hear and send no sound; null where that isn't what keeps it from it. */
export function packageForSound(): string | null {
  return desktopInfo()?.soundNeeds ?? null;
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
  return modem !== null && canSendSstv();
}

export function canPlaySstvOnSpeaker(): boolean {
  return isSstvAvailable() && hasForPictures('sstvSetSpeaker');
}

export function canPlaySstvSendOnSpeaker(): boolean {
  return isSstvAvailable() && hasForPictures('sstvSetSendSpeaker');
}

export function isCwAvailable(): boolean {
  return has('cwStart') || isDesktopCwAvailable();
}

export function canShrinkPicture(): boolean {
  return has('shrinkPicture');
}

export function canSaveToDownloads(): boolean {
  return has('saveToDownloads');
}

function has(operation: keyof AudioModemModule): boolean {
  return typeof modem?.[operation] === 'function';
}

function hasForPictures(operation: keyof SstvModule): boolean {
  return typeof pictures?.[operation] === 'function';
}

// The modem as a TNC, and what its channel's settings show of it.

/** KISS in both directions. */
export function createAudioModemStream(options: AudioModemOptions = {}): ByteStream {
  const { modemMode = 'vhf1200', cm108 = null } = options;
  return moduleStream<AudioModemModule, AudioModemEvents>({
    module: modem,
    missing: { open: 'This build has no audio modem module.', write: 'The audio modem is unavailable' },
    async check() {
      // The system's question belongs to the settings, where somebody sits in front of it.
      if (!cm108 || (await requestPttPermission(cm108, false))) return;
      throw new Error(
        'Permission to use the CM108 sound card for PTT was not given. Allow it from the audio channel, under PTT.',
      );
    },
    connect: (module) => module.connect(moduleFields(options)),
    flaw(module) {
      if (cm108 && module.stats().pttKind !== 'cm108') return CM108_NEEDS_UPDATE;
      return modemMode !== 'vhf1200' && module.stats().modemMode !== modemMode ? HF_NEEDS_UPDATE : null;
    },
  });
}

function moduleFields({ cm108, ...options }: AudioModemOptions): ModuleOptions {
  return {
    sampleRate: options.sampleRate ?? 48_000,
    inputSource: options.inputSource ?? AUDIO_SOURCES.voiceRecognition,
    outputStream: options.outputStream ?? AUDIO_OUTPUTS.voiceCall,
    inputDeviceType: options.inputDeviceType ?? AUDIO_DEVICE_SYSTEM_DEFAULT,
    outputDeviceType: options.outputDeviceType ?? AUDIO_DEVICE_SYSTEM_DEFAULT,
    pttVendorId: options.pttVendorId ?? 0,
    pttProductId: options.pttProductId ?? 0,
    pttUseRts: options.pttUseRts ?? true,
    maximumEffort: options.maximumEffort ?? true,
    modemMode: options.modemMode ?? 'vhf1200',
    fx25CheckBytes: options.fx25CheckBytes ?? 0,
    pttCm108Pin: cm108?.pin ?? 0,
    pttCm108VendorId: cm108?.vendorId ?? 0,
    pttCm108ProductId: cm108?.productId ?? 0,
    pttCm108Path: cm108?.path ?? '',
  };
}

/** Whether the app may listen. Computers don't ask. */
export function hasPermission(): boolean {
  return modem?.hasPermission() ?? isSstvAvailable();
}

export async function requestPermission(): Promise<boolean> {
  return modem ? linkModules.requestMicrophone() : hasPermission();
}

const NO_STATS: AudioModemStats = {
  running: false,
  signalLevel: 0,
  framesDecoded: 0,
  fcsErrors: 0,
  framesRepaired: 0,
  inputProcessingOff: [],
  channelBusy: false,
  inputRoute: 0,
  outputRoute: 0,
};

export function stats(): AudioModemStats {
  return modem?.stats() ?? NO_STATS;
}

export async function listDevices(): Promise<readonly AudioDevice[]> {
  return modem?.listDevices() ?? [];
}

export async function listPttDevices(): Promise<readonly Cm108Device[]> {
  try {
    return (await modem?.listPttDevices?.()) ?? [];
  } catch {
    return [];
  }
}

/** Whether the app may key the radio through the sound card. `ask` lets the system ask the user. */
export async function requestPttPermission(device: Cm108Device, ask = true): Promise<boolean> {
  return (await modem?.requestPttPermission?.({ ...device, ask })) ?? true;
}

/** Records what the modem hears. Answers the module's text for the user, or null when it can't. */
export async function startCapture(seconds = 30): Promise<string | null> {
  try {
    return (await modem?.startCapture?.(seconds)) ?? null;
  } catch {
    return null;
  }
}

export function readAudioLog(): readonly string[] {
  try {
    return modem?.readLog?.() ?? [];
  } catch {
    return [];
  }
}

/** On a computer, to be asked where the station runs. */
export function isAudioChannelRunning(): boolean {
  return modem?.isConnected() ?? desktopModemLink() !== null;
}

// Pictures. Those that are received or sent belong to the station; picking and making one is a matter of its window.

const NO_SSTV = 'SSTV is not available on this device';
const NO_RECORDINGS = 'SSTV recordings are not available on this device';
const NO_SENDING = 'Sending SSTV is not available on this device';
const NO_CW = 'CW is not available on this device';
const NOT_IN_BUILD = 'not in this build';

/** The sound comes from wherever the module finds it best. */
const ANY_SOURCE = -1;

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
    modem ? options : { ...options, inputDevice: listening.inputDevice },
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
  return modem || !output ? [] : [output];
}

/** On a computer the album is a folder in the user's pictures. */
export async function saveSstvToPhotos(picture: string, album: string, name: string): Promise<void> {
  await picturesWith('sstvSaveToPhotos', NO_SSTV).sstvSaveToPhotos(picture, album, name);
}

export async function savePictureToPhotos(file: string, album: string, name: string, type: string): Promise<void> {
  if (modem?.savePictureToPhotos) return modem.savePictureToPhotos(file, album, name, type);
  await saveSstvToPhotos(file, album, name.replace(/\.[A-Za-z0-9]{1,5}$/, ''));
}

export async function shrinkPicture(file: string, longestSide: number, quality: number): Promise<SmallerPicture> {
  return modemWith('shrinkPicture', NOT_IN_BUILD).shrinkPicture(file, longestSide, quality);
}

export async function saveToDownloads(file: string, name: string, type: string): Promise<void> {
  await modemWith('saveToDownloads', NOT_IN_BUILD).saveToDownloads(file, name, type);
}

/** True when a viewer took the file; null in a build that can't ask for one. */
export async function openWithViewer(file: string, type: string): Promise<boolean | null> {
  return (await modem?.openWithViewer?.(file, type)) ?? null;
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

// Morse code.

export interface CwListening {
  /** Where to look for the strongest tone. */
  readonly minHz: number;
  readonly maxHz: number;
  /** The type of a phone's device; 0 for automatic. */
  readonly inputDeviceType: number;
  /** A computer's device. */
  readonly inputDevice?: SoundDevice;
}

/** Answers "audio-channel" when it listens through the running audio channel. */
export async function startCw(listening: CwListening): Promise<string> {
  if (isDesktopCwAvailable()) return startDesktopCw(listening);
  const { minHz, maxHz, inputDeviceType } = listening;
  return modemWith('cwStart', NO_CW).cwStart({ minHz, maxHz, inputDeviceType, inputSource: ANY_SOURCE });
}

export async function stopCw(): Promise<void> {
  if (isDesktopCwAvailable()) await stopDesktopCw();
  else await modem?.cwStop?.();
}

export function cwStats(): CwStats | null {
  return isDesktopCwAvailable() ? desktopCwStats() : (modem?.cwStats?.() ?? null);
}

export interface CwTiming {
  readonly text: string;
  readonly wpm: number;
  /** The overall speed with longer gaps; 0 for none. */
  readonly spacingWpm: number;
  readonly pitchHz: number;
  /** Fill the gaps with a quiet tone, so that VOX keeps the radio keyed. */
  readonly hold: boolean;
}

export interface CwSendOptions extends CwTiming {
  /** The amplitude of that tone, as a share of that of the Morse code. */
  readonly holdLevel?: number;
  /** A computer's device. */
  readonly outputDevice?: SoundDevice;
}

/** 0 where Morse code can't be sent. */
export async function cwSendSeconds(timing: CwTiming): Promise<number> {
  if (isDesktopCwAvailable()) return desktopCwSendSeconds(timing);
  return modem?.cwSendSeconds?.({ ...timing }) ?? 0;
}

/** Answers "audio-channel" when the text goes out through the running audio channel. */
export async function sendCw(sending: CwSendOptions): Promise<string> {
  if (isDesktopCwAvailable()) return sendDesktopCw(sending);
  const { outputDevice: _, ...options } = sending;
  return modemWith('cwSend', NO_CW).cwSend(options);
}

export function stopSendingCw(): void {
  if (isDesktopCwAvailable()) stopSendingDesktopCw();
  else modem?.cwStopSending?.();
}

function modemWith<Operation extends keyof AudioModemModule>(
  operation: Operation,
  missing: string,
): AudioModemModule & Required<Pick<AudioModemModule, Operation>> {
  if (!modem || !has(operation)) throw new Error(missing);
  return modem as AudioModemModule & Required<Pick<AudioModemModule, Operation>>;
}

// What the module tells while it listens and sends.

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

export interface CwHandlers {
  readonly heard?: (event: AudioModemEvents['onCwHeard']) => void;
  readonly sendProgress?: (event: AudioModemEvents['onCwSendProgress']) => void;
  readonly sendFinished?: (event: AudioModemEvents['onCwSendFinished']) => void;
  readonly stopped?: (reason: string) => void;
}

export function subscribeCw(handlers: CwHandlers): Unsubscribe {
  if (isDesktopCwAvailable()) return subscribeDesktopCw(handlers);
  if (!modem || !isCwAvailable()) return () => {};
  return together([
    modem.addListener('onCwHeard', (event) => handlers.heard?.(event)),
    modem.addListener('onCwSendProgress', (event) => handlers.sendProgress?.(event)),
    modem.addListener('onCwSendFinished', (event) => handlers.sendFinished?.(event)),
    modem.addListener('onCwStopped', ({ reason }) => handlers.stopped?.(reason)),
  ]);
}

function together(subscriptions: readonly { remove(): void }[]): Unsubscribe {
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}

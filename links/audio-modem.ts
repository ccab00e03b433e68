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

// The module that came with the app may be older than this script, so every ability is asked for by its function.

export function isAvailable(): boolean {
  return modem !== null;
}

export function isSstvAvailable(): boolean {
  return has('sstvStart');
}

export function canRecordSstv(): boolean {
  return has('sstvStart') && has('sstvPlay');
}

export function canSaveSstvSound(): boolean {
  return has('sstvStart') && has('sstvSaveRecording');
}

export function canSendSstv(): boolean {
  return has('sstvStart') && has('sstvSend');
}

export const canTakeSstvPhoto = canSendSstv;

export function canPlaySstvOnSpeaker(): boolean {
  return has('sstvStart') && has('sstvSetSpeaker');
}

export function canPlaySstvSendOnSpeaker(): boolean {
  return has('sstvStart') && has('sstvSetSendSpeaker');
}

export function isCwAvailable(): boolean {
  return has('cwStart');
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

export function hasPermission(): boolean {
  return modem?.hasPermission() ?? false;
}

export async function requestPermission(): Promise<boolean> {
  return modem ? linkModules.requestMicrophone() : false;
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

export function isAudioChannelRunning(): boolean {
  return modem?.isConnected() ?? false;
}

// Pictures.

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
  readonly inputDeviceType: number;
  /** Keep the sound as well. */
  readonly record: boolean;
}

/** Answers "audio-channel" when it listens through the running audio channel. */
export async function startSstv({ lockedMode, inputDeviceType, record }: SstvListening): Promise<string> {
  const options = { modesJson: sstvModes(), lockedMode, inputDeviceType, inputSource: ANY_SOURCE, record };
  return modemWith('sstvStart', NO_SSTV).sstvStart(options);
}

export async function stopSstv(): Promise<void> {
  await modem?.sstvStop?.();
}

export function setSstvLockedMode(mode: string): void {
  modem?.sstvSetLockedMode?.(mode);
}

export function sstvStats(): SstvStats | null {
  return modem?.sstvStats?.() ?? null;
}

// A phone has one speaker, so the chosen output isn't passed on.

export function setSstvSpeaker(on: boolean, gain: number, _output?: unknown): void {
  modem?.sstvSetSpeaker?.(on, gain);
}

export function setSstvSendSpeaker(on: boolean, gain: number, _output?: unknown): void {
  modem?.sstvSetSendSpeaker?.(on, gain);
}

export async function saveSstvToPhotos(picture: string, album: string, name: string): Promise<void> {
  await modemWith('sstvSaveToPhotos', NO_SSTV).sstvSaveToPhotos(picture, album, name);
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

export async function saveSstvRecording(recording: string, name: string): Promise<void> {
  await modemWith('sstvSaveRecording', NO_RECORDINGS).sstvSaveRecording(recording, name);
}

/** Completes when the sound has begun. */
export async function playSstvRecording(recording: string): Promise<void> {
  await modemWith('sstvPlay', NO_RECORDINGS).sstvPlay(recording);
}

export function stopSstvPlayback(): void {
  modem?.sstvStopPlaying?.();
}

export function sstvPlaybackPosition(): number {
  return modem?.sstvPlaybackPosition?.() ?? 0;
}

/** The picture's file, or null when none was picked. */
export async function pickSstvPicture(source: 'camera' | 'photos'): Promise<string | null> {
  return modemWith('sstvPickPicture', NO_SENDING).sstvPickPicture(source);
}

export async function makeSstvPicture(options: ModuleOptions): Promise<MadePicture> {
  const made = await modemWith('sstvMakePicture', NO_SENDING).sstvMakePicture(withModes(options));
  // Older modules answer the file alone.
  return typeof made === 'string' ? { uri: made, photoWidth: 0, photoHeight: 0 } : made;
}

export function sstvSendSeconds(options: ModuleOptions): number {
  return modem?.sstvSendSeconds?.(withModes(options)) ?? 0;
}

/** Answers "audio-channel" when the picture goes out through the running audio channel. */
export async function sendSstv(options: ModuleOptions): Promise<string> {
  return modemWith('sstvSend', NO_SENDING).sstvSend(withModes(options));
}

export function stopSendingSstv(): void {
  modem?.sstvStopSending?.();
}

/** The file that holds the picture's sound. */
export async function exportSstvSound(options: ModuleOptions, fileName: string): Promise<string> {
  return modemWith('sstvExportSound', NO_SENDING).sstvExportSound(withModes(options), fileName);
}

function withModes(options: ModuleOptions): ModuleOptions {
  return { ...options, modesJson: sstvModes() };
}

// Morse code.

export async function startCw(options: ModuleOptions): Promise<string> {
  return modemWith('cwStart', NO_CW).cwStart({ ...options, inputSource: ANY_SOURCE });
}

export async function stopCw(): Promise<void> {
  await modem?.cwStop?.();
}

export function cwStats(): CwStats | null {
  return modem?.cwStats?.() ?? null;
}

export function cwSendSeconds(options: ModuleOptions): number {
  return modem?.cwSendSeconds?.(options) ?? 0;
}

export async function sendCw(options: ModuleOptions): Promise<string> {
  return modemWith('cwSend', NO_CW).cwSend(options);
}

export function stopSendingCw(): void {
  modem?.cwStopSending?.();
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
  readonly started?: (event: AudioModemEvents['onSstvStarted']) => void;
  readonly progress?: (event: AudioModemEvents['onSstvProgress']) => void;
  readonly finished?: (event: AudioModemEvents['onSstvFinished']) => void;
  readonly recorded?: (event: AudioModemEvents['onSstvRecording']) => void;
  readonly identified?: (event: AudioModemEvents['onSstvId']) => void;
  readonly playbackEnded?: (uri: string) => void;
  readonly sendProgress?: (event: AudioModemEvents['onSstvSendProgress']) => void;
  readonly sendFinished?: (event: AudioModemEvents['onSstvSendFinished']) => void;
  readonly stopped?: (reason: string) => void;
  readonly speaker?: (event: AudioModemEvents['onSstvSpeaker']) => void;
}

export function subscribeSstv(handlers: SstvHandlers): Unsubscribe {
  if (!modem || !isSstvAvailable()) return () => {};
  return together([
    modem.addListener('onSstvStarted', (event) => handlers.started?.(event)),
    modem.addListener('onSstvProgress', (event) => handlers.progress?.(event)),
    modem.addListener('onSstvFinished', (event) => handlers.finished?.(event)),
    modem.addListener('onSstvRecording', (event) => handlers.recorded?.(event)),
    modem.addListener('onSstvId', (event) => handlers.identified?.(event)),
    modem.addListener('onSstvPlayback', ({ uri }) => handlers.playbackEnded?.(uri)),
    modem.addListener('onSstvSendProgress', (event) => handlers.sendProgress?.(event)),
    modem.addListener('onSstvSendFinished', (event) => handlers.sendFinished?.(event)),
    modem.addListener('onSstvStopped', ({ reason }) => handlers.stopped?.(reason)),
    modem.addListener('onSstvSpeaker', (event) => handlers.speaker?.(event)),
  ]);
}

export interface CwHandlers {
  readonly heard?: (event: AudioModemEvents['onCwHeard']) => void;
  readonly sendProgress?: (event: AudioModemEvents['onCwSendProgress']) => void;
  readonly sendFinished?: (event: AudioModemEvents['onCwSendFinished']) => void;
  readonly stopped?: (reason: string) => void;
}

export function subscribeCw(handlers: CwHandlers): Unsubscribe {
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

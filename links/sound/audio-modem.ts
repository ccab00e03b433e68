import { desktopInfo } from '../../foundation/desktop';
import { linkModules } from '../../native/link-modules';
import type {
  AudioDevice,
  AudioModemEvents,
  AudioModemModule,
  AudioModemStats,
  Cm108Device,
  ModuleOptions,
} from '../../native/link-modules/api';
import type { ByteStream } from '../streams/byte-stream';
import { moduleStream } from '../streams/module-stream';
import {
  AUDIO_DEVICE_SYSTEM_DEFAULT,
  AUDIO_OUTPUTS,
  AUDIO_SOURCES,
  type AudioModemMode,
  CM108_NEEDS_UPDATE,
  type PttMode,
} from './audio-channel';
import { desktopModemLink } from './desktop-modem';
import { phoneModem } from './phone-modem';

const HF_NEEDS_UPDATE = 'This version of the app has no HF modem. Update the app to use HF 300.';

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

export function isAvailable(): boolean {
  return phoneModem !== null;
}

/** The package without which a computer can hear and send no sound; null where that isn't what keeps it from it. */
export function packageForSound(): string | null {
  return desktopInfo()?.soundNeeds ?? null;
}

/** KISS in both directions. */
export function createAudioModemStream(options: AudioModemOptions = {}): ByteStream {
  const { modemMode = 'vhf1200', cm108 = null } = options;
  return moduleStream<AudioModemModule, AudioModemEvents>({
    module: phoneModem,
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
  return phoneModem?.hasPermission() ?? desktopInfo()?.sstv === true;
}

export async function requestPermission(): Promise<boolean> {
  return phoneModem ? linkModules.requestMicrophone() : hasPermission();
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
  return phoneModem?.stats() ?? NO_STATS;
}

export async function listDevices(): Promise<readonly AudioDevice[]> {
  return phoneModem?.listDevices() ?? [];
}

export async function listPttDevices(): Promise<readonly Cm108Device[]> {
  try {
    return (await phoneModem?.listPttDevices?.()) ?? [];
  } catch {
    return [];
  }
}

/** Whether the app may key the radio through the sound card. `ask` lets the system ask the user. */
export async function requestPttPermission(device: Cm108Device, ask = true): Promise<boolean> {
  return (await phoneModem?.requestPttPermission?.({ ...device, ask })) ?? true;
}

/** Records what the modem hears. Answers the module's text for the user, or null when it can't. */
export async function startCapture(seconds = 30): Promise<string | null> {
  try {
    return (await phoneModem?.startCapture?.(seconds)) ?? null;
  } catch {
    return null;
  }
}

export function readAudioLog(): readonly string[] {
  try {
    return phoneModem?.readLog?.() ?? [];
  } catch {
    return [];
  }
}

/** On a computer, to be asked where the station runs. */
export function isAudioChannelRunning(): boolean {
  return phoneModem?.isConnected() ?? desktopModemLink() !== null;
}

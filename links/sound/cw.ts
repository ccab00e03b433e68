import type { AudioModemEvents, CwStats, SoundDevice } from '../../native/link-modules/api';
import type { Unsubscribe } from '../listener-set';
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
import { ANY_SOURCE, phoneModem, phoneModemHas, phoneModemWith, together } from './phone-modem';

// Morse code as sound.

const NO_CW = 'CW is not available on this device';

export function isCwAvailable(): boolean {
  return phoneModemHas('cwStart') || isDesktopCwAvailable();
}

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
  return phoneModemWith('cwStart', NO_CW).cwStart({ minHz, maxHz, inputDeviceType, inputSource: ANY_SOURCE });
}

export async function stopCw(): Promise<void> {
  if (isDesktopCwAvailable()) await stopDesktopCw();
  else await phoneModem?.cwStop?.();
}

export function cwStats(): CwStats | null {
  return isDesktopCwAvailable() ? desktopCwStats() : (phoneModem?.cwStats?.() ?? null);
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
  return phoneModem?.cwSendSeconds?.({ ...timing }) ?? 0;
}

/** Answers "audio-channel" when the text goes out through the running audio channel. */
export async function sendCw(sending: CwSendOptions): Promise<string> {
  if (isDesktopCwAvailable()) return sendDesktopCw(sending);
  const { outputDevice: _, ...options } = sending;
  return phoneModemWith('cwSend', NO_CW).cwSend(options);
}

export function stopSendingCw(): void {
  if (isDesktopCwAvailable()) stopSendingDesktopCw();
  else phoneModem?.cwStopSending?.();
}

export interface CwHandlers {
  readonly heard?: (event: AudioModemEvents['onCwHeard']) => void;
  readonly sendProgress?: (event: AudioModemEvents['onCwSendProgress']) => void;
  readonly sendFinished?: (event: AudioModemEvents['onCwSendFinished']) => void;
  readonly stopped?: (reason: string) => void;
}

export function subscribeCw(handlers: CwHandlers): Unsubscribe {
  if (isDesktopCwAvailable()) return subscribeDesktopCw(handlers);
  if (!phoneModem || !isCwAvailable()) return () => {};
  return together([
    phoneModem.addListener('onCwHeard', (event) => handlers.heard?.(event)),
    phoneModem.addListener('onCwSendProgress', (event) => handlers.sendProgress?.(event)),
    phoneModem.addListener('onCwSendFinished', (event) => handlers.sendFinished?.(event)),
    phoneModem.addListener('onCwStopped', ({ reason }) => handlers.stopped?.(reason)),
  ]);
}

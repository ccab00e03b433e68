import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import type { DesktopAudioDevice, DesktopAudioDevices } from '../../links/sound/desktop-modem';

export const SAMPLE_RATE = 48_000;

/** What the system uses where the user hasn't chosen. */
export const DEFAULT_DEVICE: DesktopAudioDevice = { id: 'default', name: '' };

/** Sees to it that sound for a device begins at once: a keyed radio must not wait for a program to start. */
export interface StandBy {
  /** Completes when that holds for the next player. */
  ready(): Promise<void>;
  end(): void;
}

/**
 * The way to a system's sound devices. Each device at work has a program of its own: one that hangs can be ended, and a
 * driver that crashes takes no station with it. The programs give and take one channel of 16-bit samples. They write
 * "overrun!!!" when some sound was lost, and when they fail, a last line that ends in a colon and the reason.
 */
export interface SoundSystem {
  /** What has to be installed for it; null where it is there. */
  missingPackage(): string | null;
  list(): Promise<DesktopAudioDevices>;
  /** Gives what the device hears. */
  record(device: DesktopAudioDevice): ChildProcessWithoutNullStreams;
  /** Ends when the last sample that it was given has left the device. */
  play(device: DesktopAudioDevice): ChildProcessWithoutNullStreams;
  standBy(device: DesktopAudioDevice): StandBy;
  areOnOneCard(one: DesktopAudioDevice, other: DesktopAudioDevice): boolean;
  /** Differs whenever the device is plugged in anew; empty where the system doesn't tell. */
  connectionOf(device: DesktopAudioDevice): string;
  /** The reason that the programs give where there is no sound card at all. */
  readonly withoutCard: string;
}

import { isDesktop } from '../../foundation/desktop';
import { listDevices, listPttDevices, requestPttPermission, startCapture, stats } from '../../links/sound/audio-modem';
import {
  type DesktopAudioDevices,
  type DesktopModemStats,
  desktopModemStats,
  listDesktopAudioDevices,
  listDesktopCm108Devices,
  startDesktopModemCapture,
} from '../../links/sound/desktop-modem';
import { type DesktopSerialEntry, isMissingCommand, listDesktopSerial } from '../../links/streams/desktop-serial';
import type { AudioDevice, AudioModemStats, Cm108Device } from '../../native/link-modules/api';

/** What the modem of the audio channel reports. Of the devices in use a phone tells the types, a computer the names. */
export type ModemReadings = AudioModemStats & Partial<DesktopModemStats>;

interface ComputerSound extends DesktopAudioDevices {
  /** Some hosts have none. */
  readonly hasModem: boolean;
}

/** The modem that runs where the station does, and what hangs on that machine to hear, feed and key a radio. */
export interface SoundModem {
  readings(): Promise<ModemReadings>;
  phoneDevices(): Promise<readonly AudioDevice[]>;
  computerDevices(): Promise<ComputerSound>;
  /** Sound cards with a pin that can key a radio. */
  keyingCards(): Promise<readonly Cm108Device[]>;
  /** Asks the user where the system wants that. */
  allowKeyingCard(card: Cm108Device): Promise<boolean>;
  /** The computer's serial ports that can key a radio. */
  keyingPorts(): Promise<readonly DesktopSerialEntry[]>;
  /** Records what the modem hears. Answers a text for the user, or null when it can't. */
  record(seconds: number): Promise<string | null>;
}

export const soundModem: SoundModem = {
  readings: async () => ({ ...stats(), ...(isDesktop() && desktopModemStats()) }),
  phoneDevices: listDevices,
  async computerDevices() {
    try {
      return { hasModem: true, ...(await listDesktopAudioDevices()) };
    } catch (error) {
      return { hasModem: !isMissingCommand(error), inputs: [], outputs: [] };
    }
  },
  keyingCards: () => (isDesktop() ? listDesktopCm108Devices() : listPttDevices()),
  allowKeyingCard: (card) => requestPttPermission(card),
  async keyingPorts() {
    const ports = await listDesktopSerial().catch(() => []);
    return ports.filter(({ kind }) => kind !== 'bluetooth');
  },
  record: (seconds) => (isDesktop() ? startDesktopModemCapture(seconds) : startCapture(seconds)),
};

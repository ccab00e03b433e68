import { isDesktop } from '../foundation/desktop';
import { stats } from '../links/audio-modem';
import { isPairing, subscribePairing } from '../links/ble';
import { desktopModemStats } from '../links/desktop-modem';
import type { Snapshot } from '../seam/service';

/** What the audio modem makes of the sound at this moment, and the frames since its link came up. */
export interface ModemLevel {
  readonly signalLevel: number;
  /** Frames that failed their check. */
  readonly fcsErrors: number;
  readonly framesRepaired: number;
  readonly framesFx25Corrected: number;
}

/** The devices behind the links. They hang on the machine where the station runs, which may not be the window's. */
export interface LinkDevices {
  /** Whether the system is pairing a Bluetooth LE device, which holds up the link to it. */
  readonly pairing: Snapshot<boolean>;
  modemLevel(): Promise<ModemLevel>;
}

export const linkDevices: LinkDevices = {
  pairing: { get: isPairing, subscribe: subscribePairing },
  async modemLevel() {
    const { signalLevel, fcsErrors, framesRepaired, ...more } = isDesktop() ? desktopModemStats() : stats();
    const framesFx25Corrected = ('framesFx25Corrected' in more && more.framesFx25Corrected) || 0;
    return { signalLevel, fcsErrors, framesRepaired, framesFx25Corrected };
  },
};

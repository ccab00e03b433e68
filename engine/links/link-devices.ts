import { desktopOs } from '../../foundation/desktop';
import * as ble from '../../links/bluetooth/ble';
import * as bluetooth from '../../links/bluetooth/bt-classic';
import { listLinuxBluetooth, rfcommBindLines } from '../../links/streams/desktop-serial';
import * as usb from '../../links/streams/usb-serial';
import { linkModules } from '../../native/link-modules';
import type { BleDevice, PairedBtDevice, UsbSerialDevice } from '../../native/link-modules/api';
import type { Snapshot } from '../../seam/service';

/** The devices behind the links. They hang on the machine where the station runs, which may not be the window's. */
export interface LinkDevices {
  /** Whether the system is pairing a Bluetooth LE device, which holds up the link to it. */
  readonly pairing: Snapshot<boolean>;

  usbDevices(): Promise<readonly UsbSerialDevice[]>;
  /** Whether the app may open the device, after asking the user where the system wants that. */
  allowUsbDevice(deviceId: number): Promise<boolean>;

  pairedRadios(): Promise<PairedRadios>;

  /** What would keep a scan from hearing anything, after asking the user for what the app isn't allowed yet. */
  scanObstacle(): Promise<ScanObstacle | null>;
  /** Tells of Bluetooth LE devices as they are heard, until the function that it answers is called. */
  scan(heard: (device: BleDevice) => unknown, failed: () => unknown): Promise<() => Promise<void>>;
}

export type PairedRadios =
  | {
      readonly kind: 'listed';
      readonly radios: readonly PairedBtDevice[];
      /** On Linux, what to run in a terminal for the radios that are paired and have no serial port yet. */
      readonly bindLines: readonly string[];
    }
  | { readonly kind: 'no-module' | 'denied' | 'switched-off' | 'old-host' };

export type ScanObstacle = 'no-module' | 'unsupported' | 'denied' | 'switched-off' | 'needs-location';

/** For one window; the signal tells when it has gone. */
export function linkDevices(gone: AbortSignal): LinkDevices {
  return {
    pairing: { get: ble.isPairing, subscribe: ble.subscribePairing },

    usbDevices: usb.listDevices,
    allowUsbDevice: usb.requestPermission,

    async pairedRadios() {
      if (!bluetooth.isAvailable()) return { kind: 'no-module' };
      if (!(await linkModules.requestPairedDevices())) return { kind: 'denied' };
      if (!bluetooth.isEnabled()) return { kind: 'switched-off' };
      const radios = await bluetooth.listPaired();
      if (desktopOs() !== 'linux') return { kind: 'listed', radios, bindLines: [] };
      const linux = await listLinuxBluetooth();
      return linux.supported ? { kind: 'listed', radios, bindLines: rfcommBindLines(linux) } : { kind: 'old-host' };
    },

    async scanObstacle() {
      if (!ble.isAvailable()) return 'no-module';
      if (!ble.isSupported()) return 'unsupported';
      if (!(await linkModules.requestScan())) return 'denied';
      if (!ble.isEnabled()) return 'switched-off';
      return ble.needsLocationServices() ? 'needs-location' : null;
    },

    async scan(heard, failed) {
      const unwatch = ble.onScanFailed(failed);
      const stop = await ble.scan(heard).catch((error: unknown) => {
        unwatch();
        throw error;
      });
      const end = async () => {
        gone.removeEventListener('abort', end);
        unwatch();
        stop();
      };
      gone.addEventListener('abort', end);
      if (gone.aborted) await end();
      return end;
    },
  };
}

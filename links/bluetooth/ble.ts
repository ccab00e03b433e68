import { asError } from '../../foundation/as-error';
import { base64ToBytes, bytesToBase64 } from '../../foundation/base64';
import { isDesktop } from '../../foundation/desktop';
import { linkModules } from '../../native/link-modules';
import type { BleDevice, BleEvents, BleModule } from '../../native/link-modules/api';
import type { Channel } from '../channels/channel';
import { ListenerSet, type Unsubscribe } from '../listener-set';
import { looksLikeTncName } from '../radios/radio-models';
import type { ByteStream, LinkFraming } from '../streams/byte-stream';
import { moduleStream } from '../streams/module-stream';
import type { TransportState } from '../transport';
import { looksLikeRadtel } from './ble-services';
import { browserBle } from './browser-ble';
import { desktopBle } from './desktop-ble';

const RECEIVE_ONLY_REFUSAL = 'This radio is receive only in Quilvane, so nothing was sent to it.';

const module: BleModule | null = linkModules.ble ?? (isDesktop() ? desktopBle : browserBle);

export function isAvailable(): boolean {
  return module !== null;
}

export function isSupported(): boolean {
  return module?.isSupported() ?? false;
}

export function isEnabled(): boolean {
  return module?.isEnabled() ?? false;
}

export function hasPermission(): boolean {
  return module?.hasPermission() ?? false;
}

/** Whether a scan finds nothing until location is switched on. */
export function needsLocationServices(): boolean {
  return module?.needsLocationServices() ?? false;
}

/** A browser has no scan: it shows a chooser of its own. */
export function needsPicker(): boolean {
  return module === browserBle && browserBle.isSupported();
}

/** Whether the browser knows the picked device again after the page was closed. */
export function remembersPicked(): boolean {
  return browserBle.remembersPicked();
}

/** The device that the user picks, or null for none. */
export async function requestDevice(): Promise<BleDevice | null> {
  return needsPicker() ? browserBle.requestDevice() : null;
}

/** Tells of devices as they are heard, again when more is known of one. Answers how to stop. */
export async function scan(listener: (device: BleDevice) => void): Promise<() => void> {
  if (!module) return () => {};
  const subscription = module.addListener('onDevice', listener);
  try {
    await module.startScan();
  } catch (error) {
    subscription.remove();
    throw cleanError(error);
  }
  return () => {
    subscription.remove();
    void module.stopScan();
  };
}

export function onScanFailed(listener: (code: number) => void): Unsubscribe {
  const subscription = module?.addListener('onScanFailed', ({ code }) => listener(code));
  return () => subscription?.remove();
}

let isSystemPairing = false;
let isWatchingPairing = false;
const pairingListeners = new ListenerSet<[]>();

/** Whether the system is pairing a device at the moment, which holds up the link to it. */
export function isPairing(): boolean {
  return isSystemPairing;
}

export function subscribePairing(listener: () => void): Unsubscribe {
  if (module && !isWatchingPairing) {
    isWatchingPairing = true;
    module.addListener('onPairing', ({ pairing }) => {
      if (pairing === isSystemPairing) return;
      isSystemPairing = pairing;
      pairingListeners.tell();
    });
  }
  return pairingListeners.add(listener);
}

export function readBleLog(): readonly string[] {
  try {
    return module?.readLog?.() ?? [];
  } catch {
    return [];
  }
}

/** The company in the advertisement of the connected device, or null. */
export function advertisedCompany(): number | null {
  try {
    const company = module?.advertisedCompany?.() ?? -1;
    return company >= 0 ? company : null;
  } catch {
    return null;
  }
}

/** A TNC or a radio, as far as a scan can tell: such devices are listed first. */
export function looksLikeBleTnc({ hasKiss, name }: BleDevice): boolean {
  return hasKiss || looksLikeTncName(name) || looksLikeRadtel(name);
}

/** Its own firmware is the TNC. */
export function looksLikeTidradio(name: string): boolean {
  return /td-?h9/.test(name.trim().toLowerCase());
}

/** Whether the device only listens: by its link while that is up, before by what it is called. */
export function bleReceiveOnly(
  name: string,
  link?: { readonly state: TransportState; readonly canTransmit: boolean } | null,
): boolean {
  if (link?.state === 'connected') return !link.canTransmit;
  return link?.canTransmit === false || looksLikeRadtel(name);
}

export function createBleStream(
  address: string,
  mode: Channel['bleMode'] = 'kiss',
  name = '',
  ble: BleModule | null = module,
): ByteStream {
  let framing: LinkFraming = 'kiss';
  let receiveOnly = false;
  const stream = moduleStream<BleModule, BleEvents>({
    module: ble,
    missing: { open: 'This build has no Bluetooth LE module.', write: 'Bluetooth LE is unavailable' },
    async connect(link) {
      receiveOnly = false;
      const connecting = link.connectNamed ? link.connectNamed(address, name, mode) : link.connect(address, mode);
      const service = await connecting.catch(rethrowClean);
      framing = service === 'text' ? 'tnc2' : 'kiss';
      receiveOnly = service === 'kiss-receive-only';
    },
  });
  return {
    ...stream,
    async write(bytes) {
      if (receiveOnly) throw new Error(RECEIVE_ONLY_REFUSAL);
      await stream.write(bytes).catch(rethrowClean);
    },
    framing: () => framing,
    receiveOnly: () => receiveOnly,
    ...(ble && { maxWriteBytes: () => ble.maxWriteBytes() }),
    vendor: () =>
      ble?.writeVendor
        ? {
            write: (message) => ble.writeVendor!(bytesToBase64(message)).catch(rethrowClean),
            onMessage(listener) {
              const subscription = ble.addListener('onVendorData', ({ data }) => listener(base64ToBytes(data)));
              return () => subscription.remove();
            },
          }
        : null,
  };
}

function rethrowClean(error: unknown): never {
  throw cleanError(error);
}

const CAUSE = '→ Caused by:';

/** The cause alone, without the names of classes and places that a phone wraps around it. */
function cleanError(thrown: unknown): Error {
  const error = asError(thrown);
  const cause = error.message.split(CAUSE).at(-1)!.trimStart();
  const message = cause
    .replace(/^[A-Za-z]*Exception:\s*/, '')
    .replace(/\s*\(at [^)]*\)/g, '')
    .trim();
  if (message === '' || message === error.message) return error;
  return Object.assign(new Error(message), 'code' in error && { code: error.code });
}

/*
 * Answers for Bluetooth Classic from the native module where there is one, and otherwise from the
 * desktop's serial ports. Where neither exists, the questions about state give false and the list
 * of paired devices is empty. Streams made here go through the module alone, so a desktop only
 * gets its list of radios from this code.
 */
import { isDesktop } from '../../foundation/desktop';
import { linkModules } from '../../native/link-modules';
import type { PairedBtDevice } from '../../native/link-modules/api';
import { looksLikeTncName } from '../radios/radio-models';
import type { ByteStream } from '../streams/byte-stream';
import { listDesktopBluetoothPorts } from '../streams/desktop-serial';
import { moduleStream } from '../streams/module-stream';

const MISSING = {
  open: 'Bluetooth Classic is only available on Android in a development build.',
  write: 'Bluetooth Classic is unavailable',
} as const;

const module = linkModules.btClassic;

/** A computer reaches paired radios over the serial ports that its system gives them. A browser has no way to them. */
export function isAvailable(): boolean {
  return module !== null || isDesktop();
}

export function isEnabled(): boolean {
  return module ? module.isEnabled() : isDesktop();
}

export function hasPermission(): boolean {
  return module ? module.hasPermission() : isDesktop();
}

export async function listPaired(): Promise<readonly PairedBtDevice[]> {
  if (module) return module.listPaired();
  if (!isDesktop()) return [];
  const ports = await listDesktopBluetoothPorts();
  return ports.map(({ btAddress = '', btName = '' }) => ({ name: btName, address: btAddress }));
}

export function looksLikeTnc({ name }: PairedBtDevice): boolean {
  // The letters count anywhere in the name and in either case, so "my ft5d" passes too.
  return looksLikeTncName(name) || name.toUpperCase().includes('FT');
}

export function readBtLog(): readonly string[] {
  try {
    // No module, a module without `readLog` and a read that throws all end in an empty list, so
    // callers need no handling of their own.
    return module?.readLog?.() ?? [];
  } catch {
    return [];
  }
}

/** The Bluetooth of the phone. */
export function createBtClassicStream(address: string): ByteStream {
  return moduleStream({ module, missing: MISSING, connect: (bluetooth) => bluetooth.connect(address) });
}

import { desktopOs, invoke, listen } from '../../../foundation/desktop';
import { isRecord } from '../../../foundation/json';
import { noteApp } from '../../../foundation/logs/app-log';
import { HostLinks } from '../../../links/streams/desktop-links';
import type { GpsLink, GpsLinkHandlers, GpsPortChoice } from './gps-links';

// Older Garmin receivers have no serial port: on Windows they are reached through Garmin's own driver, and the desktop
// host turns what they say into NMEA sentences.

const PORT = /^garmin:/;
const MOST_WAITING = 64;

const garminLinks = new HostLinks('garmin', MOST_WAITING);

export function isGarminPort(port: string | null): boolean {
  return port !== null && PORT.test(port);
}

/** "Garmin USB", and for further ones "Garmin USB 2". */
export function garminPortName(port: string): string {
  const number = port.replace(PORT, '');
  return number === '1' ? 'Garmin USB' : `Garmin USB ${number}`;
}

export async function listGarminUsb(): Promise<readonly GpsPortChoice[]> {
  if (desktopOs() !== 'windows') return [];
  const listed = await invokeOs('garmin_list').catch(() => []);
  return (Array.isArray(listed) ? listed : []).flatMap((entry) => {
    const { port, name } = isRecord(entry) ? entry : {};
    if (typeof port !== 'string' || !isGarminPort(port)) return [];
    return { port, kind: 'usb', ...(typeof name === 'string' && { product: name }) };
  });
}

export async function openGarminUsb(port: string, handlers: GpsLinkHandlers): Promise<GpsLink> {
  await garminLinks.listen();
  const names = new DeviceNames(port);
  const endNames = await listen('garmin-device', (payload) => names.take(payload as DeviceName));
  try {
    const id = (await invokeOs('garmin_open', { port })) as number;
    names.claim(id);
    garminLinks.claim(id, handlers);
    return {
      close() {
        endNames();
        return invokeOs('garmin_close', { id });
      },
    };
  } catch (error) {
    endNames();
    throw error;
  }
}

interface DeviceName {
  readonly id: number;
  readonly product: string;
}

/** Writes down which model is at a port. It may say so before the command that opened it has answered. */
class DeviceNames {
  private readonly port: string;
  private readonly early: DeviceName[] = [];
  private id: number | null = null;

  constructor(port: string) {
    this.port = port;
  }

  claim(id: number): void {
    this.id = id;
    for (const name of this.early) this.take(name);
  }

  take(name: DeviceName): void {
    if (this.id === null) this.early.push(name);
    else if (name.id === this.id) noteApp('gps', `${garminPortName(this.port)} is ${name.product}`);
  }
}

function invokeOs(name: string, args: Readonly<Record<string, unknown>> = {}): Promise<unknown> {
  return invoke('os_invoke', { name, args });
}

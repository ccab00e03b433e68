import { serialPortLabel } from '../../../links/streams/desktop-serial';
import { usbAddress } from '../../../links/streams/usb-devices';
import { garminPortName, isGarminPort } from './garmin-usb';
import type { GpsPortChoice } from './gps-links';
import type { DesktopGpsSetting, GpsBaud } from './gps-setting';
import { type GpsdAddress, gpsdAddressName, gpsdPortId, parseGpsdPortId } from './gpsd-address';
import { parseWebGpsPortId } from './web-serial-gps';

/** What the user knows a port by: "COM3", "10.0.0.5:2947", "Garmin USB". */
export function gpsPortName(port: string): string {
  if (isGarminPort(port)) return garminPortName(port);
  const gpsd = parseGpsdPortId(port);
  if (gpsd) return gpsdAddressName(gpsd);
  const usb = parseWebGpsPortId(port);
  return usb ? `USB ${usbAddress(usb)}` : port;
}

/** With what the device says about itself: "COM3 · u-blox GNSS receiver". */
export function gpsPortLabel(choice: GpsPortChoice): string {
  if (choice.kind !== 'bluetooth') return serialPortLabel({ ...choice, port: gpsPortName(choice.port) });
  return [choice.port, 'Bluetooth', choice.btName].filter(Boolean).join(' · ');
}

/** Null is the choice of no receiver. The speed stays for the next one. */
export function settingForPort(choice: GpsPortChoice | null, baud: GpsBaud): DesktopGpsSetting {
  const btAddress = choice?.kind === 'bluetooth' ? (choice.btAddress ?? null) : null;
  return { port: choice?.port ?? null, btAddress, baud };
}

export function settingForGpsd(address: GpsdAddress, baud: GpsBaud): DesktopGpsSetting {
  return { port: gpsdPortId(address), btAddress: null, baud };
}

/** Whether a setting means this port, whatever the system calls it today. */
export function isPortOf({ port, btAddress }: DesktopGpsSetting, choice: GpsPortChoice): boolean {
  if (btAddress === null) return choice.port === port;
  return choice.btAddress?.toLowerCase() === btAddress.toLowerCase();
}

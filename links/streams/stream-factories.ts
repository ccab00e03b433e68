/*
 * Picks the functions that make the byte streams of each kind of link, by the platform the app
 * runs on. The desktop has one fixed table, while those of the browser and the phone are built
 * anew at each call from what is available then. A caller has to check a kind for null before it
 * dials. TCP is the exception: it is there on every platform, and where it can't work, its stream
 * fails on opening with the reason.
 */
import { isDesktop } from '../../foundation/desktop';
import { appFacts } from '../../native/app-facts';
import { createBleStream, isAvailable as hasBle } from '../bluetooth/ble';
import { createBtClassicStream, isAvailable as hasBtClassic } from '../bluetooth/bt-classic';
import type { Channel } from '../channels/channel';
import { type AudioModemOptions, createAudioModemStream, isAvailable as hasAudioModem } from '../sound/audio-modem';
import { createDesktopAudioModemStream } from '../sound/desktop-modem';
import type { ByteStream, StreamNote } from './byte-stream';
import { connectionStream } from './connection-stream';
import { createDesktopBluetoothStream } from './desktop-serial';
import { desktopSerialApi } from './desktop-serial-port';
import { createDesktopTcpStream } from './desktop-tcp';
import { browserSerialPorts, createSerialPortStream } from './serial-port';
import { createTcpByteStream, type HostPort } from './tcp';
import type { SerialDevice } from './usb-devices';
import { createUsbSerialStream, isAvailable as hasUsbSerial } from './usb-serial';

/** How a platform opens each kind of link; null for those that it doesn't have. */
export interface StreamFactories {
  /** The label names the connection in what the user is told: "KISS" or "APRS-IS". */
  readonly tcp: (address: HostPort, label: string) => ByteStream;
  readonly btClassic: ((address: string, note: StreamNote) => ByteStream) | null;
  readonly ble: ((address: string, mode: Channel['bleMode'], name: string) => ByteStream) | null;
  readonly usbSerial: ((device: SerialDevice, baudRate: number, dtr: boolean) => ByteStream) | null;
  readonly audioModem: ((options: AudioModemOptions, note: StreamNote) => ByteStream) | null;
}

export const DESKTOP_STREAMS: StreamFactories = {
  tcp: createDesktopTcpStream,
  btClassic: createDesktopBluetoothStream,
  ble: createBleStream,
  // The port is looked up at each opening and not here, so a device may be plugged in after the
  // stream was made.
  usbSerial: (device, baudRate, dtr) =>
    createSerialPortStream(desktopSerialApi, device, baudRate, dtr, 'Not plugged in.'),
  audioModem: createDesktopAudioModemStream,
};

function browserStreams(): StreamFactories {
  // Null here makes `usbSerial` null as well, through the `&&` below.
  const ports = browserSerialPorts();
  // A browser lists only the ports that the user has allowed it, so a missing one has two possible
  // causes.
  const absent = 'Not plugged in, or not chosen in this browser.';
  return {
    tcp: () => unavailable('A browser cannot connect to servers like this one. The desktop app can.'),
    btClassic: null,
    ble: createBleStream,
    usbSerial: ports && ((device, baudRate, dtr) => createSerialPortStream(ports, device, baudRate, dtr, absent)),
    audioModem: null,
  };
}

function phoneStreams(): StreamFactories {
  // TCP needs no check here: its stream looks for a client when it opens and fails with a message
  // if there is none.
  return {
    tcp: createTcpByteStream,
    btClassic: hasBtClassic() ? createBtClassicStream : null,
    ble: hasBle() ? createBleStream : null,
    usbSerial: hasUsbSerial() ? createUsbSerialStream : null,
    audioModem: hasAudioModem() ? createAudioModemStream : null,
  };
}

export function streamFactories(): StreamFactories {
  if (isDesktop()) return DESKTOP_STREAMS;
  // Whatever is neither the desktop nor 'web' counts as a phone.
  return appFacts.platform === 'web' ? browserStreams() : phoneStreams();
}

/** For a kind of link that everybody may have configured: the link says why it never comes up. */
function unavailable(reason: string): ByteStream {
  return connectionStream(async () => {
    throw new Error(reason);
  }, reason);
}

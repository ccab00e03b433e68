// The services by which radios and TNCs are reached over Bluetooth LE, and the characteristics inside them.

/** The published service of KISS TNCs. */
export const KISS_SERVICE = '00000001-ba2a-46c9-ae49-01b0961f68bb';
export const KISS_TX = '00000002-ba2a-46c9-ae49-01b0961f68bb';
export const KISS_RX = '00000003-ba2a-46c9-ae49-01b0961f68bb';

/** A serial port in the way of Nordic's chips. RX and TX are the device's. */
export const NUS_SERVICE = '6e400001-b5a3-f393-e0a9-e50e24dcca9e';
export const NUS_RX = '6e400002-b5a3-f393-e0a9-e50e24dcca9e';
export const NUS_TX = '6e400003-b5a3-f393-e0a9-e50e24dcca9e';

/** The data of Tidradio radios, and how they are greeted. */
export const TID_SERVICE = '0000af00-0000-1000-8000-00805f9b34fb';
export const TID_TX = '0000af01-0000-1000-8000-00805f9b34fb';
export const TID_RX = '0000af02-0000-1000-8000-00805f9b34fb';
export const TID_HELLO_SERVICE = '0000ff00-0000-1000-8000-00805f9b34fb';
export const TID_HELLO = '0000ff22-0000-1000-8000-00805f9b34fb';
export const TID_HELLO_ANSWER = '0000ff21-0000-1000-8000-00805f9b34fb';

/** The serial port of Radtel walkie-talkies, and of many a cheap serial adapter. */
export const RADTEL_SERVICE = '0000ffe0-0000-1000-8000-00805f9b34fb';
export const RADTEL_RX = '0000ffe1-0000-1000-8000-00805f9b34fb';

/** Control messages of radios that Benshi makes. */
export const VENDOR_SERVICE = '00001100-d102-11e1-9b23-00025b00a5a5';
export const VENDOR_WRITE = '00001101-d102-11e1-9b23-00025b00a5a5';
export const VENDOR_REPLY = '00001102-d102-11e1-9b23-00025b00a5a5';

/** Every service that a link may use: a browser wants to know them before the user picks a device. */
export const USED_SERVICES = [KISS_SERVICE, NUS_SERVICE, TID_SERVICE, RADTEL_SERVICE, VENDOR_SERVICE] as const;

/** A write that fits the smallest packets of Bluetooth LE. */
export const SAFE_WRITE_BYTES = 20;
export const ATT_HEADER_BYTES = 3;
export const MAX_WRITE_BYTES = 512;

/** Radtel's own firmware doesn't transmit what an app sends it. */
export function looksLikeRadtel(name: string): boolean {
  return name
    .trim()
    .toLowerCase()
    .replace(/[\s_-]/g, '')
    .includes('walkietalkie');
}

/** What a device would carry, from the services it advertises. */
export function offeredService(name: string, services: readonly string[]): '' | 'kiss' | 'text' | 'listen' {
  if (services.includes(KISS_SERVICE) || services.includes(TID_SERVICE)) return 'kiss';
  if (services.includes(RADTEL_SERVICE) && looksLikeRadtel(name)) return 'listen';
  return services.includes(NUS_SERVICE) || services.includes(RADTEL_SERVICE) ? 'text' : '';
}

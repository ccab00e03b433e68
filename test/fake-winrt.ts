import { EventEmitter } from 'node:events';
import { createRequire } from 'node:module';
import { type Frame, frameToAx25, KissDeframer, type KissFrame, kissEncode } from '../core';
import type { Library } from '../host/bluetooth/noble';
import { KISS_RX, KISS_SERVICE, KISS_TX } from '../links/bluetooth/ble-services';

const TNC = 'aabbccddeeff';
const TRACKER = '000000000001';
const SERVICE = withoutDashes(KISS_SERVICE);
const SENDS = withoutDashes(KISS_RX);
const TAKES = withoutDashes(KISS_TX);
const MTU = 23;
const NOT_MEASURED = 127;

/**
 * Bluetooth as the library finds it on Windows, with a TNC and a tracker within reach. Windows calls every device
 * connected that it is asked for, and finds out later whether it is there.
 */
export class FakeWinRt extends EventEmitter {
  isScanning = false;
  isConnected = false;
  /** How often the TNC was connected to. */
  connections = 0;
  /** How long the pieces were in which the TNC got its bytes. */
  readonly pieces: number[] = [];
  readonly frames: KissFrame[] = [];
  private readonly deframer = new KissDeframer();
  private isPowered = true;
  private isTncOn = true;

  /** The library on top of this instead of Windows. */
  library(): Library {
    const Noble = createRequire(import.meta.url)('@stoprocent/noble/lib/noble');
    return new Noble(this);
  }

  power(isOn: boolean): void {
    this.isPowered = isOn;
    this.start();
  }

  hear(frame: Frame): void {
    const bytes = Buffer.from(kissEncode(frameToAx25(frame)));
    for (let start = 0; start < bytes.length; start += MTU - 3) {
      this.tell('read', TNC, SERVICE, SENDS, bytes.subarray(start, start + MTU - 3), true);
    }
  }

  drop(): void {
    if (this.isConnected) this.disconnect(TNC);
  }

  powerTnc(isOn: boolean): void {
    this.isTncOn = isOn;
    if (isOn) this.advertise();
    else this.drop();
  }

  // What follows is called by the library.

  start(): void {
    this.tell('stateChange', this.isPowered ? 'poweredOn' : 'poweredOff');
  }

  stop(): void {}

  startScanning(): void {
    this.isScanning = true;
    this.tell('scanStart');
    this.advertise();
  }

  stopScanning(): void {
    this.isScanning = false;
    this.tell('scanStop');
  }

  connect(id: string): void {
    this.discovered(id, NOT_MEASURED, {});
    this.tell('connect', id, null);
    this.tell('onMtu', id, MTU);
  }

  cancelConnect(): void {}

  disconnect(id: string): void {
    this.isConnected = false;
    this.tell('disconnect', id);
  }

  discoverServices(id: string): void {
    const error = this.isTncOn ? null : new Error('Device is unreachable');
    this.isConnected = this.isTncOn;
    if (this.isTncOn) this.connections++;
    this.tell('servicesDiscover', id, error ? [] : ['1812', SERVICE], error);
  }

  discoverCharacteristics(id: string, service: string): void {
    const [found, error] = service === SERVICE ? [CHARACTERISTICS, null] : [[], new Error('Access denied')];
    this.tell('characteristicsDiscover', id, service, found, error);
  }

  notify(id: string, service: string, characteristic: string, isOn: boolean): void {
    this.tell('notify', id, service, characteristic, isOn, null);
  }

  write(id: string, service: string, characteristic: string, bytes: Buffer): void {
    this.pieces.push(bytes.length);
    this.frames.push(...this.deframer.push(bytes));
    this.tell('write', id, service, characteristic, null);
  }

  /** A device sends its name and its services in turn. */
  private advertise(): void {
    if (!this.isScanning) return;
    if (this.isTncOn) {
      this.discovered(TNC, -60, { serviceUuids: [SERVICE], manufacturerData: Buffer.of(76, 0, 1) });
      this.discovered(TNC, -60, { localName: 'TNC4 Mobilinkd' });
    }
    this.discovered(TRACKER, -90, { serviceUuids: ['ffe0'] });
  }

  private discovered(id: string, rssi: number, told: object): void {
    const nothing = { localName: null, serviceUuids: [], manufacturerData: Buffer.of() };
    this.tell('discover', id, '', 'public', true, { ...nothing, ...told }, rssi);
  }

  private tell(event: string, ...told: readonly unknown[]): void {
    setImmediate(() => this.emit(event, ...told));
  }
}

const CHARACTERISTICS = [
  { uuid: SENDS, properties: ['notify'] },
  { uuid: TAKES, properties: ['write'] },
];

function withoutDashes(uuid: string): string {
  return uuid.replaceAll('-', '');
}

/*
 * Runs the streams and naming rules of ./ble against a phone that lives in memory and is made
 * afresh before each test. Opening a stream ends in the fake's connect, writing ends in its list
 * of written bytes, and tell plays the phone's events to whoever has subscribed. A test steers the
 * outcome by changing service, failure or connect on the fake before it opens a stream.
 */
import { beforeEach, expect, test } from 'vitest';
import { base64ToBytes, bytesToBase64 } from '../../foundation/base64';
import type { BleEvents, BleModule } from '../../native/link-modules/api';
import { ListenerSet } from '../listener-set';
import { bleReceiveOnly, createBleStream, looksLikeBleTnc, looksLikeTidradio } from './ble';
import { looksLikeRadtel } from './ble-services';

/** A phone's module: it carries one link, and whoever disconnects takes that one down. */
class FakeModule {
  /**
   * What connect answers. The stream frames 'text' as tnc2 and anything else as kiss;
   * 'kiss-receive-only' also makes it refuse writes.
   */
  service = 'kiss';
  connectedTo: string | null = null;
  failure: Error | null = null;
  readonly written: number[][] = [];
  readonly listeners = new Map<string, ListenerSet<[never]>>();

  isSupported = () => true;
  isEnabled = () => true;
  hasPermission = () => true;
  needsLocationServices = () => false;
  startScan = async () => {};
  stopScan = () => {};
  maxWriteBytes = () => 20;

  connect = async (address: string) => {
    if (this.failure) throw this.failure;
    this.connectedTo = address;
    return this.service;
  };
  disconnect = async () => {
    this.connectedTo = null;
  };
  write = async (data: string) => void this.written.push([...base64ToBytes(data)]);

  /**
   * Sets for different events share one map, so the type of the event is lost there; hence never
   * here and the cast in tell.
   */
  addListener = <Name extends keyof BleEvents>(name: Name, listener: (event: BleEvents[Name]) => void) => {
    const listeners = this.listeners.get(name) ?? new ListenerSet<[never]>();
    this.listeners.set(name, listeners);
    return { remove: listeners.add(listener) };
  };
  tell<Name extends keyof BleEvents>(name: Name, event: BleEvents[Name]): void {
    this.listeners.get(name)?.tell(event as never);
  }
}

let phone: FakeModule;
beforeEach(() => {
  phone = new FakeModule();
});
/**
 * The fake has no connectNamed, so the stream falls back to connect with address and mode.
 */
const streamTo = (address: string) => createBleStream(address, 'auto', '', phone satisfies BleModule);

test('a stream that another one has followed takes nothing down', async () => {
  const older = streamTo('older');
  const newer = streamTo('newer');
  await older.open();
  await newer.open();
  const heard: string[] = [];
  older.onData(() => heard.push('older'));
  newer.onData((bytes) => heard.push(`newer ${bytes}`));
  // The fake's disconnect clears connectedTo whatever the address, so a call to it from the older
  // stream would drop the newer link.
  await older.close();
  expect(phone.connectedTo).toBe('newer');
  phone.tell('onData', { data: bytesToBase64(Uint8Array.of(1, 2)) });
  expect(heard).toEqual(['newer 1,2']);
  await newer.close();
  expect(phone.connectedTo).toBeNull();
});

test('a link that is given up while it comes up is taken down again', async () => {
  let comeUp = () => {};
  // An arrow function held in a field keeps its own this, so it still works when called without
  // the phone.
  const connect = phone.connect;
  phone.connect = async (address) => {
    await new Promise<void>((resolve) => {
      comeUp = resolve;
    });
    return connect(address);
  };
  const stream = streamTo('slow');
  const opening = stream.open();
  await stream.close();
  await expect(opening).rejects.toThrow('closed');
  // Only now does the fake connect, after open() has already been rejected.
  comeUp();
  await expect.poll(() => phone.connectedTo).toBeNull();
});

test('a device that only listens is sent nothing', async () => {
  phone.service = 'kiss-receive-only';
  const stream = streamTo('radtel');
  await stream.open();
  expect([stream.framing?.(), stream.receiveOnly?.()]).toEqual(['kiss', true]);
  const refusal = 'This radio is receive only in Quilvane, so nothing was sent to it.';
  await expect(stream.write(Uint8Array.of(1))).rejects.toThrow(refusal);
  expect(phone.written).toEqual([]);
});

// The text after the last arrow is kept, then a leading exception name and the place in brackets
// go. 'java.io.IOException:' stays, because the pattern takes only letters before 'Exception' and
// the dots stop it.
test.each([
  ['Call failed → Caused by: GattException: GATT error 133 (at ble/Link.kt:12)', 'GATT error 133'],
  ['→ Caused by: java.io.IOException: closed', 'java.io.IOException: closed'],
  ['Device is busy', 'Device is busy'],
])('"%s" reads "%s"', async (said, read) => {
  phone.failure = Object.assign(new Error(said), { code: 'ERR_BLE' });
  const failed = await streamTo('x')
    .open()
    .catch((error: unknown) => error);
  expect(failed).toMatchObject({ message: read, code: 'ERR_BLE' });
  // A message that needs no cleaning comes back as the same error object; otherwise a new one
  // carries the code over.
  if (said === read) expect(failed).toBe(phone.failure);
});

test('radios are known by their names, and by their links once those are up', () => {
  expect(['Walkie-Talkie 01', 'WALKIE_TALKIE', ' '].map(looksLikeRadtel)).toEqual([true, true, false]);
  expect(['TD-H9', 'tdh9 pro', 'TD-H3'].map(looksLikeTidradio)).toEqual([true, true, false]);
  const device = { address: '', name: 'Headset', rssi: 0, hasKiss: false, offers: '' } as const;
  expect([device, { ...device, hasKiss: true }].map(looksLikeBleTnc)).toEqual([false, true]);
  // While connected, canTransmit alone decides. Otherwise a false canTransmit is enough, and
  // failing that the name decides.
  expect([
    bleReceiveOnly('Walkie-Talkie', null),
    bleReceiveOnly('Walkie-Talkie', { state: 'connected', canTransmit: true }),
    bleReceiveOnly('TNC4', { state: 'reconnecting', canTransmit: false }),
    bleReceiveOnly('TNC4', { state: 'reconnecting', canTransmit: true }),
  ]).toEqual([true, false, true, false]);
});

/*
 * Drives the control of a radio against a fake one, with requests going out through the wrapped
 * stream and answers coming back among the packets. The first group keeps one radio object, gives
 * it fresh state before each test and then wraps and opens its stream, which is what makes the
 * link available. The other tests stand alone and cover missing control, refusals and timeouts,
 * the splitter, device names, wording and the counting of quiet radios.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { FakeBenshiRadio, KISS } from '../../test/fake-benshi-radio';
import type { ByteStream } from '../streams/byte-stream';
import { type BenshiLink, benshiLinkFor, benshiModelOf, withBenshiControl } from './benshi-link';
import { BenshiSplitter } from './benshi-protocol';
import {
  describeChannel,
  isAprsFrequency,
  readBenshiMemories,
  readBenshiRadio,
  restoreBenshiAprsChannel,
  setBenshiAprsChannel,
} from './benshi-radio';
import { clearRadioStats, noteRadioFrame, noteRadioState, sweepQuietRadios } from './quiet-radios';

describe('a radio that carries packets and control on one link', () => {
  const radio = new FakeBenshiRadio();
  let stream: ByteStream;
  let link: BenshiLink;
  const heard: number[] = [];

  beforeEach(async () => {
    // Overwrites the fields of the same object, so that nothing an earlier test wrote to the radio
    // is left.
    Object.assign(radio, new FakeBenshiRadio());
    heard.length = 0;
    stream = withBenshiControl('bt', 'UV-PRO', radio.stream());
    stream.onData((bytes) => heard.push(...bytes));
    await stream.open();
    link = benshiLinkFor('bt')!;
  });
  afterEach(() => stream.close());

  test('is read while packets go by', async () => {
    const { info, aprs } = await readBenshiRadio(link);
    expect(info).toEqual({ vendorId: 1, productId: 2, firmware: '1.2.3', memoryCount: 4 });
    // The second channel is the active one, and memory 1 is what it holds.
    expect(aprs).toEqual({ memory: null, channel: null, active: expect.objectContaining({ index: 0, name: 'A?B' }) });
    expect((await readBenshiMemories(link, 4)).map(({ number }) => number)).toEqual([1, 3]);
    // A leaked or swallowed control byte would break the multiple. Zero bytes would pass here,
    // which is why the next line wants one whole frame.
    expect(heard.length % KISS.length).toBe(0);
    expect(heard.slice(0, KISS.length)).toEqual([...KISS]);
  });

  test('takes an APRS channel, keeps everything else, and is asked for no change that it has', async () => {
    const before = { settings: radio.settings, block2: radio.block2 };
    await setBenshiAprsChannel(link, 3);
    // Byte 5 of the settings names the data channel, and bit 0x10 in byte 1 of block 2 is the data
    // mode. Comparing whole blocks shows that no other byte moved.
    expect(radio.settings).toEqual(before.settings.with(5, 3));
    expect(radio.block2).toEqual(before.block2.with(1, 0xf5));
    radio.asked.length = 0;
    await setBenshiAprsChannel(link, 3);
    // 10 and 33 read the two blocks, and they are read twice; the writes, 11 and 34, are absent
    // because nothing differs.
    expect(radio.asked).toEqual([10, 33, 10, 33]);
    radio.isStubborn = true;
    const notTaken = 'asked for the main channel, the radio says memory 3';
    await expect(setBenshiAprsChannel(link, null)).rejects.toThrow(notTaken);
  });

  test('gets its memory back, and whoever reads it meanwhile waits', async () => {
    clearAppLog();
    // Not awaited on purpose: the read below starts while this is under way and must see its
    // result.
    const restored = restoreBenshiAprsChannel(link, 'Shack', 3);
    expect((await readBenshiRadio(link)).aprs.memory).toBe(3);
    await restored;
    await restoreBenshiAprsChannel(link, 'Shack', 2);
    const lines = readAppLog().slice(-2);
    expect(lines[0]).toContain('UV-PRO on Shack: APRS was on the main channel, put back to memory 3 A?B · 144.802');
    expect(lines[1]).toContain('APRS is on memory 3; memory 2 is empty now, so it was not put back');
  });

  test('can’t be controlled once the link is gone', () => {
    // The radio's side ends the link here, without a call of close().
    radio.drop();
    expect(benshiLinkFor('bt')).toBeNull();
  });
});

test('a link whose radio has no control channel carries packets alone', async () => {
  // The name is recognised, so the stream is wrapped, but a null vendor channel leaves nothing to
  // control.
  const plain = withBenshiControl('ble', 'UV-PRO', { ...new FakeBenshiRadio().stream(), vendor: () => null });
  await plain.open();
  expect(benshiLinkFor('ble')).toBeNull();
  const other = new FakeBenshiRadio().stream();
  expect(withBenshiControl('ble', 'My UV-PRO', other)).toBe(other);
});

test('a radio that says no, or nothing, fails one request and not the next', async () => {
  vi.useFakeTimers();
  const radio = new FakeBenshiRadio();
  const stream = withBenshiControl('bt', 'VR-N76', radio.stream());
  await stream.open();
  const { client } = benshiLinkFor('bt')!;
  await expect(client.request(99)).rejects.toThrow('Benshi command 99 answered status 3');
  // The length has to fit one byte, so 256 fails while encoding, before anything is written.
  await expect(client.request(4, new Uint8Array(256))).rejects.toThrow('Benshi payload too long: 256');
  vi.spyOn(radio, 'say')
    .mockImplementationOnce(() => {})
    .mockImplementationOnce(() => {});
  const silent = client.request(4);
  // The expectation is attached before the clock moves, or the rejection would come with nobody
  // handling it.
  const unanswered = expect(silent).rejects.toThrow('Benshi command 4 got no reply');
  await vi.advanceTimersByTimeAsync(2000);
  await unanswered;
  // The timeout has freed the queue. The nine bytes are the device info without its leading
  // status.
  expect(await client.request(4)).toHaveLength(9);
  vi.useRealTimers();
});

test('what only looks like a control frame stays in the packets', () => {
  const splitter = new BenshiSplitter();
  // The second 0xff is refused at 0xc0, which is itself a boundary, so the next 0xff may begin a
  // frame. That one fails at 0x03, where 0x02 is due, and the last 0xff follows no boundary and
  // passes straight through.
  const notControl = Uint8Array.of(0xc0, 0xff, 0xc0, 0xff, 0x01, 0x00, 0x05, 0x00, 0x03, 0xff, 0x01);
  expect(splitter.push(notControl)).toEqual({ kiss: notControl, frames: [] });
});

// The bare "uv-p" must be the whole name, and VR-N76 may not be followed by another digit.
test.each([
  ['UV-50 PRO', 'uv-50pro'],
  ['uv-p', 'uv-pro'],
  ['uv-p2', null],
  ['VRN7600', 'vr-n7600'],
  ['VR-N76', 'vr-n76'],
  ['VR-N761', null],
])('%s is %s', (name, model) => expect(benshiModelOf(name)).toBe(model));

test('channels in words', () => {
  const channel = { index: 0, name: 'APRS', frequencyHz: 144_390_000, otherFrequencyHz: 0 };
  expect(describeChannel(channel)).toBe('1 APRS · 144.390');
  expect(describeChannel({ ...channel, index: 252, name: '' })).toBe('VFO 1 · 144.390');
  // 400 Hz beside 144.390 MHz still counts as APRS, 1000 Hz doesn't.
  expect([144_390_400, 144_391_000].map(isAprsFrequency)).toEqual([true, false]);
});

test('radios that fail, drop and hear nothing are counted once each time', () => {
  clearRadioStats();
  const minutes = (count: number) => count * 60_000;
  expect(noteRadioState('a', 'error', 0)).toEqual(['failed']);
  expect(noteRadioState('a', 'error', 1)).toEqual([]);
  expect(noteRadioState('a', 'connected', 2)).toEqual(['connected']);
  expect(noteRadioState('a', 'connected', 3)).toEqual([]);
  expect(noteRadioState('a', 'error', 2 + minutes(10))).toEqual(['quiet', 'dropped']);
  noteRadioState('a', 'connected', 0);
  noteRadioState('b', 'connected', 0);
  noteRadioFrame('b');
  expect([sweepQuietRadios(minutes(10)), sweepQuietRadios(minutes(11))]).toEqual([['a'], []]);
  // The sweep has already reported this silence, so only the drop is left to tell.
  expect(noteRadioState('a', 'error', minutes(12))).toEqual(['dropped']);
});

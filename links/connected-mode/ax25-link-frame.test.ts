/*
 * Compares what writeLinkFrame makes with bytes spelled out in hex, then has readLinkFrame take
 * the same bytes apart, so that a mistake shared by both can't cancel out. The later tests alter
 * or shorten a written frame to reach cases the writer doesn't produce.
 */
import { describe, expect, test } from 'vitest';
import { type OutgoingLinkFrame, readLinkFrame, writeLinkFrame } from './ax25-link-frame';

const TO = { call: 'N0CALL', ssid: 0 };
const FROM = { call: 'N0CALL', ssid: 1 };
/**
 * Both stations have the same call and differ in the SSID, so these six bytes open both addresses.
 */
const CALL_BYTES = '9c6086829898';

describe('frames as they go over the air', () => {
  // What follows the addresses, and the two SSID bytes, whose highest bits tell commands from responses.
  const frames: [OutgoingLinkFrame['type'], Partial<OutgoingLinkFrame>, ssids: string, rest: string][] = [
    ['I', { command: true, ns: 2, nr: 3, info: Uint8Array.of(0x41, 0xc0) }, 'e0 63', '64f041c0'],
    ['RR', { command: false, pollFinal: true, nr: 5 }, '60 e3', 'b1'],
    ['RNR', { command: false, nr: 1 }, '60 e3', '25'],
    ['REJ', { command: false, nr: 7 }, '60 e3', 'e9'],
    ['SABM', { command: true, pollFinal: true }, 'e0 63', '3f'],
    ['DISC', { command: true, pollFinal: true }, 'e0 63', '53'],
    ['UA', { command: false, pollFinal: true }, '60 e3', '73'],
    ['DM', { command: false }, '60 e3', '0f'],
  ];

  test.each(frames)('%s %o', (type, fields, ssids, rest) => {
    const frame = { type, destination: TO, source: FROM, command: true, ...fields };
    const bytes = writeLinkFrame(frame);
    const [toSsid, fromSsid] = ssids.split(' ');
    expect(Buffer.from(bytes).toString('hex')).toBe(CALL_BYTES + toSsid + CALL_BYTES + fromSsid + rest);
    expect(readLinkFrame(bytes)).toMatchObject(frame);
  });
});

test('frames of the first AX.25 versions, which knew no responses, are commands', () => {
  const bytes = writeLinkFrame({ type: 'SABM', destination: TO, source: FROM, command: true });
  // Byte 13 ends the source address; now both command bits are set, and below both are cleared.
  bytes[13]! |= 0x80;
  expect(readLinkFrame(bytes)?.command).toBe(true);
  bytes[6]! &= 0x7f;
  bytes[13]! &= 0x7f;
  expect(readLinkFrame(bytes)?.command).toBe(true);
});

test('an I frame that ends before its protocol id is no frame', () => {
  const bytes = writeLinkFrame({ type: 'I', destination: TO, source: FROM, command: true });
  // Without data the protocol id is the last byte, so 14 address bytes and the control byte
  // remain.
  expect(readLinkFrame(bytes.subarray(0, -1))).toBeNull();
});

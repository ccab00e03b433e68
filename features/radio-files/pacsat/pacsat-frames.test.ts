/*
 * Round trips and damage tests for the three PACSAT frame codecs. Pieces and header frames are
 * encoded, compared byte by byte or decoded again, then corrupted to show that the CRC turns them
 * away. Request frames carry no CRC, so they are tested for their flag byte and for how many holes
 * they can name.
 */
import { expect, test } from 'vitest';
import {
  decodeBroadcastFrame,
  decodeDirectoryFrame,
  decodeRequestFrame,
  encodeBroadcastFrame,
  encodeDirectoryFrame,
  encodeRequestFrame,
  MAX_UI_INFO,
} from './pacsat-frames';
import { withCrc } from './xmodem-crc';

/**
 * The bytes of `fileId` and `offset` all differ, so a swapped byte order shows. The id's top bit
 * is set, so a signed read would come back negative.
 */
const PIECE = { fileId: 0xfedcba98, fileType: 255, offset: 0x012345, data: Uint8Array.of(1, 2, 3), last: true };
const HEADER = {
  fileId: 0xfedcba98,
  offset: 237,
  tOld: 1,
  tNew: 0xffffffff,
  data: Uint8Array.of(0xaa, 0x55),
  last: true,
};

test('a piece has its fields where other PACSAT stations look for them', () => {
  const bytes = encodeBroadcastFrame(PIECE);
  // The last two bytes are the CRC. 0x22 is the piece's mark 0x02 with the last-piece flag 0x20,
  // and the numbers follow with their low byte first.
  expect([...bytes.subarray(0, -2)]).toEqual([0x22, 0x98, 0xba, 0xdc, 0xfe, 255, 0x45, 0x23, 0x01, 1, 2, 3]);
  expect(decodeBroadcastFrame(bytes)).toEqual(PIECE);
  // The check value that the CRC's definition names.
  expect([...withCrc(new TextEncoder().encode('123456789'))].slice(-2)).toEqual([0x31, 0xc3]);
});

test('a header travels unchanged', () => {
  expect(decodeDirectoryFrame(encodeDirectoryFrame(HEADER))).toEqual(HEADER);
});

test.each([
  ['piece', encodeBroadcastFrame(PIECE)],
  ['header', encodeDirectoryFrame(HEADER)],
])('a %s with any bit turned over, or cut short, is refused', (_, bytes) => {
  // Both decoders are tried, so a damaged piece that passed for a header frame would be noticed as
  // well.
  const decode = (damaged: Uint8Array) => decodeBroadcastFrame(damaged) ?? decodeDirectoryFrame(damaged);
  expect(decode(bytes)).not.toBeNull();
  for (let bit = 0; bit < 8 * bytes.length; bit++) {
    // `slice` copies, so each round has exactly one flipped bit and `bytes` stays whole for the
    // next.
    const damaged = bytes.slice();
    damaged[bit >> 3]! ^= 1 << (bit & 7);
    expect(decode(damaged)).toBeNull();
  }
  for (let length = 0; length < bytes.length; length++) expect(decode(bytes.subarray(0, length))).toBeNull();
});

test('the flags tell the kinds apart', () => {
  // 21 bytes, or 23 with the CRC, are enough for every decoder's minimum length, so only the flags
  // decide.
  const accepted = (decode: (bytes: Uint8Array) => unknown, guard: (bytes: Uint8Array) => Uint8Array) =>
    [0x00, 0x02, 0x03, 0x06, 0x10, 0x11, 0x12, 0x13, 0x14, 0x20, 0x22, 0x30, 0x40, 0x41, 0x50, 0x60, 0x82, 0x90].filter(
      (flags) => decode(guard(Uint8Array.of(flags, ...new Uint8Array(20)))) !== null,
    );
  expect(accepted(decodeBroadcastFrame, withCrc)).toEqual([0x02, 0x22, 0x82]);
  expect(accepted(decodeDirectoryFrame, withCrc)).toEqual([0x00, 0x20, 0x40, 0x60]);
  expect(accepted(decodeRequestFrame, (bytes) => bytes)).toEqual([0x10, 0x11, 0x12]);
});

test('a request names the first holes that fit', () => {
  // A request has room for (256 - 7) / 5 = 49 holes, so 11 of the 60 are left out. Each length of
  // 70,000 is beyond 16 bits and is cut to 65,535.
  const holes = Array.from({ length: 60 }, (_, index) => ({ offset: 100_000 * index, length: 70_000 }));
  const request = { fileId: 7, blockSize: 240, holes };
  const bytes = encodeRequestFrame({ ...request, command: 'holes' });
  expect(bytes.length).toBeLessThanOrEqual(MAX_UI_INFO);
  const named = holes.slice(0, 49).map(({ offset }) => ({ offset, length: 65_535 }));
  expect(decodeRequestFrame(bytes)).toEqual({ ...request, command: 'holes', holes: named });
  // Half an entry at the end says nothing.
  expect(decodeRequestFrame(bytes.subarray(0, 7 + 5 + 4))?.holes).toEqual(named.slice(0, 1));
  // Only a "holes" request writes its list; here the 60 holes are passed but just the fixed part
  // goes out.
  expect(encodeRequestFrame({ ...request, command: 'start' })).toHaveLength(7);
});

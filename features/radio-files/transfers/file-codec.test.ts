/*
 * Checks `radioCodec` against Node's zlib in both directions, with and without `packAhead`, and
 * that it refuses oversized or damaged input.
 */
import { gunzipSync, gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { packAhead, radioCodec } from './file-codec';

const TEXT = new TextEncoder().encode('CQ CQ de Q1AAA, the repeater is back on the air. '.repeat(5000));
/**
 * Storing into a `Uint8Array` keeps the low 8 bits of each number. At 150_000 bytes, `packAhead`
 * needs three steps of 64 KiB.
 */
const NOISE = Uint8Array.from({ length: 150_000 }, (_, at) => (at * 2_654_435_761) >>> 13);

test.each([new Uint8Array(0), TEXT, NOISE])('packs what others unpack, and unpacks what others pack', async (body) => {
  const packed = radioCodec.gzip(body);
  expect(gunzipSync(packed).equals(body)).toBe(true);
  // Two stations that send the same file send the same bytes.
  expect([...packed.subarray(3, 8)]).toEqual([0, 0, 0, 0, 0]);
  expect(Buffer.from(radioCodec.gunzip(gzipSync(body), body.length)).equals(body)).toBe(true);

  // Results made ahead are found by object identity, so a copy is a new key with no result yet.
  const copy = body.slice();
  await packAhead(copy);
  expect(gunzipSync(radioCodec.gzip(copy)).equals(body)).toBe(true);
});

test('unpacks no further than it may, and nothing that is damaged', () => {
  const packed = gzipSync(TEXT);
  expect(() => radioCodec.gunzip(packed, TEXT.length - 1)).toThrow(`unpacks to more than ${TEXT.length - 1} bytes`);
  expect(() => radioCodec.gunzip(packed.subarray(0, 100), TEXT.length)).toThrow();
  expect(() => radioCodec.gunzip(TEXT, TEXT.length)).toThrow();
});

/*
 * Compares the encoder with Node.js over many lengths, then feeds the decoder untidy texts.
 */
import { expect, test } from 'vitest';
import { base64ToBytes, bytesToBase64 } from './base64';

test('codes bytes of every length as Node.js does, and gives them back', () => {
  for (let length = 0; length <= 300; length++) {
    const bytes = Uint8Array.from({ length }, (_, i) => (i * 37 + length) & 0xff);
    const text = bytesToBase64(bytes);
    expect(text).toBe(Buffer.from(bytes).toString('base64'));
    expect(base64ToBytes(text)).toEqual(bytes);
  }
});

// Padding in the middle is skipped like any foreign character. A lone "S" gives six bits, too few
// for a byte.
test.each([
  ['SGVs\r\nbG8=\n', 'Hello'],
  ['SGVs=bG8', 'Hello'],
  ['SG Vs-_é€bG8==', 'Hello'],
  ['SGVsbG9', 'Hello'],
  ['S', ''],
])('reads %j leniently', (text, expected) => {
  expect(Buffer.from(base64ToBytes(text)).toString()).toBe(expected);
});

/*
 * Checks the conversions between text, UTF-8 held as one character per byte, and real byte arrays.
 * Malformed UTF-8 must come back unchanged, and neither cutting nor trimming may split a
 * character.
 */
import { expect, test } from 'vitest';
import {
  bytesToLatin1,
  decodeWireText,
  latin1ToBytes,
  trimWireText,
  truncateUtf8,
  utf8Decode,
  utf8Encode,
  utf8Length,
} from './wire-text';

// Half a surrogate pair has no UTF-8 form and becomes "?", so that row can't be decoded back to
// its original.
test.each([
  ['é', '\xc3\xa9'],
  ['€', '\xe2\x82\xac'],
  ['😀', '\xf0\x9f\x98\x80'],
  ['a\ud800b', 'a?b'],
])('%s goes on the air as UTF-8', (text, bytes) => {
  expect(utf8Encode(text)).toBe(bytes);
  expect(utf8Length(text)).toBe(bytes.length);
  if (!bytes.includes('?')) expect(utf8Decode(bytes)).toBe(text);
});

test.each([
  ['a stray Latin-1 byte', 'Gr\xfc\xc3\x9fe'],
  ['a longer form than needed', '\xc0\x80'],
  ['a longer form of three bytes', '\xe0\x80\x80'],
  ['a surrogate', '\xed\xa0\x80'],
  ['more than Unicode has', '\xf4\x90\x80\x80'],
  ['a character cut off', 'x\xc3'],
  ['text that is decoded already', '€'],
])('%s leaves a field as it is', (_, bytes) => {
  expect(utf8Decode(bytes)).toBeNull();
  expect(decodeWireText(bytes)).toBe(bytes);
});

test('text is cut between characters', () => {
  expect([3, 2, 1, 0, -1].map((bytes) => truncateUtf8('aéb', bytes))).toEqual(['aé', 'a', 'a', '', '']);
  // The "b" would still fit, but stands behind one that doesn't.
  expect(truncateUtf8('a😀b', 3)).toBe('a');
});

// The second byte of "à" is 0xA0, which `String.prototype.trim` would remove as a no-break space.
test('trimming keeps the last byte of "à"', () => {
  expect(trimWireText('\r\n\t \xa0voil\xc3\xa0 \v\f\r\n')).toBe('\xa0voil\xc3\xa0');
  expect(trimWireText(' \t ')).toBe('');
});

test('every byte becomes one character and back', () => {
  // The array keeps each index modulo 256, so all byte values occur, many times over.
  const bytes = Uint8Array.from({ length: 10_000 }, (_, index) => index);
  expect(latin1ToBytes(bytesToLatin1(bytes))).toEqual(bytes);
  expect(bytesToLatin1(bytes).charCodeAt(0x85)).toBe(0x85);
});

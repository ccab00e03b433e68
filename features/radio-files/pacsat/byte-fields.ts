// The fields of PACSAT formats: little-endian numbers and text of one byte a character.
export { bytesToLatin1 as asciiText } from '../../../core';

const UNDERSCORE = 0x5f;

/** As all the readers here: bytes past the end count as 0. */
export function readU16(bytes: Uint8Array, at: number): number {
  // The low byte comes first: 0x34 0x12 reads as 0x1234.
  return byteAt(bytes, at) | (byteAt(bytes, at + 1) << 8);
}

export function readU24(bytes: Uint8Array, at: number): number {
  return readU16(bytes, at) | (byteAt(bytes, at + 2) << 16);
}

export function readU32(bytes: Uint8Array, at: number): number {
  // Shifting by 24 can set the sign bit, and >>> 0 makes the result unsigned again: 00 00 00 80
  // gives 2147483648, not -2147483648.
  return (readU24(bytes, at) | (byteAt(bytes, at + 3) << 24)) >>> 0;
}

export function writeU16(bytes: Uint8Array, at: number, value: number): void {
  // A Uint8Array keeps just the low eight bits of what is stored, so no mask is needed; 0x1234
  // leaves 0x34 here and 0x12 in the next byte.
  bytes[at] = value;
  bytes[at + 1] = value >>> 8;
}

export function writeU24(bytes: Uint8Array, at: number, value: number): void {
  writeU16(bytes, at, value);
  bytes[at + 2] = value >>> 16;
}

export function writeU32(bytes: Uint8Array, at: number, value: number): void {
  writeU24(bytes, at, value);
  bytes[at + 3] = value >>> 24;
}

/** Whatever is not printable ASCII becomes "_". */
export function asciiBytes(text: string): Uint8Array {
  // One byte for each UTF-16 unit, so a character outside the basic plane becomes two underscores.
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    bytes[i] = code >= 0x20 && code <= 0x7e ? code : UNDERSCORE;
  }
  return bytes;
}

export function concatBytes(parts: readonly Uint8Array[]): Uint8Array {
  // Typed arrays cannot grow, so the lengths are summed first.
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

function byteAt(bytes: Uint8Array, at: number): number {
  return bytes[at] ?? 0;
}

// Inside the station a payload is a byte string: text whose characters have codes 0 to 255, one for each byte. What
// people write enters it as UTF-8; what arrives is UTF-8 from most programs and Latin-1 from older ones.

const LONE_SURROGATE = '?';

/** Text as a byte string of its UTF-8 form. */
export function utf8Encode(text: string): string {
  if (isAscii(text)) return text;
  let bytes = '';
  for (const character of text) {
    const code = character.codePointAt(0)!;
    if (code < 0x80) bytes += character;
    else if (code < 0x800) bytes += String.fromCharCode(0xc0 | (code >> 6), continuation(code));
    else if (isSurrogate(code)) bytes += LONE_SURROGATE;
    else if (code < 0x10000) {
      bytes += String.fromCharCode(0xe0 | (code >> 12), continuation(code >> 6), continuation(code));
    } else {
      const tail = [continuation(code >> 12), continuation(code >> 6), continuation(code)];
      bytes += String.fromCharCode(0xf0 | (code >> 18), ...tail);
    }
  }
  return bytes;
}

/** How many bytes `utf8Encode` makes of a text. */
export function utf8Length(text: string): number {
  let length = 0;
  for (const character of text) length += utf8Size(character);
  return length;
}

/** The longest beginning of a text, in whole characters, that fits into so many bytes. */
export function truncateUtf8(text: string, maxBytes: number): string {
  let length = 0;
  let end = 0;
  for (const character of text) {
    length += utf8Size(character);
    if (length > maxBytes) return text.slice(0, end);
    end += character.length;
  }
  return text;
}

/** The text in a byte string, or null when its bytes are not valid UTF-8. */
export function utf8Decode(bytes: string): string | null {
  if (isAscii(bytes)) return bytes;
  let text = '';
  let i = 0;
  while (i < bytes.length) {
    const lead = bytes.charCodeAt(i++);
    if (lead < 0x80) {
      text += String.fromCharCode(lead);
      continue;
    }
    const size =
      lead >= 0xc2 && lead <= 0xdf ? 2 : lead >= 0xe0 && lead <= 0xef ? 3 : lead >= 0xf0 && lead <= 0xf4 ? 4 : 0;
    if (size === 0) return null;
    let code = lead & (0x7f >> size);
    for (let left = size - 1; left > 0; left--) {
      // NaN at the end of the text, which is no continuation byte either.
      const byte = bytes.charCodeAt(i++);
      if (!(byte >= 0x80 && byte <= 0xbf)) return null;
      code = (code << 6) | (byte & 0x3f);
    }
    const overlong = (size === 3 && code < 0x800) || (size === 4 && code < 0x10000);
    if (overlong || code > 0x10ffff || isSurrogate(code)) return null;
    text += String.fromCodePoint(code);
  }
  return text;
}

/** Received text as people read it: a field that is not UTF-8 from end to end is Latin-1. */
export function decodeWireText(bytes: string): string {
  return utf8Decode(bytes) ?? bytes;
}

/**
 * Removes blanks and control white space from both ends. `trim()` would also take 0xA0, which is white space in
 * Latin-1 and the last byte of "à" in UTF-8.
 */
export function trimWireText(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && isWireSpace(text.charCodeAt(start))) start++;
  while (end > start && isWireSpace(text.charCodeAt(end - 1))) end--;
  return text.slice(start, end);
}

export function bytesToLatin1(bytes: Uint8Array): string {
  let text = '';
  // In pieces, since a call takes only so many arguments. Character by character it would take seven times as long.
  for (let i = 0; i < bytes.length; i += 4096) {
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(i, i + 4096));
  }
  return text;
}

export function latin1ToBytes(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}

function isAscii(text: string): boolean {
  for (let i = 0; i < text.length; i++) if (text.charCodeAt(i) > 0x7f) return false;
  return true;
}

function isSurrogate(code: number): boolean {
  return code >= 0xd800 && code <= 0xdfff;
}

function isWireSpace(code: number): boolean {
  return code === 0x20 || (code >= 0x09 && code <= 0x0d);
}

function continuation(code: number): number {
  return 0x80 | (code & 0x3f);
}

function utf8Size(character: string): number {
  const code = character.codePointAt(0)!;
  if (code < 0x80 || isSurrogate(code)) return 1;
  return code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
}

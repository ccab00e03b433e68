const ALPHABET = Uint8Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/', codeOf);
const PADDING = codeOf('=');
const ascii = new TextDecoder();

/** What each character code adds: six bits, or OUTSIDE for a character that is none of the alphabet's. */
const OUTSIDE = 64;
const SIX_BITS = new Uint8Array(128).fill(OUTSIDE);
ALPHABET.forEach((code, value) => {
  SIX_BITS[code] = value;
});

/** Standard Base64 with "=" padding, the form in which bytes cross to the host. */
export function bytesToBase64(bytes: Uint8Array): string {
  const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4).fill(PADDING);
  let at = 0;
  for (let i = 0; i < bytes.length; i += 3) {
    const group = (bytes[i]! << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
    text[at] = ALPHABET[group >> 18]!;
    text[at + 1] = ALPHABET[(group >> 12) & 63]!;
    if (i + 1 < bytes.length) text[at + 2] = ALPHABET[(group >> 6) & 63]!;
    if (i + 2 < bytes.length) text[at + 3] = ALPHABET[group & 63]!;
    at += 4;
  }
  return ascii.decode(text);
}

/** The bytes of a Base64 text; line breaks and whatever else is not of the alphabet are passed over. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(Math.floor((text.length * 3) / 4));
  let length = 0;
  let gathered = 0;
  let bits = 0;
  for (let i = 0; i < text.length; i++) {
    const value = SIX_BITS[text.charCodeAt(i)] ?? OUTSIDE;
    if (value === OUTSIDE) continue;
    gathered = ((gathered << 6) | value) & 0xffff;
    bits += 6;
    if (bits < 8) continue;
    bits -= 8;
    bytes[length++] = gathered >> bits;
  }
  return bytes.slice(0, length);
}

function codeOf(character: string): number {
  return character.charCodeAt(0);
}

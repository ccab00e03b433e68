/** Bytes in a line; more don't fit a phone. */
const HEX_DUMP_WIDTH = 8;

/** A byte string as lines of offset, hexadecimal bytes and characters. */
export function hexDump(bytes: string, width = HEX_DUMP_WIDTH): string {
  const lines: string[] = [];
  for (let offset = 0; offset < bytes.length; offset += width) {
    const codes = Array.from(bytes.slice(offset, offset + width), (character) => character.charCodeAt(0) & 0xff);
    const hex = codes.map((code) => hexadecimal(code, 2)).join(' ');
    const text = codes.map((code) => (code >= 32 && code <= 126 ? String.fromCharCode(code) : '.')).join('');
    lines.push(`${hexadecimal(offset, 4)}  ${hex.padEnd(width * 3 - 1)}  ${text}`);
  }
  return lines.join('\n');
}

function hexadecimal(value: number, digits: number): string {
  return value.toString(16).padStart(digits, '0');
}

/** CRC-16/XMODEM, which guards PACSAT frames. Unlike AX.25's own check sequence it runs most significant bit first. */
const POLYNOMIAL = 0x1021;

const TABLE = Uint16Array.from({ length: 256 }, (_, byte) => {
  let rest = byte << 8;
  for (let bit = 0; bit < 8; bit++) rest = rest & 0x8000 ? (rest << 1) ^ POLYNOMIAL : rest << 1;
  return rest;
});

export function xmodemCrc(bytes: Uint8Array, start = 0, end = bytes.length): number {
  let rest = 0;
  for (let i = start; i < end; i++) rest = ((rest << 8) & 0xffff) ^ TABLE[(rest >> 8) ^ bytes[i]!]!;
  return rest;
}

/** The bytes with their CRC behind them, high byte first. */
export function withCrc(bytes: Uint8Array): Uint8Array {
  const crc = xmodemCrc(bytes);
  const guarded = new Uint8Array(bytes.length + 2);
  guarded.set(bytes);
  guarded[bytes.length] = crc >> 8;
  guarded[bytes.length + 1] = crc;
  return guarded;
}

/** Whether the last two bytes are the CRC of those before them. */
export function crcIsGood(bytes: Uint8Array): boolean {
  return bytes.length >= 2 && xmodemCrc(bytes) === 0;
}

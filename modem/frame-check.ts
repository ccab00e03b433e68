/** The check sequence at the end of every AX.25 frame: CRC-16 as in X.25, least significant bit first. */
const POLYNOMIAL = 0x8408;

const TABLE = Uint16Array.from({ length: 256 }, (_, byte) => {
  let rest = byte;
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? (rest >> 1) ^ POLYNOMIAL : rest >> 1;
  return rest;
});

export function frameCheck(bytes: Uint8Array, length = bytes.length): number {
  let rest = 0xffff;
  for (let i = 0; i < length; i++) rest = (rest >> 8) ^ TABLE[(rest ^ bytes[i]!) & 0xff]!;
  return rest ^ 0xffff;
}

/** Whether the last two bytes are the check sequence of those before them. */
export function isIntact(bytes: Uint8Array): boolean {
  const length = bytes.length - 2;
  return length > 0 && frameCheck(bytes, length) === (bytes[length]! | (bytes[length + 1]! << 8));
}

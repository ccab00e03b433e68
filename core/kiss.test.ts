/*
 * Checks the encoder against exact bytes and feeds the deframer streams that are cut, broken or
 * too long. The count of dropped bytes is checked along with the frames, since it shows where a
 * frame was given up.
 */
import { expect, test } from 'vitest';
import { batteryMillivolts, KissCommand, KissDeframer, kissEncode, kissHardwareRequest } from './kiss';

const bytes = (hex: string) => Uint8Array.from(hex.split(' '), (byte) => Number.parseInt(byte, 16));

test('frame ends and escapes inside a frame are escaped, in the type byte too', () => {
  expect(kissEncode(bytes('C0 DB 01'))).toEqual(bytes('C0 00 DB DC DB DD 01 C0'));
  expect(kissEncode(bytes('01'), KissCommand.DataFrame, 12)).toEqual(bytes('C0 DB DC 01 C0'));
  // Port 2 and command 6 share the type byte: 2 << 4 | 6 is 0x26.
  expect(kissHardwareRequest(6, 2)).toEqual(bytes('C0 26 06 C0'));
});

test('finds the same frames wherever the bytes are cut', () => {
  const stream = bytes('41 42 C0 C0 00 DB DC DB DD 01 C0 DB DC 02 C0 26 06 0F A0 C0');
  const frames = [
    { port: 0, command: 0, data: bytes('C0 DB 01') },
    { port: 12, command: 0, data: bytes('02') },
    { port: 2, command: 6, data: bytes('06 0F A0') },
  ];
  // Some cuts fall between an escape and the byte it applies to, so that state must last from one
  // push to the next.
  for (let cut = 0; cut <= stream.length; cut++) {
    const deframer = new KissDeframer();
    expect([...deframer.push(stream.subarray(0, cut)), ...deframer.push(stream.subarray(cut))]).toEqual(frames);
    expect(deframer.bytesDropped).toBe(2);
  }
});

test('a bad escape drops the frame, and everything up to the next one is counted', () => {
  const deframer = new KissDeframer();
  expect(deframer.push(bytes('C0 00 DB 41 42 43'))).toEqual([]);
  // The type byte, the two bytes of the bad escape, then 42 and 43 outside a frame make 5.
  expect(deframer.bytesDropped).toBe(5);
  expect(deframer.push(bytes('C0 00 DB C0'))).toEqual([{ port: 0, command: 0, data: new Uint8Array() }]);
});

test('a frame that never ends is given up', () => {
  const deframer = new KissDeframer();
  deframer.push(bytes('C0'));
  deframer.push(new Uint8Array(4096));
  // The type byte takes one of the 4096 places.
  expect(deframer.push(bytes('C0'))[0]?.data.length).toBe(4095);
  deframer.push(new Uint8Array(4096));
  expect(deframer.push(bytes('DB DC C0'))).toEqual([]);
  // The full buffer of 4096 and the one unescaped byte that no longer fits.
  expect(deframer.bytesDropped).toBe(4097);
});

test('reads the voltage of a TNC', () => {
  expect(['06 0F A0', '06 00 00', '05 0F A0', '06 0F'].map((hex) => batteryMillivolts(bytes(hex)))).toEqual([
    4000,
    null,
    null,
    null,
  ]);
});

import { expect, test } from 'vitest';
import { trafficLines } from '../test/traffic';
import { ax25ToFrame, ax25ToLinkFrame, describeLinkFrame, frameToAx25 } from './ax25';
import { isAx25Address } from './callsign';
import type { Frame } from './frame';
import { formatTnc2, parseTnc2 } from './tnc2';

const APRS = '82 A0 A4 A6 40 40 60';
const N0CALL_9_LAST = '9C 60 86 82 98 98 73';
const WIDE1_1_USED_LAST = 'AE 92 88 8A 62 40 E3';

const bytes = (hex: string) => Uint8Array.from(hex.split(' '), (byte) => Number.parseInt(byte, 16));

function frameOf(line: string): Frame {
  const result = parseTnc2(line);
  if (!result.ok) throw new Error(result.error);
  return result.value.frame;
}

test('a packet has the bytes that every TNC knows', () => {
  expect(frameToAx25(frameOf('N0CALL-9>APRS:>x'))).toEqual(bytes(`${APRS} ${N0CALL_9_LAST} 03 F0 3E 78`));
  const repeated = bytes(`${APRS} 9C 60 86 82 98 98 72 ${WIDE1_1_USED_LAST} 03 F0`);
  expect(frameToAx25(frameOf('n0call-9>aprs,wide1-1*:'))).toEqual(repeated);
  const result = ax25ToFrame(repeated);
  expect(result.ok && result.value.raw).toBe('N0CALL-9>APRS,WIDE1-1*:');
});

test('a frame written and read back is the same frame', () => {
  let sent = 0;
  for (const line of trafficLines(3, 5000)) {
    const parsed = parseTnc2(line);
    if (!parsed.ok) continue;
    const { frame } = parsed.value;
    if (![frame.source, frame.destination, ...frame.path].every(isAx25Address)) continue;
    const raw = formatTnc2(frame);
    expect(ax25ToFrame(frameToAx25(frame))).toEqual({ ok: true, value: { ...frame, raw } });
    expect(parseTnc2(raw)).toEqual({ ok: true, value: { frame: { ...frame, raw }, routing: {} } });
    sent++;
  }
  expect(sent).toBeGreaterThan(4500);
});

test('a frame of another protocol keeps its id', () => {
  const netRom = bytes(`${APRS} ${N0CALL_9_LAST} 03 CF 01`);
  const result = ax25ToFrame(netRom);
  expect(result.ok && result.value.pid).toBe(0xcf);
  expect(result.ok && frameToAx25(result.value)).toEqual(netRom);
});

test('says why a frame cannot be sent', () => {
  expect(() => frameToAx25(frameOf('N0CALL>APRS,A,B,C,D,E,F,G,H,I:x'))).toThrow(
    'AX.25 carries at most 8 repeaters; this path has 9.',
  );
  expect(() => frameToAx25(frameOf('N0CALL>APRS,WIDE1-1,N0CALL-AB*:x'))).toThrow(
    'N0CALL-AB cannot be sent over AX.25.',
  );
  expect(() => frameToAx25(frameOf('N0CALL-16>APRS:x'))).toThrow('N0CALL-16 cannot be sent over AX.25.');
});

test.each([
  ['too short', `${APRS} 9C 60 86 82 98 98 73`, 'AX.25 frame too short'],
  ['cut in its addresses', `${APRS} 9C 60 86 82 98 98 72 AE 92`, 'truncated AX.25 address field'],
  ['an odd call byte', `83 A0 A4 A6 40 40 60 ${N0CALL_9_LAST} 03 F0`, 'invalid AX.25 destination address (byte 0x83)'],
  ['a letter behind a blank', `${APRS} 9C 40 86 82 98 98 73 03 F0`, 'invalid AX.25 source address (byte 0x86)'],
  ['an empty repeater', `${APRS} 9C 60 86 82 98 98 72 40 40 40 40 40 40 61 03`, 'empty AX.25 digipeater 1 address'],
  ['twelve addresses', Array(12).fill(APRS).join(' '), 'too many AX.25 address fields'],
  ['no source', `82 A0 A4 A6 40 40 61 ${N0CALL_9_LAST} 03`, 'AX.25 frame missing source or destination'],
  ['no control byte', `${APRS} ${APRS} ${N0CALL_9_LAST}`, 'AX.25 frame missing control byte'],
  ['a poll', `${APRS} ${N0CALL_9_LAST} 13 F0`, 'not a UI frame (control=0x13)'],
  ['no protocol', `${APRS} ${N0CALL_9_LAST} 03`, 'AX.25 frame missing PID byte'],
])('refuses a frame with %s', (_, hex, error) => {
  const frame = bytes(hex);
  expect(ax25ToFrame(frame)).toEqual({ ok: false, error, raw: `<${frame.length} byte AX.25 frame>` });
});

test.each([
  ['00', 'I'],
  ['F1', 'RR'],
  ['15', 'RNR'],
  ['09', 'REJ'],
  ['0D', 'SREJ'],
  ['3F', 'SABM'],
  ['7F', 'SABME'],
  ['53', 'DISC'],
  ['1F', 'DM'],
  ['73', 'UA'],
  ['97', 'FRMR'],
  ['13', 'UI'],
  ['BF', 'XID'],
  ['F3', 'TEST'],
  ['FF', 'unknown'],
])('control byte %s is a frame of type %s', (control, type) => {
  const frame = bytes(`${APRS} 9C 60 86 82 98 98 72 ${WIDE1_1_USED_LAST} ${control}`);
  const result = ax25ToLinkFrame(frame);
  expect(result.ok && describeLinkFrame(result.value)).toBe(`N0CALL-9>APRS,WIDE1-1*: ${type}`);
});

test('leaves packets to the reader of packets', () => {
  const result = ax25ToLinkFrame(bytes(`${APRS} ${N0CALL_9_LAST} 03 F0`));
  expect(result).toMatchObject({ ok: false, error: 'a UI frame, which is an APRS packet' });
});

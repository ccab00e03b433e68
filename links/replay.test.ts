/*
 * Runs a replay transport on a clock that moves only when a test advances it, and checks what is
 * heard, when, and in which state the link ends. Heard packets are logged with their receive time
 * relative to the transport's creation, so expectations read as a timeline. Clock and log are
 * renewed before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { DrivenTime } from '../test/driven-time';
import { frameOf } from '../test/frame-of';
import { formatCaptureLine, parseCaptureFile, type ReplayOptions, ReplayTransport } from './replay';

let time: DrivenTime;
let heard: string[];
beforeEach(() => {
  time = new DrivenTime();
  heard = [];
});

const LINES = ['M0ABC>APRS:>1', 'M0ABC>APRS:>2', 'M0ABC>APRS:>3'];

test('plays packets at their pace, faster when asked, and closes after the last one', async () => {
  const replay = replayOf({ entries: [...LINES, { line: 'M0ABC>APRS:>4', offsetMs: 9000 }], speed: 10 });
  await replay.connect();
  // Entries without an offset get place × 1000 ms, and speed 10 divides every offset: 0, 100, 200,
  // and 9000 becomes 900.
  await time.advance(899);
  expect(heard).toEqual(['>1 at 0', '>2 at 100', '>3 at 200']);
  await time.advance(1);
  expect(heard.at(-1)).toBe('>4 at 900');
  expect(replay.state).toBe('connected');
  await time.advance(1);
  expect(replay.state).toBe('closed');
  await expect(replay.send(frameOf('N1CALL>APRS:>no'))).rejects.toThrow('is a replay source and cannot transmit');
});

test('starts again in a loop until it is closed', async () => {
  const replay = replayOf({ entries: LINES, loop: true, defaultIntervalMs: 10 });
  await replay.connect();
  // A round plays at 0, 10 and 20 and ends at 21, so the third starts at 42 and its last packet
  // falls on 62.
  await time.advance(62);
  expect(heard.map((packet) => packet.slice(0, 2)).join('')).toBe('>1>2>3'.repeat(3));
  await replay.close();
  expect(time.waits).toEqual([]);
});

test('imports a capture slice by slice, with the times at which it was recorded', async () => {
  // The final \xa0 is half of a UTF-8 character, which a plain trim() would strip as a no-break
  // space.
  const lines = [' M0ABC>APRS:caf\xc3\xa9 \xc3\xa0', '# a server said so', '', 'no packet', 'M0ABC>APRS:last'];
  // A time of 0 counts as not recorded, so that packet gets the current time.
  const entries = lines.map((line, place) => ({ line, at: place === 4 ? 0 : time.now() - 5000 }));
  entries.push({ line: 'M0ABC>APRS:by a clock that ran ahead', at: time.now() + 5000 });
  const replay = replayOf({ entries, playOnConnect: false, receivedAt: 'recorded', fromCapture: true });
  await replay.connect();
  expect(replay.emitSlice(0, 4)).toBe(4);
  expect(replay.emitSlice(4, -1)).toBe(4);
  expect(replay.emitSlice(4, 100)).toBe(6);
  expect(heard).toEqual(['caf\xc3\xa9 \xc3\xa0 at -5000', 'last at 0', 'by a clock that ran ahead at 0']);
  expect(replay.skipped).toEqual(['no packet']);
});

test('a capture file gives back what was written into it', () => {
  const lines = LINES.map((line, place) => formatCaptureLine(1000 + 500 * place, frameOf(line)));
  // Offsets count from the first timed line: 1500 becomes 500.
  expect(parseCaptureFile(`${lines.join('\r\n')}\r\n\nM0ABC>APRS:>no time \n`)).toEqual([
    { line: 'M0ABC>APRS:>1', offsetMs: 0 },
    { line: 'M0ABC>APRS:>2', offsetMs: 500 },
    { line: 'M0ABC>APRS:>3', offsetMs: 1000 },
    { line: 'M0ABC>APRS:>no time' },
  ]);
});

function replayOf(options: ReplayOptions): ReplayTransport {
  const started = time.now();
  const replay = new ReplayTransport('replay-file', { timing: time, ...options });
  replay.onFrame(({ payload }, { receivedAt }) => heard.push(`${payload} at ${receivedAt - started}`));
  return replay;
}

import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import {
  ax25ToFrame,
  type Frame,
  frameToAx25,
  KissDeframer,
  kissEncode,
  parseLine,
  parsePacket,
  parseTnc2,
} from '../core';
import { traffic } from '../test/traffic';

const DISTINCT_LINES = 20_000;
const LINES = 10_000_000;
const KISS_FRAMES = 1_000_000;
const ROUND = 500_000;

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

/** How many packets a second are decoded on one core, and whether memory stays flat meanwhile. */
export default async function (): Promise<void> {
  const feed = traffic(1);
  // Through a buffer, because a string that comes from a socket is in one piece and one put together here is not.
  const lines = Array.from({ length: DISTINCT_LINES }, () =>
    Buffer.from(feed.next().value.line, 'latin1').toString('latin1'),
  );
  const now = Date.UTC(2026, 5, 15);

  measure('TNC2 lines', lines, LINES, (line) => parseLine(line, now) !== null);

  const deframer = new KissDeframer();
  measure('KISS frames', lines.flatMap(kissBytes), KISS_FRAMES, (bytes) =>
    deframer.push(bytes).every(({ data }) => {
      const frame = ax25ToFrame(data);
      return frame.ok && parsePacket(frame.value, now).frame.payload !== undefined;
    }),
  );
}

function measure<T>(what: string, inputs: readonly T[], count: number, decode: (input: T) => boolean): void {
  const rates: number[] = [];
  const heap: number[] = [];
  let decoded = 0;
  for (let done = 0; done < count; done += ROUND) {
    const start = performance.now();
    for (let i = 0; i < ROUND; i++) if (decode(inputs[i % inputs.length]!)) decoded++;
    rates.push((ROUND / (performance.now() - start)) * 1000);
    collectGarbage();
    heap.push(process.memoryUsage().heapUsed / 1e6);
  }
  rates.sort((one, other) => one - other);
  const thousands = (rate: number | undefined) => `${Math.round((rate ?? 0) / 1000)},000`;
  console.log(
    `${what}: ${thousands(rates[rates.length >> 1])} a second (best round ${thousands(rates.at(-1))}), ` +
      `${Math.round((decoded / count) * 100)} % decoded, ` +
      `heap ${heap[0]?.toFixed(1)} MB after the first round, ${heap.at(-1)?.toFixed(1)} MB after ${heap.length}`,
  );
}

/** What a TNC would send for a line, if it is a packet that can go on the air. */
function kissBytes(line: string): Uint8Array[] {
  const result = parseTnc2(line);
  if (!result.ok) return [];
  const frame: Frame = { ...result.value.frame, path: result.value.frame.path.slice(0, 8) };
  try {
    return [kissEncode(frameToAx25(frame))];
  } catch {
    return [];
  }
}

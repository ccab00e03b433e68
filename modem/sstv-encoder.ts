/*
 * Turns a picture into sound, each pixel value becoming a tone between those for black and white.
 * One `ToneSound` collects the tones in the order they are sent, and the generator empties it
 * after the header and after each scan, working out a piece only when the caller asks for it. The
 * sending time is reckoned from the mode alone.
 */
import { channelOf, type RgbPicture } from './sstv-colour';
import { BIT_HZ, BIT_MS, BITS, BREAK_MS, LEADER_HZ, LEADER_MS, START_HZ } from './sstv-header';
import {
  BLACK_HZ,
  linesSharingColour,
  type SstvChannel,
  type SstvMode,
  SYNC_HZ,
  scanMs,
  scansOf,
  WHITE_HZ,
} from './sstv-mode';
import { ToneSound } from './tone-sound';

/** A radio on VOX misses the beginning, so there is more of it than receivers need. */
const VOX_MS = 400;
/**
 * Must stay in step with the tones of `addHeader`; the lead-in differs by mode, so `sstvSeconds`
 * adds it.
 */
const HEADER_MS = VOX_MS + 2 * LEADER_MS + BREAK_MS + BITS * BIT_MS;

const HZ_PER_STEP = (WHITE_HZ - BLACK_HZ) / 255;

/** How long a picture takes to send. */
export function sstvSeconds(mode: SstvMode): number {
  // With a single layout the mean below is just its own length; two take turns, so each counts for
  // half the scans.
  const [first = [], second = first] = mode.layouts;
  const picture = ((scanMs(first) + scanMs(second)) / 2) * scansOf(mode);
  return (HEADER_MS + (mode.leadInMs ?? 0) + picture) / 1000;
}

/** A picture of the mode's size as sound: first its header, then one piece for each scan. `offset` moves all tones, in Hz. */
export function* sstvSound(
  picture: RgbPicture,
  mode: SstvMode,
  sampleRate: number,
  offset = 0,
): Generator<Int16Array<ArrayBuffer>> {
  const sound = new ToneSound(sampleRate, offset);
  addHeader(sound, mode);
  yield sound.take();
  for (let scan = 0; scan < scansOf(mode); scan++) {
    for (const segment of mode.layouts[scan % mode.layouts.length]!) {
      if (segment[0] === 'sync') sound.add(SYNC_HZ, segment[1]);
      else if (segment[0] === 'tone') sound.add(segment[2], segment[1]);
      else addPixels(sound, segment[1], valuesOf(picture, mode, scan, segment[2]));
    }
    yield sound.take();
  }
}

function addHeader(sound: ToneSound, { vis, leadInMs = 0 }: SstvMode): void {
  // Lowest bit first: 44 gives 0, 0, 1, 1, 0, 1, 0, and its three ones make the parity 1, so that
  // the ones sent are even in number.
  const bits = Array.from({ length: 7 }, (_, i) => ((vis >> i) & 1) as 0 | 1);
  const parity = (bits.reduce<number>((sum, bit) => sum + bit, 0) % 2) as 0 | 1;
  sound.add(LEADER_HZ, VOX_MS + LEADER_MS);
  sound.add(START_HZ, BREAK_MS);
  sound.add(LEADER_HZ, LEADER_MS);
  sound.add(START_HZ, BIT_MS);
  for (const bit of [...bits, parity]) sound.add(BIT_HZ[bit], BIT_MS);
  sound.add(START_HZ, BIT_MS);
  sound.add(SYNC_HZ, leadInMs);
}

function addPixels(sound: ToneSound, ms: number, values: Float32Array): void {
  for (const value of values) sound.add(BLACK_HZ + value * HZ_PER_STEP, ms / values.length);
}

function valuesOf(picture: RgbPicture, mode: SstvMode, scan: number, channel: SstvChannel): Float32Array {
  if (channel !== 'U' && channel !== 'V') {
    return channelOf(picture, scan * mode.linesPerScan + (channel === 'Y2' ? 1 : 0), channel);
  }
  // Colour is the mean of both lines: 100 above 120 is sent as 110.
  const [upper, lower] = linesSharingColour(mode, scan).map((line) => channelOf(picture, line, channel));
  return upper!.map((value, x) => (value + lower![x]!) / 2);
}

/*
 * Sends synthetic pictures as sound through the encoder and feeds the result to the decoder, so
 * both ends are tested against the same table of modes. A test builds its sound with `soundOf` or
 * by hand where it needs an odd transmission, damages it, and passes it to `hear`, which collects
 * what the decoder's callbacks report. `errorOf` then compares the received pixels with a picture
 * computed afresh from the mode, so `pictureFor` has to give the same result for the same size.
 * Random input comes from fixed seeds.
 */
import { expect, test } from 'vitest';
import { SSTV_MODES } from '../features/sstv/sstv-modes';
import { overTheAir, type RadioPath } from '../test/noisy-radio';
import { seededRandom } from '../test/traffic';
import { bitsOf, FLAG, frameBits } from './hdlc';
import { modulate } from './modulator';
import { MorseKeyer } from './morse-keyer';
import { fromPcm } from './pcm';
import type { RgbPicture } from './sstv-colour';
import { type FinishedPicture, SstvDecoder } from './sstv-decoder';
import { sstvSound } from './sstv-encoder';
import type { SstvMode } from './sstv-mode';

const RATE = 12_000;
const BLOCK = 240;

/** The modes, of which one has fewer lines: it is tried sooner, and works alike. */
function modesWith(name: string, height: number): readonly SstvMode[] {
  // Only the named mode is copied. Tests must take their mode from this list, not from
  // `SSTV_MODES`, or the sound sent would have another height than the decoder expects.
  return SSTV_MODES.map((mode) => (mode.name === name ? { ...mode, height } : mode));
}

/** Soft slopes of colour with hard edges between them. */
function pictureFor({ width, height }: SstvMode): RgbPicture {
  const pixels = Uint8Array.from({ length: width * height * 3 }, (_, i) => {
    const [x, y] = [Math.floor(i / 3) % width, Math.floor(i / 3 / width)];
    const field = Math.floor((8 * x) / width);
    // `i % 3` is the colour channel, so the three channels step differently from field to field.
    // In field 4 they get steps 4, 2 and 0, which is 130, 80 and 30 in the top line. Values stay
    // from 30 to below 215, clear of both ends of the range.
    return 30 + 25 * ((field * (1 + (i % 3))) % 6) + (60 * y) / height;
  });
  return { width, height, pixels };
}

/** A picture and a second of silence around it, of which only the part between two moments is sent. */
function soundOf(mode: SstvMode, path: RadioPath = {}, mistuneHz = 0, from = 0, to = 1000): Int16Array {
  const whole = [...sstvSound(pictureFor(mode), mode, RATE, mistuneHz)].flatMap((piece) => [...piece]);
  // The silence behind the picture matters: `readNext` waits for 10 ms of sound beyond a scan, so
  // without it the last scan would never be read.
  const silence = new Array<number>(RATE).fill(0);
  // `from` and `to` count seconds of the transmission itself, header included and leading silence
  // not. The default end lies far behind a picture's, and `slice` stops at the end of the array.
  return overTheAir(Int16Array.from([...silence, ...whole.slice(from * RATE, to * RATE), ...silence]), RATE, path);
}

interface Heard {
  readonly started: readonly { readonly name: string; readonly fromVis: boolean; readonly mistuneHz: number }[];
  readonly finished: readonly FinishedPicture[];
}

/** `locks` tells in which second the operator chooses which mode. */
function hear(
  sound: Int16Array,
  modes = SSTV_MODES,
  locks: Readonly<Record<number, string>> = {},
  sampleRate = RATE,
): Heard {
  const started: Heard['started'][number][] = [];
  const finished: FinishedPicture[] = [];
  const decoder = new SstvDecoder({
    modes,
    sampleRate,
    onStart: ({ mode, fromVis, mistuneHz }) => started.push({ name: mode.name, fromVis, mistuneHz }),
    onLines: () => {},
    onFinish: (picture) => finished.push(picture),
  });
  // The sound arrives in pieces of 240 samples, 20 ms at 12 kHz, as it would from a live source,
  // and not as one array.
  for (let at = 0; at < sound.length; at += BLOCK) {
    // A lock is looked up at the start of a block. 240 divides 12,000, so whole seconds are met
    // exactly: second 15 is sample 180,000, where block 750 begins. A key between two blocks would
    // be passed over silently.
    const lock = locks[at / RATE];
    if (lock !== undefined) decoder.lock(lock);
    decoder.push(fromPcm(sound.subarray(at, at + BLOCK)));
  }
  return { started, finished };
}

/** How far off the colours of a picture are on the average, of 255, which began with so many lines missing. */
function errorOf({ mode, pixels, lines }: FinishedPicture, missing = 0): number {
  // The decoder's first line is row 0 of its pixels, even when the sender's first lines were
  // missed. With 6 missing and 19 received, rows 6 to 24 of the sent picture are compared with
  // rows 0 to 18.
  const sent = pictureFor(mode).pixels.subarray(missing * mode.width * 3, (missing + lines) * mode.width * 3);
  return sent.reduce((sum, value, i) => sum + Math.abs(value - pixels[i]!), 0) / sent.length;
}

test.each(SSTV_MODES)('$name arrives sharp by cable, and whole through noise from a radio off tune', ({ name }) => {
  const modes = modesWith(name, 16);
  const mode = modes.find((one) => one.name === name)!;
  // Cheap cards add an offset, and cables the hum of the mains.
  const hum = (sample: number, i: number) => sample + 2000 + 2000 * Math.sin((2 * Math.PI * 100 * i) / RATE);
  const byCable = hear(soundOf(mode).map(hum), modes);
  // `toMatchObject` also compares the length of arrays, so a second, spurious picture fails the
  // test.
  expect(byCable.finished).toMatchObject([{ mode, finish: 'complete', lines: 16 }]);
  expect(errorOf(byCable.finished[0]!)).toBeLessThan(2.5);

  const { started, finished } = hear(soundOf(mode, { signalToNoise: 12, drift: 150 }, 45), modes);
  expect(finished).toMatchObject([{ mode, finish: 'complete', lines: 16 }]);
  expect(errorOf(finished[0]!)).toBeLessThan(mode.colour === 'rgb' ? 7 : 11);
  expect(Math.abs(started[0]!.mistuneHz - 45)).toBeLessThan(2);
});

test.each(['Robot 36', 'Martin 1'])('%s has no stripes at its sides from a usual sound card', (name) => {
  const cardRate = 48_000;
  const modes = modesWith(name, 16);
  const mode = modes.find((one) => one.name === name)!;
  const { width, height } = mode;
  const pixels = new Uint8Array(width * height * 3).fill(240);
  const sound = [...sstvSound({ width, height, pixels }, mode, cardRate), new Int16Array(cardRate)];
  const { finished } = hear(Int16Array.from(sound.flatMap((piece) => [...piece])), modes, {}, cardRate);
  const row = finished[0]!.pixels.subarray(8 * width * 3, 9 * width * 3);
  // The largest deviation in a line from the middle is taken, not the average, because a narrow
  // stripe at the side would vanish in an average.
  expect(Math.max(...row.map((value) => Math.abs(value - 240)))).toBeLessThan(12);
});

test('a whole picture tells by how much the clocks differ, and is not slanted by it', () => {
  const mode = SSTV_MODES.find(({ name }) => name === 'Robot 36')!;
  const { finished } = hear(soundOf(mode, { drift: -300 }));
  // The reported slant has the sign of the drift: -300 is expected, give or take 10.
  expect(Math.abs(finished[0]!.slantPpm + 300)).toBeLessThan(10);
  expect(errorOf(finished[0]!)).toBeLessThan(2);
});

test('a picture is whole though its sender leaves out the first sync pulse', () => {
  const modes = modesWith('PD50', 40);
  const mode = modes.find(({ name }) => name === 'PD50')!;
  const [header = [], first = [], ...others] = sstvSound(pictureFor(mode), mode, RATE);
  const pulse = (20 * RATE) / 1000;
  // The pulse is cut from the start of the first scan, 240 samples, so the rest comes 20 ms early.
  // `beginEarlierWithoutPulse` has to notice this from the next pulses.
  const sound = [header, first.slice(pulse), ...others, new Int16Array(RATE)].flatMap((piece) => [...piece]);
  const { finished } = hear(Int16Array.from(sound), modes);
  expect(finished).toMatchObject([{ fromVis: true, finish: 'complete', lines: 40 }]);
  expect(errorOf(finished[0]!)).toBeLessThan(2.5);
});

test.each(['Robot 36', 'Scottie 2', 'PD50'])(
  '%s is recognised without its header, and ends with its signal',
  (name) => {
    const mode = SSTV_MODES.find((one) => one.name === name)!;
    const scanSeconds = mode.layouts[0]!.reduce((sum, [, ms]) => sum + ms, 0) / 1000;
    const [missed, sent] = [5, 20];
    const start = 1.31 + (mode.leadInMs ?? 0) / 1000 + (missed - 0.1) * scanSeconds;
    // The cut begins a tenth of a scan before scan 5 and ends with scan 24, so it holds 20 whole
    // scans and no header.
    const cut = soundOf(mode, {}, 30, start, start + (sent + 0.1) * scanSeconds);
    // A reception counts as over only after more than 10 s without pulses, hence the 11 s of
    // silence.
    const { started, finished } = hear(Int16Array.from([...cut, ...new Int16Array(11 * RATE)]));
    expect(started).toMatchObject([{ name, fromVis: false }]);
    // Half of a pair of lines that share their colours is of no use.
    const first = missed + (mode.layouts.length === 2 ? 1 : 0);
    expect(finished).toMatchObject([{ finish: 'signal_lost', lines: (missed + sent - first) * mode.linesPerScan }]);
    expect(errorOf(finished[0]!, first * mode.linesPerScan)).toBeLessThan(3);
  },
);

test.each([
  ['PD50', 2],
  ['Robot 36', 5],
])('%s that comes up slowly out of noise is one picture, and of its mode', (name, seed) => {
  const mode = SSTV_MODES.find((one) => one.name === name)!;
  const cut = soundOf(mode, {}, 0, 3, 26);
  // The volume rises evenly for 12 s, being half after 6 s, while the noise added afterwards stays
  // equally loud.
  const rising = cut.map((sample, i) => (sample * Math.min(i, 12 * RATE)) / (12 * RATE));
  const sound = Int16Array.from([...new Int16Array(11 * RATE), ...rising]);
  const { started } = hear(overTheAir(sound, RATE, { signalToNoise: -3, seed }));
  expect(started).toMatchObject([{ name, fromVis: false }]);
});

test('a picture with dark margins is recognised without its header from a radio far off tune, too', () => {
  const mode = SSTV_MODES.find(({ name }) => name === 'Martin 2')!;
  const { width, height } = mode;
  const isMargin = (x: number) => x < 0.15 * width || x > 0.85 * width;
  const pixels = Uint8Array.from({ length: width * height * 3 }, (_, i) =>
    isMargin(Math.floor(i / 3) % width) ? 0 : 200,
  );
  // At -130 Hz black is sent at 1370 Hz, closer to the nominal sync tone. The dark margins between
  // the colours then resemble pulses at thirds of a scan, which is why `PARTS` has no 3.
  const sound = [...sstvSound({ width, height, pixels }, mode, RATE, -130)].flatMap((piece) => [...piece]);
  const { started } = hear(Int16Array.from(sound.slice(5 * RATE, 12 * RATE)));
  expect(started).toMatchObject([{ name: 'Martin 2', fromVis: false }]);
});

test('a picture stays whole where some of its sound is lost on the way', () => {
  const modes = modesWith('Robot 36', 60);
  const sound = soundOf(modes[0]!);
  // A tenth of a second is dropped, far more than the 4 ms within which a pulse is looked for, so
  // the later scans are found only through `goOnFrom`. `modes[0]` has to be Robot 36 here.
  const torn = Int16Array.from([...sound.subarray(0, 5 * RATE), ...sound.subarray(5.1 * RATE)]);
  const { finished } = hear(torn, modes);
  expect(finished).toMatchObject([{ finish: 'complete', lines: 60 }]);
  expect(errorOf(finished[0]!)).toBeLessThan(4);
});

test('the next picture ends one that broke off, and a mode chosen by mistake costs nothing', () => {
  const modes = modesWith('Robot 36', 100);
  const mode = modes[0]!;
  // The first part lasts 10 s with its silences, so the second picture starts at second 11 and
  // both locks fall into it.
  const sound = Int16Array.from([...soundOf(mode, {}, 0, 0, 8), ...soundOf(mode)]);
  const { finished } = hear(sound, modes, { 15: 'Martin 1', 18: '' });
  const [brokenOff, ...others] = finished;
  expect(brokenOff).toMatchObject({ finish: 'interrupted', lines: 45 });
  expect(others.map(({ mode: { name }, finish, lines }) => [name, finish, lines])).toEqual([
    ['Robot 36', 'interrupted', 0],
    ['Martin 1', 'interrupted', 0],
    ['Robot 36', 'complete', 100],
  ]);
  // The last picture has its early lines too, though other receptions were open meanwhile: they
  // must be read from sound heard before.
  expect(errorOf(others[2]!)).toBeLessThan(1.5);
});

test('packets, Morse code and noise are no pictures', () => {
  const random = seededRandom(1);
  const packets = Array.from({ length: 25 }, () => {
    const frame = Uint8Array.from({ length: 80 }, () => 256 * random());
    const bits = [...bitsOf(new Array(40).fill(FLAG)), ...frameBits(frame), ...bitsOf([FLAG])];
    return [...modulate(bits, 'vhf1200', RATE), ...new Int16Array(RATE * random())];
  });
  // Dots at 1200 Hz have the very tone of sync pulses, and the rows of 5 and E repeat them evenly,
  // which makes this text a hard case for `findHeadless`.
  const morse = new MorseKeyer({
    text: 'CQ CQ DE N0CALL 55555 EEEEEE',
    wpm: 20,
    spacingWpm: 0,
    pitchHz: 1200,
    hold: 0,
  });
  const sound = [...packets, ...morse.sound(RATE)].flatMap((piece) => [...piece]);
  expect(hear(overTheAir(Int16Array.from(sound), RATE, { signalToNoise: 15 })).started).toEqual([]);
});

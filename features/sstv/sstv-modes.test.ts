/*
 * Checks the mode table by its sums, the JSON made from it, and the order and lookup of modes.
 */
import { expect, test } from 'vitest';
import type { SstvMode } from '../../modem/sstv-mode';
import { asSstvMode, SSTV_MODES, sstvModeFamilies, sstvModesForPicker, sstvModesJson } from './sstv-modes';

/**
 * One sum for each layout: Robot 36 has two, which differ in their colour channel.
 */
function scanMs(mode: SstvMode): readonly number[] {
  return mode.layouts.map((layout) => layout.reduce((sum, [, ms]) => sum + ms, 0));
}

test.each([
  ['Robot 36', [150, 150], 36],
  ['Robot 72', [300], 72],
  ['PD240', [1000], 248],
])('a scan of %s lasts %j ms, a picture %i s', (name, scans, seconds) => {
  const mode = SSTV_MODES.find((row) => row.name === name)!;
  const lasting = scanMs(mode);
  // Adding fractions such as 2.08 and 244.48 leaves tiny floating-point errors, so the sums are
  // rounded before an exact comparison.
  expect(lasting.map((ms) => Number(ms.toFixed(6)))).toEqual(scans);
  // PD240 carries two lines in a scan: 496 lines make 248 scans of 1000 ms, so 248 s.
  expect((lasting[0]! * mode.height) / mode.linesPerScan / 1000).toBeCloseTo(seconds, 6);
});

test('the modem gets members in a fixed order, and the lead-in only where there is one', () => {
  const json = sstvModesJson();
  expect(json).toMatch(
    /^\[\{"name":"Robot 36","vis":8,"width":320,"height":240,"linesPerScan":1,"colour":"yuv","layouts":\[\[\["sync",9\],/,
  );
  // The three Scottie modes have a lead-in.
  expect(json.match(/"leadInMs":9,"layouts"/g)).toHaveLength(3);
});

test('the modes of the ISS come first where one is picked', () => {
  expect(sstvModeFamilies().map((family) => family.name)).toEqual(['PD', 'Robot', 'Martin', 'Scottie']);
  expect(
    sstvModesForPicker()
      .slice(0, 3)
      .map((mode) => mode.name),
  ).toEqual(['PD120', 'PD180', 'Robot 36']);
  // Names must match to the letter, and a value that isn't text gives an empty one.
  expect([asSstvMode('PD120'), asSstvMode('pd120'), asSstvMode(7)]).toEqual(['PD120', '', '']);
});

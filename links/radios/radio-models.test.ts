/*
 * Checks which model a device name leads to, and the looser name tests.
 */
import { expect, test } from 'vitest';
import { looksLikeAilunceHa2, looksLikeTncName, radioModelOfName } from './radio-models';

// Near misses matter: "TNC34" must not pass for a TNC3, nor "VR-N7600" for a VR-N76, whose pattern
// it also matches and which is tried later.
test.each([
  ['B.B. Link Adapter', 'bb-link'],
  ['TNC3', 'mobilinkd'],
  ['Mobilinkd TNC4', 'mobilinkd'],
  ['NinoTNC', 'tnc-generic'],
  ['TNC34', 'tnc-generic'],
  ['VR-N76', 'uv-pro'],
  ['GA-5WB', 'uv-pro'],
  ['VR-N7600', 'vr-n7600'],
  ['UV-50 PRO', 'uv-50pro'],
  ['TH-D74', 'kenwood-thd7x'],
  ['LoRa APRS', 'lora-tracker'],
  ['my uv-p', null],
  ['  ', null],
])('a device called "%s" is %s', (name, model) => expect(radioModelOfName(name)).toBe(model));

test('names that are no model', () => {
  expect(['Ailunce HA-2', 'Ailunce HA-20', 'HA2'].map(looksLikeAilunceHa2)).toEqual([true, false, false]);
  expect(['APRS box', 'Headset'].map(looksLikeTncName)).toEqual([true, false]);
});

/*
 * Checks that English failure sentences are recognised by their pattern and told in German with
 * their values carried over, and that they come back unchanged in English or where no pattern
 * fits.
 */
import { afterEach, expect, test } from 'vitest';
import { setLanguage } from './language';
import { problemText } from './problem-text';

afterEach(() => setLanguage('en'));

// The fourth case loses what follows the dash: the pattern accepts those details but does not
// capture them.
test.each([
  ['No sound card was found.', 'Es wurde keine Soundkarte gefunden.'],
  ['could not reach tnc.local:8001 (EHOSTUNREACH)', 'tnc.local:8001 ist nicht erreichbar (EHOSTUNREACH)'],
  ['The sound device “USB (2.0)” is not connected.', 'Das Audiogerät „USB (2.0)“ ist nicht angeschlossen.'],
  ['No transmit-capable transport is connected — APRS-IS is reconnecting.', 'Keine Verbindung kann senden.'],
  ['The serial port that keys the radio is not connected.', 'The serial port that keys the radio is not connected.'],
])('says “%s” in the language of the page', (english, german) => {
  expect(problemText(english)).toBe(english);
  setLanguage('de');
  expect(problemText(english)).toBe(german);
});

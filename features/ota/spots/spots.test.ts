/*
 * Checks the spotting logic without a screen, from typed input to the command that goes out, and
 * from a conversation back to spots, outcomes, activations and lists. Conversations are built from
 * plain strings, where a leading ">" marks a sent message, or from stored messages where exact
 * times matter. The current time is passed in as a number, so no clock needs faking.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { storedMessage } from '../../../test/stored-message';
import { currentActivation, deriveSpotLists, deriveSpots, latestListFor, spotWaitMs } from './spots';
import { normalizeFrequency, normalizeReference, referenceLooksRight, type SpotForm, wireSpot } from './spotting';

const MINUTE = 60_000;

// SIOTA has no pattern, so anything but an empty reference passes. US-0050 fails for WWFF because
// its area doesn't end in FF.
test.each([
  ['POTA', ' us 0050 ', 'US-0050', true],
  ['WWFF', 'kff0050', 'KFF-0050', true],
  ['SOTA', 'w4g/hc-001', 'W4G/HC-001', true],
  ['WWFF', 'US-0050', 'US-0050', false],
  ['SIOTA', 'anything', 'ANYTHING', true],
  ['SIOTA', ' ', '', false],
])('%s "%s" is %s', (program, typed, reference, isRight) => {
  expect(normalizeReference(program, typed)).toBe(reference);
  expect(referenceLooksRight(program, reference)).toBe(isRight);
});

// From 1000 up a number is kilohertz unless it lies in a microwave band, as 1296 and 10368 do.
// 10136 lies in one too, but the 30 m range wins. 144300 keeps its zeros because only the fourth
// decimal is trimmed.
test.each([
  ['14285', '14.285'],
  ['7,074', '7.074'],
  ['10136', '10.136'],
  ['10368', '10368'],
  ['1296', '1296'],
  ['144300', '144.300'],
  ['0', null],
  ['14.2.85', null],
])('"%s" is %s MHz', (typed, mhz) => expect(normalizeFrequency(typed)).toBe(mhz));

// QRT replaces the typed comment. A blank comment becomes CQ for apspot only, while SOTA may send
// an empty one.
test.each<[Partial<SpotForm>, object]>([
  [
    { mode: 'FT8', test: true },
    { activity: 'POTA', mode: 'DATA', comment: 'FT8 APTEST' },
  ],
  [{ qrt: true, comment: 'going home' }, { comment: 'QRT' }],
  [{ comment: ' ' }, { comment: 'CQ' }],
  [
    { program: 'SOTA', spotAs: 'n1call/p ' },
    { callsign: 'N1CALL/P', comment: '' },
  ],
])('%j goes out as %j', (changes, values) => {
  const form: SpotForm = {
    program: 'POTA',
    reference: 'US-0050',
    frequency: '14.285',
    mode: 'SSB',
    comment: '',
    spotAs: '',
    ...changes,
  };
  expect(wireSpot(form).values).toMatchObject(values);
});

test.each([
  ['apspot', '! POTA us-0050 14.074 DATA FT8 APTEST', { reference: 'US-0050', mode: 'FT8', comment: '', test: true }],
  ['apspot', '! WWFF KFF-0050 7.150 SSB QRT', { qrt: true, comment: 'QRT', test: false }],
  ['aprs2sota', 'W4G/HC-001 14.285 SSB N1CALL/P QRV now', { spotAs: 'N1CALL/P', comment: 'QRV now' }],
  ['aprs2sota', 'W4G/HC-001 7.032 CW 10W EFHW', { spotAs: null, comment: '10W EFHW' }],
  ['aprs2sota', 'W4G/HC-001 14.074 DATA FT8 CQ SOTA', { spotAs: null, mode: 'FT8', comment: 'CQ SOTA' }],
  ['apspot', '! XYZ US-0050 14.285 SSB CQ', undefined],
] as const)('%s reads back "%s"', (service, text, spot) => {
  const [entry] = deriveSpots(botTalk(`>${text}`), service, 0);
  if (spot) expect(entry).toMatchObject(spot);
  else expect(entry).toBeUndefined();
});

const PNP = 'ERRPNP: N1CALL NOT IN DB';

// Ten minutes is past the two-minute grace, so a spot with no usable answer is unanswered rather
// than waiting. The PNP error refuses a WWFF spot but not a POTA spot, and a success outweighs it.
// A list row is no answer to a spot.
test.each([
  ['POTA', [PNP, 'SUCCESSFULLY SPOTTED FOR N1CALL TO POTA'], 'posted', ['POTA']],
  ['POTA', [PNP], 'unanswered', []],
  ['WWFF', [PNP], 'refused', []],
  ['POTA', ['SPOT 1: N1CALL | US-0050 | 14285 | SSB'], 'unanswered', []],
])('a %s spot answered with %j is %s', (program, replies, outcome, sites) => {
  // Every reply is given twice, as when it arrives over two paths; the check on the set's size
  // proves that one copy is kept.
  const talk = botTalk(`>! ${program} US-0050 14.285 SSB CQ`, ...replies, ...replies);
  const [spot] = deriveSpots(talk, 'apspot', 10 * MINUTE);
  expect([spot?.outcome, spot?.sites]).toEqual([outcome, sites]);
  expect(new Set(spot?.replies).size).toBe(spot?.replies.length);
});

test('an answer counts for half an hour', () => {
  const spot = storedMessage({ direction: 'out', text: 'W4G/HC-001 14.285 SSB', createdAt: 0 });
  const dupe = (minutes: number) => storedMessage({ text: 'Dupe: W4G/HC-001', createdAt: minutes * MINUTE });
  const outcome = (...replies: readonly ReturnType<typeof dupe>[]) =>
    deriveSpots([spot, ...replies], 'aprs2sota', MINUTE)[0]?.outcome;
  // The limit is inclusive: minute 30 counts and minute 31 doesn't.
  expect([outcome(), outcome(dupe(30)), outcome(dupe(31))]).toEqual(['waiting', 'duplicate', 'waiting']);
  // The half hour runs from transmission once that is known. Counted from creation at 0, the
  // answer at minute 41 would come too late.
  const late = { ...spot, transmittedAt: 40 * MINUTE };
  expect(deriveSpots([late, dupe(41)], 'aprs2sota', 41 * MINUTE)[0]?.outcome).toBe('duplicate');
});

test('an activation is the run of spots from one place', () => {
  const spot = (hour: number, words: string) =>
    storedMessage({ direction: 'out', text: `! POTA ${words}`, createdAt: hour * 60 * MINUTE });
  // The gaps are 2.5 and 2.75 hours, each under the three-hour limit. The whole run spans 5.25
  // hours and still holds, as each spot is measured against its neighbour and not against the
  // latest.
  const park = [10, 12.5, 15.25].map((hour) => spot(hour, 'US-0050 14.285 SSB CQ'));
  const now = 16 * 60 * MINUTE;
  const current = (...more: readonly ReturnType<typeof spot>[]) =>
    currentActivation(deriveSpots([...park, ...more], 'apspot', now), now);
  expect(current()?.spots).toHaveLength(3);
  expect(current(spot(15.5, 'US-0051 14.285 SSB CQ'))?.spots).toHaveLength(1);
  expect(current(spot(15.5, 'US-0050 14.285 SSB QRT'))).toBeNull();
  // A test spot neither moves nor ends the activation, even with another reference and QRT in it.
  expect(current(spot(15.5, 'US-0051 14.285 SSB QRT APTEST'))?.reference).toBe('US-0050');
});

// At 20 seconds, 60,000 - 20,000 leaves 40,000 ms. A spot dated in the future gives 0, or a wrong
// clock could block sending for an hour.
test.each([
  ['has just gone out', 20_000, 40_000],
  ['went out a minute ago', MINUTE, 0],
  ['was dated by a clock that was an hour ahead', -60 * MINUTE, 0],
])('the next spot waits where the last one %s', (_, ageMs, waitMs) => {
  const now = 100 * MINUTE;
  const spot = storedMessage({ direction: 'out', text: '! POTA US-0050 14.285 SSB CQ', createdAt: now - ageMs });
  expect(spotWaitMs(deriveSpots([spot], 'apspot', now), now)).toBe(waitMs);
});

// A spot sent in between doesn't close the list: later rows are still added, but other lines are
// no longer kept as notes, since they may answer the spot. So "No more today" is a note and the
// SUCCESSFULLY line isn't.
test('who else is on the air', () => {
  const lists = deriveSpotLists(
    botTalk(
      '>spots POTA',
      'SPOT 1: n1call | US-0050 | 14285 | SSB',
      'No more today',
      '>! POTA US-0050 14.285 SSB CQ',
      'SUCCESSFULLY SPOTTED FOR N0CALL TO POTA',
      'SPOT 2: N2CALL|US-0051|7.2|',
      'N3CALL | K-7724 | 14057.0 | CW',
    ),
    'apspot',
  );
  const list = latestListFor(lists, 'POTA');
  expect(list?.spots.map(({ callsign, frequency, mode }) => [callsign, frequency, mode])).toEqual([
    ['N1CALL', '14.285', 'SSB'],
    ['N2CALL', '7.2', ''],
    ['N3CALL', '14.057', 'CW'],
  ]);
  expect([list?.notes, latestListFor(lists, 'WWFF')]).toEqual([['No more today'], null]);
  const [sota] = deriveSpotLists(
    botTalk('>/spots/5', '26-Dec-26 10:15z N1CALL/P on W4G/HC-001 14.285MHz SSB'),
    'aprs2sota',
  );
  expect(sota?.spots[0]).toMatchObject({
    callsign: 'N1CALL/P',
    reference: 'W4G/HC-001',
    frequency: '14.285',
    mode: 'SSB',
  });
});

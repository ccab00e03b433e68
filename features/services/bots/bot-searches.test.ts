/*
 * Checks how talk with the repeater bot and the weather bot turns into searches with rows, notes
 * and text to copy. The talk is given as lines, with > before those the station sent. A reply
 * belongs to the search before it until another command comes, so the order of the lines matters
 * in each case.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { deriveRepeaterSearches, describeSearch, searchAsText } from './repeater-searches';
import { deriveWxSearches, wxSearchAsText } from './weather-searches';

test('the lines of REPEAT become rows of the search before them', () => {
  const searches = deriveRepeaterSearches(
    botTalk(
      'Hello',
      '>n 3',
      'N0CALL 146.940 -0.600 T100.0 3.2 mi ne',
      'N0CALL 146.940 -0.600 T100.0 3.2 mi ne',
      '443.100 +5.000 toff 12km SSW',
      '>ping',
      'Pong 18:05',
      '>nearest5 +DMR',
      '146.9 -0.600 T100.0 3.2 mi NE',
      'Unable to find location for N1CALL',
      '>n',
    ),
  );
  // The repeated N0CALL line counts once, which leaves two rows. The pong follows another command
  // and belongs to no search. In the second search 146.9 lacks the three decimals of a known row,
  // so that line stays a note.
  expect(searches.map((search) => [describeSearch(search), search.repeaters.length, search.needsBeacon])).toEqual([
    ['3', 2, false],
    ['5 · +DMR', 0, true],
    ['nearest', 0, false],
  ]);
  const [first, second, last] = searches;
  expect(first!.repeaters).toMatchObject([
    { callsign: 'N0CALL', frequency: '146.940', offset: '-0.600', tone: '100.0', distance: '3.2mi', direction: 'NE' },
    { callsign: null, frequency: '443.100', offset: '+5.000', tone: null, distance: '12km', direction: 'SSW' },
  ]);
  expect(searchAsText(second!)).toBe('146.9 -0.600 T100.0 3.2 mi NE\nUnable to find location for N1CALL');
  expect(searchAsText(last!)).toBe('REPEAT nearest — no reply');
});

// Words may come in any order, but the description puts the count first, then the band, then the
// mode. The seven texts at the end make no search at all.
test.each([
  ['Nearest 10 70CM +ECHO', '10 · 70CM · +ECHO'],
  ['n +dmr 1.25m 5', '5 · 1.25m · +dmr'],
  ['n5', '5'],
  ...['n 3 3', 'n 123', 'n 3 440', 'n 2 m', 'n +d-star', 'n 1 2m +echo x', 'nearby'].map((text) => [text, undefined]),
])('"%s" asks REPEAT for %s', (text, expected) => {
  const [search] = deriveRepeaterSearches(botTalk(`>${text}`));
  expect(search && describeSearch(search)).toBe(expected);
});

test('the two lines of a weather station meet, whichever comes first', () => {
  const [first, second, ...others] = deriveWxSearches(
    botTalk(
      '>n 2',
      'N2CALL-13 Wind 270@5 Rain1h 0.00 Rain24h 0.12',
      'n0call 06/14 18:05 2 km n -3.5c 90% 1002hpa',
      'N0CALL Wind 90@0 Rain1h 0.00 Rain24h 0.00',
      'N2CALL-13 06/14 18:00 4.1 mi SW 72.5F 65% 1013.2 mb',
      'N2CALL-13 6/14 18:00 4.1 mi SW 72.5F 65% 1013.2 mb',
      '>n 5 2m',
      'Too many words',
      '>Nearest10',
    ),
  );
  expect(first!.stations).toMatchObject([
    { callsign: 'N2CALL-13', observedAt: '06/14 18:00', distance: '4.1mi', pressure: '1013.2 mb', windSpeed: '5' },
    { callsign: 'N0CALL', temperature: '-3.5', temperatureScale: 'C', pressure: '1002hpa', windDirection: '90' },
  ]);
  // The month has one digit here, so the line isn't of the known form.
  expect(first!.notes).toEqual(['N2CALL-13 6/14 18:00 4.1 mi SW 72.5F 65% 1013.2 mb']);
  // Two lines for each of the two stations, and the one note.
  expect(wxSearchAsText(first!).split('\n')).toHaveLength(5);
  // "n 5 2m" is no weather search, so the next one is Nearest10, and "Too many words" belongs to
  // neither.
  expect(second!.count).toBe('10');
  expect(wxSearchAsText(second!)).toBe('WXNOW — no reply');
  expect(others).toEqual([]);
});

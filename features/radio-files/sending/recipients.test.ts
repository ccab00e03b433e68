/*
 * Checks the order and the limits of suggestRecipients on made-up threads and stations. The first
 * test covers which entries drop out and how the radio changes the list, the second how a peer
 * without an SSID turns into a station that was heard. The two factories fill in defaults, so a
 * test names only what it varies.
 */
import { expect, test } from 'vitest';
import { suggestRecipients } from './recipients';

const thread = (peer: string, lastActivityAt: number, more = {}) => {
  return { kind: 'direct', peer, lastActivityAt, archivedAt: null, ...more } as const;
};
const station = (callsign: string, lastHeardAt: number, more = {}) => {
  return { callsign, lastHeardAt, heardOn: ['vhf'], heardRF: true, lastTocall: 'APRS', ...more };
};

test('a file is offered to the latest correspondents and to who is in reach, first those that can take it', () => {
  // The own callsign, the archived thread and the service drop out. Of the five left, Q1OLD has
  // the oldest activity and falls to the limit of four.
  const threads = [
    thread('Q1OLD', 1),
    thread('Q1OWN-7', 9),
    thread('q1new', 8),
    thread('Q1ARC', 7, { archivedAt: 7 }),
    thread('Q1MID', 6),
    thread('WXBOT', 5, { kind: 'service' }),
    thread('Q1FOU', 4),
    thread('Q1LAS', 3),
  ];
  const stations = [
    station('Q1NEW', 90),
    station('Q2AAA', 80),
    station('Q2UHF', 70, { heardOn: ['uhf'] }),
    station('Q2ALL', 60, { heardOn: [] }),
    station('Q2NET', 50, { heardOn: [], heardRF: false }),
    station('Q2APP', 20, { lastTocall: 'aphvxl' }),
    station('Q2FON', 10, { lastTocall: 'RUDOZU' }),
    station('Q2END', 5),
  ];
  const known = { threads, stations, own: ' q1own-7' };
  const spokenTo = ['Q1NEW', 'Q1MID', 'Q1FOU', 'Q1LAS'];
  // Q2APP and Q2FON lead by their tocalls though they were heard late in the order, Q1NEW isn't
  // repeated, and Q2END would be the ninth.
  expect(suggestRecipients({ ...known, channelId: 'vhf' })).toEqual([...spokenTo, 'Q2APP', 'Q2FON', 'Q2AAA', 'Q2ALL']);
  // Without a radio no heardOn entry can match, so only a station with an empty heardOn that was
  // heard by RF remains.
  expect(suggestRecipients({ ...known, channelId: null })).toEqual([...spokenTo, 'Q2ALL']);
});

test('an operator who was written to is offered by the station that hears the radio', () => {
  const known = { threads: [thread('Q1ABC', 2), thread('Q1DEF', 1)], channelId: 'vhf', own: 'Q1OWN' };
  const stations = [station('Q1ABC-9', 5), station('Q1ABC-7', 4), station('Q1DEF-1', 3), station('Q1DEF', 2)];
  // Q1ABC itself wasn't heard, so its latest station Q1ABC-9 stands in; Q1DEF was heard and stays,
  // though Q1DEF-1 is more recent.
  expect(suggestRecipients({ ...known, stations })).toEqual(['Q1ABC-9', 'Q1DEF', 'Q1ABC-7', 'Q1DEF-1']);
});

/*
 * Checks which lookup a reply ends up with, how its lines are ordered, and how the finished text
 * is split into fields. In the talk given to botTalk, a line that begins with ">" is sent by the
 * station and the others are replies.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { deriveWhoisLookups, lastLookupFor, lookupAsText, parseWhoisAnswer } from './whois-lookups';

test('replies go to the lookup before them, without the callsign that they begin with', () => {
  const lookups = deriveWhoisLookups(
    botTalk(
      'Welcome',
      '>n0call',
      'N0CALL: E/Sample Name/CA/United States',
      '>?',
      'Send a callsign',
      '>F   n0call',
      'N0CALL: Sample Name',
      'Anytown CA USA',
      'N0CALL: Sample Name',
      '>k1a',
      'K1ABC not found',
      '>N0CALL-15',
      '>f n0cal',
    ),
  );
  // "K1ABC not found" does not count as beginning with K1A, because a letter follows. It goes
  // there only as the latest lookup, and so keeps its full text.
  expect(lookups.map(({ callsign, full, answer, notFound }) => [callsign, full, answer, notFound])).toEqual([
    ['N0CALL', false, 'E/Sample Name/CA/United States\nSend a callsign', false],
    ['N0CALL', true, 'Sample Name\nAnytown CA USA', false],
    ['K1A', false, 'K1ABC not found', true],
    ['N0CALL-15', false, null, false],
    ['N0CAL', true, null, false],
  ]);
  // The later of the two N0CALL lookups, found despite spaces and small letters; N0CALL-15 is
  // another callsign.
  expect(lastLookupFor(lookups, ' n0call ')).toBe(lookups[1]);
  expect(lookupAsText(lookups[0]!)).toBe('N0CALL: E/Sample Name/CA/United States\nSend a callsign');
  expect(lookupAsText(lookups[4]!)).toBe('N0CAL (full) — no reply');
});

test('an answer that comes after the next question stays with its own callsign', () => {
  // The line that names N1ABC also makes it the current lookup, so the unnamed address after it
  // follows there, not to N2ABC.
  const lookups = deriveWhoisLookups(
    botTalk('>f N1ABC', '>f N2ABC', 'N1ABC: Sam Sample', 'Anytown CA USA', 'N2ABC: Alex Other'),
  );
  expect(lookups.map(({ answer }) => answer)).toEqual(['Sam Sample\nAnytown CA USA', 'Alex Other']);
});

test('an answer stands in its order, also when its first line had to be repeated', () => {
  const answer = ['N1ABC: Sam Sample/G', '12 High St', 'Anytown CA USA'];
  // Puts the callsign before the lines that lack it; the lookahead spares the first.
  const everyLineNamed = answer.map((line) => line.replace(/^(?!N1ABC)/, 'N1ABC: '));
  // In the third order the named line comes last and still has to lead the answer.
  for (const lines of [answer, everyLineNamed, [...answer.slice(1), answer[0]!]]) {
    const [lookup] = deriveWhoisLookups(botTalk('>f N1ABC', ...lines));
    expect(lookup!.answer).toBe('Sam Sample/G\n12 High St\nAnytown CA USA');
  }
});

// One line, several lines and mixed pieces take different ways through the parser. "12 High St /
// Germany" has a street where a name would be, so its parts stay unlabelled.
test.each([
  ['E/Sample Name/CA/United States', 'Name: Sample Name|Licence: Amateur Extra (E)|State: CA|Country: United States'],
  ['Sample Name / Germany', 'Name: Sample Name|Country: Germany'],
  ['Sample Name/E', 'Name: Sample Name|Licence: Amateur Extra (E)'],
  ['12 High St / Germany', '12 High St|Germany'],
  [
    'Sample Name/g\n12 High St\nAnytown CA USA\nSpringfield',
    'Name: Sample Name|Licence: General (G)|Address: 12 High St|City: Anytown|State: CA|Country: USA|Location: Springfield',
  ],
  [
    'Sample Name\n100 SW Main St\nNew Town OR USA',
    'Name: Sample Name|Address: 100 SW Main St|City: New Town|State: OR|Country: USA',
  ],
  [
    'Sample Name\n100 MAIN ST APT 4\nNew Town OR USA',
    'Name: Sample Name|Address: 100 MAIN ST APT 4|City: New Town|State: OR|Country: USA',
  ],
  [
    'N0CALL: Sample Name, FN31pr, 12345, General, K1AB',
    'Callsign: N0CALL|Sample Name|Grid: FN31pr|ZIP: 12345|Licence: General|Callsign: K1AB',
  ],
  ['LICENSE CLASS: General', 'License class: General'],
])('reads %j', (answer, expected) => {
  // A field without a label is written as its bare value, so a wrongly given label fails the
  // comparison too.
  const fields = parseWhoisAnswer(answer).map(({ label, value }) => (label === null ? value : `${label}: ${value}`));
  expect(fields.join('|')).toBe(expected);
});

/*
 * Checks how alerts are read from an answer and how their text and links are shown. Each entry
 * starts from the sound alert in valid with one or more members replaced, so a result can be
 * traced to that change. Parsing comes from the alerts module, colours, segments and link
 * addresses from the module for their look.
 */
import { expect, test } from 'vitest';
import { alertColor, alertLinkUrl, alertSegments } from './alert-look';
import { alertKey, alertText, parseAlerts, type ServiceAlert } from './service-alerts';

const valid = { id: 7, rev: 2, place: 'service:winlink', text: ' Down ', color: 'teal', icon: 'No!' };

function read(entry: object): ServiceAlert | undefined {
  return parseAlerts({ alerts: [{ ...valid, ...entry }] })?.[0];
}

test('an alert is read with its translations and names', () => {
  // Only two translations survive: EN fails the pattern for language tags, 701 characters exceed
  // the limit of 700, and 5 is no text.
  const texts = { de: ' Aus ', 'pt-BR': 'Fora', EN: 'x', fr: '', it: 'x'.repeat(701), ja: 5 };
  const alert = read({ texts })!;
  // The icon "No!" has a capital and a mark that names may not have, so the default takes its
  // place and the alert stays.
  expect(alert).toEqual({ ...valid, text: 'Down', texts: { de: 'Aus', 'pt-BR': 'Fora' }, icon: 'warning' });
  expect(['de', 'pt-BR', 'fr'].map((language) => alertText(alert, language))).toEqual(['Aus', 'Fora', 'Down']);
  expect(alertColor(alert.color)).toEqual(alertColor('amber'));
});

test.each([
  { rev: 0 },
  { id: 1.5 },
  { id: '7' },
  { place: 'Service:winlink' },
  { place: 'service:' },
  { text: 'x'.repeat(501) },
  { text: ' ' },
])('an alert with %j is left out', (fault) => expect(read(fault)).toBeUndefined());

test('the first 20 sound alerts count, each id once', () => {
  const alerts = [
    { id: 0 },
    { ...valid, id: 1, rev: 9 },
    ...Array.from({ length: 30 }, (_, i) => ({ ...valid, id: i + 1 })),
  ];
  // The entry with id 0 is dropped without using up a place. Id 1 comes twice, and the first one
  // wins with its revision 9, hence "1.9" before "2.2".
  const keys = parseAlerts({ alerts })?.map(alertKey);
  expect(keys).toHaveLength(20);
  expect(keys?.slice(0, 2)).toEqual(['1.9', '2.2']);
});

test.each<[string, [string, string | null][]]>([
  ['', []],
  [
    'See https://a.example/x?y=1.',
    [
      ['See ', null],
      ['https://a.example/x?y=1', 'https://a.example/x?y=1'],
      ['.', null],
    ],
  ],
  [
    '[Status](https://a.example:8080) now',
    [
      ['Status', 'https://a.example:8080'],
      [' now', null],
    ],
  ],
  [
    '[Status](http://a.example) https://nowhere! (https://b.example)',
    [
      ['[Status](http://a.example) https://nowhere! (', null],
      ['https://b.example', 'https://b.example'],
      [')', null],
    ],
  ],
])('links in "%s"', (text, segments) => {
  expect(alertSegments(text).map(({ text, url }) => [text, url])).toEqual(segments);
});

/**
 * The plus sign of version 1.0+2 must arrive as %2B, because a bare plus in a query is commonly
 * read as a space.
 */
const campaign =
  'mtm_campaign=in-app&mtm_source=quilvane&mtm_medium=app&mtm_content=alert-7-service-winlink&mtm_kwd=v1.0%2B2';

test.each([
  ['https://quilvane.org', `https://quilvane.org?${campaign}`],
  ['HTTPS://docs.Quilvane.org/a?b=1#c', `HTTPS://docs.Quilvane.org/a?b=1&${campaign}#c`],
  ['https://quilvane.org/?utm_source=x', 'https://quilvane.org/?utm_source=x'],
  ['https://notquilvane.org/', 'https://notquilvane.org/'],
  ['https://evil.example/quilvane.org', 'https://evil.example/quilvane.org'],
])('a link to %s opens %s', (address, opened) => {
  expect(alertLinkUrl(address, read({})!, '1.0+2', ['quilvane.org'])).toBe(opened);
});

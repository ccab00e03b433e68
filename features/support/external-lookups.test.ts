/*
 * Checks which addresses a name leads to and where the referral goes in a link. The sites are made
 * up here and passed in, so the results do not hang on the build settings.
 */
import { expect, test } from 'vitest';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { t } from '../../foundation/locale/language';
import { externalLookups, type LookupKind, type LookupSite, withReferral } from './external-lookups';

/**
 * The first site has no page for objects and takes callsigns only; the second takes any name.
 */
const SITES: readonly LookupSite[] = [
  { id: 'qrz', name: 'Calls', station: 'https://calls.example/{base}', object: null, callsignsOnly: true },
  {
    id: 'other',
    name: 'Map',
    station: 'https://map.example/s/{call}',
    object: 'https://map.example/o/{call}',
    callsignsOnly: false,
  },
];

// "{base}" loses the "-9" and is put in capitals, while "{call}" is only trimmed. BEACON does not
// pass as a callsign, so the first site is left out.
test.each<[string, LookupKind, string[]]>([
  [' n0call-9 ', 'station', ['https://calls.example/N0CALL', 'https://map.example/s/n0call-9']],
  ['N0CALL', 'object', ['https://map.example/o/N0CALL']],
  ["A & B's $&", 'object', ["https://map.example/o/A%20%26%20B's%20%24%26"]],
  ['BEACON', 'station', ['https://map.example/s/BEACON']],
  ['  ', 'station', []],
])('"%s" as %s is looked up at %s', (target, kind, urls) => {
  expect(externalLookups(target, t as Translate, SITES, kind).map(({ url }) => url)).toEqual(urls);
});

const REFERRAL = 'utm_source=quilvane&utm_campaign=quilvane';

// The referral goes before the "#", and a "?" after it starts no query. A trailing "?" or "&" gets
// no second joiner. utm_medium alone does not count as a referral, but mtm_campaign does.
test.each([
  ['https://a.example/x', `https://a.example/x?${REFERRAL}`],
  ['https://a.example/x?', `https://a.example/x?${REFERRAL}`],
  ['https://a.example/x?a=1&', `https://a.example/x?a=1&${REFERRAL}`],
  ['https://a.example/x?a=1#part?b', `https://a.example/x?a=1&${REFERRAL}#part?b`],
  ['https://a.example/x#part', `https://a.example/x?${REFERRAL}#part`],
  ['https://a.example/x?utm_medium=app', `https://a.example/x?utm_medium=app&${REFERRAL}`],
  ['https://a.example/x?a=1&mtm_campaign=b', 'https://a.example/x?a=1&mtm_campaign=b'],
])('the link %s opens %s', (link, opened) => {
  expect(withReferral(link)).toBe(opened);
});

/*
 * Checks how texts are filled in and put into plural forms, how a language is chosen from device
 * tags and stored settings, and how a change reaches subscribers. The current language is module
 * state that these tests share, so each one is followed by a return to English.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { CatalogEntry } from '../../i18n/catalog';
import {
  applyLanguageSetting,
  asLanguageSetting,
  formatMessage,
  getLanguage,
  matchLanguage,
  notePageLanguage,
  setLanguage,
  subscribeLanguage,
  t,
  translate,
} from './language';

afterEach(() => setLanguage('en'));

const parts = { one: '{count} part', other: '{count} parts' };

// A count of 1.5 is singular in Brazilian Portuguese since 1.5 < 2, while the string '1' takes the
// plural because only numbers choose a form. Inserted values are not scanned again, so a "{peer}"
// inside one stays as it is.
test.each<[string, CatalogEntry, Record<string, string | number> | undefined, string]>([
  ['en', parts, { count: 1 }, '1 part'],
  ['en', parts, { count: -1 }, '-1 part'],
  ['en', parts, { count: 0 }, '0 parts'],
  ['fr', parts, { count: 0 }, '0 part'],
  ['pt-BR', parts, { count: 1.5 }, '1.5 part'],
  ['ja', parts, { count: 1 }, '1 parts'],
  ['en', parts, { count: '1' }, '1 parts'],
  ['en', parts, undefined, '{count} parts'],
  ['en', 'Message {peer} from {who}', { who: 'DL1ABC' }, 'Message {peer} from DL1ABC'],
  ['en', '“{text}” to {peer}', { text: '$& {peer} $1', peer: 'K1$$' }, '“$& {peer} $1” to K1$$'],
  ['en', 'Nothing heard about {name}.', { name: 'Q1\u202eabc' }, 'Nothing heard about Q1abc.'],
])('%s: %j with %j', (language, entry, params, text) => {
  expect(formatMessage(entry, language, params)).toBe(text);
});

test.each([
  [['zh-CN', 'de-AT'], 'de'],
  [[' PT_pt '], 'pt-BR'],
  [['pt'], 'pt-BR'],
  [['', 'zh-CN'], 'en'],
  [['constructor'], 'en'],
])('a device set to %j reads %s', (tags, code) => expect(matchLanguage(tags)).toBe(code));

test('a change of language reaches every listener once, and nothing but a known code is a change', () => {
  const heard: string[] = [];
  const stop = subscribeLanguage(() => heard.push(getLanguage()));
  // The second 'de' changes nothing, 'xx' is unknown, and 'PT-BR' fails because codes are compared
  // with their case. One call is left to hear.
  for (const code of ['de', 'de', 'xx', 'PT-BR']) setLanguage(code);
  stop();
  setLanguage('tr');
  expect(heard).toEqual(['de']);
  expect([t('compass.e'), translate('xx', 'compass.e')]).toEqual(['D', 'E']);
});

test('a setting that is none follows the device', () => {
  expect([asLanguageSetting('PT-BR'), asLanguageSetting(7), asLanguageSetting('system')]).toEqual([
    null,
    null,
    'system',
  ]);
  void applyLanguageSetting('ja');
  // Read without awaiting: the function runs through to setLanguage without a pause when the
  // catalogs have nothing to fetch.
  expect(getLanguage()).toBe('ja');
  process.env.LANGUAGE = 'fr_CA:en';
  // 'PT-BR' is no setting, so the device decides, and 'fr_CA' is cut to its base 'fr'.
  void applyLanguageSetting('PT-BR');
  expect(getLanguage()).toBe('fr');
});

test.each([
  ['C.UTF-8', 'system', 'fr'],
  ['en_GB.UTF-8', 'system', 'fr'],
  ['de_AT.UTF-8', 'system', 'de'],
  ['C.UTF-8', 'ja', 'ja'],
])(
  'with the locale %s and the setting "%s", a station that is opened in French speaks %s',
  async (locale, setting, code) => {
    for (const [name, value] of Object.entries({ LANGUAGE: '', LC_ALL: '', LC_MESSAGES: '', LANG: locale }))
      vi.stubEnv(name, value);
    await applyLanguageSetting(setting);
    // The page's language counts only where the device comes out as 'en'. So 'C' and 'en_GB' give
    // way to 'fr', 'de_AT' keeps 'de', and the explicit 'ja' wins over both.
    await notePageLanguage('fr');
    expect(getLanguage()).toBe(code);
    vi.unstubAllEnvs();
  },
);

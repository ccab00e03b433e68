import type { CatalogEntry, LanguageCode, MessageKey } from '../../i18n/catalog';
import { catalogs } from '../../i18n/catalogs';
import { en } from '../../i18n/en';
import { localeFacts } from '../../native/locale';
import { noteApp } from '../logs/app-log';
import { TURNS_TEXT } from '../plain-file-name';
import { Published } from '../state/published';
import { loadState, saveState } from '../state/state-file';

export type { LanguageCode };
export type LanguageSetting = LanguageCode | 'system';

/** The values of a text's placeholders. `count` also picks the form of a plural pair. */
export type MessageParams = Readonly<Record<string, string | number>>;

/** Every language with its names, in the order in which choices list them. */
export const LANGUAGE_NAMES: Readonly<Record<LanguageCode, { readonly native: string; readonly english: string }>> = {
  en: { native: 'English', english: 'English' },
  de: { native: 'Deutsch', english: 'German' },
  es: { native: 'Español', english: 'Spanish' },
  fr: { native: 'Français', english: 'French' },
  it: { native: 'Italiano', english: 'Italian' },
  ja: { native: '日本語', english: 'Japanese' },
  'pt-BR': { native: 'Português (Brasil)', english: 'Portuguese (Brazil)' },
  tr: { native: 'Türkçe', english: 'Turkish' },
  ms: { native: 'Bahasa Melayu', english: 'Malay' },
};

export const LANGUAGE_CODES = Object.keys(LANGUAGE_NAMES) as readonly LanguageCode[];

const current = new Published<LanguageCode>('en');
/** What was last asked for; on a page its texts may still be on their way. */
let wanted = current.get();
let lastSetting: unknown;
/** On a desktop host, the language of the page that was opened last. */
const PAGE_FILE = 'page-language.json';

export const getLanguage = current.get;
export const subscribeLanguage = current.subscribe;

export function setLanguage(code: string): void {
  if (isLanguageCode(code)) current.set(code);
}

/** The text of a key in the current language. Screens use `useT`, which also redraws them when the language changes. */
export function t(key: MessageKey, params?: MessageParams): string {
  return translate(current.get(), key, params);
}

export function translate(language: string, key: MessageKey, params?: MessageParams): string {
  const known = isLanguageCode(language) ? language : 'en';
  // A key that English lacks too can only come from a key that was put together at run time; it shows where to look.
  const entry: CatalogEntry = catalogs.get(known)?.texts[key] ?? en[key] ?? key;
  return formatMessage(entry, known, params);
}

/** What a service says in English, in another language. One of the operator's own may say what nobody has translated. */
export function serviceText(language: LanguageCode, english: string): string {
  const texts = catalogs.get(language)?.services ?? {};
  return Object.hasOwn(texts, english) ? (texts[english] ?? english) : english;
}

export function formatMessage(entry: CatalogEntry, language: string, params?: MessageParams): string {
  const text = typeof entry === 'string' ? entry : entry[formFor(language, params?.count)];
  if (!params) return text;
  // One pass and a function: what came over the air may hold "$&" or "{peer}" and has to come out as it was sent. But a
  // mark that turns the reading direction would turn the rest of our sentence.
  const shown = (placeholder: string, name: string) => String(params[name] ?? placeholder).replace(TURNS_TEXT, '');
  return text.replace(/\{(\w+)\}/g, shown);
}

export function pluralForm(language: string, n: number): 'one' | 'other' {
  const amount = Math.abs(n);
  switch (language) {
    case 'ja':
    case 'ms':
      return 'other';
    case 'fr':
    case 'pt-BR':
      return amount < 2 ? 'one' : 'other';
    default:
      return amount === 1 ? 'one' : 'other';
  }
}

/** The app's language for locale tags in order of preference. */
export function matchLanguage(tags: readonly string[]): LanguageCode {
  for (const tag of tags) {
    const base = tag.trim().toLowerCase().replaceAll('_', '-').split('-')[0] ?? '';
    if (base === 'pt') return 'pt-BR';
    if (isLanguageCode(base)) return base;
  }
  return 'en';
}

export function resolveLanguage(setting: LanguageSetting, tags: readonly string[]): LanguageCode {
  return setting === 'system' ? matchLanguage(tags) : setting;
}

export function asLanguageSetting(value: unknown): LanguageSetting | null {
  return value === 'system' || isLanguageCode(value) ? value : null;
}

/** Turkish section labels are shown as they are written, all others in capitals. */
export function labelCase(language: string): 'none' | 'uppercase' {
  return language === 'tr' ? 'none' : 'uppercase';
}

export function deviceLanguage(): LanguageCode {
  const own = matchLanguage(deviceTags());
  // A computer without a screen speaks English, or no language, because nobody was ever asked for another one.
  return own === 'en' ? (loadState(PAGE_FILE, asLanguageCode) ?? own) : own;
}

/** Lets the station of a desktop host speak as the page that somebody has opened, where its own computer can't tell. */
export async function notePageLanguage(language: LanguageCode): Promise<void> {
  saveState(PAGE_FILE, language);
  await applyLanguageSetting(lastSetting);
}

export function languageName(code: LanguageCode): string {
  return LANGUAGE_NAMES[code].native;
}

/**
 * Follows the stored language choice; whatever is no choice counts as "system". The language changes at once where its
 * texts are at hand, and otherwise as soon as they are: answers then.
 */
export async function applyLanguageSetting(setting: unknown): Promise<void> {
  lastSetting = setting;
  const language = resolveLanguage(asLanguageSetting(setting) ?? 'system', [deviceLanguage()]);
  wanted = language;
  try {
    const fetching = catalogs.fetch(language);
    if (fetching) await fetching;
  } catch (error) {
    noteApp('app', `The texts in ${LANGUAGE_NAMES[language].english} could not be loaded: ${String(error)}`);
    return;
  }
  if (wanted === language) setLanguage(language);
}

function deviceTags(): readonly string[] {
  try {
    return localeFacts.preferredLanguages();
  } catch {
    return [];
  }
}

function formFor(language: string, count: string | number | undefined): 'one' | 'other' {
  return typeof count === 'number' ? pluralForm(language, count) : 'other';
}

function asLanguageCode(value: unknown): LanguageCode | null {
  return isLanguageCode(value) ? value : null;
}

function isLanguageCode(value: unknown): value is LanguageCode {
  return typeof value === 'string' && Object.hasOwn(LANGUAGE_NAMES, value);
}

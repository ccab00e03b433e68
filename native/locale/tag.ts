import type { PreferredLocale } from './api';

/** What a language tag says by itself; null for a text that is none. */
export function localeOfTag(tag: string): PreferredLocale | null {
  try {
    return { tag, region: new Intl.Locale(tag).region ?? null };
  } catch {
    return null;
  }
}

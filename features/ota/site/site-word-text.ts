/*
 * Translates a site word into a sentence and a flag that marks problems. The hook fetches the
 * translator once and returns a plain function, which may be called in loops where a hook may not.
 */
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { SiteWord } from '../hosting/own-op';

interface SiteWordText {
  readonly text: string;
  readonly isProblem: boolean;
}

/** What the site's logbook says about a contact, for people to read. */
export function useSiteWordText(): (word: SiteWord | null) => SiteWordText | null {
  const t = useT();
  return (word) => {
    switch (word?.kind) {
      case 'logged': {
        const { points } = word;
        const text = points === null ? t('ota.contacts.loggedNoPoints') : t('ota.contacts.logged', { points });
        return { text, isProblem: false };
      }
      case 'pending':
        return { text: t('ota.contacts.sitePending'), isProblem: false };
      case 'missing': {
        // Only this kind is a problem; its text tells how long ago the contact was sent.
        const key = word.overInternet ? 'ota.contacts.siteMissingIs' : 'ota.contacts.siteMissing';
        return { text: t(key, { age: relativeAgePhrase(word.sentAt) }), isProblem: true };
      }
      // A null word has no kind and ends here too.
      default:
        return null;
    }
  };
}

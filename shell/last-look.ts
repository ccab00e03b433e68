import { getLanguage, subscribeLanguage } from '../foundation/locale/language';
import { getThemeMode, setThemeMode, subscribeThemeMode } from '../foundation/theme-mode';

/** The page's document looks here too, before any script has loaded. Small files would come too late for it. */
const ITEM = 'quilvane.appearance';
const LANGUAGE_ITEM = 'quilvane.language';

/** Draws a page light or dark as it was last, since the station's configuration only comes after the first picture. */
export function lookAsLast(): void {
  try {
    const last = localStorage.getItem(ITEM);
    if (last === 'light' || last === 'dark') setThemeMode(last);
  } catch {
    // This browser lends no storage: the page begins like the system.
  }
  subscribeThemeMode(() => keep(ITEM, getThemeMode()));
  subscribeLanguage(() => keep(LANGUAGE_ITEM, getLanguage()));
}

function keep(item: string, value: string): void {
  try {
    localStorage.setItem(item, value);
  } catch {
    // No storage, or a full one. The next page begins as this one did.
  }
}

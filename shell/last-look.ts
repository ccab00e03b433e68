import { getThemeMode, setThemeMode, subscribeThemeMode } from '../foundation/theme-mode';

/** The page's document looks here too, before any script has loaded. Small files would come too late for it. */
const ITEM = 'quilvane.appearance';

/** Draws a page light or dark as it was last, since the station's configuration only comes after the first picture. */
export function lookAsLast(): void {
  try {
    const last = localStorage.getItem(ITEM);
    if (last === 'light' || last === 'dark') setThemeMode(last);
  } catch {
    // This browser lends no storage: the page begins like the system.
  }
  subscribeThemeMode(() => {
    try {
      localStorage.setItem(ITEM, getThemeMode());
    } catch {
      // No storage, or a full one. The next page begins as this one did.
    }
  });
}

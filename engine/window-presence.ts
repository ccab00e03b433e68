import { type LanguageCode, notePageLanguage } from '../foundation/locale/language';
import { appFront } from '../native/app-front';

/** What a window of the desktop host says about itself. Elsewhere the platform knows. */
export interface WindowPresence {
  setInFront(inFront: boolean, hasFocus: boolean): Promise<void>;
  /** Said once, when it opens. Of two that differ, each would else take the language back whenever it comes back. */
  notePageLanguage(language: LanguageCode): Promise<void>;
}

/** The windows that are in front, and whether each has the focus; while there is one, the app is in front. */
const windowsInFront = new Map<AbortSignal, boolean>();

/** Whether the operator works in this window. Where the windows say nothing about themselves, there is one. */
export function isWindowInUse(gone: AbortSignal): boolean {
  return windowsInFront.size === 0 || windowsInFront.get(gone) === true;
}

export function windowPresence(gone: AbortSignal): WindowPresence {
  const setInFront = async (inFront: boolean, hasFocus: boolean) => {
    if (inFront && !gone.aborted) windowsInFront.set(gone, hasFocus);
    else windowsInFront.delete(gone);
    appFront.hostSays(windowsInFront.size > 0, [...windowsInFront.values()].includes(true));
  };
  gone.addEventListener('abort', () => void setInFront(false, false));
  return { setInFront, notePageLanguage };
}

import { appFront } from '../native/app-front';

/** What a window of the desktop host says about itself. Elsewhere the platform knows. */
export interface WindowPresence {
  setInFront(inFront: boolean): Promise<void>;
}

/** The windows that are in front; while there is one, the app is. */
const windowsInFront = new Set<AbortSignal>();

export function windowPresence(gone: AbortSignal): WindowPresence {
  const setInFront = async (inFront: boolean) => {
    if (inFront && !gone.aborted) windowsInFront.add(gone);
    else windowsInFront.delete(gone);
    appFront.hostSays(windowsInFront.size > 0);
  };
  gone.addEventListener('abort', () => void setInFront(false));
  return { setInFront };
}

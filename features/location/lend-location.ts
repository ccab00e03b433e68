import { detached } from '../../foundation/detached';
import { appFront } from '../../native/app-front';
import { platformLocation } from '../../native/location';
import type { Attachment } from '../../seam/attach';
import { lentBrowser } from './lent-browsers';
import type { LocationService } from './location-service';

/** Lets the desktop host ask this window's browser where they both are. */
export function lendLocation({
  services,
  link,
}: Attachment<{ readonly location: Pick<LocationService, 'lendBrowser'> }>): void {
  if (!platformLocation) return;
  const browser = lentBrowser(platformLocation);
  const lend = () => detached('window.location', services.location.lendBrowser(browser, appFront.isInFront()));
  lend();
  appFront.watch(lend);
  // A station that was started again knows nothing of its windows.
  link.subscribe(() => {
    if (link.get().kind === 'attached') lend();
  });
}

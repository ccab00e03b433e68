import { API_BASE_URL } from '../foundation/build-settings';
import { isDesktop } from '../foundation/desktop';
import { installDesktopFetch } from '../foundation/desktop-fetch';
import { beginReporting } from '../foundation/reports/reporting';
import { hostBridge } from './host-bridge';
import { allowEveryLetterInAddresses } from './letters-in-addresses';
import { installPageGuards } from './page-guards';
import { reachHost } from './reach-station';

/** What the app's modules expect to find around them. Imported before any of them. */
if (isDesktop()) {
  globalThis.__APRS_BRIDGE__ = hostBridge;
  // The window attaches while the rest of the app loads.
  void reachHost();
}
installDesktopFetch(API_BASE_URL);
beginReporting();
installPageGuards();
allowEveryLetterInAddresses();

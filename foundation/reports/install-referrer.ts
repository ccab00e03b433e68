import { appFacts } from '../../native/app-facts';
import { API_BASE_URL } from '../build-settings';
import { askBackEnd } from '../remote/back-end';
import { timeOfDay } from '../time/timing';

/** The store's settings, as far as they are needed here. */
interface ReferrerSettings {
  get(key: string): Promise<string | undefined>;
  set(key: string, value: string, time: number): Promise<unknown>;
}

export const INSTALL_REFERRER_KEY = 'install.referrerReported';

/**
 * Tells the back-end, once per install, which link or campaign led to it. Whatever can't be delivered now is tried again
 * at the next start.
 */
export async function reportInstallReferrer(settings: ReferrerSettings, base = API_BASE_URL): Promise<void> {
  try {
    if ((await settings.get(INSTALL_REFERRER_KEY)) !== undefined) return;
    const referrer = await appFacts.installReferrer().catch(() => null);
    if (hasReportableReferrer(referrer)) {
      const json = { referrer, appVersion: appFacts.appVersion };
      const { status } = await askBackEnd('/api/install-referrer', { json, base });
      if (referrerReportOutcome(status) === 'retry') return;
    }
    await settings.set(INSTALL_REFERRER_KEY, '1', timeOfDay());
  } catch {
    // No store, no network or no back-end: the next start comes here again.
  }
}

export function hasReportableReferrer(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

export function referrerReportOutcome(status: number): 'retry' | 'done' {
  return status >= 500 ? 'retry' : 'done';
}

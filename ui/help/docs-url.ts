import { DOCS_BASE_URL } from '../../foundation/build-settings';
import { campaignQuery } from '../../foundation/reports/campaign';
import { appFacts } from '../../native/app-facts';

export function appVersion(): string {
  return appFacts.appVersion ?? 'unknown';
}

/** A page of the documentation, optionally with "#" and an anchor. The place tells the site where the link stood. */
export function docsUrl(page: string, placement: string, version: string, base = DOCS_BASE_URL): string {
  const [path = '', ...rest] = page.split('#');
  const anchor = rest.length > 0 ? `#${encodeURIComponent(rest.join('#'))}` : '';
  return `${base}/docs/${encodeURIComponent(path)}?${campaignQuery(placement, version)}${anchor}`;
}

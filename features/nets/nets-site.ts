import { NETS_SITE } from '../../foundation/build-settings';
import { campaignQuery } from '../../foundation/reports/campaign';

/** Scheme, host and port of an address that names nothing else; null for any other text. */
export function siteOrigin(text: unknown): string | null {
  const parts =
    typeof text === 'string' && /^(https?):\/\/([a-z0-9](?:[a-z0-9.-]*[a-z0-9])?)(:\d{1,5})?\/?$/i.exec(text.trim());
  if (!parts) return null;
  const [, scheme = '', host = '', port = ''] = parts;
  if (host.length > 253 || host.includes('..') || Number(port.slice(1)) > 65_535) return null;
  const origin = `${scheme}://${host}`.toLowerCase();
  return isItself(origin) ? origin + port : null;
}

/** A browser reads some hosts as others: "0x7f.1" is this machine. */
function isItself(origin: string): boolean {
  try {
    return new URL(origin).href === `${origin}/`;
  } catch {
    return false;
  }
}

/** The site that a directory's links lead to. The list of nets may not send people to another host than it came from. */
export function linkSite(listedSite: unknown, listSource: unknown, ownSite = NETS_SITE): string | null {
  const site = siteOrigin(listedSite);
  const source = siteOrigin(listSource);
  if (site === null || site === siteOrigin(ownSite)) return site ?? source;
  if (source === null || hostOf(site) !== hostOf(source)) return source;
  return source.startsWith('https:') && !site.startsWith('https:') ? source : site;
}

function hostOf(origin: string): string {
  return new URL(origin).hostname;
}

/** Where on the site a link stands, for its usage statistics. */
export type NetsSitePlace = 'net-view' | 'net-roster' | 'nets-list';

/** A page of the site; null in a build that knows no site, while no list has named one. */
export function netsSiteUrl(origin: string | null, path: string, place: NetsSitePlace, version: string): string | null {
  const site = siteOrigin(origin) ?? siteOrigin(NETS_SITE);
  const page = /^\/(?!\/)[A-Za-z0-9/_-]*$/.test(path) ? path : '/';
  return site && `${site}${page}?${campaignQuery(place, version)}`;
}

import { looksLikeCallsign } from '../../core';
import { APRS_LOOKUP_SITE, CALLSIGN_DATABASE } from '../../foundation/build-settings';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { Served, useServed } from '../../foundation/remote/served';
import type { MessageKey } from '../../i18n/catalog';

/** A web site that shows a station or object. Its addresses hold "{call}", the whole name, or "{base}", without SSID. */
export interface LookupSite {
  readonly id: string;
  readonly name: string;
  readonly station: string;
  readonly object: string | null;
  /** It only knows licensed callsigns. */
  readonly callsignsOnly: boolean;
}

export interface LookupLink {
  readonly id: string;
  readonly site: string;
  readonly detail: string | null;
  readonly url: string;
}

export type LookupKind = 'station' | 'object';

const DEFAULT_LOOKUP_SITES: readonly LookupSite[] = [
  ...sitesAt(CALLSIGN_DATABASE, (site) => ({
    id: 'qrz',
    station: `${site}/db/{base}`,
    object: null,
    callsignsOnly: true,
  })),
  ...sitesAt(APRS_LOOKUP_SITE, (site) => ({
    id: 'live-map',
    station: `${site}/station/{call}`,
    object: `${site}/object/{call}`,
    callsignsOnly: false,
  })),
];

export const lookupSites = new Served(DEFAULT_LOOKUP_SITES);

export function useLookupSites(): readonly LookupSite[] {
  return useServed(lookupSites, (sites) => sites);
}

function sitesAt(address: string, describe: (address: string) => Omit<LookupSite, 'name'>): readonly LookupSite[] {
  if (address === '') return [];
  return [{ ...describe(address.replace(/\/+$/, '')), name: siteName(address) }];
}

/** How people call a site: "www" is the name of its machine. */
export function siteName(address: string): string {
  return new URL(address).host.replace(/^www\./, '');
}

const DETAILS: ReadonlyMap<string, MessageKey> = new Map([
  ['qrz', 'station.lookup.qrz'],
  ['live-map', 'station.lookup.live-map'],
  ['packet-history', 'station.lookup.packet-history'],
  ['network-view', 'station.lookup.network-view'],
]);

/** Where the web tells more about a station or object. */
export function externalLookups(
  target: string,
  t: Translate,
  sites: readonly LookupSite[],
  kind: LookupKind = 'station',
): readonly LookupLink[] {
  const call = target.trim();
  if (call === '') return [];
  const base = (call.split('-')[0] ?? '').toUpperCase();
  const isLicensed = kind === 'station' && looksLikeCallsign(base);
  return sites.flatMap(({ id, name, callsignsOnly, ...addresses }) => {
    const address = addresses[kind];
    if (address === null || (callsignsOnly && !isLicensed)) return [];
    const detail = DETAILS.get(id);
    return {
      id,
      site: name,
      detail: detail ? t(detail, { callsign: base }) : null,
      url: address
        .replaceAll('{call}', () => encodeURIComponent(call))
        .replaceAll('{base}', () => encodeURIComponent(base)),
    };
  });
}

const REFERRAL_SOURCE = 'quilvane';

/** Tells a site that its visitor comes from this app, unless the link tells so already. */
export function withReferral(link: string): string {
  if (/[?&](utm_source|utm_campaign|mtm_campaign)=/.test(link)) return link;
  const [, head = '', fragment = ''] = /^([^#]*)(.*)$/s.exec(link) ?? [];
  const joiner = !head.includes('?') ? '?' : /[?&]$/.test(head) ? '' : '&';
  return `${head}${joiner}utm_source=${REFERRAL_SOURCE}&utm_campaign=${REFERRAL_SOURCE}${fragment}`;
}

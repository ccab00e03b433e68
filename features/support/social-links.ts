/*
 * Builds the links that stand in until the back-end's list arrives, and prepares links for
 * display. Addresses keep a {version} placeholder until resolveLinkUrl fills it in, so a stored or
 * served link fits whichever version opens it.
 */
import type { SocialLink } from '../../engine/features/link-lists';
import { COMMUNITY_CHAT, FORUM_ORIGIN, OTHER_APPS_SITE, WEB_SITE } from '../../foundation/build-settings';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { siteName } from './external-lookups';

/**
 * Also the mark by which socialLinkName knows the entry to translate, so a served link needs
 * exactly this text to be translated.
 */
const OTHER_APPS = 'Check out our other apps';

/** Where users find us, until the back-end has told. */
export const DEFAULT_SOCIAL_LINKS: readonly SocialLink[] = [
  ...linksTo(WEB_SITE, (site) => ({ name: siteName(site), url: withCampaign(site, 'in-app') })),
  ...linksTo(FORUM_ORIGIN, (site) => ({ name: siteName(site), url: withCampaign(site, 'in-app') })),
  ...linksTo(COMMUNITY_CHAT, (url) => ({ name: 'Discord', url })),
  ...linksTo(OTHER_APPS_SITE, (site) => ({ name: OTHER_APPS, url: withCampaign(site, 'in-app-cross-promo') })),
];

function linksTo(address: string, describe: (address: string) => SocialLink): readonly SocialLink[] {
  return address === '' ? [] : [describe(address)];
}

function withCampaign(site: string, campaign: string): string {
  const query = `mtm_campaign=${campaign}&mtm_source=quilvane&mtm_medium=app&mtm_content=about&mtm_kwd=v{version}`;
  // Trailing slashes go first, so that the one added here isn't doubled.
  return `${site.replace(/\/+$/, '')}/?${query}`;
}

export function socialLinkName({ name }: SocialLink, t: Translate): string {
  return name === OTHER_APPS ? t('about.otherApps') : name;
}

/** Puts the app's version where the address asks for it. */
export function resolveLinkUrl(address: string, version: string): string {
  // Encoding keeps the query whole: "2.3.0+41" becomes "2.3.0%2B41".
  return address.replaceAll('{version}', () => encodeURIComponent(version));
}

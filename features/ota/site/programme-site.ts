import { ON_THE_AIR_SITE } from '../../../foundation/build-settings';

/** The programme's site without its scheme, as the bot writes it. */
export const SITE_HOST = ON_THE_AIR_SITE.replace(/^https?:\/\//i, '');

/** For patterns: what the site's name looks like in a text. Without a known site there is nothing that looks so. */
export const SITE_PATTERN = SITE_HOST === '' ? '(?!)' : SITE_HOST.replace(/[^\w\s]/g, '\\$&');

const LINK = new RegExp(`\\b(https?://)?${SITE_PATTERN}/\\S+`, 'i');

/** The first link to an op's page. What ends the sentence around it is no part of it. */
export function opLink(text: string): string | null {
  const [found, scheme] = LINK.exec(text) ?? [];
  if (found === undefined) return null;
  const address = found.replace(/[.,]$/, '');
  return scheme === undefined ? `https://${address}` : address;
}

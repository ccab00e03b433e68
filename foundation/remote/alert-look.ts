import { OWN_SITES } from '../build-settings';
import { campaignQuery } from '../reports/campaign';
import type { ServiceAlert } from './service-alerts';

/** Two colours of the theme, by the group and the name they have there. */
interface AlertColors {
  readonly fill: string;
  readonly accent: string;
}

const AMBER: AlertColors = { fill: 'colors.brand200', accent: 'colors.brand500' };

const ALERT_COLORS: ReadonlyMap<string, AlertColors> = new Map([
  ['amber', AMBER],
  ['red', { fill: 'stateColors.failedSubtle', accent: 'stateColors.failed' }],
  ['blue', { fill: 'colors.fieldDest', accent: 'stateColors.sent' }],
  ['green', { fill: 'colors.fieldAddressee', accent: 'stateColors.delivered' }],
  ['purple', { fill: 'colors.fieldMsgId', accent: 'stateColors.rejected' }],
  ['gray', { fill: 'colors.neutral200', accent: 'colors.neutral700' }],
]);

export function alertColor(name: string): AlertColors {
  return ALERT_COLORS.get(name) ?? AMBER;
}

const CIRCLE = 'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18z';
const WARNING = 'M12 3.5 2.5 20h19zM12 10v4.5M12 17.2v.01';

/** Lines on a square of 24 units, to be drawn with round ends. */
const ALERT_ICONS: ReadonlyMap<string, string> = new Map([
  ['warning', WARNING],
  ['problem', `${CIRCLE}M9 9l6 6M15 9l-6 6`],
  ['info', `${CIRCLE}M12 11v5.5M12 7.8v.01`],
  ['fixed', `${CIRCLE}M8 12.3l2.8 2.8L16 9.5`],
  ['news', 'M4 9.5v5h3.5L13 19V5L7.5 9.5zM16 9.3a4 4 0 0 1 0 5.4M18.5 6.5a8 8 0 0 1 0 11'],
  ['clock', `${CIRCLE}M12 7v5l3.5 2`],
  ['none', ''],
]);

export function alertIconPath(name: string): string {
  return ALERT_ICONS.get(name) ?? WARNING;
}

/** A piece of an alert's text; a link where it has an address. */
export interface AlertSegment {
  readonly text: string;
  readonly url: string | null;
}

/** Cuts a text at its links: "[label](address)", or an address by itself. */
export function alertSegments(text: string): AlertSegment[] {
  const segments: AlertSegment[] = [];
  let end = 0;
  const plainUntil = (start: number) => {
    if (start > end) segments.push({ text: text.slice(end, start), url: null });
  };
  for (const match of text.matchAll(/\[([^[\]]+)\]\(([^()\s]+)\)|https:\/\/[^\s<>()[\]]+/g)) {
    const [whole, label, address] = match;
    // The full stop that ends the sentence is not part of an address in it.
    const url = address ?? whole.replace(/[.,;:!?]+$/, '');
    if (!isHttpsAddress(url)) continue;
    plainUntil(match.index);
    segments.push({ text: label ?? url, url });
    end = match.index + (label === undefined ? url.length : whole.length);
  }
  plainUntil(text.length);
  return segments;
}

export function isHttpsAddress(text: string): boolean {
  return /^https:\/\/[a-z0-9-]+(\.[a-z0-9-]+)+(:\d+)?([/?#]\S*)?$/i.test(text);
}

/** What a link of an alert opens. Our own sites learn that the visitor came from this alert. */
export function alertLinkUrl(address: string, alert: ServiceAlert, version: string, ownSites = OWN_SITES): string {
  const host = /^https:\/\/([^/?#:]*)/i.exec(address)?.[1]?.toLowerCase();
  const isOwn = ownSites.some((site) => host === site || host?.endsWith(`.${site}`));
  if (!isOwn || /[?&#](mtm|utm)_/i.test(address)) return address;
  const campaign = campaignQuery(`alert-${alert.id}-${alert.place.replace(':', '-')}`, version);
  const [page = '', ...fragment] = address.split('#');
  return [`${page}${page.includes('?') ? '&' : '?'}${campaign}`, ...fragment].join('#');
}

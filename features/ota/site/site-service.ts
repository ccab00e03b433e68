import type { OtaCardStyle } from '../share/card-style';
import type { OtaPointsFeed } from './points-log';
import type { OtaNow, OtaOpPage, OtaPage, OtaProfile } from './site-pages';

/** How often screens read the programme's site while they are open. */
export const OTA_SITE_POLL_MS = 180_000;

/** "unavailable" where the back-end has the site switched off, or there is no back-end. */
export type OtaFetchFailure = 'unavailable' | 'unreachable';

export type OtaPageResult<Page> =
  | { readonly kind: 'ok'; readonly page: OtaPage<Page> }
  | { readonly kind: 'not-found' }
  | { readonly kind: 'failed'; readonly reason: OtaFetchFailure };

export type OtaNowResult =
  | { readonly kind: 'ok'; readonly now: OtaNow }
  | { readonly kind: 'failed'; readonly reason: OtaFetchFailure; readonly cached: OtaNow | null };

/** What somebody reads the site for. */
export type OtaPurpose = 'list' | 'host' | 'chase' | 'profile';

/**
 * What screens ask about the programme's site: `useStation().ota`. The station fetches it and keeps the newest for all
 * windows. Nothing here fails: the answers tell how it went.
 */
export interface OtaSiteService {
  cachedOtaNow(): Promise<OtaNow | null>;
  refreshOtaNow(purpose: OtaPurpose): Promise<OtaNowResult>;
  refreshOtaStation(call: string, purpose: OtaPurpose): Promise<OtaPageResult<OtaProfile>>;
  refreshOtaOp(call: string, opNumber: number, purpose: OtaPurpose): Promise<OtaPageResult<OtaOpPage>>;
  /** The points log as it was kept the last time, without asking the site. */
  keptOtaPoints(callsign: string): Promise<OtaPointsFeed>;
  /** The points log from a time on, asked for anew where the kept one has become old. */
  refreshOtaPoints(callsign: string, since: number): Promise<OtaPointsFeed>;
  cachedCardStyle(): Promise<OtaCardStyle>;
  refreshCardStyle(): Promise<OtaCardStyle>;
}

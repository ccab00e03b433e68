import type { UpdatesService } from './station-updates';

/** The one update that the card offers. */
export interface UpdateOffer {
  /** The desktop application, its bundle, the page, or the scripts of a phone. */
  readonly kind: 'desktop' | 'bundle' | 'web' | 'ota';
  /** Tells it from the next one: who has put an update away doesn't see the same one again. */
  readonly key: string;
  readonly version: string | null;
}

interface OfferFacts {
  /** The app is still starting, or being set up. */
  readonly settling: boolean;
  readonly desktopVersion: string | null;
  readonly bundle: string | null;
  readonly web: string | null;
  readonly otaWaiting: boolean;
  readonly otaId: string | null;
  readonly otaAllowed: boolean;
  /** The key of the offer that was put away last. */
  readonly dismissed: string | null;
}

/** An application brings its own bundle, so whatever replaces more goes first. */
export function updateCard(facts: OfferFacts): UpdateOffer | null {
  const offer = facts.settling ? null : firstOffer(facts);
  return offer?.key === facts.dismissed ? null : offer;
}

function firstOffer({ desktopVersion, bundle, web, otaWaiting, otaId, otaAllowed }: OfferFacts): UpdateOffer | null {
  if (desktopVersion !== null) {
    return { kind: 'desktop', key: `desktop-${desktopVersion}`, version: desktopVersion };
  }
  if (bundle !== null) return { kind: 'bundle', key: `bundle-${bundle}`, version: null };
  if (web !== null) return { kind: 'web', key: `web-${web}`, version: null };
  if (otaWaiting && otaAllowed) return { kind: 'ota', key: `ota-${otaId ?? 'rollback'}`, version: null };
  return null;
}

/** Whether applying it only reloads the page. Everything else starts the app anew. */
export function cardReloads(kind: UpdateOffer['kind']): boolean {
  return kind === 'web';
}

/** Ends what runs in favour of the update. */
export function applyUpdate({ kind }: UpdateOffer, updates: UpdatesService, reloadPage: () => Promise<void>) {
  switch (kind) {
    case 'desktop':
      return updates.installApp();
    case 'bundle':
      return updates.applyBundle();
    case 'web':
      return reloadPage();
    case 'ota':
      return updates.applyScripts();
  }
}

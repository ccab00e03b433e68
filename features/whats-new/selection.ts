import { desktopOs } from '../../foundation/desktop';
import type { FeatureFlags } from '../../foundation/remote/feature-flags';
import type { MessageKey } from '../../i18n/catalog';
import { appFacts } from '../../native/app-facts';
import type { PlatformTag, WhatsNewEntry } from './entries';

/** Everything that this copy of the app runs on. */
export function platformsOf(platform = appFacts.platform, os = desktopOs()): readonly PlatformTag[] {
  return os === null ? [platform] : [platform, 'desktop', os as PlatformTag];
}

/** What applies here, the newest first. */
export function entriesFor(
  entries: readonly WhatsNewEntry[],
  here: readonly PlatformTag[],
  flags: FeatureFlags,
): readonly WhatsNewEntry[] {
  return entries
    .filter(({ platforms }) => !platforms || platforms.some((platform) => here.includes(platform)))
    .filter(({ flag }) => !flag || flags[flag])
    .toSorted((one, other) => (one.date === other.date ? 0 : one.date < other.date ? 1 : -1));
}

export function unseenEntries(entries: readonly WhatsNewEntry[], seen: readonly string[]): readonly WhatsNewEntry[] {
  return entries.filter(({ id }) => !seen.includes(id));
}

/** The note about what an entry's feature needs besides the app. */
export function requirementKey({ requires }: WhatsNewEntry): MessageKey | null {
  return requires?.includes('account') ? 'whatsNew.requires.account' : null;
}

export interface WhatsNewMonth {
  /** "2026-12". */
  readonly month: string;
  readonly entries: readonly WhatsNewEntry[];
}

/** Entries in the order of their dates, with those of one month together. */
export function groupByMonth(entries: readonly WhatsNewEntry[]): readonly WhatsNewMonth[] {
  const months = new Map<string, WhatsNewEntry[]>();
  for (const entry of entries) {
    const month = entry.date.slice(0, 7);
    months.set(month, [...(months.get(month) ?? []), entry]);
  }
  return [...months].map(([month, ofMonth]) => ({ month, entries: ofMonth }));
}

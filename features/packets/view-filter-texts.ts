import type { ViewFilter } from '../../engine/view-filter';
import type { Translate } from '../../foundation/locale/i18n-provider';

/** Null minutes stand for no limit. */
export const AGE_PRESETS: readonly { readonly label: string | null; readonly minutes: number | null }[] = [
  { label: '15M', minutes: 15 },
  { label: '1H', minutes: 60 },
  { label: '3H', minutes: 180 },
  { label: '12H', minutes: 720 },
  { label: '24H', minutes: 1440 },
  { label: null, minutes: null },
];

/** What the filter leaves out, in a few words; empty when that is nothing. */
export function summarizeViewFilter(
  filter: ViewFilter,
  t: Translate,
  channelName: (id: string) => string = (id) => id,
): string {
  const { maxAgeMin, origin, channels, kinds } = filter;
  const preset = AGE_PRESETS.find(({ minutes }) => minutes === maxAgeMin)?.label;
  return [
    maxAgeMin !== null && (preset ?? `${maxAgeMin}M`),
    origin !== 'all' && (origin === 'rf' ? 'RF' : 'IS'),
    channels && firstOf(channels, channelName),
    kinds && firstOf(kinds, (kind) => t(`filter.kind.${kind}.summary`)),
    filter.pinnedOnly && t('filter.pinned.summary'),
    filter.viaIssOnly && t('filter.iss.summary'),
    filter.hideGlobal && t('filter.global.summary'),
  ]
    .filter(Boolean)
    .join(' · ');
}

function firstOf<T>(chosen: readonly T[], nameOf: (one: T) => string): string {
  const [first, ...others] = chosen;
  if (first === undefined) return '';
  return others.length > 0 ? `${nameOf(first)}+${others.length}` : nameOf(first);
}

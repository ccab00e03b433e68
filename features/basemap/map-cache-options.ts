import type { Translate } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';

interface MapCacheOption {
  /** Of 1,048,576 bytes each. */
  readonly megabytes: number;
  /** Null for the one that has a word of its own. */
  readonly label: string | null;
  readonly note: MessageKey;
}

/** How much of the viewed map may be kept. */
export const MAP_CACHE_OPTIONS: readonly MapCacheOption[] = [
  { megabytes: 0, label: null, note: 'mapCache.option.off.note' },
  { megabytes: 50, label: '50 MB', note: 'mapCache.option.50.note' },
  { megabytes: 250, label: '250 MB', note: 'mapCache.option.250.note' },
  { megabytes: 1000, label: '1 GB', note: 'mapCache.option.1000.note' },
  { megabytes: 4000, label: '4 GB', note: 'mapCache.option.4000.note' },
  { megabytes: 10_000, label: '10 GB', note: 'mapCache.option.10000.note' },
];

/** An older version or another device may have set a size that isn't offered. */
export function mapCacheLabel(megabytes: number, t: Translate): string {
  if (megabytes === 0) return t('mapCache.option.off');
  return MAP_CACHE_OPTIONS.find((option) => option.megabytes === megabytes)?.label ?? `${megabytes} MB`;
}

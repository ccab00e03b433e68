/** The orders in which stations on the air are listed. */
export const OTA_LIST_SORTS = ['nearest', 'ending', 'newest'] as const;
export type OtaListSort = (typeof OTA_LIST_SORTS)[number];

/** An op with less time left shows it in the tone of an ending. */
export const ENDING_SOON_MINUTES = 10;

export function asOtaListSort(value: unknown): OtaListSort {
  return OTA_LIST_SORTS.find((order) => order === value) ?? 'nearest';
}

export interface HostFacts {
  readonly km: number | null;
  readonly minutesLeft: number | null;
  /** When the op began or was announced. */
  readonly since: number | null;
}

/** Rows without the fact that counts go last, in their order. */
export function sortHosts<Row>(
  rows: readonly Row[],
  facts: (row: Row) => HostFacts,
  order: OtaListSort,
): readonly Row[] {
  const keyOf = (row: Row): number => {
    const { km, minutesLeft, since } = facts(row);
    if (order === 'newest') return -(since ?? 0);
    return (order === 'nearest' ? km : minutesLeft) ?? Number.POSITIVE_INFINITY;
  };
  const keyed = rows.map((row) => ({ row, key: keyOf(row) }));
  return keyed.sort((a, b) => (a.key === b.key ? 0 : a.key - b.key)).map(({ row }) => row);
}

/** How much of the op's bar is filled: an hour or more is all of it. */
export function timeLeftShare(minutesLeft: number): number {
  return Math.max(0, minutesLeft / Math.max(60, minutesLeft));
}

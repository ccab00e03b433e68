import type { TrackPoint } from '../../../storage';

export const REPORTS_PER_PAGE = 20;

/** Tells reports apart. Those from a backup have no packet. */
export function positionKey({ packetId, at }: Pick<TrackPoint, 'packetId' | 'at'>): string {
  return packetId === null ? `t${at}` : `p${packetId}`;
}

/** How many reports show: whole pages, and always as many as it takes to reach the open one. */
export function reportsShown(
  newestFirst: readonly Pick<TrackPoint, 'packetId' | 'at'>[],
  open: string | null,
  pages: number,
): number {
  const place = open === null ? 0 : newestFirst.findIndex((point) => positionKey(point) === open) + 1;
  const needed = Math.max(pages, Math.ceil(place / REPORTS_PER_PAGE));
  return Math.min(newestFirst.length, needed * REPORTS_PER_PAGE);
}

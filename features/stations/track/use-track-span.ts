import { dateShort } from '../../../foundation/locale/format-time';
import { useClock } from '../../../ui';
import type { TrackSummary } from './track-summary';

/** From when to when a track goes; null for one without points. */
export function useTrackSpan({ firstAt, lastAt }: Pick<TrackSummary, 'firstAt' | 'lastAt'>): string | null {
  const { clock } = useClock();
  if (firstAt === null || lastAt === null) return null;
  const [firstDay, lastDay] = [dateShort(firstAt), dateShort(lastAt)];
  const end = firstDay === lastDay ? clock(lastAt) : `${lastDay} ${clock(lastAt)}`;
  return `${firstDay} ${clock(firstAt)} – ${end}`;
}

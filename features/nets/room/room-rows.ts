import { dayDividerLabel, isSameLocalDay } from '../../../foundation/locale/format-time';
import type { UnreadMark } from '../../messages/conversation/conversation-rows';
import { earlierLineIndex, type RoomEntry } from './room-history';

/** One post with everything that is written above it. */
export interface RoomRow {
  readonly key: string;
  readonly entry: RoomEntry;
  /** Above it ends what was posted before the station came. */
  readonly endsEarlier: boolean;
  readonly day: string | null;
  readonly unread: number | null;
  /** Who wrote it, unless the one above says so. */
  readonly isNamed: boolean;
  /** It came by the server though the station was in the room. */
  readonly wasMissed: boolean;
}

export interface RoomRows {
  readonly rows: readonly RoomRow[];
  /** All that there is was posted before the station came. */
  readonly endsEarlier: boolean;
}

/** After this pause a speaker is named again. */
const RUN_MS = 300_000;

export function roomRows(
  entries: readonly RoomEntry[],
  marks: { readonly checkedInAt: number | null; readonly unread: UnreadMark | null; readonly now: number },
): RoomRows {
  const line = earlierLineIndex(entries, marks.checkedInAt);
  const rows = entries.map((entry, index) => {
    const before = entries[index - 1];
    const isUnread = entry.kind === 'local' && entry.message.id === marks.unread?.messageId;
    const row = {
      key: entry.key,
      entry,
      endsEarlier: index === line,
      day: before && isSameLocalDay(before.at, entry.at) ? null : dayDividerLabel(entry.at, marks.now),
      unread: isUnread ? (marks.unread?.count ?? null) : null,
      wasMissed: entry.kind === 'earlier' && (line === null || index >= line),
    };
    const isParted = row.endsEarlier || row.day !== null || row.unread !== null;
    const goesOn = before && !isParted && speakerOf(before) === speakerOf(entry) && entry.at - before.at < RUN_MS;
    return { ...row, isNamed: !goesOn };
  });
  return { rows, endsEarlier: line === entries.length };
}

/** Null for the station itself. */
function speakerOf(entry: RoomEntry): string | null {
  if (entry.kind === 'earlier') return entry.mine ? null : entry.post.from;
  return entry.message.direction === 'out' ? null : entry.message.peer.toUpperCase();
}

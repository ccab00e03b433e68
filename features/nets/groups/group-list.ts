import { isYoungerThan } from '../../../foundation/time/stored-time';
import { compareNames } from '../../../messaging/groups/group-names';
import type { TalkMessage } from '../../../messaging/groups/group-talk';
import { type GroupEntry, latestReplyRun } from './group-replies';

/** After this pause nothing more is awaited of a directory, nor so long after it was asked for. */
const PAUSE_MS = 30_000;
const LONGEST_MS = 300_000;

/** How many messages of a directory have come, while it still arrives; null otherwise. */
export function arrivingReplies(messages: readonly TalkMessage[], now: number): number | null {
  const run = latestReplyRun(messages, 'D');
  const isArriving = run && isYoungerThan(PAUSE_MS, run.lastAt, now) && isYoungerThan(LONGEST_MS, run.at, now);
  return isArriving ? run.replies.length : null;
}

export type GroupOrder = 'name' | 'members';

interface GroupsWanted {
  readonly query: string;
  readonly order: GroupOrder;
  /** The names of the station's own groups, which stand first. */
  readonly mine: ReadonlySet<string>;
}

/** The groups of a directory in which a text occurs, in order. */
export function listGroups(groups: readonly GroupEntry[], { query, order, mine }: GroupsWanted): readonly GroupEntry[] {
  const wanted = query.trim().toLowerCase();
  return groups
    .filter(({ name, description, owner }) =>
      `${name} ${description ?? ''} ${owner ?? ''}`.toLowerCase().includes(wanted),
    )
    .sort(
      (a, b) =>
        Number(mine.has(b.name)) - Number(mine.has(a.name)) ||
        (order === 'members' ? b.members - a.members : 0) ||
        compareNames(a.name, b.name),
    );
}

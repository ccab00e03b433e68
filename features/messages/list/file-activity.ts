/*
 * Makes file transfers take part in the conversation list. Stored files and running transfers are
 * first reduced to one newest activity per station, keyed by the name that its files are filed
 * under. Activities older than the archiving of their conversation can then be taken out, and the
 * rest is merged into the threads, with new rows for stations that have none. All steps need the
 * same `groupSsids`, or the keys don't meet. The inputs are left unchanged.
 */
import { type Thread, threadOwn } from '../../../storage';
import { offerLapsed, type RadioTransfer } from '../../radio-files/pacsat/radio-transfer';
import type { ShownRadioFiles } from '../../radio-files/transfers/radio-files-service';
import { filedUnder, partnersOf } from '../bubbles/thread-files';

/** The newest that happened with a station's files. */
export interface FileActivity {
  /** The name that its files are filed under. */
  readonly peer: string;
  readonly at: number;
  readonly direction: 'in' | 'out';
  readonly name: string;
  readonly what: 'file' | 'offer' | 'receiving';
  /** An offer of the station waits for an answer. */
  readonly waiting: boolean;
}

/**
 * Stored files are noted first and their ids remembered, because a transfer may be known in both
 * places and should count once.
 */
export function fileActivityByPeer(
  { transfers, saved }: Pick<ShownRadioFiles, 'transfers' | 'saved'>,
  groupSsids: boolean,
  now: number,
): ReadonlyMap<string, FileActivity> {
  const latest = new Map<string, FileActivity>();
  const note = (event: FileActivity) => {
    const peer = filedUnder(event.peer, groupSsids);
    // Keeps the empty name out of the map. `keyOf` gives that name to conversations that take no
    // files, and they must not find an activity.
    if (peer === '') return;
    const before = latest.get(peer);
    // On equal times the one noted later wins. `waiting` is carried over apart from that: with an
    // open offer at 26 and a file received at 28, the entry shows the file but still waits.
    const newest = before && before.at > event.at ? before : event;
    latest.set(peer, { ...newest, peer, waiting: event.waiting || before?.waiting === true });
  };
  const stored = new Set<string>();
  for (const { from, receivedAt, name, transferId } of saved.received) {
    stored.add(transferId);
    note({ peer: from, at: receivedAt, direction: 'in', name, what: 'file', waiting: false });
  }
  for (const { id, to, accepted = [], sentAt, name } of saved.sent) {
    stored.add(id);
    // A file sent to nobody in particular belongs to each station that accepted it, and to none if
    // nobody did.
    for (const peer of to === null ? accepted : [to]) {
      note({ peer, at: sentAt, direction: 'out', name, what: 'file', waiting: false });
    }
  }
  for (const { transfer } of transfers) if (!stored.has(transfer.id)) activitiesOf(transfer, now).forEach(note);
  return latest;
}

/**
 * Outgoing transfers are dated by their creation, incoming ones by their offer, so progress
 * doesn't move a row. An offer that has lapsed still gives an activity, only without waiting.
 * Incoming ones in other states give nothing.
 */
function activitiesOf(transfer: RadioTransfer, now: number): readonly FileActivity[] {
  const { name, direction } = transfer;
  if (direction === 'out') {
    const sent = { at: transfer.createdAt, direction, name, what: 'file', waiting: false } as const;
    return partnersOf(transfer).map((peer) => ({ ...sent, peer }));
  }
  const { from: peer, offeredAt: at, state } = transfer;
  switch (state) {
    case 'offered':
      return [{ peer, at, direction, name, what: 'offer', waiting: !offerLapsed(transfer, now) }];
    case 'receiving':
    case 'stalled':
      return [{ peer, at, direction, name, what: 'receiving', waiting: false }];
    default:
      return [];
  }
}

/** Without those of conversations that were archived since: an old file doesn't bring them back. */
export function withoutPutAway(
  activities: ReadonlyMap<string, FileActivity>,
  archived: readonly Thread[],
  groupSsids: boolean,
): ReadonlyMap<string, FileActivity> {
  // Conversations that take no files all end up under the empty key, which no activity has.
  const archivedAt = new Map(archived.map((thread) => [keyOf(thread, groupSsids), thread.archivedAt ?? 0]));
  // The activity must be strictly newer than the archiving. A station without an archived
  // conversation compares with negative infinity and so stays.
  return new Map([...activities].filter(([peer, { at }]) => at > (archivedAt.get(peer) ?? Number.NEGATIVE_INFINITY)));
}

/** The name that a conversation's files are filed under; empty for one that takes none. */
function keyOf({ id, kind, peer }: Thread, groupSsids: boolean): string {
  // Only direct conversations without an own part in their id take files, so of several with one
  // station just the plain one is matched.
  return kind === 'direct' && threadOwn(id) === null ? filedUnder(peer, groupSsids) : '';
}

/** Conversations, and the ids of those that nothing has been written in. */
export interface ThreadsWithFiles {
  readonly threads: readonly Thread[];
  readonly fileOnly: ReadonlySet<string>;
}

/** Lets what happened with files stand in the list as a message would. `previewOf` words it. */
export function withFileActivity(
  threads: readonly Thread[],
  activities: ReadonlyMap<string, FileActivity>,
  groupSsids: boolean,
  previewOf: (activity: FileActivity) => string,
): ThreadsWithFiles {
  if (activities.size === 0) return { threads, fileOnly: new Set() };
  // A copy that gets used up: each activity goes to the first thread with its key, and what
  // remains belongs to stations without a row.
  const left = new Map(activities);
  const dress = (thread: Thread, activity: FileActivity): Thread => ({
    ...thread,
    lastActivityAt: activity.at,
    lastMessageText: previewOf(activity),
    lastMessageDirection: activity.direction,
    lastMessageState: null,
    lastMessageSentVia: null,
  });
  const moved: Thread[] = [];
  const merged = threads.flatMap((thread) => {
    const key = keyOf(thread, groupSsids);
    const activity = left.get(key);
    if (!activity) return [thread];
    left.delete(key);
    const counted = activity.waiting ? { ...thread, unreadCount: thread.unreadCount + 1 } : thread;
    // On a tie the message stays what the row shows. The unread count was raised before this, so
    // an offer behind a newer message still counts.
    if (activity.at <= thread.lastActivityAt) return [counted];
    moved.push(dress(counted, activity));
    return [];
  });
  const fileOnly = [...left.values()].map((activity) => dress(emptyThread(activity), activity));
  // Relies on `threads` being sorted newest first. Each row goes before the first one that is
  // strictly older, or to the end if there is none: a file at 20 among 25, 20 and 5 lands between
  // 20 and 5.
  for (const thread of [...moved, ...fileOnly].sort((one, other) => one.lastActivityAt - other.lastActivityAt)) {
    const place = merged.findIndex(({ lastActivityAt }) => lastActivityAt < thread.lastActivityAt);
    merged.splice(place === -1 ? merged.length : place, 0, thread);
  }
  return { threads: merged, fileOnly: new Set(fileOnly.map(({ id }) => id)) };
}

/**
 * A row for a station that has no thread in the list. It has no text of its own until `dress` adds
 * the preview, and its unread count can only come from a waiting offer.
 */
function emptyThread({ peer, at, waiting }: FileActivity): Thread {
  return {
    id: `direct:${peer}`,
    kind: 'direct',
    peer,
    displayName: null,
    lastActivityAt: at,
    lastMessageText: null,
    unreadCount: waiting ? 1 : 0,
    muted: false,
    archivedAt: null,
    lastMessageDirection: null,
    lastMessageState: null,
    lastMessageSentVia: null,
  };
}

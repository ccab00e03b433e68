import { compareNames } from '../../../messaging/groups/group-names';
import {
  CONTINUES,
  inOrder,
  NET_SUBSCRIPTION_MS,
  reached,
  readCommand,
  readNotice,
  type TalkMessage,
} from '../../../messaging/groups/group-talk';
import { joinedReplies, latestDirectory, parseGroupEntry, parseMemberCount, parseMyGroups } from './group-replies';

export interface MyGroup {
  readonly name: string;
  readonly members: number | null;
  readonly owned: boolean;
  /** The server has said so. */
  readonly confirmed: boolean;
  readonly since: number;
  readonly lapsed: boolean;
}

type Standing = Omit<MyGroup, 'name' | 'lapsed'>;

/** The groups that the station is in, by its conversation with the server. */
export function deriveMyGroups(messages: readonly TalkMessage[], now: number): readonly MyGroup[] {
  const groups = new Map<string, Standing>();
  const join = (name: string, since: number, { members, owned, confirmed }: Partial<Standing>) => {
    const known = groups.get(name);
    groups.set(name, {
      members: members ?? known?.members ?? null,
      owned: owned || known?.owned || false,
      confirmed: confirmed ?? false,
      since,
    });
  };
  for (const { direction, text, state, createdAt } of inOrder(messages)) {
    if (direction === 'out') {
      const command = readCommand(text);
      if (command?.kind === 'leave') groups.delete(command.group);
      // To whoever stays, the server says nothing but that it has heard so.
      else if (command?.kind === 'keep') join(command.group, createdAt, { confirmed: state === 'acked' });
      else if (command && command.kind !== 'describe') join(command.group, createdAt, {});
      continue;
    }
    const roll = parseMyGroups(text, createdAt);
    if (roll) {
      if (!CONTINUES.test(text.trim())) groups.clear();
      for (const { name, members, owned } of roll.groups) join(name, createdAt, { members, owned, confirmed: true });
      continue;
    }
    const notice = readNotice(text);
    if (notice?.kind === 'removed') groups.delete(notice.group);
    if (notice?.kind === 'relayed') join(notice.group, createdAt, { members: notice.members, confirmed: true });
    if (notice?.kind === 'confirmed') join(notice.group, createdAt, { owned: notice.created, confirmed: true });
  }
  return [...groups]
    .map(([name, group]) => ({ name, ...group, lapsed: now - group.since >= NET_SUBSCRIPTION_MS }))
    .sort((a, b) => compareNames(a.name, b.name));
}

export interface HeadCount {
  readonly count: number;
  readonly at: number;
  /** What told it: the station's own list of groups, a post that was passed on, a new member, or a question. */
  readonly source: 'roll' | 'relay' | 'join' | 'query';
}

/** How many stations were in the group when the server last said so. */
export function latestHeadCount(group: string, messages: readonly TalkMessage[]): HeadCount | null {
  const name = group.toUpperCase();
  let latest: HeadCount | null = null;
  for (const { direction, text, createdAt: at } of inOrder(messages)) {
    if (direction !== 'in' || (latest && latest.at >= at)) continue;
    const told = countIn(text, name);
    if (told) latest = { ...told, at };
  }
  return latest;
}

function countIn(text: string, group: string): Omit<HeadCount, 'at'> | null {
  const roll = parseMyGroups(text, 0);
  if (roll) {
    const entry = roll.groups.find(({ name }) => name === group);
    return entry ? { count: entry.members, source: 'roll' } : null;
  }
  const notice = readNotice(text);
  if (notice?.group === group && 'members' in notice && notice.members !== null) {
    return { count: notice.members, source: notice.kind === 'relayed' ? 'relay' : 'join' };
  }
  const answer = parseMemberCount(text);
  return answer?.group === group ? { count: answer.members, source: 'query' } : null;
}

// Who owns a group may say what it is for.

/** When the station made the group by joining it. */
export function groupCreatedAt(group: string, messages: readonly TalkMessage[]): number | null {
  const name = group.trim().toUpperCase();
  const times = messages.flatMap(({ direction, text, createdAt }) => {
    const notice = direction === 'in' ? readNotice(text) : null;
    return notice?.kind === 'confirmed' && notice.created && notice.group === name ? [createdAt] : [];
  });
  return times.length === 0 ? null : Math.max(...times);
}

export interface GroupDescription {
  /** Null for a group without one. */
  readonly text: string | null;
  readonly at: number;
  /** The station has sent it, and the server has not confirmed it yet. */
  readonly ours: boolean;
}

const DESCRIPTION = /^Group\(([A-Z0-9]{1,20})\)\s+Description\((.*)\)$/is;
const DESCRIBE_HINT = /\(Send\s+D\s+([A-Z0-9]{1,20})\s/i;

/** The newest word on what a group is for. */
export function latestGroupDescription(group: string, messages: readonly TalkMessage[]): GroupDescription | null {
  const name = group.trim().toUpperCase();
  const told = joinedReplies(messages).flatMap(({ text, at }) => {
    const [, described, words = ''] = DESCRIPTION.exec(text) ?? [];
    if (described?.toUpperCase() === name) return [{ text: words.trim() || null, at, ours: false }];
    const entry = parseGroupEntry(text);
    return entry?.name === name ? [{ text: entry.description, at, ours: false }] : [];
  });
  const directory = latestDirectory(messages);
  const listed = directory?.groups.find((entry) => entry.name === name);
  if (directory && listed) told.push({ text: listed.description, at: directory.at, ours: false });
  const sent = messages.filter(reached).flatMap(({ direction, text, createdAt: at }) => {
    const command = direction === 'out' ? readCommand(text) : null;
    const isOurs = command?.kind === 'describe' && command.group === name;
    return isOurs ? [{ text: command.description.trim(), at, ours: true }] : [];
  });
  // What the server tells counts more than what was sent to it at that moment.
  let newest: GroupDescription | null = null;
  for (const one of [...told, ...sent]) {
    if (!newest || one.at > newest.at || (one.at === newest.at && !one.ours)) newest = one;
  }
  return newest;
}

export function ownsGroup(group: string, messages: readonly TalkMessage[], callsign: string, now: number): boolean {
  const name = group.trim().toUpperCase();
  const own = callsign.trim().toUpperCase();
  if (deriveMyGroups(messages, now).some((mine) => mine.name === name && mine.owned)) return true;
  const isOwn = (entry: { readonly name: string; readonly owner: string | null } | null) =>
    entry?.name === name && entry.owner?.toUpperCase() === own;
  return (
    joinedReplies(messages).some(({ text }) => {
      const [, told] = DESCRIPTION.exec(text) ?? DESCRIBE_HINT.exec(text) ?? [];
      return told?.toUpperCase() === name || isOwn(parseGroupEntry(text));
    }) ||
    (latestDirectory(messages)?.groups.some(isOwn) ?? false)
  );
}

/** The command that sets a group's description. */
export function describeCommand(group: string, text: string): string {
  return `D ${group.trim().toUpperCase()} ${text.replace(/\s+/g, ' ').trim()}`;
}

import { compareNames } from '../../../messaging/groups/group-names';
import { CONTINUES, ROLL, ROLL_ENTRY } from '../../../messaging/groups/group-talk';
import type { Message } from '../../../storage';

// How the group server answers questions: in lines like "HIKERS(4) <Trail talk> Own:N0CALL ABC(2)", cut into as many
// messages as they need. Nothing in an answer names the question, so it is found by its place in the conversation.

export interface GroupEntry {
  readonly name: string;
  readonly members: number;
  readonly description: string | null;
  readonly owner: string | null;
  /** It belongs to the station that asked. */
  readonly owned: boolean;
}

export interface GroupDirectory {
  readonly groups: readonly GroupEntry[];
  /** When it was asked for; so with the roll. */
  readonly at: number;
}

/** The groups in which the server has the station. */
export interface GroupRoll {
  readonly groups: readonly Pick<GroupEntry, 'name' | 'members' | 'owned'>[];
  readonly at: number;
}

export interface ReplyRun {
  readonly replies: readonly string[];
  readonly at: number;
  readonly lastAt: number;
}

/** One answer in one piece, with the time at which it was whole. */
interface JoinedReply {
  readonly text: string;
  readonly at: number;
}

interface MemberCount {
  readonly group: string;
  readonly members: number;
}

type TalkMessage = Pick<Message, 'direction' | 'text' | 'createdAt'>;

const OWNED_MARK = /O:\s*$/;
const OWNER = /Own:(\S+)\s*$/;
const NO_DESCRIPTION = /^no description(?:\s+provided)?$/i;
const ALSO = 'Also:';
const REFUSAL = /active groups query disabled/i;
/** Answers to other commands, which fall between the lines of a directory. */
const OTHER_ANSWER = /^(?:member of|\d+\s+members?\s+in\s|N:)/i;

/** The lines that the server wrote, out of the messages that brought them. */
export function reassemble(replies: readonly string[]): readonly string[] {
  const lines: string[] = [];
  let pending: string | null = null;
  const emit = () => {
    if (pending !== null) lines.push(pending);
    pending = null;
  };
  for (const reply of replies) {
    const text = reply.trim();
    if (text === '') continue;
    const piece = text.replace(CONTINUES, '');
    if (piece.startsWith(ALSO) && !pending?.startsWith(ALSO)) emit();
    pending = pending === null ? piece : `${pending} ${piece}`;
    if (piece === text) emit();
  }
  emit();
  return lines;
}

/** Every group that the answer to "D" tells of, by name. */
export function parseGroupDirectory(replies: readonly string[]): readonly GroupEntry[] {
  const groups = new Map<string, GroupEntry>();
  const ofDirectory = replies.filter((reply) => !OTHER_ANSWER.test(reply.trim()) && !REFUSAL.test(reply));
  for (const line of reassemble(ofDirectory)) {
    for (const entry of entriesIn(line)) {
      groups.set(entry.name, line.startsWith(ALSO) ? withMention(groups.get(entry.name), entry) : entry);
    }
  }
  return [...groups.values()].sort((a, b) => compareNames(a.name, b.name));
}

/** A line of further groups has neither descriptions nor owners, and takes none away. */
function withMention(known: GroupEntry | undefined, mentioned: GroupEntry): GroupEntry {
  if (!known) return { ...mentioned, description: null, owner: null };
  const members = known.description === null ? mentioned.members : known.members;
  return { ...known, members, owned: known.owned || mentioned.owned };
}

/** A reply that tells of one group and nothing else. */
export function parseGroupEntry(text: string): GroupEntry | null {
  const trimmed = text.trim();
  const entries = entriesIn(trimmed);
  const [entry] = entries;
  return entry && entries.length === 1 && /^[A-Z0-9]+\(\d+\)(?:\s|$)/.test(trimmed) ? { ...entry, owned: false } : null;
}

function entriesIn(line: string): readonly GroupEntry[] {
  const found = [...line.matchAll(ROLL_ENTRY)];
  return found.map((match, index) => {
    const [entry, name = '', members = ''] = match;
    // The mark of the next group stands before its name, in what would be this one's description.
    const about = line.slice(match.index + entry.length, found[index + 1]?.index);
    const text = found[index + 1] ? about.replace(OWNED_MARK, '') : about;
    return {
      name,
      members: Number(members),
      description: descriptionIn(text.replace(OWNER, '')),
      owner: OWNER.exec(text)?.[1] ?? null,
      owned: OWNED_MARK.test(line.slice(0, match.index)),
    };
  });
}

function descriptionIn(text: string): string | null {
  const words = text.trim().replace(/^</, '').replace(/>$/, '').trim();
  return words === '' || NO_DESCRIPTION.test(words) ? null : words;
}

/** The answer to "L". */
export function parseMyGroups(text: string, at: number): GroupRoll | null {
  const trimmed = text.trim();
  if (!ROLL.test(trimmed)) return null;
  const groups = entriesIn(trimmed.replace(ROLL, '')).map(({ name, members, owned }) => ({ name, members, owned }));
  return { groups, at };
}

/** The answer to "? HIKERS". */
export function parseMemberCount(text: string): MemberCount | null {
  const [, members, group] = /^(\d+)\s+members?\s+in\s+([A-Z0-9]{1,20})\b/i.exec(text.trim()) ?? [];
  return group === undefined ? null : { group: group.toUpperCase(), members: Number(members) };
}

export function isGroupsQueryDisabled(text: string): boolean {
  return REFUSAL.test(text);
}

/** What has come since a command was last sent; null while nothing has. */
export function latestReplyRun(messages: readonly TalkMessage[], command: string): ReplyRun | null {
  const [latest] = replyRuns(messages, command);
  return latest && latest.replies.length > 0 ? latest : null;
}

/** What has come since each time that a command was sent, the last time first. */
function replyRuns(messages: readonly TalkMessage[], command: string): readonly ReplyRun[] {
  const wanted = command.trim().toLowerCase();
  const ordered = [...messages].sort((a, b) => a.createdAt - b.createdAt);
  const runs = ordered.flatMap(({ direction, text, createdAt: at }, index) => {
    if (direction !== 'out' || text.trim().toLowerCase() !== wanted) return [];
    const replies = ordered.slice(index + 1).filter((message) => message.direction === 'in');
    return [{ replies: replies.map((reply) => reply.text), at, lastAt: replies.at(-1)?.createdAt ?? at }];
  });
  return runs.reverse();
}

// Whoever asks again keeps what was told before until the answer comes, which may be never.

export function latestDirectory(messages: readonly TalkMessage[]): GroupDirectory | null {
  for (const { replies, at } of replyRuns(messages, 'D')) {
    if (replies.some(isGroupsQueryDisabled)) return null;
    const groups = parseGroupDirectory(replies);
    if (groups.length > 0) return { groups, at };
  }
  return null;
}

export function latestMyGroups(messages: readonly TalkMessage[]): GroupRoll | null {
  for (const { replies, at } of replyRuns(messages, 'L')) {
    const rolls = replies.flatMap((reply) => parseMyGroups(reply, at) ?? []);
    if (rolls[0]) return rolls[0];
  }
  return null;
}

/** Everything that the server sent. */
export function joinedReplies(messages: readonly TalkMessage[]): readonly JoinedReply[] {
  const received = messages.filter(({ direction }) => direction === 'in').sort((a, b) => a.createdAt - b.createdAt);
  const answers: JoinedReply[] = [];
  let pieces: string[] = [];
  for (const [index, { text, createdAt }] of received.entries()) {
    const trimmed = text.trim();
    const piece = trimmed.replace(CONTINUES, '');
    pieces.push(piece);
    if (piece !== trimmed && index < received.length - 1) continue;
    answers.push({ text: pieces.join(' '), at: createdAt });
    pieces = [];
  }
  return answers;
}

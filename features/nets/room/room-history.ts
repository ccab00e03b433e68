import { formatCallsign, parseCallsign } from '../../../core';
import { isRecord } from '../../../foundation/json';
import type { Message } from '../../../storage';
import { shownText } from '../shown-text';

// What was posted in a group's room before the station came, or where it didn't hear: our back-end keeps the last days of
// every room. Its times are those of its own clock.

/** Posts asked for at once. */
const ROOM_PAGE = 200;
/** The most pages that one refresh reads, and that a room loads by itself after it was opened. */
const ROOM_FILL_PAGES = 5;
/** Posts from before the check-in that a room wants to have when it opens. */
const ROOM_EARLIER_ON_OPEN = 40;
/** A post may reach the station that much earlier or later than the back-end. */
const SAME_POST_MS = 1_800_000;
/** Of texts in another script only the blanks are left to compare, so only posts close together count as one. */
const SAME_UNREADABLE_POST_MS = 180_000;
const SHORTEST_PIECE = 4;
const POSTS_READ = 500;
const POST_LENGTH = 200;
const CALLSIGN_LENGTH = 12;

export interface RoomPost {
  readonly at: number;
  readonly from: string;
  readonly text: string;
}

/** One answer of the back-end. */
export interface RoomPage {
  readonly now: number;
  /** The oldest time for which the back-end keeps posts. */
  readonly reach: number;
  /** It has posts from before these. */
  readonly more: boolean;
  /** The oldest first; so in the history. */
  readonly posts: readonly RoomPost[];
}

export interface RoomHistory {
  readonly posts: readonly RoomPost[];
  /** Nothing is missing from here to `until`. */
  readonly from: number;
  readonly until: number;
  readonly more: boolean;
  readonly reach: number;
  /** How far the back-end's clock is ahead of this one. */
  readonly ahead: number;
}

export function roomPostsPath(group: string, before: number | null, limit = ROOM_PAGE): string {
  const range = before === null ? '' : `before=${Math.round(before)}&`;
  return `/api/rooms/${encodeURIComponent(group.toUpperCase())}/posts?${range}limit=${limit}`;
}

/** Null for an answer that is none. */
export function readRoomPosts(answer: unknown): RoomPage | null {
  if (!isRecord(answer) || answer.status !== 'ok' || !Array.isArray(answer.posts)) return null;
  const now = readTime(answer.now);
  const reach = readTime(answer.reach);
  if (now === null || reach === null) return null;
  const posts = answer.posts.slice(0, POSTS_READ).flatMap((entry) => readPost(entry) ?? []);
  return { now, reach, more: answer.more === true, posts: posts.sort(byTime) };
}

function readPost(entry: unknown): RoomPost | null {
  if (!isRecord(entry) || typeof entry.from !== 'string' || entry.from.length > CALLSIGN_LENGTH) return null;
  const at = readTime(entry.at);
  const from = parseCallsign(entry.from.trim().toUpperCase());
  const text = typeof entry.text === 'string' ? shownText(entry.text, POST_LENGTH) : '';
  return at === null || from === null || text === '' ? null : { at, from: formatCallsign(from), text };
}

function readTime(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.round(value) : null;
}

/**
 * The history with newly read pages, the newest page first. When they don't reach back to what was held, that is let go:
 * a room with a gap in it would look complete.
 */
export function withNewest(
  held: RoomHistory | null,
  pages: readonly [RoomPage, ...RoomPage[]],
  ahead: number | null,
): RoomHistory {
  const [newest] = pages;
  const oldest = pages.at(-1) ?? newest;
  const posts = pages.reduce<readonly RoomPost[]>((all, page) => joinPosts(all, page.posts), []);
  const edge = oldest.more ? (oldest.posts[0]?.at ?? newest.now) : oldest.reach;
  const known = held && edge <= held.until ? held : null;
  return {
    posts: known ? joinPosts(known.posts, posts) : posts,
    from: known ? Math.min(known.from, edge) : edge,
    until: newest.now,
    more: known && known.from <= edge ? known.more : oldest.more,
    reach: newest.reach,
    ahead: ahead ?? held?.ahead ?? 0,
  };
}

export function withOlder(held: RoomHistory, page: RoomPage): RoomHistory {
  const edge = page.more ? (page.posts[0]?.at ?? held.from) : page.reach;
  return {
    ...held,
    posts: joinPosts(page.posts, held.posts),
    from: Math.min(held.from, edge),
    more: page.more,
    reach: page.reach,
  };
}

function joinPosts(first: readonly RoomPost[], second: readonly RoomPost[]): readonly RoomPost[] {
  const posts = new Map<string, RoomPost>();
  for (const post of [...first, ...second]) if (!posts.has(postKey(post))) posts.set(postKey(post), post);
  return [...posts.values()].sort(byTime);
}

function postKey({ at, from, text }: RoomPost): string {
  return `${at}|${from}|${text}`;
}

function byTime(a: { readonly at: number }, b: { readonly at: number }): number {
  return a.at - b.at;
}

/** Reads one page, the newest or the one before a time; null when that failed. */
export type ReadPage = (
  before: number | null,
) => Promise<{ readonly page: RoomPage; readonly ahead: number | null } | null>;

interface NewestRead {
  /** What was held, when nothing could be read. */
  readonly history: RoomHistory | null;
  readonly pages: number;
  readonly failed: boolean;
}

/** Reads from the newest post back until there is enough to show, or until it meets what is held. */
export async function readNewest(
  held: RoomHistory | null,
  checkedInAt: number | null,
  readPage: ReadPage,
): Promise<NewestRead> {
  let history = held;
  let ahead: number | null = null;
  const pages: RoomPage[] = [];
  for (let before: number | null = null; ; ) {
    const read = await readPage(before);
    if (!read) return { history, pages: pages.length, failed: true };
    pages.push(read.page);
    ahead ??= read.ahead;
    history = withNewest(held, pages as [RoomPage, ...RoomPage[]], ahead);
    const oldest = read.page.posts[0];
    const goesOn = held ? wantsOlderToMeet(held, pages) : wantsOlderOnOpen(history, checkedInAt, pages.length);
    if (!oldest || !goesOn) return { history, pages: pages.length, failed: false };
    before = oldest.at;
  }
}

/** Whether a room that has just been opened should show more from before the station checked in. */
export function wantsOlderOnOpen(history: RoomHistory, checkedInAt: number | null, pagesRead: number): boolean {
  if (!history.more || pagesRead >= ROOM_FILL_PAGES || checkedInAt === null) return false;
  const after = history.posts.findIndex(({ at }) => shownAt(history, at) >= checkedInAt);
  return (after < 0 ? history.posts.length : after) < ROOM_EARLIER_ON_OPEN;
}

export function wantsOlderToMeet(held: RoomHistory, pages: readonly RoomPage[]): boolean {
  const oldest = pages.at(-1);
  return oldest?.more === true && pages.length < ROOM_FILL_PAGES && (oldest.posts[0]?.at ?? held.until) > held.until;
}

/** A time of the back-end on this device's clock. */
export function shownAt({ ahead }: Pick<RoomHistory, 'ahead'>, at: number): number {
  return at - ahead;
}

/** One post of a room, by this device's clock. */
export type RoomEntry =
  | { readonly kind: 'local'; readonly key: string; readonly at: number; readonly message: Message }
  /** Known from the back-end alone. */
  | {
      readonly kind: 'earlier';
      readonly key: string;
      readonly at: number;
      readonly post: RoomPost;
      readonly mine: boolean;
    };

interface RoomPeople {
  readonly isOwn: (callsign: string) => boolean;
  readonly isBlocked: (callsign: string) => boolean;
}

/** What the station heard and sent, and between it the posts that only the back-end has. */
export function mergeRoom(
  messages: readonly Message[],
  history: RoomHistory | null,
  { isOwn, isBlocked }: RoomPeople,
): readonly RoomEntry[] {
  const entries: RoomEntry[] = messages.map((message) => ({
    kind: 'local',
    key: message.id,
    at: message.createdAt,
    message,
  }));
  if (!history || history.posts.length === 0) return entries;
  const said = linesBySpeaker(messages);
  for (const post of history.posts) {
    if (isBlocked(post.from)) continue;
    const at = shownAt(history, post.at);
    const mine = isOwn(post.from);
    const line = lineOf(post.text, at);
    const isHere =
      said.get(post.from)?.some((heard) => isSamePost(heard, line)) ||
      (mine && said.get(OURSELVES)?.some((sent) => isSameText(sent, line)));
    if (!isHere) entries.push({ kind: 'earlier', key: `earlier:${postKey(post)}`, at, post, mine });
  }
  return entries.sort(byTime);
}

/** No callsign has a blank in it. */
const OURSELVES = 'our own';

interface SaidLine {
  readonly at: number;
  readonly words: string;
  /** What is left of the words after a way that loses everything but plain letters. */
  readonly plain: string;
  /** The beginning of a longer post, which the group server has cut. */
  readonly piece: string;
}

function linesBySpeaker(messages: readonly Message[]): ReadonlyMap<string, readonly SaidLine[]> {
  const said = new Map<string, SaidLine[]>();
  for (const { direction, peer, text, createdAt } of messages) {
    const speaker = direction === 'out' ? OURSELVES : peer.toUpperCase();
    const lines = said.get(speaker) ?? [];
    lines.push(lineOf(text, createdAt));
    said.set(speaker, lines);
  }
  return said;
}

function lineOf(text: string, at: number): SaidLine {
  const words = inOneLine(text);
  return { at, words, plain: plainForm(words), piece: words.endsWith('+') ? plainForm(words.slice(0, -1)) : '' };
}

function isSamePost(heard: SaidLine, post: SaidLine): boolean {
  if (isSameText(heard, post)) return true;
  const apart = Math.abs(heard.at - post.at);
  if (apart > SAME_POST_MS) return false;
  if (heard.plain === post.plain) return post.plain !== '' || apart <= SAME_UNREADABLE_POST_MS;
  return heard.piece.length >= SHORTEST_PIECE && post.plain.startsWith(heard.piece);
}

function isSameText(said: SaidLine, post: SaidLine): boolean {
  return said.words === post.words && Math.abs(said.at - post.at) <= SAME_POST_MS;
}

function plainForm(words: string): string {
  return inOneLine(words.replace(/[^ -~]/g, ''));
}

function inOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/**
 * Where the line stands that tells earlier posts from those since the check-in: before that entry, or after the last one.
 * Null when nothing is earlier.
 */
export function earlierLineIndex(entries: readonly RoomEntry[], checkedInAt: number | null): number | null {
  const after = checkedInAt === null ? -1 : entries.findIndex(({ at }) => at >= checkedInAt);
  const end = after < 0 ? entries.length : after;
  return entries.slice(0, end).some(({ kind }) => kind === 'earlier') ? end : null;
}

import { parseCallsign, sanitizeMessageText } from '../../../core';
import { GROUP_SERVER, isRoomGroupName } from '../../../messaging/groups/group-names';
import { type Message, netRouting, wireTextFor } from '../../../storage';
import type { DirectoryNet, NetCheck, NetDoor } from '../nets-directory';

/** The group of a door that is a room of the group server; null for any other. */
export function roomGroup({ kind, to, group }: NetDoor): string | null {
  const isRoom = kind === 'group' && to.split('-')[0] === GROUP_SERVER && group !== null && isRoomGroupName(group);
  return isRoom ? group : null;
}

export interface CheckInPacket {
  readonly to: string;
  readonly text: string;
}

/** The message that checks in. It may be longer than a message can be. */
export function checkInPacket({ to, send, wordsMayFollow }: NetDoor, words: string): CheckInPacket {
  const own = wordsMayFollow ? sanitizeMessageText(words).trim() : '';
  return { to, text: sanitizeMessageText(own === '' ? send : `${send} ${own}`).trim() };
}

/** The group in whose conversation a check-in stands, which may be one of a server that has no rooms here. */
export function checkInGroup({ to, text }: CheckInPacket): string | null {
  const server = parseCallsign(to);
  return (server && netRouting(server, text, true)?.group) ?? null;
}

/** Timestamps of one message may differ that much between the screen and the station. */
const SENT_BEFORE_MS = 5000;

/** The stored message of a check-in that was sent at a time. */
export function sentCheckIn(messages: readonly Message[], text: string, at: number): Message | null {
  const wanted = text.trim().toUpperCase();
  let latest: Message | null = null;
  for (const message of messages) {
    if (message.direction !== 'out' || message.createdAt < at - SENT_BEFORE_MS) continue;
    const isIt = wireTextFor(message).trim().toUpperCase() === wanted;
    if (isIt && (!latest || message.createdAt > latest.createdAt)) latest = message;
  }
  return latest;
}

/** The first check-in may be what begins a session, and clocks differ. */
const BEFORE_SESSION_MS = 600_000;

/** Whether the net has begun anew since a check-in was sent, which then says nothing of the session that runs. */
export function isOfEarlierSession(at: number, { session }: Pick<DirectoryNet, 'session'>, now: number): boolean {
  if (!session) return false;
  const begins = Math.min(session.start, session.countFrom ?? session.start);
  return begins <= now && at < begins - BEFORE_SESSION_MS;
}

export function repliesSince(messages: readonly Message[], since: number, most = 3): readonly Message[] {
  return messages
    .filter(({ direction, createdAt }) => direction === 'in' && createdAt >= since)
    .sort((a, b) => a.createdAt - b.createdAt)
    .slice(-most);
}

export type CheckStanding = 'counted' | 'kept' | 'counted-last' | 'kept-last' | 'nothing';

/** What the site's answer means now. About an ended session it says nothing while the next one runs. */
export function checkStanding(
  check: NetCheck | null,
  { active, now }: { readonly active: boolean; readonly now: number },
): CheckStanding {
  if (!check || check.kind === 'nothing') return 'nothing';
  const standing = check.kind === 'yes' ? 'counted' : 'kept';
  const end = check.session?.end ?? null;
  if (end === null || end > now) return standing;
  return active ? 'nothing' : `${standing}-last`;
}

/** Until when the station counts as checked in: null for an open end, undefined when it doesn't count now. */
export function countedUntil(check: NetCheck | null, now: number): number | null | undefined {
  if (check?.kind !== 'yes' || !check.session) return undefined;
  const { start, countFrom, end } = check.session;
  return now >= (countFrom ?? start) && (end === null || now < end) ? end : undefined;
}

export function countedNow(check: NetCheck | null, now: number): boolean {
  return countedUntil(check, now) !== undefined;
}

/** Why a check-in wasn't sent: a word, and an error to report. The operator's own words stay out of both. */
export function checkInFailure(error: unknown): { readonly kind: string; readonly report: Error } {
  const kind = failureKind(error);
  const report = new Error(`net check-in not sent: ${kind}`);
  report.name = 'NetCheckInError';
  const places = stackOf(error).filter((line) => line.trimStart().startsWith('at '));
  if (places.length > 0) report.stack = [`${report.name}: ${report.message}`, ...places].join('\n');
  return { kind, report };
}

function failureKind(error: unknown): string {
  if (!(error instanceof Error)) return 'unknown';
  if (error.message.includes('unparseable callsign')) return 'addressee';
  if (error.message.includes('empty message')) return 'empty';
  return error.name.replace(/[^A-Za-z]/g, '').slice(0, 40) || 'unknown';
}

function stackOf(error: unknown): readonly string[] {
  return error instanceof Error && error.stack ? error.stack.split('\n') : [];
}

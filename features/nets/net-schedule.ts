import { compareNames } from '../../messaging/groups/group-names';
import type { DirectoryNet, LastSession, TrendPoint } from './nets-directory';

// A list of nets is up to minutes old, and longer without a connection. So what it says about now is worked out anew from
// its times.

export type NetWhen =
  /** Null without a known end. */
  | { readonly kind: 'on'; readonly closesAt: number | null }
  | { readonly kind: 'next'; readonly opensAt: number }
  | { readonly kind: 'unscheduled' };

export function netWhen(net: DirectoryNet, now: number): NetWhen {
  const { run, next, upcoming } = net;
  const closesAt = openUntil(net, now);
  if (closesAt !== undefined) return { kind: 'on', closesAt };
  const starts = [next?.start, run?.nextSession, ...upcoming.map(({ start }) => start)];
  const opensAt = Math.min(...starts.filter((start) => typeof start === 'number' && start > now).map(Number));
  return Number.isFinite(opensAt) ? { kind: 'next', opensAt } : { kind: 'unscheduled' };
}

/** Undefined while the net isn't on. */
function openUntil({ run, on, session, upcoming }: DirectoryNet, now: number): number | null | undefined {
  if (run) return run.state !== 'closed' && (run.closes === null || run.closes > now) ? run.closes : undefined;
  const isOver = (end: number | null) => end === null || end <= now;
  if (on && session && !isOver(session.end)) return session.end;
  return upcoming.find(({ start, end }) => start <= now && !isOver(end))?.end;
}

export function canCheckIn(net: DirectoryNet, now: number): boolean {
  return netWhen(net, now).kind === 'on';
}

export interface ScheduledNet {
  readonly net: DirectoryNet;
  readonly when: NetWhen;
}

const ORDER = { on: 0, next: 1, unscheduled: 2 } as const satisfies Record<NetWhen['kind'], number>;

/** The nets as they are listed: those that are on, with most stations first, then the next ones to open. */
export function sortNets(nets: readonly DirectoryNet[], now: number): readonly ScheduledNet[] {
  return nets
    .map((net) => ({ net, when: netWhen(net, now) }))
    .sort(
      (a, b) => ORDER[a.when.kind] - ORDER[b.when.kind] || withinKind(a, b) || compareNames(a.net.name, b.net.name),
    );
}

function withinKind(a: ScheduledNet, b: ScheduledNet): number {
  if (a.when.kind === 'next' && b.when.kind === 'next') return a.when.opensAt - b.when.opensAt;
  return a.when.kind === 'on' ? (b.net.count ?? 0) - (a.net.count ?? 0) : 0;
}

/** Moves the nets in which the station counts already to the end. */
export function countedLast(nets: readonly ScheduledNet[], isCounted: (slug: string) => boolean) {
  return [...nets.filter(({ net }) => !isCounted(net.slug)), ...nets.filter(({ net }) => isCounted(net.slug))];
}

/** The latest session that has been, with how many it had. */
export function lastMet({ last }: DirectoryNet, now: number): LastSession | null {
  return last && (last.start === null || last.start <= now) ? last : null;
}

/** The session that a net's numbers speak of. */
type ShownSession =
  /** The current one, or the one that has just ended: the site tells of it without being asked for a key. */
  | { readonly about: 'on' | 'last'; readonly earlier: null }
  /** The listed one has not begun, so it is the one before it, if there was any. */
  | { readonly about: 'last'; readonly earlier: { readonly key: string | null; readonly count: number | null } };

export function shownSession(net: DirectoryNet, now: number): ShownSession {
  const { session } = net;
  if (!session) return { about: canCheckIn(net, now) ? 'on' : 'last', earlier: null };
  if (session.end !== null && session.end <= now) return { about: 'last', earlier: null };
  if (session.start <= now) return { about: 'on', earlier: null };
  const met = lastMet(net, now);
  return { about: 'last', earlier: { key: met?.key ?? null, count: met?.count ?? null } };
}

/** The newest sessions that have begun. */
export function trendShown(points: readonly TrendPoint[], now: number, most: number): readonly TrendPoint[] {
  return points.filter(({ start }) => start <= now).slice(-most);
}

/** A day to name a session by: its key's date, since a session that begins at midnight UTC is another day elsewhere. */
export function sessionDayAt({ key, start }: Pick<TrendPoint, 'key' | 'start'>): number {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})/.exec(key) ?? [];
  return year ? new Date(Number(year), Number(month) - 1, Number(day)).getTime() : start;
}

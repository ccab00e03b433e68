import type { Message } from '../../storage';
import type { OtaHostListStatus } from './bot/host-list';
import type { OtaSession } from './bot/session';
import type { OtaFetchFailure } from './site/site-service';

/** What the on-the-air tab shows. */
export type OtaMode = ChosenMode | 'hosting' | 'ended';
/** What the user has turned to; an op of their own goes before it. */
export type ChosenMode = 'idle' | 'host-setup' | 'chasing';

const WRAP_UP_MS = 3_600_000;

export function modeShown(
  session: OtaSession | null,
  chosen: ChosenMode,
  facts: { readonly now: number; readonly wrapUpDismissed: number },
): OtaMode {
  if (session?.status === 'live') return chosen === 'chasing' ? 'chasing' : 'hosting';
  return isRecentlyEnded(session, facts) ? 'ended' : chosen;
}

/** Whether the op has ended a short while ago, and the user hasn't put it aside yet. */
function isRecentlyEnded(
  session: OtaSession | null,
  { now, wrapUpDismissed }: { readonly now: number; readonly wrapUpDismissed: number },
): boolean {
  if (session?.status !== 'ended' || session.endedAt === null) return false;
  return now - session.endedAt < WRAP_UP_MS && session.startedAt !== wrapUpDismissed;
}

const BOT_ANSWERS_WITHIN_MS = 120_000;

/** Whether the bot has left the last CQ without an answer that can be read. */
export function isBotSilent(status: OtaHostListStatus, lastCq: Message | null, now: number): boolean {
  if (status.kind === 'unrecognised') return true;
  if (status.kind !== 'waiting' || !lastCq) return false;
  const { state, resolvedAt, createdAt } = lastCq;
  if (state === 'failed' || state === 'rejected') return true;
  return state === 'acked' && now - (resolvedAt ?? createdAt) > BOT_ANSWERS_WITHIN_MS;
}

export type HostSource = 'internet' | 'aprs';

export interface HostSourceFacts {
  readonly chosen: HostSource;
  /** Whether the other source may stand in. */
  readonly fallback: boolean;
  readonly hasSnapshot: boolean;
  readonly siteProblem: OtaFetchFailure | null;
  readonly botHosts: number;
  readonly siteHosts: number;
  readonly botSilent: boolean;
}

/** Where the list of hosts comes from. */
export function hostSource(facts: HostSourceFacts): HostSource {
  const { chosen, fallback, hasSnapshot, siteProblem, botHosts, siteHosts, botSilent } = facts;
  if (chosen === 'internet') return fallback && siteProblem !== null && !hasSnapshot ? 'aprs' : 'internet';
  return fallback && botHosts === 0 && siteHosts > 0 && botSilent ? 'internet' : 'aprs';
}

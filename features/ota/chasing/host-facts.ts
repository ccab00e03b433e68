import { MINUTE_MS } from '../../../foundation/time/durations';
import type { HostTalk } from '../bot/host-talk';
import { currentOpFor, liveMinutesLeft } from '../site/site-now';
import type { OtaNow, OtaOp, OtaOpPage, OtaPage, OtaProfile } from '../site/site-pages';
import type { OtaChase } from './chase-state';

// What is known of a host, from the programme's site where it can be read and from the bot where it can't.

/** What the site said longer ago is about another op, or none. */
const FRESH_MS = 7_200_000;
const MOST_FIGURES = 4;

interface HostFigure {
  readonly key: 'qsos' | 'chasing' | 'countries' | 'rank' | 'points';
  readonly value: number;
}

export interface HostFacts {
  /** The op on the site, also when the site was read long ago. */
  readonly op: OtaOp | null;
  readonly live: OtaOp | null;
  readonly page: OtaOpPage | null;
  readonly grid: string | null;
  readonly description: string | null;
  readonly minutesLeft: number | null;
  readonly deadline: number | null;
  readonly figures: readonly HostFigure[];
  /** The newest of what the site has said. */
  readonly readAt: number | null;
}

interface HostSources {
  readonly callsign: string;
  readonly snapshot: OtaNow | null;
  readonly opPage: OtaPage<OtaOpPage> | null;
  readonly profile: OtaPage<OtaProfile> | null;
  readonly botInfo: HostTalk['botInfo'];
  readonly chase: OtaChase;
  readonly now: number;
}

export function hostFacts({ callsign, snapshot, opPage, profile, botInfo, chase, now }: HostSources): HostFacts {
  const isFresh = (source: { readonly fetchedAt: number } | null) =>
    source !== null && now - source.fetchedAt < FRESH_MS;
  const op = currentOpFor(snapshot, callsign);
  const live = isFresh(snapshot) ? op : null;
  const found = op && opPage?.page.opNumber === op.opNumber && isFresh(opPage) ? opPage : null;
  const page = found?.page ?? null;
  const told = botInfo && !botInfo.info.notHosting ? botInfo : null;
  const stated = told?.info.minutesLeft ?? null;
  const sinceTold = told ? (now - told.at) / MINUTE_MS : 0;
  const botMinutes = stated === null ? null : Math.max(0, Math.round(stated - sinceTold));
  const deadline = live && page?.status === 'on_air' ? page.deadline : null;

  /** The op's page is read again for as long as somebody looks, and the list only when they come. */
  function minutesLeft(): number | null {
    if (page?.status === 'ended') return null;
    if (deadline !== null) return Math.max(0, Math.round((deadline - now) / MINUTE_MS));
    return live && snapshot ? liveMinutesLeft(live, snapshot.fetchedAt, now) : botMinutes;
  }

  const rank = profile?.page.scoreboard.find(({ measure }) => measure.toLowerCase() === 'points')?.month.rank ?? null;
  const figures: readonly { readonly key: HostFigure['key']; readonly value: number | null }[] = [
    { key: 'qsos', value: live ? (page?.qsos ?? live.qsos) : (told?.info.qsos ?? null) },
    { key: 'chasing', value: live && (page?.chasers ?? live.chasers) },
    { key: 'countries', value: live && (page?.countries ?? null) },
    { key: 'rank', value: rank },
    { key: 'points', value: live && (page?.points ?? live.points) },
  ];
  return {
    op,
    live,
    page,
    grid: live?.grid ?? botInfo?.info.grid ?? chase.grid,
    description: page?.description ?? live?.description ?? null,
    minutesLeft: minutesLeft(),
    deadline,
    figures: figures.flatMap(({ key, value }) => (value === null ? [] : [{ key, value }])).slice(0, MOST_FIGURES),
    readAt: op && snapshot ? Math.max(snapshot.fetchedAt, found?.fetchedAt ?? 0) : null,
  };
}

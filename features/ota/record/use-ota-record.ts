import { useEffect, useState } from 'react';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { timeOfDay } from '../../../foundation/time/timing';
import { addDays, dayStart, localDay } from '../../../storage/statistics/local-days';
import { baseOf, sameStation } from '../bot/calls';
import { OTA_FEED_WAITING, type OtaPointsFeed, otaCall } from '../site/points-log';
import type { OtaPage, OtaPointsLog, OtaProfile } from '../site/site-pages';
import { monthOf, RECORD_CHART_DAYS } from './records';

type ProfileState =
  | { readonly kind: 'ok'; readonly page: OtaPage<OtaProfile> }
  /** "none" where the site has no page for the station. */
  | { readonly kind: 'loading' | 'none' | 'failed' };

type OtaRecordState =
  | { readonly kind: 'loading' | 'none' | 'failed' }
  /** At least one of the two. */
  | { readonly kind: 'ok'; readonly page: OtaPage<OtaProfile> | null; readonly log: OtaPointsLog | null };

/** The pages read so far, so that somebody who comes back doesn't wait again. */
const knownPages = new Map<string, OtaPage<OtaProfile>>();

function knownState(call: string): ProfileState {
  const page = knownPages.get(call);
  return page ? { kind: 'ok', page } : { kind: 'loading' };
}

/** The user's standing on the programme's site, read each time that somebody turns to it. */
export function useOtaRecord(ownCall: string, isRead: boolean): readonly [OtaRecordState, () => void] {
  const { ota } = useStation();
  const call = baseOf(ownCall);
  const [profile, setProfile] = useState(() => knownState(call));
  const [feed, setFeed] = useState<OtaPointsFeed>(OTA_FEED_WAITING);
  const [turn, setTurn] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another turn reads anew
  useEffect(() => {
    if (!isRead) return;
    let isWanted = true;
    const keepGood = (other: ProfileState) => (held: ProfileState) =>
      held.kind === 'ok' && sameStation(held.page.page.call, call) ? held : other;
    setProfile(keepGood(knownState(call)));

    async function readProfile(): Promise<void> {
      const answer = await ota.refreshOtaStation(call, 'profile');
      if (!isWanted) return;
      if (answer.kind === 'ok') {
        knownPages.set(call, answer.page);
        setProfile(answer);
      } else if (answer.kind === 'not-found') {
        knownPages.delete(call);
        setProfile({ kind: 'none' });
      } else setProfile(keepGood({ kind: 'failed' }));
    }

    async function readPoints(): Promise<void> {
      if (otaCall(call) === null) return setFeed({ state: 'no-call', log: null });
      const kept = await ota.keptOtaPoints(call);
      if (!isWanted) return;
      if (kept.log) setFeed(kept);
      // What the dashboard has had fetched stays.
      const since = Math.min(neededSince(localDay(timeOfDay())), kept.log?.since ?? Number.POSITIVE_INFINITY);
      const fresh = await ota.refreshOtaPoints(call, since);
      if (isWanted) setFeed(fresh);
    }

    detached('otaRecord.profile', readProfile());
    detached('otaRecord.points', readPoints());
    return () => {
      isWanted = false;
    };
  }, [ota, call, isRead, turn]);

  function reload(): void {
    setProfile({ kind: 'loading' });
    setFeed(OTA_FEED_WAITING);
    setTurn(turn + 1);
  }
  return [recordState(call, profile, feed), reload];
}

/** The chart goes back for so many days, and the firsts to the first of the month. */
function neededSince(today: string): number {
  return Math.min(dayStart(addDays(today, 1 - RECORD_CHART_DAYS)), dayStart(`${monthOf(today)}-01`));
}

/** After a change of callsign, what is held may still be of the other one. */
function recordState(call: string, profile: ProfileState, feed: OtaPointsFeed): OtaRecordState {
  const page = profile.kind === 'ok' && sameStation(profile.page.page.call, call) ? profile.page : null;
  const log = feed.log && sameStation(feed.log.call, call) ? feed.log : null;
  if (page || log) return { kind: 'ok', page, log };
  if (profile.kind === 'none') return { kind: 'none' };
  return { kind: profile.kind === 'failed' && feed.state !== 'waiting' ? 'failed' : 'loading' };
}

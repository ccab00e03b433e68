import { useCallback, useEffect, useRef, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { useForegroundPoll } from '../../nets/use-foreground-poll';
import { currentOpFor } from './site-now';
import type { OtaNow, OtaOpPage, OtaPage, OtaProfile } from './site-pages';
import { OTA_SITE_POLL_MS, type OtaFetchFailure } from './site-service';

/** The user's own page on the programme's site. */
export type OwnProfile =
  | { readonly kind: 'idle' | 'loading' | 'none' | 'failed' }
  | { readonly kind: 'ok'; readonly page: OtaPage<OtaProfile> };

/** What the programme's site says, as far as the tab has asked it. */
export interface ProgrammeSite {
  readonly snapshot: OtaNow | null;
  readonly problem: OtaFetchFailure | null;
  readonly refreshing: boolean;
  refresh(): void;
  readonly opPage: OtaPage<OtaOpPage> | null;
  readonly profile: OwnProfile;
}

interface SiteNeeds {
  readonly inSight: boolean;
  /** The list of hosts is on screen, in one of the tab's modes; null while it isn't. */
  readonly listedIn: string | null;
  /** When the user's own op began that is on the air now; null without one. */
  readonly liveSince: number | null;
}

/** Whether the operator lets the station ask the site, and there is a way to it. */
export function useSiteAllowed(): boolean {
  return useEngineValue(({ config }) => HAS_BACK_END && (config.otaSource === 'internet' || config.otaSourceFallback));
}

const pollInterval = () => OTA_SITE_POLL_MS;

/** Reads the site for as long as somebody sees what it says. */
export function useProgrammeSite({ inSight, listedIn, liveSince }: SiteNeeds): ProgrammeSite {
  const { ota } = useStation();
  const allowed = useSiteAllowed();
  const call = useEngineValue(({ identity }) => identity.call);
  const [snapshot, setSnapshot] = useState<OtaNow | null>(null);
  const [problem, setProblem] = useState<OtaFetchFailure | null>(null);
  const [refreshing, setRefreshing] = useState(false);

  useEffect(() => {
    if (!HAS_BACK_END) return;
    const keep = (cached: OtaNow | null) => setSnapshot((held) => held ?? cached);
    detached('ota.cachedOtaNow', ota.cachedOtaNow().then(keep));
  }, [ota]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever turns to the list in another mode gets a new one
  const refresh = useCallback(() => {
    async function read() {
      setRefreshing(true);
      try {
        const answer = await ota.refreshOtaNow('list');
        setProblem(answer.kind === 'ok' ? null : answer.reason);
        setSnapshot((held) => (answer.kind === 'ok' ? answer.now : (held ?? answer.cached)));
      } finally {
        setRefreshing(false);
      }
    }
    detached('ota.refreshOtaNow', read());
  }, [ota, listedIn]);
  useForegroundPoll(refresh, pollInterval, inSight && allowed && listedIn !== null);

  const opPage = useOwnOpPage({ call, liveSince, wanted: inSight && allowed, onSnapshot: setSnapshot });
  const profile = useOwnProfile(call, inSight && allowed ? listedIn : null);
  return { snapshot, problem, refreshing, refresh, opPage: allowed ? opPage : null, profile };
}

interface OwnOpPageOptions extends Pick<SiteNeeds, 'liveSince'> {
  readonly call: string;
  readonly wanted: boolean;
  readonly onSnapshot: (snapshot: OtaNow) => void;
}

/** The page of the op on the air. It stays for the summary when the op is over, and says nothing about the next one. */
function useOwnOpPage({ call, liveSince, wanted, onSnapshot }: OwnOpPageOptions): OtaPage<OtaOpPage> | null {
  const { ota } = useStation();
  const [held, setHeld] = useState<{ readonly since: number; readonly page: OtaPage<OtaOpPage> } | null>(null);
  const page = held && (liveSince === null || liveSince === held.since) ? held.page : null;
  const since = wanted ? liveSince : null;
  const latest = useRef({ since, page });
  latest.current = { since, page };
  const read = useCallback(() => {
    async function readOp() {
      const answer = await ota.refreshOtaNow('host');
      const { since, page: known } = latest.current;
      if (since === null) return;
      if (answer.kind === 'ok') onSnapshot(answer.now);
      const now = answer.kind === 'ok' ? answer.now : answer.cached;
      const opNumber = currentOpFor(now, call)?.opNumber ?? known?.page.opNumber;
      if (opNumber === undefined) return;
      const found = await ota.refreshOtaOp(call, opNumber, 'host');
      if (latest.current.since === since && found.kind === 'ok') setHeld({ since, page: found.page });
    }
    detached('ota.ownOp', readOp());
  }, [ota, call, onSnapshot]);
  useForegroundPoll(read, pollInterval, since !== null);
  return page;
}

/** Reads it once each time that somebody turns to the list. */
function useOwnProfile(call: string, listedIn: string | null): OwnProfile {
  const { ota } = useStation();
  const [profile, setProfile] = useState<OwnProfile>({ kind: 'idle' });
  useEffect(() => {
    if (listedIn === null) return;
    let wanted = true;
    const keepGood = (other: OwnProfile) => setProfile((held) => (held.kind === 'ok' ? held : other));
    keepGood({ kind: 'loading' });
    const asked = ota.refreshOtaStation(call, 'profile').then((answer) => {
      if (!wanted) return;
      if (answer.kind === 'ok') setProfile({ kind: 'ok', page: answer.page });
      else if (answer.kind === 'not-found') setProfile({ kind: 'none' });
      else keepGood({ kind: 'failed' });
    });
    detached('ota.profile', asked);
    return () => {
      wanted = false;
    };
  }, [ota, call, listedIn]);
  return profile;
}

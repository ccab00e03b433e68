/*
 * Collects what a screen shows about one host: who is on the air, the host's current op and its
 * profile. A saved snapshot fills in first; once the screen is focused and the site allowed, fresh
 * reads follow. The op's number comes out of the snapshot, so the op page is polled only after the
 * host has been found there. A refresh by hand takes the same steps in order.
 */
import { useCallback, useEffect, useState } from 'react';
import { useStation } from '../../../engine/use-station';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { useScreenFocused } from '../../../ui';
import { useForegroundPoll } from '../../nets/use-foreground-poll';
import { currentOpFor } from './site-now';
import type { OtaNow, OtaOpPage, OtaPage, OtaProfile } from './site-pages';
import { OTA_SITE_POLL_MS } from './site-service';
import { useSiteAllowed } from './use-programme-site';

/** What the programme's site tells of a host. Without a back-end it is always empty. */
export interface HostSite {
  readonly snapshot: OtaNow | null;
  readonly opPage: OtaPage<OtaOpPage> | null;
  readonly profile: OtaPage<OtaProfile> | null;
  readonly refreshing: boolean;
  refreshFromSite(): void;
}

/**
 * Kept outside the hook so that the poll gets the same function on every render.
 */
const pollInterval = () => OTA_SITE_POLL_MS;

export function useHostSite(host: string): HostSite {
  const { ota } = useStation();
  const allowed = useSiteAllowed();
  const isRead = useScreenFocused() && allowed;
  const [snapshot, setSnapshot] = useState<OtaNow | null>(null);
  const [opPage, setOpPage] = useState<OtaPage<OtaOpPage> | null>(null);
  const [profile, setProfile] = useState<OtaPage<OtaProfile> | null>(null);
  const [refreshing, setRefreshing] = useState(false);
  const opNumber = currentOpFor(snapshot, host)?.opNumber ?? null;

  useEffect(() => {
    if (!HAS_BACK_END) return;
    // The saved copy may arrive after a fresh answer and must not replace it.
    const keep = (cached: OtaNow | null) => setSnapshot((held) => held ?? cached);
    detached('otaHost.cachedOtaNow', ota.cachedOtaNow().then(keep));
  }, [ota]);

  /** Answers the best snapshot that there is now. */
  const readNow = useCallback(async () => {
    const answer = await ota.refreshOtaNow('chase');
    const found = answer.kind === 'ok' ? answer.now : answer.cached;
    // A failed read never replaces a snapshot already held; the cached one only fills an empty
    // place.
    setSnapshot((held) => (answer.kind === 'ok' ? answer.now : (held ?? found)));
    return found;
  }, [ota]);

  const readProfile = useCallback(async () => {
    const answer = await ota.refreshOtaStation(host, 'chase');
    // Other answers leave the last profile standing; readOp does the same with its page.
    if (answer.kind === 'ok') setProfile(answer.page);
  }, [ota, host]);

  const readOp = useCallback(
    async (op: number) => {
      const answer = await ota.refreshOtaOp(host, op, 'chase');
      if (answer.kind === 'ok') setOpPage(answer.page);
    },
    [ota, host],
  );

  useEffect(() => {
    if (!isRead) return;
    detached('otaHost.refreshOtaNow', readNow());
    detached('otaHost.refreshOtaStation', readProfile());
  }, [isRead, readNow, readProfile]);

  const pollOp = useCallback(() => {
    if (opNumber !== null) detached('otaHost.refreshOtaOp', readOp(opNumber));
  }, [opNumber, readOp]);
  // Polling stops when the screen loses focus or the host's op is no longer in the snapshot.
  useForegroundPoll(pollOp, pollInterval, isRead && opNumber !== null);

  async function refreshFromSite(): Promise<void> {
    setRefreshing(true);
    try {
      // The number is taken from the answer itself, because `opNumber` still belongs to the render
      // in which this function was made. It serves only if the answer does not list the host.
      const op = currentOpFor(await readNow(), host)?.opNumber ?? opNumber;
      // The op page had to wait for its number; the profile needs none and is read alongside.
      await Promise.all([op === null ? null : readOp(op), readProfile()]);
    } finally {
      setRefreshing(false);
    }
  }

  return {
    snapshot,
    opPage,
    profile,
    refreshing,
    refreshFromSite: () => detached('otaHost.refresh', refreshFromSite()),
  };
}

import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { DEFAULT_NAV_ORDER } from '../../config/nav-order';
import { useEngineValue, useStationLost } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useFeatureFlags } from '../../foundation/remote/feature-flags';
import { trackEvent } from '../../foundation/reports/analytics';
import { decideDrawerHint } from '../../ui/navigation/drawer-hints';
import { shownNavOrder } from '../../ui/shown-nav-order';
import { useNewPlaces } from './badges';
import { NAV_ITEMS, navHref, navHrefActive } from './places';

/** Settles what is new to this user, and takes it off a place however they get there. Draws nothing. */
export function NewNavTracker(): null {
  const { newPlaces } = useStation();
  const ready = useEngineValue((engine) => engine.ready);
  const freshInstall = useEngineValue(({ config }) => !config.onboardingCompleted);
  const flags = useFeatureFlags();
  const unopened = useNewPlaces();
  const isLost = useStationLost();
  const path = usePathname();

  useEffect(() => {
    if (ready) decideDrawerHint(freshInstall);
  }, [ready, freshInstall]);
  // Features that are switched on later are new, too. A station that was started again hasn't been told of any.
  useEffect(() => {
    if (!ready || isLost) return;
    detached('nav.offer', newPlaces.offer(shownNavOrder(DEFAULT_NAV_ORDER, flags), freshInstall));
  }, [ready, isLost, freshInstall, flags, newPlaces]);

  useEffect(() => {
    for (const key of unopened) {
      if (!navHrefActive(navHref(NAV_ITEMS[key]), path)) continue;
      trackEvent('nav', 'new_opened', key);
      detached('nav.opened', newPlaces.markOpened(key));
    }
  }, [unopened, path, newPlaces]);
  return null;
}

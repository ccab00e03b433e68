import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { trackEvent } from '../../foundation/analytics';
import { decideDrawerHint } from '../../ui/navigation/drawer-hints';
import { decideNewNav, markNavKeyOpened, useStickeredNavKeys } from './new-places';
import { NAV_ITEMS, navHref, navHrefActive } from './places';

/** Settles what is new to this user, and takes it off a place however they get there. Draws nothing. */
export function NewNavTracker(): null {
  const ready = useEngineValue((engine) => engine.ready);
  const freshInstall = useEngineValue(({ config }) => !config.onboardingCompleted);
  const stickered = useStickeredNavKeys();
  const path = usePathname();

  useEffect(() => {
    if (!ready) return;
    decideNewNav(freshInstall);
    decideDrawerHint(freshInstall);
  }, [ready, freshInstall]);

  useEffect(() => {
    for (const key of stickered) {
      if (!navHrefActive(navHref(NAV_ITEMS[key]), path)) continue;
      trackEvent('nav', 'new_opened', key);
      markNavKeyOpened(key);
    }
  }, [stickered, path]);
  return null;
}

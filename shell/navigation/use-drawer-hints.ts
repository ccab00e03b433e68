import { useEffect, useState, useSyncExternalStore } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { useWhatsNewSheetUp } from '../../features/whats-new/whats-new-sheet';
import { isDesktop } from '../../foundation/desktop';
import { noteApp } from '../../foundation/logs/app-log';
import { trackEvent } from '../../foundation/reports/analytics';
import { useMotion } from '../../ui/motion';
import {
  drawerHintVersion,
  subscribeDrawerHint,
  takeDrawerHint,
  takeDrawerHintReplay,
} from '../../ui/navigation/drawer-hints';
import { useAppActive, useScreenReader } from '../../ui/screen-hooks';

/** The user has had a moment to look at the screen by then. */
const HINT_DELAY_MS = 1500;

interface BarState {
  readonly rail: boolean;
  readonly inFront: boolean;
  /** The user has the drawer open. */
  readonly open: boolean;
}

interface DrawerHints {
  /** The app has opened the drawer to introduce it. */
  readonly intro: boolean;
  readonly endIntro: () => void;
  /** How often the handle was to bounce. */
  readonly bounces: number;
}

/** Plays the drawer's hints while nothing else wants the user's attention. */
export function useDrawerHints({ rail, inFront, open }: BarState): DrawerHints {
  const settled = useEngineValue(
    ({ ready, migrating, config }) => ready && migrating === null && config.onboardingCompleted,
  );
  const motion = useMotion();
  const active = useAppActive();
  const screenReader = useScreenReader();
  const news = useWhatsNewSheetUp();
  const version = useSyncExternalStore(subscribeDrawerHint, drawerHintVersion, drawerHintVersion);
  const [intro, setIntro] = useState(false);
  const [bounces, setBounces] = useState(0);

  const mayOpen = !rail && !isDesktop() && !screenReader;
  if (intro && !mayOpen) setIntro(false);
  const quiet = settled && active && inFront && !open && !intro && !news;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a replay that was asked for starts the pause anew
  useEffect(() => {
    if (!quiet) return;
    const timer = setTimeout(() => {
      if (takeDrawerHintReplay(mayOpen)) return setIntro(true);
      const hint = takeDrawerHint({ open: mayOpen, bounce: motion });
      if (!hint) return;
      trackEvent('nav', 'drawer_hint', hint);
      if (hint === 'bounce') return setBounces((before) => before + 1);
      noteApp('app', 'menu opened by the app: first launch of a new install');
      setIntro(true);
    }, HINT_DELAY_MS);
    return () => clearTimeout(timer);
  }, [quiet, mayOpen, motion, version]);

  return { intro, endIntro: () => setIntro(false), bounces };
}

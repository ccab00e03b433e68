import { router, usePathname } from 'expo-router';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { useT } from '../foundation/locale/i18n-provider';
import { awaitExperimentControl } from '../foundation/reports/experiments';
import { useTabLock } from '../native/tab-lock/use-tab-lock';
import { useAfter } from '../ui/use-after';
import { BusyNotice, Covered, LoadingView } from './full-page';

const LONG_START_MS = 10_000;

/** The gallery of building blocks, which only development has, needs no station. */
const OPEN_BEFORE_SETUP = /^\/(onboarding|gallery)/;

/** Leads whoever has not set the app up yet to the introduction, and keeps the screens back until it is clear who has. */
export function FirstRunGate({ children }: { readonly children: ReactNode }) {
  const ready = useEngineValue((engine) => engine.ready);
  const completed = useEngineValue(({ config }) => config.onboardingCompleted);
  const onOnboarding = OPEN_BEFORE_SETUP.test(usePathname());
  const sent = useRef(false);
  const [deciding, setDeciding] = useState(false);

  useEffect(() => {
    const action = firstRunGateAction({ ready, completed, onOnboarding, sent: sent.current });
    if (action === 'rearm') sent.current = false;
    if (action !== 'send') return;
    sent.current = true;
    setDeciding(true);
    // Which introduction a user sees may be part of an experiment.
    void awaitExperimentControl().then(() => {
      router.replace('/onboarding');
      setDeciding(false);
    });
  }, [ready, completed, onOnboarding]);

  // Fields begin with what is set, and a station that starts with the page has yet to read it.
  const starting = useEngineValue((engine) => !engine.ready && engine.error === null);
  const [opened, setOpened] = useState(!starting);
  if (!starting && !opened) setOpened(true);
  // While another tab has the station, nothing starts here that could take long.
  const isOurs = useTabLock() === 'held';
  if (!opened) return isOurs ? <Starting /> : <LoadingView />;

  const holds = firstRunGateHolds({ needed: ready && !completed, deciding, onOnboarding });
  return (
    <Covered covered={holds} notice={<LoadingView />}>
      {children}
    </Covered>
  );
}

/** A start that hangs says so: a page may have failed to fetch the part that reads the database. */
function Starting() {
  const t = useT();
  const isLong = useAfter(LONG_START_MS);
  return isLong ? <BusyNotice title={t('layout.starting')} detail={t('layout.starting.detail')} /> : <LoadingView />;
}

interface FirstRun {
  readonly ready: boolean;
  readonly completed: boolean;
  readonly onOnboarding: boolean;
  /** The user was led there since the app was last set up. */
  readonly sent: boolean;
}

export function firstRunGateAction({ ready, completed, onOnboarding, sent }: FirstRun): 'none' | 'send' | 'rearm' {
  if (!ready) return 'none';
  if (completed) return sent ? 'rearm' : 'none';
  return sent || onOnboarding ? 'none' : 'send';
}

export function firstRunGateHolds(gate: {
  readonly needed: boolean;
  readonly deciding: boolean;
  readonly onOnboarding: boolean;
}): boolean {
  return !gate.onOnboarding && (gate.needed || gate.deciding);
}

import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isStationCallsign } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import type { OnboardingStep } from '../../foundation/reports/analytics';
import { appFacts } from '../../native/app-facts';
import { keepBackInside } from '../../native/way-back';
import type { BackInside } from '../../native/way-back/api';
import { onComputer, onHardwareBack, useScreenFocused } from '../../ui';
import { replayDrawerHint } from '../../ui/navigation/drawer-hints';
import { asksForNearbyDevices, type OnboardingAnswers, usageConsent } from './answers';
import { confirmCallsignUse } from './confirm-callsign-use';
import { finishOnboarding } from './finish';
import { firstAnswers } from './first-answers';
import { requestOnboardingBatteryExemption, requestOnboardingPermissions } from './permission-requests';
import { onboardingReport } from './report';
import { stepsFor } from './steps';

const STEPS = stepsFor(appFacts.platform);

export interface Onboarding {
  /** Somebody only looks at it again: nothing is saved, and nobody is told. */
  readonly preview: boolean;
  readonly step: OnboardingStep;
  readonly index: number;
  readonly isLast: boolean;
  readonly answers: OnboardingAnswers;
  readonly answer: (change: Partial<OnboardingAnswers>) => void;
  readonly mayGoOn: boolean;
  readonly goNext: () => void;
  /** False on the first step, where the way back leads out of the app. */
  readonly stepBack: () => boolean;
}

/** The way through the first run. Answers are kept until its end, and lost when the screen is left before. */
export function useOnboarding(): Onboarding {
  const t = useT();
  const preview = useLocalSearchParams<{ preview?: string }>().preview === '1';
  const report = onboardingReport(preview);
  const configured = useEngineValue(({ config }) => config.callsign);
  const setHistoryWanted = useEngineValue((engine) => engine.setHistoryWanted);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const startBeaconing = useEngineValue((engine) => engine.startBeaconing);
  const [answers, setAnswers] = useState(() => ({ ...firstAnswers(), callsign: preview ? configured : '' }));
  const [index, setIndex] = useState(0);
  const busy = useRef(false);

  const step = STEPS[index] ?? 'welcome';
  const isLast = index === STEPS.length - 1;
  const mayGoOn = step !== 'identity' || (isStationCallsign(answers.callsign) && answers.agreed);

  async function advanceStep(): Promise<void> {
    if (step === 'permissions') {
      // The system's questions appear over whatever comes next, and nobody has to answer them.
      detached('onboarding.permissions', requestOnboardingPermissions(asksForNearbyDevices(answers.radio)));
      if (!preview && !isLast) detached('onboarding.recordConsent', updateConfig(usageConsent(answers)));
    }
    if (step === 'battery') await requestOnboardingBatteryExemption();
    if (!isLast) {
      setIndex(index + 1);
      return;
    }
    if (preview) replayDrawerHint();
    else await finishOnboarding(answers, { setHistoryWanted, updateConfig, startBeaconing }, report);
    await releaseBack();
    // A phone's user has read where to connect it later; now come the system's questions.
    const connectsRadio = onComputer() && answers.radio !== null && answers.radio !== 'none';
    if (connectsRadio && !preview) router.replace({ pathname: '/radio', params: { add: '1' } });
    else router.dismissTo('/');
  }

  async function goNext(): Promise<void> {
    // A second press while a question is open, or while the answers are being saved, would do everything twice.
    if (busy.current || !mayGoOn) return;
    busy.current = true;
    try {
      if (step !== 'identity' || (await confirmCallsignUse(answers.callsign, t))) await advanceStep();
    } finally {
      busy.current = false;
    }
  }

  function stepBack(): boolean {
    if (index === 0) return false;
    report.back(step);
    setIndex(index - 1);
    return true;
  }

  const start = useEffectEvent(() => report.started());
  const enter = useEffectEvent((entered: OnboardingStep) => report.step(entered));
  const goBack = useEffectEvent(stepBack);
  useEffect(() => start(), []);
  useEffect(() => enter(step), [step]);
  useEffect(() => onHardwareBack(() => goBack()), []);
  const releaseBack = useBackInside(index > 0, () => goBack());
  useLeaveWhenSetUpElsewhere(preview, busy);

  return {
    preview,
    step,
    index,
    isLast,
    answers,
    answer: (change) => setAnswers((before) => ({ ...before, ...change })),
    mayGoOn,
    goNext: () => detached('onboarding.next', goNext()),
    stepBack,
  };
}

/** While there is a step before this one, a browser's Back button leads there. Answers how to end that for good. */
function useBackInside(hasStepBefore: boolean, onBack: () => void): () => Promise<void> {
  const kept = useRef<BackInside | null>(null);
  const isOver = useRef(false);
  const takeBack = useEffectEvent(onBack);
  async function leave() {
    const inside = kept.current;
    kept.current = null;
    await inside?.leave();
  }
  // After each step, for the button has used up the way that it took.
  useEffect(() => {
    if (isOver.current) return;
    if (!hasStepBefore) void leave();
    else
      kept.current ??= keepBackInside(() => {
        kept.current = null;
        takeBack();
      });
  });
  useEffect(() => () => kept.current?.forget(), []);
  return () => {
    isOver.current = true;
    return leave();
  };
}

/** Another window of this station may come to the end first. */
function useLeaveWhenSetUpElsewhere(preview: boolean, busy: { readonly current: boolean }): void {
  const completed = useEngineValue(({ config }) => config.onboardingCompleted);
  const [wasCompleted] = useState(completed);
  // Whoever has just read in a backup first sees what came of it.
  const looking = useScreenFocused();
  useEffect(() => {
    if (completed && !wasCompleted && !preview && !busy.current && looking) router.dismissTo('/');
  }, [completed, wasCompleted, preview, busy, looking]);
}

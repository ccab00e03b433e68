import { ONBOARDING_STEPS, type OnboardingStep } from '../../foundation/reports/analytics';
import type { MessageKey } from '../../i18n/catalog';
import type { AppFacts } from '../../native/app-facts/api';

/** Only Android puts apps to sleep, and only phones know where they are. */
export function stepsFor(platform: AppFacts['platform']): readonly OnboardingStep[] {
  return ONBOARDING_STEPS.filter(
    (step) => (step !== 'battery' || platform === 'android') && (step !== 'position' || platform === 'web'),
  );
}

/** These count themselves: they are what has to be done. */
const ASKING: readonly OnboardingStep[] = ['identity', 'position', 'internet', 'permissions'];

export function stepCount(
  step: OnboardingStep,
  platform: AppFacts['platform'],
): { readonly n: number; readonly total: number } {
  const asking = stepsFor(platform).filter((one) => ASKING.includes(one));
  return { n: asking.indexOf(step) + 1, total: asking.length };
}

const LABELS: Readonly<Record<OnboardingStep, MessageKey>> = {
  welcome: 'onboarding.action.getStarted',
  how: 'common.next',
  showcase: 'common.next',
  radio: 'onboarding.action.setUpStation',
  identity: 'onboarding.action.agreeContinue',
  position: 'common.continue',
  internet: 'common.continue',
  permissions: 'common.continue',
  battery: 'onboarding.action.allowThisAndFinish',
};

/** What the button under a step says. Where the battery is no matter any more, there is nothing left to allow. */
export function actionLabel(step: OnboardingStep, isLast: boolean, batteryExempt: boolean): MessageKey {
  const isDone = isLast && (step !== 'battery' || batteryExempt);
  return isDone ? 'common.done' : LABELS[step];
}

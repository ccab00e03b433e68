import { ONBOARDING_STEPS, type OnboardingStep } from '../../foundation/analytics';
import type { MessageKey } from '../../i18n/catalog';
import type { AppFacts } from '../../native/app-facts/api';

/** Only Android puts apps to sleep. */
export function stepsFor(platform: AppFacts['platform']): readonly OnboardingStep[] {
  return ONBOARDING_STEPS.filter((step) => step !== 'battery' || platform === 'android');
}

const LABELS: Readonly<Record<OnboardingStep, MessageKey>> = {
  welcome: 'onboarding.action.getStarted',
  how: 'common.next',
  showcase: 'common.next',
  radio: 'onboarding.action.setUpStation',
  identity: 'onboarding.action.agreeContinue',
  internet: 'common.continue',
  permissions: 'common.continue',
  battery: 'onboarding.action.allowThisAndFinish',
};

/** What the button under a step says. Where the battery is no matter any more, there is nothing left to allow. */
export function actionLabel(step: OnboardingStep, isLast: boolean, batteryExempt: boolean): MessageKey {
  const isDone = isLast && (step !== 'battery' || batteryExempt);
  return isDone ? 'common.done' : LABELS[step];
}

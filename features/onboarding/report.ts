import {
  type OnboardingStep,
  trackOnboardingBack,
  trackOnboardingBeaconing,
  trackOnboardingCompleted,
  trackOnboardingInternet,
  trackOnboardingRadio,
  trackOnboardingStarted,
  trackOnboardingStep,
} from '../../foundation/reports/analytics';
import { type RadioChoice, radioChoiceLabel } from './answers';

/** What the usage statistics are told of a first run. */
export interface OnboardingReport {
  started(): void;
  step(step: OnboardingStep): void;
  /** The step that was left. */
  back(step: OnboardingStep): void;
  completed(): void;
  beaconing(on: boolean): void;
  radio(radio: RadioChoice | null): void;
  internet(aprsIs: boolean, history: boolean): void;
}

const LIVE: OnboardingReport = {
  started: trackOnboardingStarted,
  step: trackOnboardingStep,
  back: trackOnboardingBack,
  completed: trackOnboardingCompleted,
  beaconing: trackOnboardingBeaconing,
  radio: (radio) => trackOnboardingRadio(radioChoiceLabel(radio)),
  internet: trackOnboardingInternet,
};

const nothing = () => {};
const SILENT: OnboardingReport = {
  started: nothing,
  step: nothing,
  back: nothing,
  completed: nothing,
  beaconing: nothing,
  radio: nothing,
  internet: nothing,
};

/** Whoever only looks at the steps again is not counted. */
export function onboardingReport(preview: boolean): OnboardingReport {
  return preview ? SILENT : LIVE;
}

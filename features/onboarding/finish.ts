import type { AppEngine } from '../../engine/app-engine';
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { setAnalyticsConsent } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import { finishPatch, type OnboardingAnswers, usageConsent } from './answers';
import type { OnboardingReport } from './report';

type StationToSetUp = Pick<AppEngine, 'setHistoryWanted' | 'updateConfig' | 'startBeaconing'>;

/** Sets the station up with the answers. When they can't be saved it fails, and nothing has been told or sent. */
export async function finishOnboarding(
  answers: OnboardingAnswers,
  station: StationToSetUp,
  report: OnboardingReport,
): Promise<void> {
  const { aprsIs, radio } = answers;
  const history = answers.history === true;
  const { beaconing } = answers;
  // What follows is counted, or not, as the user has just decided.
  const { analyticsConsent } = usageConsent(answers);
  if (analyticsConsent) setAnalyticsConsent(analyticsConsent);
  if (answers.history === false) await station.setHistoryWanted(false);
  await station.updateConfig((config) => finishPatch(answers, config, timeOfDay()));

  report.completed();
  report.beaconing(beaconing);
  report.radio(radio);
  report.internet(aprsIs, history);
  noteApp(
    'app',
    `setup finished: APRS-IS ${aprsIs ? 'on' : 'off'}, recent messages ${history ? 'wanted' : 'declined'}`,
  );
  if (beaconing) detached('onboarding.startBeaconing', station.startBeaconing());
}

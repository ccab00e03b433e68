import { configFields, confirmConfigSent, experimentFields, forgetConfigSnapshot } from '../config/report-fields';
import {
  setAnalyticsConsent,
  trackAppOpen,
  trackEvent,
  trackFailure,
  trackHistoryFiled,
  trackMissedMessagesFiled,
  trackRadio,
  trackService,
  trackSettingChanged,
} from '../foundation/analytics';
import {
  applyCrashConsent,
  captureCrash,
  setCrashAuthHeaders,
  setCrashContextProvider,
} from '../foundation/crash-reports';
import { engagementTick } from '../foundation/engagement';
import { noteProcessLoad } from '../foundation/exit-reports';
import { parseExperimentStates } from '../foundation/experiment-arms';
import {
  applyExperimentStates,
  forgetExperiments,
  hydrateExperiments,
  primeExperimentControl,
  setExperimentConsent,
} from '../foundation/experiments';
import { submitFeedback } from '../foundation/feedback';
import type { ReportsFeature } from './features/reports';

/** The reports of the running app. */
export const REPORTS: ReportsFeature = {
  setAnalyticsConsent,
  trackEvent,
  trackAppOpen,
  trackFailure,
  trackMissedMessagesFiled,
  trackHistoryFiled,
  trackRadio,
  trackService,
  trackSettingChanged,
  setExperimentConsent,
  hydrateExperiments,
  primeExperimentControl: () => void primeExperimentControl(),
  applyExperimentStates(answer) {
    const states = parseExperimentStates(answer);
    if (states) applyExperimentStates(states);
  },
  forgetExperiments,
  experimentFields,
  engagementTick,
  configFields: (config) => ({ ...configFields(config) }),
  confirmConfigSent,
  forgetConfigSnapshot,
  submitFeedback,
  applyCrashConsent,
  setCrashAuthHeaders,
  setCrashContextProvider,
  captureCrash,
  noteProcessLoad,
};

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
} from '../foundation/reports/analytics';
import {
  applyCrashConsent,
  captureCrash,
  setCrashAuthHeaders,
  setCrashContextProvider,
} from '../foundation/reports/crash-reports';
import { engagementTick } from '../foundation/reports/engagement';
import { noteProcessLoad } from '../foundation/reports/exit-reports';
import { parseExperimentStates } from '../foundation/reports/experiment-arms';
import {
  applyExperimentStates,
  forgetExperiments,
  hydrateExperiments,
  primeExperimentControl,
  setExperimentConsent,
} from '../foundation/reports/experiments';
import { submitFeedback } from '../foundation/reports/feedback';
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

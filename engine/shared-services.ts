import { type LookupSite, lookupSites } from '../features/support/external-lookups';
import { noteApp } from '../foundation/logs/app-log';
import { type CommonQuestion, commonQuestions } from '../foundation/remote/common-questions';
import { type FeatureFlags, ownFlags } from '../foundation/remote/feature-flags';
import { askForumHandoff, type ForumHandoff } from '../foundation/remote/forum-handoff';
import { type ForumLinks, forumLinks } from '../foundation/remote/forum-links';
import { type AlertState, ownAlerts, type ServiceAlert } from '../foundation/remote/service-alerts';
import type { CapturedCrash } from '../foundation/reports/crash-record';
import { takeWindowCrash } from '../foundation/reports/crash-reports';
import {
  type AnalyticsConsent,
  type AnalyticsEvent,
  countEvent,
  ownUsage,
  setAnalyticsConsent,
  type UsageTerms,
} from '../foundation/reports/usage-queue';
import { Published, type Snapshot } from '../seam/service';
import { type WindowPresence, windowPresence } from './window-presence';

/** What a window leaves to its station, so that it is kept, sent and decided once for all windows. */
export interface SharedServices {
  readonly flags: { readonly state: Snapshot<FeatureFlags> };
  readonly alerts: {
    readonly state: Snapshot<AlertState>;
    close(alert: ServiceAlert): Promise<void>;
  };
  readonly reports: {
    readonly usageTerms: Snapshot<UsageTerms>;
    noteApp(area: string, text: string, time: number): Promise<void>;
    takeCrash(crash: CapturedCrash): Promise<void>;
    countEvent(event: AnalyticsEvent, screen: string | null): Promise<void>;
    setAnalyticsConsent(consent: AnalyticsConsent): Promise<void>;
  };
  readonly links: {
    readonly forum: Snapshot<ForumLinks>;
    readonly questions: Snapshot<readonly CommonQuestion[]>;
    readonly lookupSites: Snapshot<readonly LookupSite[]>;
    forumHandoff(to: string): Promise<ForumHandoff>;
  };
  readonly presence: WindowPresence;
}

const usageTerms = new Published(ownUsage.terms);

export function sharedServices(gone: AbortSignal): SharedServices {
  return {
    flags: { state: ownFlags },
    alerts: { state: ownAlerts, close: async (alert) => ownAlerts.close(alert) },
    reports: {
      usageTerms,
      noteApp: async (area, text, time) => noteApp(area, text, time),
      takeCrash: async (crash) => takeWindowCrash(crash),
      countEvent: async (event, screen) => countEvent(event, screen),
      setAnalyticsConsent: async (consent) => setAnalyticsConsent(consent),
    },
    links: { forum: forumLinks, questions: commonQuestions, lookupSites, forumHandoff: (to) => askForumHandoff(to) },
    presence: windowPresence(gone),
  };
}

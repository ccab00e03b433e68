/*
 * Connects a window's own flags, links, questions, alerts, log, crash reports and usage counts to
 * the shared services it is attached to. Then it reports the other way: the window's language
 * once, and whether it is in front and focused now and after each change. Watchers on the window
 * and the link stay registered after the call returns, so a second call would add a second set.
 */
import type { SharedServices } from '../engine/shared-services';
import { lookupSites } from '../features/support/external-lookups';
import { buildFacts } from '../foundation/build-facts';
import { detached } from '../foundation/detached';
import { deviceLanguage } from '../foundation/locale/language';
import { followStationLog } from '../foundation/logs/app-log';
import { commonQuestions } from '../foundation/remote/common-questions';
import { followStationFlags } from '../foundation/remote/feature-flags';
import { followStationHandoff } from '../foundation/remote/forum-handoff';
import { forumLinks } from '../foundation/remote/forum-links';
import { followStationAlerts } from '../foundation/remote/service-alerts';
import { flushCrashes, followStationCrashes, setCrashContextProvider } from '../foundation/reports/crash-reports';
import { followStationUsage } from '../foundation/reports/usage-queue';
import { appFront } from '../native/app-front';
import type { Attachment } from '../seam/attach';

/** Leaves to the station what it keeps for all of its windows. Called before this one shows its first screen. */
export function followStation({ services, link }: Attachment<SharedServices>): void {
  const { flags, alerts, links, reports, presence } = services;
  followStationFlags(flags.state);
  forumLinks.follow(links.forum);
  followStationHandoff(links.forumHandoff);
  commonQuestions.follow(links.questions);
  lookupSites.follow(links.lookupSites);
  // The state is spread first, so this `close` is the one that counts; it starts the call and
  // leaves its outcome to `detached`.
  followStationAlerts({ ...alerts.state, close: (alert) => detached('alerts.close', alerts.close(alert)) });
  followStationLog(reports.noteApp);
  setCrashContextProvider(() => ({ window: buildFacts().osVersion }));
  followStationCrashes(reports.takeCrash);
  followStationUsage({
    terms: reports.usageTerms.get(),
    take: (event, screen) => detached('usage.count', reports.countEvent(event, screen)),
    setConsent: (consent) => detached('usage.consent', reports.setAnalyticsConsent(consent)),
  });

  detached('window.language', presence.notePageLanguage(deviceLanguage()));
  // Reads both values at the moment of the call, which lets the watchers and the link share one
  // function without arguments.
  const tellPresence = () =>
    detached('window.presence', presence.setInFront(appFront.isInFront(), appFront.hasFocus()));
  tellPresence();
  appFront.watch(tellPresence);
  appFront.watchFocus(tellPresence);
  // A station that was started again knows nothing of its windows.
  link.subscribe(() => {
    // A lost link has nobody to tell; the next change to another state repeats the report.
    if (link.get().kind === 'lost') return;
    tellPresence();
    void flushCrashes();
  });
}

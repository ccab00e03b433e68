import { buildFacts } from '../../foundation/build-facts';
import { noteApp } from '../../foundation/logs/app-log';
import type { AppMailClientOptions } from '../../messaging/app-mail-client';
import { type AprsStore, appThreadId } from '../../storage';
import type { Holdings } from '../holdings';
import { aprsIsReport } from '../links/aprs-is-report';

const APP_MAIL_THREADS = ['support', 'news'];

/** How the mail between the user and the makers fits into the station. */
export function appMailOptions(
  engine: Holdings,
  { appMail }: AprsStore,
  auth: AppMailClientOptions['auth'],
): AppMailClientOptions {
  const { reports, updates } = engine.features;
  return {
    appMail,
    auth,
    now: () => engine.now(),
    onExperiments: (states) => reports.applyExperimentStates(states),
    onAutoRestartUpdates: (on) => updates.applyAutoRestartSwitch(on),
    onDelivered: () => reports.confirmConfigSent(),
    onScope: (change) => {
      const said =
        change === 'clear'
          ? 'left an account, so its mail is dropped here and this device’s own is fetched again'
          : 'showing the account’s, fetched again from the top';
      noteApp('message', `developer mail: ${said}`);
      engine.modules.views.refresh();
    },
    onReadElsewhere: (count) => {
      noteApp('message', `developer mail: ${count} read on another device, marked read here`);
      engine.modules.views.refresh();
      for (const name of APP_MAIL_THREADS) {
        engine.detach('mail.readElsewhere', () => dismissRead(engine, appThreadId(name)));
      }
    },
    device: () => deviceFacts(engine),
    diagnostics: () => {
      const { appVersion, buildNumber, updateId, channel, platform, osVersion, distribution } = buildFacts();
      return JSON.stringify({ appVersion, buildNumber, updateId, channel, platform, osVersion, distribution });
    },
  };
}

async function dismissRead({ store, notifications }: Holdings, threadId: string): Promise<void> {
  const thread = await store.threads.getThread(threadId);
  if (!thread || thread.unreadCount === 0) await notifications.dismissThreadNotifications(threadId);
}

/** What the makers learn about this install with each exchange of mail. */
function deviceFacts({ config, hub, features }: Holdings): Readonly<Record<string, unknown>> {
  const { appVersion, osVersion, updateId, buildNumber, distribution } = buildFacts();
  const { sessions, beacons, lastUsedAt } = config.carUsage;
  const facts = {
    appVersion,
    osVersion,
    otaUpdateId: updateId,
    buildNumber,
    distribution,
    ...aprsIsReport(hub.list()),
    ...(sessions > 0 && {
      carSessions: sessions,
      carBeacons: beacons,
      carLastUsedUtc: lastUsedAt === null ? null : new Date(lastUsedAt).toISOString(),
    }),
    ...features.reports.experimentFields(config),
    ...features.reports.configFields(config),
  };
  return Object.fromEntries(Object.entries(facts).filter(([, fact]) => fact !== null));
}

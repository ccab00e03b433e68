import { HAS_BACK_END } from '../../../foundation/build-settings';
import { noteApp } from '../../../foundation/logs/app-log';
import { systemTiming } from '../../../foundation/time/timing';
import { appFacts } from '../../../native/app-facts';
import { appFront } from '../../../native/app-front';
import { sideloadApk } from '../../../native/sideload-apk';
import type { SideloadApk } from '../../../native/sideload-apk/api';
import { ApkOffers } from './apk-offers';
import { ApkUpdater } from './apk-updater';

/** How a build that was installed without a store replaces itself. */
export interface Sideload {
  readonly offers: ApkOffers;
  readonly updater: ApkUpdater;
}

/** Null where something else keeps the app current, or there is nobody to ask. */
export const sideload: Sideload | null = sideloadApk && HAS_BACK_END ? sideloadWith(sideloadApk) : null;

function sideloadWith(apk: SideloadApk): Sideload {
  const build = { versionName: appFacts.appVersion, versionCode: appFacts.buildNumber };
  return {
    offers: new ApkOffers({ timing: systemTiming, front: appFront, build }),
    updater: new ApkUpdater(apk, (text) => noteApp('update', text)),
  };
}

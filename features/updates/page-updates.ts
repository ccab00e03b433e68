import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { systemTiming } from '../../foundation/time/timing';
import { appFront } from '../../native/app-front';
import { servedPage } from '../../native/served-page';
import { Published, type Snapshot } from '../../seam/service';
import type { ReloadGuards } from './desktop-bundler';
import { WebUpdater, type WebUpdateState } from './web-updater';

const WEB_UPDATE_KEY = 'quilvane.web-update';

const state = new Published<WebUpdateState>({ stage: 'idle' });
let updater: WebUpdater | null = null;

/** Whether the site of this page has a newer build. Never outside a browser. */
export const pageUpdate: Snapshot<WebUpdateState> = state;

/**
 * Lets the page follow the builds of its site. Whoever runs the station says what holds a reload back and what comes before
 * it; what is being typed holds it back too.
 */
export function startPageUpdates(guards: ReloadGuards, beforeReload: () => Promise<void>): void {
  const page = servedPage;
  if (!page || updater) return;
  const started = new WebUpdater({
    timing: systemTiming,
    scripts: () => page.scripts(),
    fetchPage: (address) => page.fetchDocument(address),
    hidden: () => !appFront.isInFront(),
    guards: { ...guards, busy: () => guards.busy() || page.holdsTypedText() },
    async reload() {
      await beforeReload().catch((error: unknown) => noteApp('app', `web update: ${String(error)}`));
      page.reload();
    },
    memory: {
      read: () => page.recall(WEB_UPDATE_KEY),
      write: (text) => page.remember(WEB_UPDATE_KEY, text),
    },
    note: (text) => noteApp('app', `web update: ${text}`),
  });
  updater = started;
  started.state.subscribe(() => state.set(started.state.get()));
  appFront.watch(() => started.visibilityChanged());
  started.start();
}

export function checkPageNow(): void {
  detached('webUpdate.check', updater?.checkNow());
}

/**
 * For a window whose desktop host was started again: perhaps with a newer page than the one that is open, or as another
 * version, of which the page has yet to be told.
 */
export async function renewPage(isOtherHost: boolean): Promise<void> {
  await updater?.checkNow();
  if ((isOtherHost || state.get().stage === 'ready') && !servedPage?.holdsTypedText()) await reloadPage();
}

export async function reloadPage(): Promise<void> {
  if (!updater) throw new Error('no web updater');
  await updater.reload();
}

/*
 * Lets components follow the updates of the desktop application, its bundle, the web page and a
 * phone's scripts through hooks. The desktop sources are reached through the station, while those
 * of the page and the scripts are imported directly. useScriptUpdate joins the native state with
 * the build's settings and has describeUpdate put the result into words; useUpdateReady folds all
 * four kinds into one yes or no. useLiveLinks is separate from these and tells what a restart
 * would cost.
 */
import type { LinkStatusView } from '../../engine/app-engine';
import { useLinkStatusValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { IS_DEVELOPMENT } from '../../foundation/build-settings';
import { appDistribution } from '../../foundation/distribution';
import { useT } from '../../foundation/locale/i18n-provider';
import { scriptUpdates } from '../../native/script-updates';
import { useSnapshot } from '../../seam/use-snapshot';
import type { DesktopBundleState } from './desktop-bundler';
import type { DesktopUpdateState } from './desktop-updater';
import { pageUpdate } from './page-updates';
import { updateWaiting } from './restart-policy';
import { describeUpdate, type UpdateDescription } from './update-words';
import type { WebUpdateState } from './web-updater';

/** Null where the desktop host can't replace itself, and outside of one. */
export function useDesktopUpdate(): DesktopUpdateState | null {
  return useSnapshot(useStation().updates.app);
}

export function useDesktopBundle(): DesktopBundleState | null {
  return useSnapshot(useStation().updates.bundle);
}

export function useRunningFromDownload(): boolean {
  return useSnapshot(useStation().updates.runsFromDownload);
}

export function useWebUpdate(): WebUpdateState {
  return useSnapshot(pageUpdate);
}

interface ScriptUpdate {
  readonly downloadedId: string | null;
  /** Downloaded, and another one than runs. */
  readonly isWaiting: boolean;
  readonly checkedAt: number | null;
  readonly description: UpdateDescription;
}

/** How the scripts of a phone stand to the newest ones. */
export function useScriptUpdate(): ScriptUpdate {
  const t = useT();
  // Takes out the two fields that UpdateInput has no place for. updateWaiting weighs them against
  // the id of the running scripts, and the rest of the state goes on to describeUpdate unchanged.
  const { isPending, downloadedId, ...state } = scriptUpdates.useState();
  const isWaiting = updateWaiting({ isUpdatePending: isPending, downloadedId, runningId: scriptUpdates.running.id });
  const description = describeUpdate(
    {
      ...state,
      isWaiting,
      isDev: IS_DEVELOPMENT,
      isEnabled: scriptUpdates.enabled,
      isFromStore: appDistribution() === 'store',
    },
    t,
  );
  return { downloadedId, isWaiting, checkedAt: state.checkedAt, description };
}

/** Whether anything newer than what runs is there for the taking. */
export function useUpdateReady(): boolean {
  // Every hook here runs on each render, before anything is decided. Returning early once one
  // source is ready would change the number of hooks between renders, which React forbids. Where a
  // desktop state is null, the stage becomes undefined and matches nothing.
  const stages = [useDesktopUpdate()?.stage, useDesktopBundle()?.stage, useWebUpdate().stage];
  const { stage } = useScriptUpdate().description;
  // Scripts count as soon as they are available, before any download; the other three count only
  // when they are ready.
  return stages.includes('ready') || stage === 'ready' || stage === 'available';
}

/** How many links a restart would cut. */
export function useLiveLinks(): number {
  // The selector is a function of the module and not an arrow written here, so each render passes
  // the same one.
  return useLinkStatusValue(countLive);
}

function countLive({ transports }: LinkStatusView): number {
  // A link that is still connecting is counted as well, since a restart would break it off too.
  // With one connected, one connecting and one closed the answer is 2.
  return transports.filter(({ state }) => state === 'connected' || state === 'connecting').length;
}

/*
 * Turns the raw state of a phone's script updates into one stage with a headline, a detail and the
 * actions it allows. tell goes through the conditions in a fixed order and the first that holds
 * decides, so the order of its branches is the rule for what outranks what. describeUpdate then
 * derives both permissions from the stage alone, and updateRowStatus shortens the finished
 * description to one line. No state is kept here, and the words come from the translate function
 * that the caller passes in.
 */
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { ScriptUpdateState } from '../../native/script-updates/api';

/**
 * Leaves out isPending and downloadedId: the caller has to settle them into isWaiting first,
 * because that takes the id of the scripts that run.
 */
export interface UpdateInput extends Omit<ScriptUpdateState, 'isPending' | 'downloadedId'> {
  readonly isDev: boolean;
  readonly isEnabled: boolean;
  /** Downloaded, and another one than runs. */
  readonly isWaiting: boolean;
  /** A shop keeps the app itself current. */
  readonly isFromStore: boolean;
}

type UpdateStage =
  'dev' | 'unsupported' | 'ready' | 'downloading' | 'checking' | 'failed' | 'available' | 'current' | 'idle';

export interface UpdateDescription {
  readonly stage: UpdateStage;
  readonly headline: string;
  readonly detail: string;
  /** What the user may do about it now. */
  readonly canCheck: boolean;
  readonly canRestart: boolean;
}

/**
 * The stages in which a check may be started. It is refused while one is running, during a
 * download and once an update is ready, and also in dev and unsupported builds. A stage added
 * later is refused until it is listed here.
 */
const MAY_CHECK: ReadonlySet<UpdateStage> = new Set(['failed', 'available', 'current', 'idle']);

/** How the scripts of a phone stand to the newest ones, in words. */
export function describeUpdate(update: UpdateInput, t: Translate): UpdateDescription {
  const told = tell(update, t);
  return { ...told, canCheck: MAY_CHECK.has(told.stage), canRestart: told.stage === 'ready' };
}

function tell(update: UpdateInput, t: Translate): Pick<UpdateDescription, 'stage' | 'headline' | 'detail'> {
  const { progress, downloadError, checkError } = update;
  if (update.isDev) return { stage: 'dev', headline: t('update.dev'), detail: t('update.dev.detail') };
  if (!update.isEnabled) {
    // Both builds are refused alike; only the explanation differs between one from a store and one
    // installed by hand.
    const detail = t(update.isFromStore ? 'update.unsupported.detail' : 'update.unsupported.sideloaded');
    return { stage: 'unsupported', headline: t('update.unsupported'), detail };
  }
  // Must stay ahead of the download: with both flags set, the update that is already there can be
  // restarted into, and canRestart holds in this stage only.
  if (update.isWaiting) return { stage: 'ready', headline: t('update.ready'), detail: t('update.ready.detail') };
  if (update.isDownloading) {
    // Null means that the share isn't known, and then no number is shown. A progress of 0 is a
    // known share and gives 0%.
    const headline =
      progress === null ? t('update.downloading') : t('update.downloading.pct', { pct: percentOf(progress) });
    return { stage: 'downloading', headline, detail: t('update.downloading.detail') };
  }
  if (update.isChecking) {
    return { stage: 'checking', headline: t('update.checking'), detail: t('update.checking.detail') };
  }
  // Downloads and checks in progress were dealt with above, so an error left from an earlier try
  // doesn't hide that a new one is running.
  if (downloadError !== null) {
    const detail = t('update.downloadFailed.detail', { error: downloadError });
    return { stage: 'failed', headline: t('update.downloadFailed'), detail };
  }
  if (checkError !== null) {
    const detail = t('update.checkFailed.detail', { error: checkError });
    return { stage: 'failed', headline: t('update.checkFailed'), detail };
  }
  if (update.isAvailable) {
    return { stage: 'available', headline: t('update.available'), detail: t('update.available.detail') };
  }
  // Nothing else applies, and only the time of a check tells the two apart. The comparison is with
  // null, so a time of 0 would still count as checked.
  return update.checkedAt === null
    ? { stage: 'idle', headline: t('update.idle'), detail: t('update.idle.detail') }
    : { stage: 'current', headline: t('update.current'), detail: t('update.current.detail') };
}

/** The same in one line, for a row that leads to it. */
export function updateRowStatus({ stage }: UpdateDescription, version: string, t: Translate): string {
  switch (stage) {
    case 'ready':
    case 'downloading':
    case 'available':
      // The key is built from the stage, so each of the three cases needs a text under its own
      // name, such as update.row.ready.
      return t(`update.row.${stage}`);
    case 'unsupported':
      return t('update.row.unsupported', { version });
    // Dev, checking, failed, current and idle end up here: the row shows just the version, and the
    // trouble or progress is left to the full description.
    default:
      return t('update.row.version', { version });
  }
}

export function percentOf(share: number): number {
  // Limits the share to 0 to 1 before rounding: 1.3 gives 100, -0.2 gives 0, and 0.996 gives 100,
  // so 100 can appear a little before the end.
  return Math.round(Math.min(1, Math.max(0, share)) * 100);
}

/** As much of an update's id as tells it from others. */
export function shortUpdateId(id: string | null): string | null {
  // " AB12-cd34 " is trimmed, cut at the first hyphen and lowered to "ab12". The || makes null of
  // an empty result, as from a blank id or one that begins with a hyphen; ?? would let the empty
  // text through.
  return id?.trim().split('-')[0]?.toLowerCase() || null;
}

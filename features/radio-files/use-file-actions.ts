/*
 * Gives a screen the actions that hand a stored file to the photo library, a folder, the share
 * sheet or another app, and the message that tells how the last one went. Each action goes through
 * `run`, which clears the old message, awaits the hand-off, logs the result and shows success or
 * failure. Success messages vanish by themselves, while failures stay until they are dismissed or
 * another action starts.
 */
import { useEffect, useState } from 'react';
import { useStation } from '../../engine/use-station';
import { asError } from '../../foundation/as-error';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { noteApp } from '../../foundation/logs/app-log';
import { timeOfDay } from '../../foundation/time/timing';
import { hapticSuccess, hapticWarning } from '../../ui';
import {
  canDownloadRadioFile,
  downloadRadioFile,
  type HandOffResult,
  openRadioFileOutside,
  type StoredFile,
  saveRadioFileToPhotos,
  shareRadioFile,
} from './file-sharing';
import { handOffProblem } from './hand-off-problem';

/** What came of an action. */
export interface Burst {
  /** When it came. */
  readonly key: number;
  readonly ok: boolean;
  readonly title: string;
  readonly detail: string | null;
}

const BURST_SHOW_MS = 2400;

type HandOff = typeof shareRadioFile;
type Words = Pick<Burst, 'title' | 'detail'>;

/** Everything that takes a stored file out of the app. */
export function useFileActions(file: StoredFile) {
  const t = useT();
  const { radioFiles } = useStation();
  const [burst, setBurst] = useState<Burst | null>(null);
  useEffect(() => {
    // A failure gets no timer, so there is time to read it.
    if (!burst?.ok) return;
    const timer = setTimeout(() => setBurst(null), BURST_SHOW_MS);
    // Without this, the timer of an earlier message could remove a newer one too soon.
    return () => clearTimeout(timer);
  }, [burst]);

  function fail(result: Exclude<HandOffResult, 'done' | 'canceled'>) {
    hapticWarning();
    setBurst({ key: timeOfDay(), ok: false, title: handOffProblem(t, result), detail: null });
  }

  // Without `success` words, a hand-off that worked is only logged, as for sharing and opening
  // elsewhere.
  async function run(label: string, handOff: HandOff, success: Words | null) {
    setBurst(null);
    let result: HandOffResult;
    try {
      result = await handOff(radioFiles, file);
    } catch (error) {
      noteApp('files', `${label} ${file.name} failed: ${asError(error).message}`);
      fail('failed');
      return;
    }
    // Backing out is no failure: it leaves no message and no log line.
    if (result === 'canceled') return;
    if (result !== 'done') {
      noteApp('files', `${label} ${file.name} failed: ${result}`);
      fail(result);
      return;
    }
    noteApp('files', `${label} ${file.name}`);
    if (!success) return;
    hapticSuccess();
    setBurst({ key: timeOfDay(), ok: true, ...success });
  }

  // Builds the handler without starting anything; the label serves both as the log's wording and
  // as the name of the detached task.
  const action = (label: string, handOff: HandOff, success: Words | null) => () =>
    detached(`files.${label}`, run(label, handOff, success));
  const { name } = file;
  return {
    burst,
    dismiss: () => setBurst(null),
    toPhotos: action('saved to photos', saveRadioFileToPhotos, {
      title: t('files.view.savedPhotos'),
      detail: t('files.view.inAlbum'),
    }),
    download: canDownloadRadioFile()
      ? action('saved to Downloads', downloadRadioFile, {
          title: t('files.view.savedDownloads'),
          detail: t('files.view.inDownloads', { name }),
        })
      : action('saved to a folder', downloadRadioFile, { title: t('files.view.saved'), detail: name }),
    share: action('shared', shareRadioFile, null),
    openOutside: action('opened in another app', openRadioFileOutside, null),
  };
}

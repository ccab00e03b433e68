import { systemDialogs } from '../../native/system-dialogs';
import type { Notice, Question } from '../../native/system-dialogs/api';
import { closeDialog, type OpenDialog, showDialog } from './open-dialogs';

export type ConfirmOptions = Question;

/**
 * Asks before something happens: true when confirmed, false when cancelled or dismissed. Never rejects. A question that
 * has settled itself is taken back with `settled`, where the app draws it itself.
 */
export function confirmDialog(question: ConfirmOptions, settled?: AbortSignal): Promise<boolean> {
  if (systemDialogs) return systemDialogs.confirm(question);
  return new Promise((resolve) => {
    const dialog: OpenDialog = { kind: 'question', question, answer: resolve };
    showDialog(dialog);
    settled?.addEventListener('abort', () => closeDialog(dialog, false), { once: true });
  });
}

/** Tells something that needs no answer, and returns at once. */
export function noticeDialog(notice: Notice): void {
  if (systemDialogs) systemDialogs.notice(notice);
  else showDialog({ kind: 'notice', notice });
}

import { systemDialogs } from '../native/system-dialogs';
import type { Notice, Question } from '../native/system-dialogs/api';
import { showDialog } from './open-dialogs';

export type ConfirmOptions = Question;

/** Asks before something happens: true when confirmed, false when cancelled or dismissed. Never rejects. */
export function confirmDialog(question: ConfirmOptions): Promise<boolean> {
  if (systemDialogs) return systemDialogs.confirm(question);
  return new Promise((resolve) => showDialog({ kind: 'question', question, answer: resolve }));
}

/** Tells something that needs no answer, and returns at once. */
export function noticeDialog(notice: Notice): void {
  if (systemDialogs) systemDialogs.notice(notice);
  else showDialog({ kind: 'notice', notice });
}

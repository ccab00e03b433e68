import { Published } from '../../foundation/state/published';
import type { Notice, Question } from '../../native/system-dialogs/api';

/** A dialog that the app draws itself, where the system has none to offer. */
export type OpenDialog =
  | { readonly kind: 'question'; readonly question: Question; readonly answer: (confirmed: boolean) => void }
  | { readonly kind: 'notice'; readonly notice: Notice };

const open = new Published<readonly OpenDialog[]>([]);

export const openDialogs = open.get;
export const subscribeDialogs = open.subscribe;

export function showDialog(dialog: OpenDialog): void {
  open.update((dialogs) => [...dialogs, dialog]);
}

/** Takes the dialog away and gives its answer; a second call finds it gone. */
export function closeDialog(dialog: OpenDialog, confirmed: boolean): void {
  if (!open.get().includes(dialog)) return;
  open.update((dialogs) => dialogs.filter((other) => other !== dialog));
  if (dialog.kind === 'question') dialog.answer(confirmed);
}

import type { Notice, Question } from '../native/system-dialogs/api';

/** A dialog that the app draws itself, where the system has none to offer. */
export type OpenDialog =
  | { readonly kind: 'question'; readonly question: Question; readonly answer: (confirmed: boolean) => void }
  | { readonly kind: 'notice'; readonly notice: Notice };

let open: readonly OpenDialog[] = [];
const listeners = new Set<() => void>();

export function openDialogs(): readonly OpenDialog[] {
  return open;
}

export function subscribeDialogs(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function showDialog(dialog: OpenDialog): void {
  replace([...open, dialog]);
}

/** Takes the dialog away and gives its answer; a second call finds it gone. */
export function closeDialog(dialog: OpenDialog, confirmed: boolean): void {
  if (!open.includes(dialog)) return;
  replace(open.filter((other) => other !== dialog));
  if (dialog.kind === 'question') dialog.answer(confirmed);
}

function replace(dialogs: readonly OpenDialog[]): void {
  open = dialogs;
  for (const listener of [...listeners]) listener();
}

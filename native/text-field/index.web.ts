import { pointer } from '../pointer';
import type { EndOfEditing, TextField } from './api';

/** The field in which Enter has ended the editing, until something is typed there or the focus comes back to it. */
let ended: EventTarget | null = null;

/** A page's fields have no such event. Enter takes the focus from them, so losing it covers both ways to end. */
export const textField: TextField = {
  endEditing: (handler) => ({
    onBlur(event) {
      if ((event.target as unknown) !== ended) handler(event as unknown as EndOfEditing);
    },
  }),
  // A field that is given another text than the typed one sends its cursor to the end, so it gets the capitals itself.
  capitals: (onChangeText) => ({
    autoCapitalize: 'characters',
    onChange({ target }) {
      const field = target as unknown as HTMLInputElement;
      const { selectionStart, selectionEnd } = field;
      field.value = field.value.toUpperCase();
      field.setSelectionRange(selectionStart, selectionEnd);
      onChangeText(field.value);
    },
  }),
  // Going down, the mouse takes the focus from the field. What that changes on screen may move the control away from
  // under the mouse before it is up again, and then nothing was pressed.
  keepEditing: { onMouseDown: (event: MouseEvent) => event.preventDefault() } as object,
};

/**
 * On a computer people go on from the field that Enter takes the focus from. A screen reader that finds the focus nowhere
 * begins anew at the top of the page.
 */
window.addEventListener(
  'keydown',
  (event) => {
    const { key, repeat, target } = event;
    if (key !== 'Enter' || !(target instanceof HTMLInputElement) || !pointer.mouseFirst()) return;
    // A key that is held down would send the same once more.
    if (repeat && target === ended) event.preventDefault();
    const stay = (event: FocusEvent) => {
      if (event.target !== target || event.relatedTarget !== null) return;
      target.focus({ preventScroll: true });
      ended = target;
    };
    window.addEventListener('focusout', stay);
    // The UI kit takes the focus in a timer that it sets after this one.
    setTimeout(() => setTimeout(() => window.removeEventListener('focusout', stay)));
  },
  { capture: true },
);
for (const type of ['input', 'focusin']) {
  window.addEventListener(
    type,
    () => {
      ended = null;
    },
    { capture: true },
  );
}

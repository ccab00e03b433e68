import { inAscii } from '../../foundation/in-ascii';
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
  capitals: (onChangeText) => ({
    autoCapitalize: 'characters',
    ...({ dataSet: { capitals: 'on' } } as object),
    onChangeText,
  }),
  ascii: { dataSet: { ascii: 'on' } } as object,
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

const ASCII_FIELD = '[data-ascii], [autocapitalize="characters"], [inputmode="decimal"], [inputmode="numeric"]';

/**
 * Puts what was typed there into ASCII, and into capitals where they are asked for, before anybody hears of it. Not while
 * an input method is still at its word: it loses hold of one that the page changes, and types all of it once more.
 */
function write(event: Event): void {
  const field = event.target as HTMLInputElement;
  if ((event as InputEvent).isComposing || !field.matches(ASCII_FIELD)) return;
  const { value, selectionStart, selectionEnd } = field;
  const plain = inAscii(value);
  const meant = field.dataset.capitals ? plain.toUpperCase() : plain;
  if (meant === value) return;
  // React has put a setter of its own on the field. It takes what comes that way for its own doing, and tells nobody.
  Reflect.set(Object.getPrototypeOf(field), 'value', meant, field);
  field.setSelectionRange(selectionStart, selectionEnd);
  if (event.type === 'compositionend') field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}
// By the first two React hears of a change.
for (const type of ['input', 'change', 'compositionend']) window.addEventListener(type, write, { capture: true });

import {
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { type GestureResponderEvent, type Insets, StyleSheet, View } from 'react-native';
import type { PressViewComponent, PressViewProps } from './api';

const LONG_PRESS_MS = 500;
/** A tap shorter than the press delay still shows that it was taken. */
const SHORTEST_PRESS_MS = 110;
const CLICK_FOLLOWS_MS = 300;
/** A finger or mouse that went further than this is scrolling or selecting text. */
const MOVED = 10;

/**
 * The UI kit's own pressable becomes a `<button>`, which may hold no other control, and rows do hold them: a star, a
 * switch, a callsign that opens its station. So the role is an attribute here, and the innermost control has the press.
 */
export const PressView: PressViewComponent = ({
  ref,
  style,
  scale,
  pressDelay,
  role,
  accessibilityHint,
  disabled,
  hitSlop,
  focusable = true,
  onPress,
  onAssistedPress,
  onLongPress,
  delayLongPress = LONG_PRESS_MS,
  onPressIn,
  onPressOut,
  children,
  ...rest
}) => {
  const element = useRef<HTMLElement & View>(null);
  const [press] = useState(() => new Press());
  press.reactions = {
    pressDelay,
    disabled,
    onPress,
    onAssistedPress,
    onLongPress,
    delayLongPress,
    onPressIn,
    onPressOut,
  };
  press.onContextMenu = (rest as MenuProps).onContextMenu;

  useImperativeHandle(ref, () => element.current as View, []);
  useEffect(() => () => press.cancel(), [press]);
  useAttribute(element, 'role', role);
  // Buttons are named by what stands on them, but articles aren't: a reader that comes to one by Tab would only say that.
  // One that reads line by line would say everything twice if they always had a name.
  const id = useId();
  const [isReached, setReached] = useState(false);
  const isNameless = role === 'article' && !rest['aria-label'];
  const nameWhileReached = {
    onFocus: ({ target, currentTarget }: FocusEvent) => setReached(target === currentTarget),
    onBlur: (event: FocusEvent) => {
      press.handlers.onBlur(event);
      setReached(false);
    },
  };
  useAttribute(element, 'aria-labelledby', isNameless && isReached ? id : undefined);
  // The UI kit drops hints on pages.
  useAttribute(element, 'aria-description', accessibilityHint);

  return (
    <View
      {...rest}
      {...(press.handlers as object)}
      {...(role === 'button' ? buttonState(rest) : undefined)}
      {...((isNameless ? nameWhileReached : undefined) as object)}
      ref={element}
      aria-disabled={disabled || undefined}
      tabIndex={focusable && !disabled ? 0 : -1}
      {...{ dataSet: { press: disabled ? 'off' : 'on', slop: hitSlop ? 'on' : undefined } }}
      style={[
        styles.pressable,
        disabled && styles.disabled,
        hitSlop ? slopStyle(hitSlop) : undefined,
        style,
        scale !== 1 && { transform: [{ scale }] },
      ]}
    >
      {isNameless ? (
        <div id={id} style={{ display: 'contents' }}>
          {children}
        </div>
      ) : (
        children
      )}
    </View>
  );
};

function useAttribute(element: RefObject<HTMLElement | null>, name: string, value: string | undefined): void {
  useLayoutEffect(() => {
    if (value) element.current?.setAttribute(name, value);
    else element.current?.removeAttribute(name);
  }, [element, name, value]);
}

/** Screens say "selected" of everything; on a page a button is pressed, or leads to the current page. */
function buttonState(state: { readonly 'aria-selected'?: boolean; readonly 'aria-current'?: unknown }): object {
  return {
    'aria-selected': undefined,
    'aria-pressed': state['aria-current'] === undefined ? state['aria-selected'] : undefined,
  };
}

interface MenuProps {
  readonly onContextMenu?: (event: MouseEvent) => void;
}

type Reactions = Pick<
  PressViewProps,
  | 'pressDelay'
  | 'disabled'
  | 'onPress'
  | 'onAssistedPress'
  | 'onLongPress'
  | 'delayLongPress'
  | 'onPressIn'
  | 'onPressOut'
>;

/** Presses that an inner control has taken: the controls around it stay as they are. */
const taken = new WeakSet<Event>();

/** The roles of what a press changes at once. */
const CHOICES: ReadonlySet<string | null> = new Set(['radio', 'checkbox', 'switch']);
/** When the last click came that was no second one of a double click. */
let clickedAt = 0;
window.addEventListener(
  'click',
  ({ detail }) => {
    if (detail < 2) clickedAt = performance.now();
  },
  { capture: true },
);

/** One control's press, from the first touch to the release. */
class Press {
  reactions: Reactions = { pressDelay: 0 };
  onContextMenu: MenuProps['onContextMenu'];

  private readonly madeAt = performance.now();
  private start: { readonly x: number; readonly y: number } | null = null;
  private shownSince: number | null = null;
  private handledLong = false;
  private moved = false;
  private isWeightless = false;
  private showTimer: ReturnType<typeof setTimeout> | undefined;
  private longTimer: ReturnType<typeof setTimeout> | undefined;
  private hideTimer: ReturnType<typeof setTimeout> | undefined;

  readonly handlers = {
    onPointerDown: (event: PointerEvent) => {
      if (taken.has(event.nativeEvent)) return;
      taken.add(event.nativeEvent);
      const { disabled, pressDelay, delayLongPress } = this.reactions;
      if (disabled || event.button !== 0 || !event.isPrimary) return;
      this.isWeightless = event.pointerType === 'mouse' && event.pressure === 0;
      this.cancel();
      this.start = { x: event.clientX, y: event.clientY };
      this.moved = false;
      this.handledLong = false;
      this.showTimer = setTimeout(() => this.show(event), pressDelay);
      this.longTimer = setTimeout(() => this.longPress(event), delayLongPress ?? LONG_PRESS_MS);
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      showName(event.currentTarget);
      if (!this.start || this.moved) return;
      if (Math.hypot(event.clientX - this.start.x, event.clientY - this.start.y) <= MOVED) return;
      this.moved = true;
      clearTimeout(this.longTimer);
    },
    onPointerUp: (event: PointerEvent) => {
      if (!this.start) return;
      this.start = null;
      clearTimeout(this.longTimer);
      // The click that belongs to a long press comes at once, or never: the next one may be a screen reader's.
      if (this.handledLong) {
        setTimeout(() => (this.handledLong = false), CLICK_FOLLOWS_MS);
        // A finger's goes to what lies below it by now, such as an entry of the menu that it has just opened.
        if (event.pointerType === 'touch') ignoreFollowingClick();
      }
      if (this.shownSince === null && this.moved) return this.cancel();
      if (this.shownSince === null) this.show(event);
      const left = SHORTEST_PRESS_MS - (performance.now() - (this.shownSince ?? 0));
      if (left > 0) this.hideTimer = setTimeout(() => this.hide(event), left);
      else this.hide(event);
    },
    onPointerCancel: (event: PointerEvent) => this.leave(event),
    onPointerLeave: (event: PointerEvent) => this.leave(event),
    onClick: (event: MouseEvent) => {
      const { disabled, onPress, onAssistedPress } = this.reactions;
      // Screen readers send a click alone, or with it the events of a mouse that presses with no force.
      const isAssisted = event.detail === 0 || this.isWeightless;
      const selectedText = this.moved && window.getSelection()?.type === 'Range';
      // Many people tap twice where once is enough: the second tap would choose something on the page that the first opened.
      // A third one is meant.
      const isLeftOver = event.detail === 2 && this.madeAt > clickedAt;
      const choosesNothing = isLeftOver && CHOICES.has(event.currentTarget.getAttribute('role'));
      const dealtWith = disabled || this.handledLong || selectedText || choosesNothing;
      this.handledLong = false;
      // What can only be held leaves the click to the row around it.
      if (!dealtWith && !onPress) return;
      event.stopPropagation();
      if (dealtWith) event.preventDefault();
      else if (isAssisted && onAssistedPress) onAssistedPress();
      else onPress?.(asTouch(event));
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.target !== event.currentTarget) return;
      const peer = peerByArrow(event);
      const role = event.currentTarget.getAttribute('role') ?? '';
      const isPress = PRESS_KEYS.get(event.key)?.includes(role) === false;
      if (!peer && !isPress) return;
      event.preventDefault();
      event.stopPropagation();
      if (peer) return peer.focus();
      if (event.repeat || this.reactions.disabled) return;
      this.show(event);
      this.reactions.onPress?.(asTouch(event));
    },
    onKeyUp: (event: KeyboardEvent) => this.hide(event),
    // What the key has opened may take the focus, and the key comes up there.
    onBlur: (event: FocusEvent) => this.hide(event),
    onContextMenu: (event: MouseEvent) => {
      const { onLongPress, disabled } = this.reactions;
      const byFinger = (event.nativeEvent as globalThis.PointerEvent).pointerType === 'touch';
      if (!byFinger) this.onContextMenu?.(event);
      else if (onLongPress && !disabled) {
        event.preventDefault();
        event.stopPropagation();
        this.longPress(event);
      }
    },
  };

  cancel(): void {
    clearTimeout(this.showTimer);
    clearTimeout(this.longTimer);
    clearTimeout(this.hideTimer);
    this.start = null;
  }

  private show(event: PointerEvent | KeyboardEvent): void {
    clearTimeout(this.showTimer);
    this.shownSince = performance.now();
    this.reactions.onPressIn?.(asTouch(event));
  }

  private hide(event: PointerEvent | KeyboardEvent | FocusEvent): void {
    if (this.shownSince === null) return;
    this.shownSince = null;
    this.reactions.onPressOut?.(asTouch(event));
  }

  private leave(event: PointerEvent): void {
    if (!this.start) return;
    this.cancel();
    this.hide(event);
  }

  private longPress(event: PointerEvent | MouseEvent): void {
    clearTimeout(this.longTimer);
    const { onLongPress } = this.reactions;
    if (!onLongPress || this.handledLong) return;
    this.handledLong = true;
    onLongPress(asTouch(event));
  }
}

function ignoreFollowingClick(): void {
  const over = new AbortController();
  const ignore = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
    over.abort();
  };
  window.addEventListener('click', ignore, { capture: true, signal: over.signal });
  setTimeout(() => over.abort(), CLICK_FOLLOWS_MS);
}

/** A button without a word on it tells a mouse its name, which may have changed since the mouse came. */
function showName(control: HTMLElement): void {
  const isWordless = control.getAttribute('role') === 'button' && !/\p{L}/u.test(control.textContent ?? '');
  if (isWordless) control.title = control.getAttribute('aria-label') ?? '';
}

/** The keys that press, and the roles that leave them to the page, as a browser's own boxes and links do. */
const PRESS_KEYS: ReadonlyMap<string, readonly string[]> = new Map([
  // A second press would undo the first; a radio button stays chosen.
  ['Enter', ['checkbox', 'switch']],
  [' ', ['link']],
]);

const ARROWS = new Map([
  ['ArrowDown', 1],
  ['ArrowRight', 1],
  ['ArrowUp', -1],
  ['ArrowLeft', -1],
]);
/** Where arrow keys lead from one control to the next, by the control's role. */
const GROUPS = new Map([
  ['radio', '[role=radiogroup]'],
  ['menuitem', '[role=menu]'],
  ['link', '[role=group]'],
]);

function peerByArrow({ key, currentTarget: control }: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
  const step = ARROWS.get(key);
  const role = control.getAttribute('role') ?? '';
  const group = GROUPS.get(role);
  if (!step || !group) return undefined;
  const found = control.closest(group)?.querySelectorAll<HTMLElement>(`[role=${role}]:not([aria-disabled])`);
  const peers = [...(found ?? [])];
  return peers.at((peers.indexOf(control) + step) % peers.length);
}

/** Handlers are typed by the phones' touches. The fields that both kinds of event have are all that screens may use. */
function asTouch(event: PointerEvent | MouseEvent | KeyboardEvent | FocusEvent): GestureResponderEvent {
  return event as unknown as GestureResponderEvent;
}

/** The page's style sheet draws the wider touch area from these. */
function slopStyle(slop: number | Insets): object {
  const {
    top = 0,
    right = 0,
    bottom = 0,
    left = 0,
  } = typeof slop === 'number' ? { top: slop, right: slop, bottom: slop, left: slop } : slop;
  return { '--slop': `${-top}px ${-right}px ${-bottom}px ${-left}px` } as CSSProperties;
}

const styles = StyleSheet.create({
  pressable: {
    cursor: 'pointer',
    userSelect: 'none',
    ...({ touchAction: 'manipulation', transitionProperty: 'transform', transitionDuration: '110ms' } as object),
  },
  disabled: { cursor: 'auto' },
});

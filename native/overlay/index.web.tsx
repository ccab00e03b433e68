import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type SyntheticEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { takenByInputMethod } from '../input-method';
import type { AfterClosing, OverlayComponent, OverlayProps } from './api';

const ENTER: KeyframeAnimationOptions = { duration: 240, easing: 'cubic-bezier(0.2, 0, 0, 1)' };
const LEAVE: KeyframeAnimationOptions = { duration: 160, easing: 'cubic-bezier(0.4, 0, 1, 1)', fill: 'forwards' };

const MOVES: Readonly<Record<OverlayProps['transition'], Keyframe[] | null>> = {
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
  fade: [
    { opacity: 0, transform: 'scale(0.98)' },
    { opacity: 1, transform: 'none' },
  ],
  none: null,
};

/**
 * The page's own modal dialog: the browser keeps the focus inside, silences what is behind, stacks one over another and
 * gives the focus back at the end.
 */
export const Overlay: OverlayComponent = (props) => {
  const [present, setPresent] = useState(props.visible);
  if (props.visible && !present) setPresent(true);
  if (!present) return null;
  return createPortal(<ModalWindow {...props} onGone={() => setPresent(false)} />, document.body);
};

function ModalWindow({
  visible,
  transition,
  onRequestClose,
  label,
  describedBy,
  role,
  backdrop,
  children,
  onGone,
}: OverlayProps & { readonly onGone: () => void }) {
  const dialog = useRef<HTMLDialogElement>(null);
  const back = useRef<HTMLDivElement>(null);
  const front = useRef<HTMLDivElement>(null);
  // A field can only take the focus once the dialog is open, so the content comes after it, before the first paint.
  const [open, setOpen] = useState(false);
  const untouched = useRef(true);

  useLayoutEffect(() => {
    if (!visible) return;
    untouched.current = true;
    const element = dialog.current;
    element?.showModal();
    setOpen(true);
    // At once, and not after its last move: the focus is back in its place before another window may open.
    return () => element?.close();
  }, [visible]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only coming and going move it
  useLayoutEffect(() => {
    if (!open) return;
    const moves = MOVES[transition];
    if (!moves) {
      if (!visible) onGone();
      return;
    }
    const fade: Keyframe[] = [{ opacity: 0 }, { opacity: 1 }];
    const timing = visible ? ENTER : LEAVE;
    const order = (frames: Keyframe[]) => (visible ? frames : frames.toReversed());
    const running = [back.current?.animate(order(fade), timing), front.current?.animate(order(moves), timing)];
    if (!visible) {
      // Cancelled when it is shown again or taken away halfway.
      running[0]?.finished.then(onGone, () => {});
    }
    return () => {
      for (const animation of running) animation?.cancel();
    };
  }, [open, visible]);

  useLayoutEffect(() => {
    if (open) front.current?.querySelector<HTMLElement>('[role="menuitem"][tabindex="0"]')?.focus();
  }, [open]);

  /** Many people click twice where once is enough: the second click would close what the first one has opened, or answer it. */
  function onClickCapture(event: MouseEvent) {
    if (untouched.current && event.detail > 1) event.stopPropagation();
    else untouched.current = false;
  }

  function onKeyDown(event: KeyboardEvent) {
    const inside = dialog.current?.contains(event.target as Node);
    if (event.key !== 'Escape' || takenByInputMethod(event.nativeEvent) || !inside) return;
    event.preventDefault();
    event.stopPropagation();
    onRequestClose?.();
  }

  /** A phone's back gesture; Escape has been dealt with before. */
  function onCancel(event: SyntheticEvent) {
    if (event.target !== dialog.current) return;
    event.preventDefault();
    onRequestClose?.();
  }

  /** Unless somebody has touched the page since, the next back gesture closes the dialog without asking the page. */
  function onClose({ target }: SyntheticEvent) {
    if (target !== dialog.current || dialog.current.open || !visible) return;
    dialog.current.showModal();
    onRequestClose?.();
  }

  // Where nothing closes the window, a back gesture leads on to the page before, instead of being caught here for good.
  const closedBy = onRequestClose ? 'closerequest' : 'none';

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keeps presses inside from reaching the row that opened it
    <dialog
      ref={dialog}
      tabIndex={-1}
      closedby={closedBy}
      aria-label={label}
      aria-describedby={describedBy}
      role={role}
      inert={!visible}
      style={visible ? WINDOW : LEAVING_WINDOW}
      onKeyDownCapture={onKeyDown}
      onCancel={onCancel}
      onClose={onClose}
      onClickCapture={onClickCapture}
      onClick={keepInside}
      onPointerDown={keepInside}
      onContextMenu={keepInside}
    >
      {open && (
        <>
          <div ref={back} style={LAYER}>
            {backdrop}
          </div>
          <div ref={front} style={FRONT}>
            {children}
          </div>
        </>
      )}
    </dialog>
  );
}

/** React hands events of the window on to whatever component it was written in. */
function keepInside(event: SyntheticEvent): void {
  event.stopPropagation();
}

const WINDOW: CSSProperties = {
  position: 'fixed',
  inset: 0,
  width: '100%',
  height: '100%',
  maxWidth: 'none',
  maxHeight: 'none',
  margin: 0,
  padding: 0,
  border: 0,
  background: 'none',
  overflow: 'hidden',
  outline: 'none',
};
const LEAVING_WINDOW: CSSProperties = { ...WINDOW, display: 'block', zIndex: 1000 };
const LAYER: CSSProperties = { position: 'absolute', inset: 0, display: 'flex', flexDirection: 'column' };
const FRONT: CSSProperties = { ...LAYER, pointerEvents: 'none' };

export const afterClosing: AfterClosing = (action) => action();

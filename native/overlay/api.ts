import type { ComponentType, ReactNode } from 'react';

export interface OverlayProps {
  readonly visible: boolean;
  readonly transition: 'slide' | 'fade' | 'none';
  /** Escape, the back button and the screen reader's way out ask for this; the owner then hides the window. */
  readonly onRequestClose?: () => void;
  /** The window's name for screen readers. */
  readonly label?: string;
  /** The id of the text that is read after the name, before what has the focus. */
  readonly describedBy?: string;
  /** "alert" for what interrupts, such as a question. */
  readonly role?: 'dialog' | 'alertdialog';
  /** Lies over everything behind the window and stays in place while the content slides. */
  readonly backdrop?: ReactNode;
  /** Laid out in a column as large as the window; touches beside it reach the backdrop. */
  readonly children?: ReactNode;
}

/** A window over the whole screen: what is behind it can be neither touched nor read until it goes. */
export type OverlayComponent = ComponentType<OverlayProps>;

/** Runs an action as soon as a window that was just told to close lets another one show. */
export type AfterClosing = (action: () => void) => void;

/** Whether somebody is looking at the app. */
export interface AppFront {
  /**
   * What becomes of the app's work while nobody looks. A browser slows it down and may freeze it; a phone stops it,
   * unless a service of the app keeps it going.
   */
  readonly workBehind: 'runs' | 'slows' | 'stops';
  isInFront(): boolean;
  /** For a moment, while a call or the phone's own controls cover it, an app is neither in front nor behind. */
  isBehind(): boolean;
  /** In front and being used: a computer shows windows beside the one that somebody works in. */
  hasFocus(): boolean;
  /** Tells of every change, until the answered function is called. */
  watch(changed: (inFront: boolean) => void): () => void;
  /** The same for the focus. */
  watchFocus(changed: () => void): () => void;
  /**
   * For the desktop host, whose station is in front while any of its windows is. Everywhere else the platform knows,
   * and nobody has to say it.
   */
  hostSays(inFront: boolean, hasFocus?: boolean): void;
}

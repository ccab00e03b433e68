/**
 * Has the browser's Back button lead one step back within a screen, once, where it would leave it. Phones have
 * `backButton` for that.
 */
export type KeepBackInside = (onBack: () => void) => BackInside;

export interface BackInside {
  /** Ends it, and answers when the address is the screen's own again. */
  leave(): Promise<void>;
  /** For a screen that has gone already. */
  forget(): void;
}

/** Resolves once the browser has come where a closed screen sends it back to; at once when it is on no such way. */
export type CameBack = () => Promise<void>;

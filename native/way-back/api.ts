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

/**
 * Opens a place: at once, or while a closed screen sends the browser back, when that has come there. Of several places
 * that wait for it, only the last one is opened.
 */
export type OpenOnceBack = (open: () => void) => void;

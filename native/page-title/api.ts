export interface PageTitle {
  /** Names the page after the screen in front, and lets screen readers begin there. Returns the function that ends it. */
  followScreen(): () => void;
  /** The screen in front has another name now, as in another language. */
  renameScreen(): void;
}

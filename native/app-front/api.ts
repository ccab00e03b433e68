/** Whether somebody is looking at the app. */
export interface AppFront {
  isInFront(): boolean;
  /** Tells of every change, until the answered function is called. */
  watch(changed: (inFront: boolean) => void): () => void;
  /**
   * For the desktop host, whose station is in front while any of its windows is. Everywhere else the platform knows,
   * and nobody has to say it.
   */
  hostSays(inFront: boolean): void;
}

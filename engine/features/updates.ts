/** What the station has to do with updates of its program. */
export interface UpdateDeps {
  readonly baseUrl: string;
  /** Closes the database before the program makes way for its successor. */
  readonly closeForReload: () => Promise<void>;
  /** Starts the station again, after a reload that didn't come. */
  readonly startAgain: () => Promise<void>;
  /** While one of these holds, nothing is reloaded unasked. */
  readonly guards: { readonly radioConnected: () => boolean; readonly busy: () => boolean };
}

export interface UpdatesFeature {
  /** Tells the desktop host that the new bundle lives, until the function that it answers is called. */
  pulseDesktopBundle(): () => void;
  applyAutoRestartSwitch(on: boolean): void;
  /** Called by every station that has started; the updaters themselves start once. */
  startUpdaters(deps: UpdateDeps): void;
  checkForUpdatesNow(): void;
}

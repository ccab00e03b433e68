/**
 * A browser lets every tab open the app, but the station's database can have one user only. A lock says which tab
 * that is. Phones and the desktop host have one app, which always holds it.
 */
export interface TabLock {
  /** Resolves once this tab holds the lock. `onLost` runs when another tab takes over, before the lock is handed on. */
  holdTabLock(onLost: () => Promise<void>): Promise<void>;
  whenTabLockHeld(run: () => void): void;
  /** Asks the tab that holds the lock to let go, and takes it for this one. */
  takeOver(): Promise<void>;
  tabLockState(): TabLockState;
  /** Tells of every change of the state, until the answered function is called. */
  onTabLockChange(listener: () => void): () => void;
  /** Whether an error means that the browser has closed the storage under the running page. */
  storageLost(error: unknown): boolean;
  reloadPage(): void;
  /** Asks the browser not to clear the app's data when space runs short, unless that would put a question to the user. */
  askToKeepStorage(): void;
  /** The same for offline maps, which the user has just chosen to keep: here a question is in place. */
  askToKeepStorageForRegions(): void;
}

/**
 * "elsewhere": another tab holds the lock. "taking": this one is taking it over; "stuck": the other one doesn't answer.
 * "lost": the browser closed the storage, and only a reload brings it back.
 */
export type TabLockState = 'held' | 'waiting' | 'elsewhere' | 'taking' | 'stuck' | 'lost';

/** The phone's service that replaces the app's scripts between two versions of the app. It checks what it downloads. */
export interface ScriptUpdates {
  /** This build knows where to ask. */
  readonly enabled: boolean;
  readonly running: RunningScripts;
  /** For components. */
  useState(): ScriptUpdateState;
  /** Whether there are newer ones. */
  check(): Promise<boolean>;
  fetch(): Promise<void>;
  /** Starts the app's scripts anew: the downloaded ones. */
  reload(): Promise<void>;
}

interface RunningScripts {
  /** Null for those that the app came with. */
  readonly id: string | null;
  readonly isBuiltIn: boolean;
  readonly createdAt: number | null;
  /** Only scripts made for the same one fit this app. */
  readonly runtimeVersion: string | null;
  readonly channel: string | null;
  /** Downloaded ones didn't start, and why; null when all is well. */
  readonly fallback: { readonly reason: string | null } | null;
}

export interface ScriptUpdateState {
  readonly isChecking: boolean;
  readonly isDownloading: boolean;
  readonly isAvailable: boolean;
  /** Downloaded, and not running yet. */
  readonly isPending: boolean;
  /** Null also for the way back to the built-in scripts. */
  readonly downloadedId: string | null;
  /** From 0 to 1. */
  readonly progress: number | null;
  readonly checkError: string | null;
  readonly downloadError: string | null;
  /** Since the app was started. */
  readonly checkedAt: number | null;
}

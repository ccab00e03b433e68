import { isRecord } from '../../foundation/json';
import { loadState, saveState } from '../../foundation/state/state-file';

const STATE_FILE = 'auto-update.json';

/** Null while the back-end has never said anything about it, undefined before the file was read. */
let allowed: boolean | null | undefined;
let saved: boolean | null = null;

/** Whether the app may restart by itself for an update. The back-end can forbid it, until it says otherwise. */
export function autoRestartUpdatesAllowed(): boolean {
  return current() !== false;
}

export function applyAutoRestartSwitch(autoRestart: boolean): void {
  current();
  allowed = autoRestart;
  if (autoRestart !== saved && saveState(STATE_FILE, { autoRestart })) saved = autoRestart;
}

function current(): boolean | null {
  if (allowed === undefined) {
    allowed = loadState(STATE_FILE, parseAutoRestartFile);
    saved = allowed;
  }
  return allowed;
}

function parseAutoRestartFile(state: unknown): boolean | null {
  return isRecord(state) && typeof state.autoRestart === 'boolean' ? state.autoRestart : null;
}

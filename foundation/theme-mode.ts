/** The operator's choice of light or dark. "system", and any word this version doesn't know, follows the device. */
export type ThemeMode = 'system' | 'light' | 'dark';

let mode: ThemeMode = 'system';
const listeners = new Set<() => void>();

export function getThemeMode(): ThemeMode {
  return mode;
}

/** Called with the configuration's `appearance`, which is where the choice is kept. */
export function setThemeMode(next: ThemeMode): void {
  if (next === mode) return;
  mode = next;
  for (const listener of listeners) listener();
}

export function subscribeThemeMode(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

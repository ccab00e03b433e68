import { Published } from './state/published';

/** The operator's choice of light or dark. "system", and any word this version doesn't know, follows the device. */
export type ThemeMode = 'system' | 'light' | 'dark';

const mode = new Published<ThemeMode>('system');

export const getThemeMode = mode.get;
export const subscribeThemeMode = mode.subscribe;

/** Called with the configuration's `appearance`, which is where the choice is kept. */
export function setThemeMode(next: ThemeMode): void {
  mode.set(next);
}

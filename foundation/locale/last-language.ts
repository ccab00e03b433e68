import { loadState, saveState } from '../state/state-file';
import { applyLanguageSetting, asLanguageSetting, getLanguage, subscribeLanguage } from './language';

const FILE = 'language.json';

/**
 * Lets a window speak the language that it spoke last, and the device's the first time. The station's configuration says
 * which one it is to be, but only comes when the first screen has long been drawn.
 */
export async function speakLastLanguage(): Promise<void> {
  const last = loadState(FILE, asLanguageSetting);
  subscribeLanguage(() => saveState(FILE, getLanguage()));
  await applyLanguageSetting(last);
}

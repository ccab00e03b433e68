import type { SettingsStore } from '../../storage';
import type { HistoryState } from '../app-engine';

const HISTORY_STATE_KEY = 'watch.history';
const STATES: readonly HistoryState[] = ['pending', 'skip', 'done', 'declined'];

/** What became of the offer to fetch the messages that the back-end heard before this device was set up. */
export async function readHistoryState(settings: SettingsStore): Promise<HistoryState | null> {
  return historyStateOf(await settings.get(HISTORY_STATE_KEY));
}

function historyStateOf(stored: string | undefined): HistoryState | null {
  return STATES.find((state) => state === stored) ?? null;
}

export async function storeHistoryState(settings: SettingsStore, state: HistoryState, now: number): Promise<void> {
  await settings.set(HISTORY_STATE_KEY, state, now);
}

/** An answer changes nothing once the messages are here, or were never to be fetched. */
export function historyStateAfterAnswer(state: HistoryState | null, wanted: boolean): HistoryState | null {
  if (wanted) return state === 'declined' ? 'pending' : state;
  return state === null || state === 'pending' ? 'declined' : state;
}

/*
 * Plays the drawer's hints through whole app starts, on a fake clock. Each start loads the module
 * anew, so only the state file carries over. Expectations build on the hints taken before them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stateFile } from '../../foundation/state/state-file';
import { dataFolder } from '../../native/data-folder';

const HOUR = 3_600_000;
const ANYTHING = { open: true, bounce: true };

// Every start finds the files of the one before.
process.env.QUILVANE_DATA = dataFolder();

/** The app as it starts: nothing is remembered but what lies in files. */
async function start(freshInstall: boolean) {
  // Without this, a second start would get the module whose state is already settled, and
  // `decideDrawerHint` would return at once.
  vi.resetModules();
  const hints = await import('./drawer-hints');
  hints.decideDrawerHint(freshInstall);
  return hints;
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  stateFile('drawer-hint.json').delete();
});

test('a new user sees the drawer once, then hints every four hours, until the drawer is known', async () => {
  let hints = await start(true);
  // A phone on its side: the drawer opens another time.
  expect(hints.takeDrawerHint({ open: false, bounce: true })).toBe('bounce');
  vi.advanceTimersByTime(4 * HOUR - 1);
  expect(hints.takeDrawerHint(ANYTHING)).toBeNull();
  vi.advanceTimersByTime(1);
  expect(hints.takeDrawerHint(ANYTHING)).toBe('open');

  hints = await start(false);
  // The time of the last hint lives in memory only, so no four hours have to pass after a start.
  expect(hints.takeDrawerHint(ANYTHING)).toBe('bounce');
  for (let i = 0; i < 3; i++) hints.noteDrawerOpened();
  // Past the gap, so null can only come from the three opens.
  vi.advanceTimersByTime(4 * HOUR);
  expect(hints.takeDrawerHint(ANYTHING)).toBeNull();
});

test('hints end after a week, and never begin for whoever used the app before', async () => {
  let hints = await start(true);
  vi.advanceTimersByTime(7 * 24 * HOUR);
  expect(hints.takeDrawerHint(ANYTHING)).toBeNull();
  // A stored state would win over `freshInstall`.
  stateFile('drawer-hint.json').delete();
  hints = await start(false);
  expect(hints.takeDrawerHint(ANYTHING)).toBeNull();

  hints.replayDrawerHint();
  // A refused replay stays asked for.
  expect(hints.takeDrawerHintReplay(false)).toBe(false);
  expect(hints.takeDrawerHintReplay(true)).toBe(true);
  expect(hints.takeDrawerHintReplay(true)).toBe(false);
});

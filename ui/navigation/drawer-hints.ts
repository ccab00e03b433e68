import { isRecord } from '../../foundation/json';
import { Published } from '../../foundation/state/published';
import { loadState, saveState } from '../../foundation/state/state-file';
import { isFiniteNumber } from '../../foundation/state/stored-values';
import { DAY_MS, HOUR_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';

/**
 * New users don't find the drawer by themselves. The app opens it for them once, then nudges its handle now and then
 * until they have opened it a few times, or don't want it.
 */
export interface DrawerHintState {
  readonly since: number;
  /** How often the user has opened the drawer; not counted beyond `HINT_OPENS`. */
  readonly opens: number;
  /** The user has seen the drawer. */
  readonly peeked: boolean;
}

type DrawerHint = 'open' | 'bounce';

/** What may play at the moment. */
interface HintPermission {
  readonly open: boolean;
  readonly bounce: boolean;
}

const FILE = 'drawer-hint.json';
const HINT_DAYS = 7;
const HINT_OPENS = 3;
const HINT_GAP_MS = 4 * HOUR_MS;
const OVER: DrawerHintState = { since: 0, opens: HINT_OPENS, peeked: true };

/** Null until it is known whether this is a new user. */
let state: DrawerHintState | null = null;
let lastHintAt: number | null = null;
let replayAsked = false;
const replays = new Published(0);

/** Settles whom the hints are for; only the first call counts. */
export function decideDrawerHint(freshInstall: boolean): void {
  if (state) return;
  const stored = loadState(FILE, parseDrawerHintState);
  state = settleDrawerHint(stored, freshInstall, timeOfDay());
  if (state !== stored) saveState(FILE, state);
}

/** The hint to play now, which then counts as played. */
export function takeDrawerHint(allowed: HintPermission): DrawerHint | null {
  if (!state) return null;
  const now = timeOfDay();
  const hint = playableDrawerHint(pickDrawerHint(state, now, lastHintAt), allowed);
  if (!hint) return null;
  lastHintAt = now;
  if (hint === 'open') change(markShown(state));
  return hint;
}

export function noteDrawerOpened(): void {
  if (state) change(countDrawerOpen(state));
}

/** Asks for the first hint once more, for whoever looks at the introduction again. */
export function replayDrawerHint(): void {
  replayAsked = true;
  replays.update((asked) => asked + 1);
}

/** True once for each replay that was asked for, as soon as the drawer may open. */
export function takeDrawerHintReplay(mayOpen: boolean): boolean {
  if (!replayAsked || !mayOpen) return false;
  replayAsked = false;
  lastHintAt = timeOfDay();
  return true;
}

/** Another one with each replay that is asked for. */
export const drawerHintVersion = replays.get;
export const subscribeDrawerHint = replays.subscribe;

export function parseDrawerHintState(stored: unknown): DrawerHintState | null {
  if (!isRecord(stored)) return null;
  const { since, opens, peeked } = stored;
  return isFiniteNumber(since) && isFiniteNumber(opens) && typeof peeked === 'boolean'
    ? { since, opens, peeked }
    : null;
}

/** Whoever used the app before there were hints knows the drawer. */
export function settleDrawerHint(stored: DrawerHintState | null, freshInstall: boolean, now: number): DrawerHintState {
  return stored ?? (freshInstall ? { since: now, opens: 0, peeked: false } : OVER);
}

export function pickDrawerHint(hints: DrawerHintState, now: number, lastAt: number | null): DrawerHint | null {
  if (lastAt !== null && now - lastAt < HINT_GAP_MS) return null;
  if (drawerHintDone(hints, now)) return null;
  return hints.peeked ? 'bounce' : 'open';
}

export function drawerHintDone({ opens, since }: DrawerHintState, now: number): boolean {
  return opens >= HINT_OPENS || now - since >= HINT_DAYS * DAY_MS;
}

/** A drawer that may not open now is hinted at instead, and opens at a later hint. */
export function playableDrawerHint(hint: DrawerHint | null, allowed: HintPermission): DrawerHint | null {
  if (hint === 'open' && allowed.open) return 'open';
  return hint && allowed.bounce ? 'bounce' : null;
}

export function markShown(hints: DrawerHintState): DrawerHintState {
  return hints.peeked ? hints : { ...hints, peeked: true };
}

export function countDrawerOpen(hints: DrawerHintState): DrawerHintState {
  return hints.opens < HINT_OPENS ? { ...hints, opens: hints.opens + 1, peeked: true } : hints;
}

function change(next: DrawerHintState): void {
  if (next === state) return;
  state = next;
  saveState(FILE, next);
}

import { DEFAULT_NAV_ORDER, type NavKey, type NavOrder } from '../../config/nav-order';
import { featureFlags, onFeatureFlagsChange } from '../../foundation/feature-flags';
import { isRecord } from '../../foundation/json';
import { Published } from '../../foundation/published';
import { loadState, saveState } from '../../foundation/state-file';
import { textsOf } from '../../foundation/stored-values';
import { useSnapshot } from '../../seam/use-snapshot';
import { shownNavOrder } from '../../ui/shown-nav-order';

/** Which places this install has ever offered, and which of them came later and were never opened since. */
export interface NewNavState {
  readonly known: readonly string[];
  readonly unopened: readonly string[];
}

const FILE = 'new-nav.json';

/** What the app offered before it began to say what is new. */
const KNOWN_BEFORE_STICKERS: NavOrder = [
  'messages',
  'map',
  'stations',
  'services',
  'packets',
  'radio',
  'ota',
  'archived',
  'waiting',
  'mobiles',
  'grid',
  'igate',
  'digipeater',
  'iss',
  'feedback',
  'settings',
  'about',
];

let state: NewNavState | null = null;
const stickered = new Published<ReadonlySet<NavKey>>(new Set());

/** The places that say "New". Another set stands for a change. */
export function useStickeredNavKeys(): ReadonlySet<NavKey> {
  return useSnapshot(stickered);
}

/** Settles what is new to this user; only the first call counts. Features that are switched on later are new, too. */
export function decideNewNav(freshInstall: boolean): void {
  if (state) return;
  adopt(loadState(FILE, parseNewNavState), freshInstall);
  onFeatureFlagsChange(() => adopt(state, false));
}

export function markNavKeyOpened(key: NavKey): void {
  if (state) change(state, markNavOpened(state, key));
}

export function parseNewNavState(stored: unknown): NewNavState | null {
  if (!isRecord(stored) || !Array.isArray(stored.known) || !Array.isArray(stored.unopened)) return null;
  return { known: textsOf(stored.known), unopened: textsOf(stored.unopened) };
}

/** Nothing is new to a new user. */
export function settleNewNav(stored: NewNavState | null, offered: NavOrder, freshInstall: boolean): NewNavState {
  if (!stored && freshInstall) return { known: offered, unopened: [] };
  const { known, unopened } = stored ?? { known: KNOWN_BEFORE_STICKERS, unopened: [] };
  const added = offered.filter((key) => !known.includes(key));
  if (stored && added.length === 0) return stored;
  return { known: [...known, ...added], unopened: [...unopened, ...added] };
}

export function stickeredKeys({ unopened }: NewNavState, order: NavOrder): NavOrder {
  return order.filter((key) => unopened.includes(key));
}

export function markNavOpened(before: NewNavState, key: NavKey): NewNavState {
  if (!before.unopened.includes(key)) return before;
  return { ...before, unopened: before.unopened.filter((other) => other !== key) };
}

function adopt(before: NewNavState | null, freshInstall: boolean): void {
  change(before, settleNewNav(before, shownNavOrder(DEFAULT_NAV_ORDER, featureFlags()), freshInstall));
}

function change(before: NewNavState | null, next: NewNavState): void {
  const isFirst = state === null;
  state = next;
  if (next !== before) saveState(FILE, next);
  if (next === before && !isFirst) return;
  stickered.set(new Set(stickeredKeys(next, DEFAULT_NAV_ORDER)));
}

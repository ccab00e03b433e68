import type { NavKey, NavOrder } from '../../config/nav-order';
import { isRecord } from '../../foundation/json';
import { Published, type Snapshot } from '../../foundation/state/published';
import { loadState, saveState } from '../../foundation/state/state-file';
import { textsOf } from '../../foundation/state/stored-values';

/** Which places this install has ever offered, and which of them came later and were never opened since. */
export interface NewNavState {
  readonly known: readonly string[];
  readonly unopened: readonly string[];
}

/** The places that say "New" until somebody opens them, in whichever window. */
export interface NewPlacesService {
  /** Null until a window has told what it offers. */
  readonly state: Snapshot<NewNavState | null>;
  /** Nothing is new to a new user. */
  offer(places: NavOrder, freshInstall: boolean): Promise<void>;
  markOpened(place: NavKey): Promise<void>;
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

const state = new Published<NewNavState | null>(null);

export const newPlacesService: NewPlacesService = {
  state,
  async offer(places, freshInstall) {
    const before = state.get() ?? loadState(FILE, parseNewNavState);
    change(before, settleNewNav(before, places, freshInstall));
  },
  async markOpened(place) {
    const before = state.get();
    if (before) change(before, markNavOpened(before, place));
  },
};

function change(before: NewNavState | null, next: NewNavState): void {
  state.set(next);
  if (next !== before) saveState(FILE, next);
}

function parseNewNavState(stored: unknown): NewNavState | null {
  if (!isRecord(stored) || !Array.isArray(stored.known) || !Array.isArray(stored.unopened)) return null;
  return { known: textsOf(stored.known), unopened: textsOf(stored.unopened) };
}

/** Nothing is new to a new user. */
function settleNewNav(stored: NewNavState | null, offered: NavOrder, freshInstall: boolean): NewNavState {
  if (!stored && freshInstall) return { known: offered, unopened: [] };
  const { known, unopened } = stored ?? { known: KNOWN_BEFORE_STICKERS, unopened: [] };
  const added = offered.filter((key) => !known.includes(key));
  if (stored && added.length === 0) return stored;
  return { known: [...known, ...added], unopened: [...unopened, ...added] };
}

export function stickeredKeys({ unopened }: NewNavState, order: NavOrder): NavOrder {
  return order.filter((key) => unopened.includes(key));
}

function markNavOpened(before: NewNavState, key: NavKey): NewNavState {
  if (!before.unopened.includes(key)) return before;
  return { ...before, unopened: before.unopened.filter((other) => other !== key) };
}

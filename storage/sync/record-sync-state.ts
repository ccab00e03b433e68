/*
 * Keeps the progress of record sync as one JSON value under a single settings key, so that a
 * restart goes on where the last round stopped. What is read back is checked member by member: a
 * missing or unfit part falls back to null or an empty set, and the rest of the state stays. With
 * nothing stored, the result equals the empty state.
 */
import { isRecord } from '../../foundation/json';
import { timeOfDay } from '../../foundation/time/timing';
import type { SettingsStore } from '../settings-store';
import { RECORD_COLLECTIONS, type RecordCollection } from './record-ledger';

export const RECORD_SYNC_STATE_KEY = 'sync.records.v1';

type Flags = Readonly<Partial<Record<RecordCollection, boolean>>>;

/** How far this device has come with each collection, kept over a restart. */
export interface RecordSyncState {
  /** As the server last told it. */
  readonly account: string | null;
  /** Where the next pull goes on. */
  readonly cursors: Readonly<Partial<Record<RecordCollection, number>>>;
  /** Everything that the collection held has been noted for sending. */
  readonly seeded: Flags;
  readonly receiving: Flags;
}

export const EMPTY_STATE: RecordSyncState = { account: null, cursors: {}, seeded: {}, receiving: {} };

export async function loadSyncState(settings: SettingsStore): Promise<RecordSyncState> {
  return parseState(await settings.getJson<unknown>(RECORD_SYNC_STATE_KEY, null));
}

export async function saveSyncState(settings: SettingsStore, state: RecordSyncState): Promise<void> {
  await settings.setJson(RECORD_SYNC_STATE_KEY, state, timeOfDay());
}

function parseState(stored: unknown): RecordSyncState {
  const { account, cursors, seeded, receiving } = isRecord(stored) ? stored : {};
  return {
    account: typeof account === 'string' ? account : null,
    cursors: byCollection(cursors, (value) => typeof value === 'number' && value >= 0),
    seeded: byCollection(seeded, (value) => typeof value === 'boolean'),
    receiving: byCollection(receiving, (value) => typeof value === 'boolean'),
  };
}

/**
 * Walks through the known collections and not the stored members, so unknown names fall away and
 * an unfit value leaves its collection out. From cursors { pins: 7, blocks: -1 } only pins: 7
 * remains. T itself isn't checked, so isValid has to test for the type that the caller expects.
 */
function byCollection<T>(stored: unknown, isValid: (value: unknown) => boolean): Partial<Record<RecordCollection, T>> {
  const members = isRecord(stored) ? stored : {};
  const valid = RECORD_COLLECTIONS.filter((collection) => isValid(members[collection]));
  return Object.fromEntries(valid.map((collection) => [collection, members[collection]]));
}

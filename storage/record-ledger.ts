/** What the user's devices keep the same, in the order in which a round handles it. */
export const RECORD_COLLECTIONS = ['threads', 'messages', 'pins', 'blocks', 'coverage', 'stats'] as const;
export type RecordCollection = (typeof RECORD_COLLECTIONS)[number];

/** Collections in which every device publishes what it counted itself, under keys that begin with its install id. */
export const DEVICE_COLLECTIONS = ['coverage', 'stats'] as const satisfies readonly RecordCollection[];

/** One record as the back-end keeps it. */
export interface SyncRecord {
  readonly key: string;
  readonly version: number;
  readonly deleted: boolean;
  readonly value: string | null;
}

import { isRecord } from '../../../foundation/json';
import { textsOf } from '../../../foundation/state/stored-values';
import type { SyncRecord } from '../../../storage/sync/record-ledger';
import type { RecordPage, RecordReceipt, RecordRefusal } from '../../../storage/sync/record-sync';
import { fetchAsInstall, type InstallCalls } from '../install-request';

export type SyncPullAnswer = RecordPage | RecordRefusal;
export type SyncPushAnswer = (RecordReceipt & { readonly account?: string }) | RecordRefusal;

export interface SyncClient {
  pull(since: number): Promise<SyncPullAnswer>;
  push(items: readonly SyncRecord[]): Promise<SyncPushAnswer>;
}

/** The way to the settings that the devices of an account share. */
export function createSyncClient(calls: InstallCalls): SyncClient {
  return {
    pull: (since) => pullRecords(calls, 'settings', since),
    push: (items) => pushRecords(calls, 'settings', { items }),
  };
}

/** What has changed in a collection since the cursor. */
export async function pullRecords(calls: InstallCalls, collection: string, since: number): Promise<SyncPullAnswer> {
  const answer = asAnswer(await fetchAsInstall(calls, `/api/sync/${collection}?since=${since}`));
  const { status, cursor, more, items, account } = answer;
  if (status === 'signed-out') return { status };
  if (status !== 'ok' || typeof cursor !== 'number' || !Array.isArray(items)) return { status: 'error' };
  return { status, cursor, more: more === true, items: items.filter(isSyncRecord), ...namedAccount(account) };
}

export async function pushRecords(
  calls: InstallCalls,
  collection: string,
  json: { readonly items: readonly SyncRecord[]; readonly read?: readonly string[] },
): Promise<SyncPushAnswer> {
  const answer = asAnswer(await fetchAsInstall(calls, `/api/sync/${collection}`, { json }));
  const { status, stored, conflicts, account } = answer;
  if (status === 'signed-out') return { status };
  if (status !== 'ok' || !Array.isArray(stored)) return { status: 'error' };
  const refused = Array.isArray(conflicts) ? conflicts.filter(isSyncRecord) : [];
  return { status, stored: textsOf(stored), conflicts: refused, ...namedAccount(account) };
}

function asAnswer(body: unknown): Readonly<Record<string, unknown>> {
  return isRecord(body) ? body : {};
}

function namedAccount(account: unknown): { readonly account?: string } {
  return typeof account === 'string' ? { account } : {};
}

function isSyncRecord(entry: unknown): entry is SyncRecord {
  if (!isRecord(entry)) return false;
  const { key, version, deleted, value } = entry;
  return (
    typeof key === 'string' &&
    typeof version === 'number' &&
    typeof deleted === 'boolean' &&
    (value === null || typeof value === 'string')
  );
}

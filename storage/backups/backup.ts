/*
 * Gathers settings, conversations, blocked stations and the station's own coverage into one backup
 * object, and writes such an object back into the stores. Export reads the stores one after
 * another and takes a section unless it is set to exactly false. Import passes the same file,
 * options and counts object through one step per section, each on a store bound to a single
 * transaction, and refreshes the block list's memory once that has ended.
 */
import type { BlockStore } from '../block-store';
import type { CoverageStore } from '../heard/coverage-store';
import { SCHEMA_VERSION } from '../schema';
import type { SettingsStore } from '../settings-store';
import type { SqlDatabase } from '../sql';
import { exportConversations, importConversations } from './backup-conversations';
import {
  BACKUP_APP_ID,
  BACKUP_FORMAT_VERSION,
  type BackupBlocked,
  type BackupCoverage,
  type BackupFile,
} from './backup-file';
import type { BackupExportOptions, BackupImportOptions, BackupImportResult, ImportCounts } from './backup-options';
import { exportSettings, importSettings } from './backup-settings';

export interface BackupContext {
  readonly db: SqlDatabase;
  readonly settings: SettingsStore;
  readonly blocks: BlockStore;
  readonly coverage: CoverageStore;
  /** The last step of an import, inside its transaction. */
  readonly onImported?: (transaction: SqlDatabase) => Promise<void>;
}

/** The cells with the most hits; nobody's coverage needs more to be drawn. */
const MAX_COVERAGE_CELLS = 50_000;

export async function exportBackup(context: BackupContext, options: BackupExportOptions): Promise<BackupFile> {
  const { now, appVersion = null, sections = {}, deviceConfigFields = {} } = options;
  // Read ahead of the rest, because an empty list leaves the key out altogether. A file from a
  // device without cells so makes importCoverage return before it clears anything, even in a
  // restore.
  const coverage = sections.coverage === false ? [] : await exportCoverage(context.coverage);
  return {
    app: BACKUP_APP_ID,
    formatVersion: BACKUP_FORMAT_VERSION,
    appVersion,
    schemaVersion: SCHEMA_VERSION,
    exportedAt: now,
    ...(sections.settings !== false && (await exportSettings(context.settings, deviceConfigFields))),
    ...(sections.messages !== false && (await exportConversations(context.db))),
    ...(sections.blocked !== false && { blocked: await exportBlocked(context.blocks) }),
    ...(coverage.length > 0 && { coverage }),
  };
}

async function exportBlocked(blocks: BlockStore): Promise<readonly BackupBlocked[]> {
  return (await blocks.list()).map(({ callsign, note, createdAt }) => ({ callsign, note, createdAt }));
}

async function exportCoverage(store: CoverageStore): Promise<readonly BackupCoverage[]> {
  const cells = await store.exportOwn(MAX_COVERAGE_CELLS);
  // Leaves out what importCoverage fills in again: a cell with digi '' and extra 2 is written with
  // extra alone.
  return cells.map(({ digi, extra, ...cell }) => ({
    ...cell,
    ...(digi !== '' && { digi }),
    ...(extra > 0 && { extra }),
  }));
}

/** Brings a file's content in, in one transaction: all of it or nothing. */
export async function importBackup(
  context: BackupContext,
  file: BackupFile,
  options: BackupImportOptions,
): Promise<BackupImportResult> {
  // Whatever a step throws undoes the steps before it. Use the bound stores in here: on a shared
  // connection, a statement sent past the transaction waits for its end, which would never come if
  // the body awaited it.
  const result = await context.db.transaction(async (transaction) => {
    const counts = nothingImported();
    const { sections = {} } = options;
    if (sections.settings !== false) await importSettings(context.settings.bound(transaction), file, options, counts);
    if (sections.messages !== false) await importConversations(transaction, file, options, counts);
    if (sections.blocked !== false) await importBlocked(context.blocks.bound(transaction), file, options, counts);
    if (sections.coverage !== false) await importCoverage(context.coverage.bound(transaction), file, options, counts);
    await context.onImported?.(transaction);
    return counts;
  });
  // Messages are checked against the main store's set, which the bound copy didn't change. After a
  // failed import this isn't reached, and the old set still fits the table.
  await context.blocks.load();
  return result;
}

function nothingImported(): ImportCounts {
  return {
    settingsApplied: 0,
    settingsSkipped: 0,
    threadsInserted: 0,
    threadsUpdated: 0,
    messagesInserted: 0,
    messagesSkipped: 0,
    blockedInserted: 0,
    coverageApplied: 0,
    issues: [],
  };
}

async function importBlocked(
  blocks: BlockStore,
  file: BackupFile,
  { mode, now }: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  // Without this section the device keeps its list, whereas an empty array in a restore clears it.
  if (!file.blocked) return;
  // Unblocking first lets the file's times in: for a station still in the table, `block` would
  // keep the time it has.
  if (mode === 'restore') for (const { callsign } of await blocks.list()) await blocks.unblock(callsign);
  for (const { callsign, note, createdAt } of file.blocked) {
    // A station already blocked counts too, since `block` answers true after replacing its note.
    if (await blocks.block(callsign, createdAt === 0 ? now : createdAt, note)) counts.blockedInserted++;
    else counts.issues.push({ path: 'blocked', message: `"${callsign}" is not a valid callsign. Skipped.` });
  }
}

async function importCoverage(
  coverage: CoverageStore,
  file: BackupFile,
  { mode, now }: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  if (!file.coverage) return;
  if (mode === 'restore') await coverage.clearMine();
  for (const cell of file.coverage) {
    const { digi = '', extra = 0, firstAt, lastAt } = cell;
    // The spread comes first so that the filled-in values win. A time of 0 counts as none and
    // becomes `now`.
    await coverage.merge({ ...cell, mine: true, digi, extra, firstAt: firstAt || now, lastAt: lastAt || now });
    counts.coverageApplied++;
  }
}

/*
 * Holds the database commands to the shared SQLite contract: each of its cases becomes a test
 * whose files are opened through the station's bridge.
 */
import { afterAll, beforeAll, test } from 'vitest';
import { SQLITE_CONTRACT } from '../../native/sqlite/contract';
import { openHostFile } from '../../storage/host-file';
import { CommandTable } from '../command-table';
import { databaseCommands } from './database';

const table = new CommandTable();
beforeAll(() => {
  table.add(databaseCommands());
  globalThis.__APRS_BRIDGE__ = table.forStation;
});
afterAll(() => table.stop());

test.each(Object.keys(SQLITE_CONTRACT))('%s', (title) => SQLITE_CONTRACT[title]!({ open: openHostFile }));

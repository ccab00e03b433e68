/*
 * Runs the shared contract against the small files, then checks on the disk what that interface
 * can't show: access rights and leftovers.
 */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { dataFolder } from '../data-folder';
import { smallFiles } from '.';
import { FILES_CONTRACT } from './contract';

test.each(Object.entries(FILES_CONTRACT))('%s', (_name, keep) => keep(smallFiles));

test('lets nobody else on the machine read them, and leaves nothing half-written', () => {
  smallFiles.write('documents', 'private/token.json', '{}');
  smallFiles.append('cache', 'private/heard.log', 'x\n');
  // The mask drops the file type bits: 0o100600 becomes "600".
  const rights = ['documents/private', 'documents/private/token.json', 'cache/private', 'cache/private/heard.log'].map(
    (path) => (statSync(join(dataFolder(), path)).mode & 0o777).toString(8),
  );
  expect(rights).toEqual(['700', '600', '700', '600']);
  // Read from the disk itself, since `list` hides unfinished files.
  expect(readdirSync(join(dataFolder(), 'documents/private'))).toEqual(['token.json']);
});

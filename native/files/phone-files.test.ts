/*
 * Holds the phone's small files to the shared contract, and then to one crash in the middle of a
 * replacement. The phone's file system is replaced by a small one that works on real files below
 * `dataFolder()`, so what a test writes truly lies on disk. `moveSync` reads the `dying` switch at
 * each call, which lets a test break off a move halfway and look at what is left.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { dataFolder } from '../data-folder';
import type { SmallFiles } from './api';
import { FILES_CONTRACT } from './contract';

/** The phone's file system as far as small files use it. Like the real one it replaces a file by deleting it first. */
vi.mock('expo-file-system', async () => {
  const fs = await import('node:fs');
  const path = await import('node:path');

  class Entry {
    place: string;
    constructor(...parts: (string | Entry)[]) {
      this.place = path.join(...parts.map((part) => (typeof part === 'string' ? part : part.place)));
    }
    get name() {
      return path.basename(this.place);
    }
    get exists() {
      return fs.existsSync(this.place);
    }
  }

  class File extends Entry {
    textSync = () => fs.readFileSync(this.place, 'utf8');
    delete = () => fs.rmSync(this.place);
    create({ intermediates = false, overwrite = false }) {
      if (intermediates) fs.mkdirSync(path.dirname(this.place), { recursive: true });
      // With `wx` this throws if the file is there already, while `w` empties it.
      fs.writeFileSync(this.place, '', { flag: overwrite ? 'w' : 'wx' });
    }
    write(text: string, { append = false } = {}) {
      fs.writeFileSync(this.place, text, { flag: append ? 'a' : 'w' });
    }
    moveSync(target: File, { overwrite = false } = {}) {
      if (target.exists && !overwrite) throw new Error('The destination exists');
      // The old file goes before the check below, so a death leaves neither the old nor the new
      // text under the target's name: the new one still lies where it was written first. `force`
      // lets a move to a free name pass.
      fs.rmSync(target.place, { force: true });
      if (dying && target.name === 'list.json') throw new Error('The app died');
      fs.renameSync(this.place, target.place);
      this.place = target.place;
    }
  }

  class Directory extends Entry {
    list = () =>
      fs
        .readdirSync(this.place, { withFileTypes: true })
        .map((entry) => new (entry.isFile() ? File : Directory)(this, entry.name));
  }

  const { dataFolder } = await import('../data-folder');
  const folder = (name: string) => new Directory(dataFolder(), 'phone', name);
  return { File, Directory, Paths: { document: folder('documents'), cache: folder('cache') } };
});

let dying = false;
const { smallFiles }: { smallFiles: SmallFiles } = await import(join(import.meta.dirname, 'index.ts'));

test.each(Object.entries(FILES_CONTRACT))('%s', (_name, keep) => {
  // Each rule of the contract starts with an empty `documents` folder and no `cache` folder at
  // all.
  rmSync(join(dataFolder(), 'phone'), { recursive: true, force: true });
  mkdirSync(join(dataFolder(), 'phone/documents'), { recursive: true });
  keep(smallFiles);
});

test('an app that dies while it replaces a file has the new one at its next start', () => {
  smallFiles.write('documents', 'lists/list.json', 'old');
  dying = true;
  expect(() => smallFiles.write('documents', 'lists/list.json', 'new')).toThrow('died');
  dying = false;
  expect(smallFiles.list('documents', 'lists')).toEqual(['list.json']);
  expect(smallFiles.read('documents', 'lists/list.json')).toBe('new');
  expect(smallFiles.list('documents', 'lists')).toEqual(['list.json']);
});

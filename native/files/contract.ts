/*
 * Holds named checks that each take an implementation of the small files and throw at the first
 * difference, by way of one JSON comparison. They work on separate paths, but the first expects
 * its files to be absent, so the store must start without them.
 */
import type { SmallFiles } from './api';

/** What small files do alike everywhere. Plain functions that throw, since a page runs them without the test runner. */
export const FILES_CONTRACT: Readonly<Record<string, (files: SmallFiles) => void>> = {
  'reads back what was written, replaced and added'(files) {
    same(files.read('documents', 'list.json'), null);
    // The first text is longer, so a write that fails to cut the file would leave its tail behind.
    files.write('documents', 'list.json', 'the longer first text');
    files.write('documents', 'list.json', 'Grüße 📻');
    files.append('documents', 'list.json', '\nmore');
    same(files.read('documents', 'list.json'), 'Grüße 📻\nmore');
    files.append('cache', 'logs/app.log', 'a\n');
    files.append('cache', 'logs/app.log', 'b\n');
    same(files.read('cache', 'logs/app.log'), 'a\nb\n');
    files.write('cache', 'logs/app.log', '');
    // An emptied file still exists and reads as empty text, not as null.
    same([files.exists('cache', 'logs/app.log'), files.read('cache', 'logs/app.log')], [true, '']);
  },

  'lists the files of one folder and forgets deleted ones'(files) {
    for (const path of ['pictures/a.json', 'pictures/b.json', 'pictures/old/c.json', 'other.json']) {
      files.write('documents', path, '{}');
    }
    files.delete('documents', 'pictures/b.json');
    files.delete('documents', 'pictures/never.json');
    same([...files.list('documents', 'pictures')], ['a.json']);
    same([...files.list('cache', 'pictures')], []);
    same(files.exists('documents', 'pictures/b.json'), false);
  },

  'keeps every damaged file beside the one that takes its place'(files) {
    // Both go aside from one path, so the second needs a name of its own or the first is lost.
    const aside = ['first', 'second'].map((text) => {
      files.write('documents', 'damaged/list.json', text);
      return files.setAside('documents', 'damaged/list.json');
    });
    same(files.exists('documents', 'damaged/list.json'), false);
    same(
      aside.map((path) => files.read('documents', path ?? '')),
      ['first', 'second'],
    );
    same(files.setAside('documents', 'damaged/list.json'), null);
  },

  'refuses a path that leads out of its folder'(files) {
    // The second path goes down one folder and up two, so it ends outside.
    for (const path of ['../config', 'a/../../b', '/etc/hostname', 'a\\..\\b', '']) {
      let refused = false;
      try {
        files.write('documents', path, 'x');
      } catch {
        refused = true;
      }
      same([path, refused], [path, true]);
    }
  },
};

function same(actual: unknown, expected: unknown): void {
  // As JSON, arrays compare by content, and undefined inside one equals null.
  const [found, wanted] = [JSON.stringify(actual), JSON.stringify(expected)];
  if (found !== wanted) throw new Error(`Found ${found}, expected ${wanted}`);
}

/*
 * Runs the app log, the link journals and the state files against real files in the data folder.
 * Clearing a log's memory stands in for a restart, since the next use opens the file again. The
 * last test goes further and kills a separate process in the middle of its writing. The tests
 * share the folder and the app log, so those that need a known start clear or delete it
 * themselves.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, test } from 'vitest';
import { dataFolder } from '../../native/data-folder';
import { smallFiles } from '../../native/files';
import { loadState, saveState } from '../state/state-file';
import { clearAppLog, noteApp, readAppLog } from './app-log';
import { clearLinkJournals, describeUndecoded, linkLogName, noteLink, readLinkJournal } from './link-journal';
import { deleteLog, keptLogNames, logStorage } from './log-files';
import { installLogStorage } from './persistent-log';

// Has to come before the first note: a log gets its sink when it is first used, and without
// storage it would stay in memory.
installLogStorage(logStorage);

test('the app log and the journals are read again at the next start', () => {
  const at = new Date(2025, 2, 9, 4, 5, 6, 7).getTime();
  noteApp('map', 'opened', at);
  noteApp('longer-than', 'x', at);
  noteLink('tnc 1/a', 'rx', 'DL1ABC>APRS:heard on the air', at);
  noteLink('tnc 1/a', 'rx', 'DL1ABC>APRS:heard from the internet', at, false);
  expect(readLinkJournal('tnc 1/a')).toHaveLength(2);
  // From here on the lines can only come from the files, so the one noted with keep = false is
  // gone.
  clearAppLog();
  clearLinkJournals();
  expect(readAppLog()).toEqual(['2025-03-09 04:05:06.007 map     opened', '2025-03-09 04:05:06.007 longer-than x']);
  expect(readLinkJournal('tnc 1/a')).toEqual(['2025-03-09 04:05:06.007 rx    DL1ABC>APRS:heard on the air']);
  // The space and the slash in 'tnc 1/a' each become '_' in the file name.
  expect(keptLogNames().sort()).toEqual(['app', 'link-tnc_1_a']);
  deleteLog(linkLogName('tnc 1/a'));
  expect(keptLogNames()).toEqual(['app']);
});

test('a line that a power cut tore off does not swallow the next one', () => {
  clearAppLog();
  // Written while the log is closed, so that the next note loads it. Loading sees that 'to' has no
  // line end, and the first append puts one in front of its own line.
  smallFiles.write('cache', 'logs/app.log', 'whole\nto');
  noteApp('app', 'next');
  clearAppLog();
  expect(readAppLog()).toEqual(['whole', 'to', expect.stringMatching(/next$/)]);
});

// 0x12 is 18, so 18 >> 4 gives port 1 and 18 & 15 gives command 2. The ellipsis shows that the
// frame was longer than its head, here 100 bytes against 2.
test.each([
  [
    { error: 'bad FCS', commandByte: 0x12, length: 3, head: new Uint8Array([0, 0xc0, 255]), last: false },
    'bad FCS; KISS command byte 0x12 (port 1, command 2), 3 bytes after it: 00 c0 ff; frames like it are counted, not logged',
  ],
  [
    { error: 'no end', commandByte: null, length: 100, head: new Uint8Array([1, 2]), last: true },
    'no end; 100 bytes of text: 01 02 …; frames like it, and any other kind, are counted, not logged',
  ],
  [
    { error: 'empty', commandByte: 0, length: 0, head: new Uint8Array(), last: false },
    'empty; KISS command byte 0x00 (port 0, command 0), 0 bytes after it: (none); frames like it are counted, not logged',
  ],
])('describes dropped frames: %j', (report, text) => {
  expect(describeUndecoded(report)).toBe(`dropped a frame that did not decode: ${text}`);
});

test('a damaged state file is kept beside the new one', () => {
  smallFiles.write('documents', 'pictures.json', '["one","tw');
  const asList = (value: unknown) => (Array.isArray(value) ? value : null);
  expect(loadState('pictures.json', asList)).toBeNull();
  expect(saveState('pictures.json', [])).toBe(true);
  expect(loadState('pictures.json', asList)).toEqual([]);
  // The unreadable text survives under a second name, although the save has put a new list in its
  // place.
  expect(smallFiles.read('documents', 'pictures.json.damaged-1')).toBe('["one","tw');
});

test('a station killed in the middle keeps every line it noted and no half-written file', async () => {
  // The station has to be a process of its own: SIGKILL can't be caught, so nothing is flushed or
  // finished on the way out.
  const script = join(dataFolder(), 'busy.mjs');
  await build({
    stdin: {
      contents: `
        import { noteApp } from './foundation/logs/app-log';
        import { logStorage } from './foundation/logs/log-files';
        import { installLogStorage } from './foundation/logs/persistent-log';
        import { saveState } from './foundation/state/state-file';
        installLogStorage(logStorage);
        for (let n = 0; ; n++) {
          noteApp('app', 'line ' + n);
          saveState('list.json', Array(20_000).fill(n));
          if (n === 50) process.stdout.write('busy');
        }`,
      resolveDir: process.cwd(),
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    resolveExtensions: ['.node.ts', '.ts'],
    outfile: script,
  });
  clearAppLog();
  deleteLog('app');
  // Both processes use one data folder, so this one can read what the child left behind.
  const station = spawn(process.execPath, [script], { env: { ...process.env, QUILVANE_DATA: dataFolder() } });
  await once(station.stdout, 'data');
  station.kill('SIGKILL');
  await once(station, 'exit');

  const lines = readAppLog().map((line) => line.slice('2025-03-09 04:05:06.007 app     '.length));
  // Each line has to carry the number of its place, so a lost, doubled or torn line fails here.
  expect(lines).toEqual(lines.map((_, n) => `line ${n}`));
  expect(lines.length).toBeGreaterThan(50);
  const list = loadState('list.json', (value) => (Array.isArray(value) ? value : null));
  expect(list).toHaveLength(20_000);
  // Round n notes its line before it saves its list. Killed between the two, the log has n + 1
  // lines and the list still holds n - 1, a difference of 2; after the save it is 1.
  expect(lines.length - Number(list?.[0])).toBeLessThanOrEqual(2);
});

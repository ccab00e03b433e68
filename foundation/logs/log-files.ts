import { smallFiles } from '../../native/files';
import type { LogSink } from './persistent-log';

const FOLDER = 'logs';
const ENDING = '.log';

/** The file of a named log, in the cache: the platform may clear it when it needs the room. */
export function logStorage(name: string): LogSink {
  const path = `${FOLDER}/${name}${ENDING}`;
  // A power cut can leave the last line without its end.
  let isTorn = false;
  return {
    load() {
      const text = smallFiles.read('cache', path) ?? '';
      isTorn = text !== '' && !text.endsWith('\n');
      return text.split('\n').filter((line) => line !== '');
    },
    append(line) {
      smallFiles.append('cache', path, `${isTorn ? '\n' : ''}${line}\n`);
      isTorn = false;
    },
    rewrite: (lines) => smallFiles.write('cache', path, lines.map((line) => `${line}\n`).join('')),
  };
}

/** The names of all logs that have a file. */
export function keptLogNames(): string[] {
  try {
    const files = smallFiles.list('cache', FOLDER).filter((file) => file.endsWith(ENDING));
    return files.map((file) => file.slice(0, -ENDING.length));
  } catch {
    return [];
  }
}

export function deleteLog(name: string): void {
  try {
    smallFiles.delete('cache', `${FOLDER}/${name}${ENDING}`);
  } catch {
    // It goes at the next start.
  }
}

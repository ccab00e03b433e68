import { smallFiles } from '../../native/files';
import type { WriteOptions } from '../../native/files/api';
import { noteApp } from '../logs/app-log';

/** One small text document, as a rule JSON, that a feature keeps between runs. Every operation goes to the file and may throw. */
export interface StateFileHandle {
  exists(): boolean;
  text(): Promise<string>;
  textSync(): string;
  /** Replaces the whole content at once, making missing folders. */
  write(text: string): void;
  delete(): void;
}

export function stateFile(name: string): StateFileHandle {
  const textSync = () => {
    const text = smallFiles.read('documents', name);
    if (text === null) throw new Error(`There is no file "${name}"`);
    return text;
  };
  return {
    exists: () => smallFiles.exists('documents', name),
    text: async () => textSync(),
    textSync,
    write: (text) => smallFiles.write('documents', name, text),
    delete: () => smallFiles.delete('documents', name),
  };
}

/**
 * The JSON of a state file as `read` understands it, or null where there is none. Never throws. A file that makes no
 * sense, to which `read` answers null, is moved aside: its owner goes on with nothing, and what it held can be saved.
 */
export function loadState<T>(name: string, read: (value: unknown) => T | null): T | null {
  try {
    const text = smallFiles.read('documents', name);
    if (text === null) return null;
    const state = read(JSON.parse(text));
    if (state !== null) return state;
  } catch {
    // Damaged, or out of reach: both are moved aside below.
  }
  setAside(name);
  return null;
}

/** False where it could not be written; the old file then stands as it was. */
export function saveState(name: string, state: unknown, options?: WriteOptions): boolean {
  try {
    smallFiles.write('documents', name, JSON.stringify(state), options);
    return true;
  } catch {
    return false;
  }
}

/** Deletes a state file with everything that was ever set aside of it, for what the user no longer wants kept. */
export function deleteState(name: string): void {
  try {
    const aside = smallFiles.list('documents', '').filter((file) => file.startsWith(`${name}.`));
    for (const file of [name, ...aside]) smallFiles.delete('documents', file);
  } catch (error) {
    noteApp('app', `${name} could not be deleted: ${String(error)}`);
  }
}

function setAside(name: string): void {
  try {
    const aside = smallFiles.setAside('documents', name);
    noteApp('app', `${name} could not be read and was kept as ${aside}`);
  } catch (error) {
    noteApp('app', `${name} could not be read: ${String(error)}`);
  }
}

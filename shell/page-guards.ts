import { noteApp } from '../foundation/logs/app-log';
import { guardTranslatedPage } from '../native/translated-page';
import type { MovedNodeOperation } from '../native/translated-page/api';

const BUILT_INS_NAMED = 24;

declare global {
  /** Names of what the computer's web engine lacks and was given, where the page was given any. */
  var __APRS_ENGINE_FILLED__: unknown;
}

const reported = new Set<MovedNodeOperation>();
let isFilledNoted = false;

/** Called before anything is drawn. */
export function installPageGuards(): void {
  guardTranslatedPage((operation, isTranslated) => {
    if (reported.has(operation)) return;
    reported.add(operation);
    noteApp('app', movedNodeLine(operation, isTranslated));
  });
}

export function movedNodeLine(operation: string, isTranslated: boolean): string {
  const translated = isTranslated ? 'yes' : 'no';
  return `page changed outside the app: ${operation} stepped past a moved node (page translated: ${translated})`;
}

/** Writes once down what an older web engine had to be given. */
export function noteEngineFilled(): void {
  if (isFilledNoted) return;
  isFilledNoted = true;
  const line = engineFilledLine(globalThis.__APRS_ENGINE_FILLED__);
  if (line) noteApp('app', line);
}

export function engineFilledLine(filled: unknown): string | null {
  const names = Array.isArray(filled) ? filled.filter((name) => typeof name === 'string' && name !== '') : [];
  if (names.length === 0) return null;
  const builtIns = `${names.length} built-in${names.length === 1 ? '' : 's'}`;
  const more = names.length > BUILT_INS_NAMED ? `, and ${names.length - BUILT_INS_NAMED} more` : '';
  const named = names.slice(0, BUILT_INS_NAMED).join(', ') + more;
  return `engine: this computer's web engine is an older one; the host gave it ${builtIns} it lacks (${named})`;
}

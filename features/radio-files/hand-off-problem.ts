import type { Translator } from './airtime';
import type { HandOffResult } from './file-sharing';

/** What the operator is told when a file could not be handed on. */
export function handOffProblem(t: Translator, result: Exclude<HandOffResult, 'done' | 'canceled'>): string {
  return t(`files.view.${result}`);
}

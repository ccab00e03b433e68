import { t } from '../../../foundation/locale/language';
import type { SpotActivation, SpotEntry } from './spots';
import {
  modesFor,
  normalizeFrequency,
  normalizeReference,
  programLabel,
  referenceLooksRight,
  SPOT_PROGRAMS,
  type SpotForm,
  type SpotProgramId,
} from './spotting';

const FIRST_MODE = 'SSB';

export const EMPTY_FORM: SpotForm = {
  program: 'POTA',
  reference: '',
  frequency: '',
  mode: FIRST_MODE,
  comment: usualComment('POTA'),
  spotAs: '',
};

function usualComment(program: string): string {
  return `CQ ${programLabel(program)}`;
}

function offeredMode(program: string, mode: string): string {
  return modesFor(program).includes(mode) ? mode : FIRST_MODE;
}

/** The form as it was for an earlier spot: most are sent again, or with another frequency. */
export function formOf({ program, reference, frequency, mode, comment, qrt, spotAs }: SpotEntry): SpotForm {
  return {
    program,
    reference,
    frequency,
    mode: offeredMode(program, mode),
    comment: qrt || comment === '' ? usualComment(program) : comment,
    spotAs: spotAs ?? '',
  };
}

/** References of one programme mean nothing to another. */
export function withProgram(form: SpotForm, program: SpotProgramId): SpotForm {
  const isUsual = form.comment.trim() === usualComment(form.program);
  return {
    ...form,
    program,
    reference: '',
    mode: offeredMode(program, form.mode),
    comment: isUsual ? usualComment(program) : form.comment,
  };
}

/** The form as its gateway reads it. */
export function spotOf(form: SpotForm): SpotForm {
  return {
    ...form,
    reference: normalizeReference(form.program, form.reference),
    frequency: normalizeFrequency(form.frequency) ?? form.frequency.trim(),
  };
}

export function exampleOf(program: SpotProgramId): string {
  return SPOT_PROGRAMS.find(({ id }) => id === program)?.example ?? '';
}

/** What has to be put right before the spot can be sent. */
export function formProblem(form: SpotForm): string | null {
  const { program } = form;
  const { reference } = spotOf(form);
  const example = exampleOf(program);
  if (reference === '') return t('spots.problem.reference', { example });
  if (!referenceLooksRight(program, reference)) {
    return t('spots.problem.referenceShape', { reference, program: programLabel(program), example });
  }
  return normalizeFrequency(form.frequency) === null ? t('spots.problem.frequency') : null;
}

/** Tells the hunters of an activation that it is over. */
export function qrtOf({ latest }: SpotActivation): SpotForm {
  return { ...formOf(latest), comment: '', qrt: true };
}

/** How the form stands to the activation that is under way: one more spot for it, also with news, or the first of another. */
export function relationTo(activation: SpotActivation | null, spot: SpotForm): 'first' | 'again' | 'moved' {
  if (activation?.program !== spot.program || activation.reference !== spot.reference) return 'first';
  const { frequency, mode } = activation.latest;
  return frequency === spot.frequency && mode === spot.mode ? 'again' : 'moved';
}

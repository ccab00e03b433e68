import { AX25_MAX_SSID } from './callsign';

/** What people leave in the callsign field of a program that they haven't set up. */
export const PLACEHOLDER_CALLS: readonly string[] = ['N0CALL', 'NOCALL', 'MYCALL', 'NOCALL0'];

/** Why a text can't be the station's own callsign. */
export type CallsignProblem = 'empty' | 'characters' | 'length' | 'ssid' | 'placeholder';

/** What becomes of the callsign field when the user leaves it. */
export type CallsignCommit =
  | { readonly action: 'revert' }
  | { readonly action: 'none' }
  | { readonly action: 'refuse'; readonly problem: CallsignProblem }
  | { readonly action: 'save'; readonly callsign: string };

const PROBLEM_KEYS = {
  empty: null,
  characters: 'onboarding.identity.problem.characters',
  length: 'onboarding.identity.problem.length',
  ssid: 'onboarding.identity.problem.ssid',
  placeholder: 'onboarding.identity.problem.placeholder',
} as const;

const ON_AIR_CALLSIGN = /^([A-Z0-9]{1,6})(?:-([0-9]{1,2}))?$/;
const AMATEUR_CALL = /^[A-Z0-9]{1,3}[0-9][A-Z]{1,4}$/;
const LONGEST_CALL = 6;

export function placeholderBaseCall(text: string): string {
  return baseCall(normalized(text));
}

export function isPlaceholderCallsign(text: string): boolean {
  return PLACEHOLDER_CALLS.includes(placeholderBaseCall(text));
}

export function stationCallsignProblem(text: string): CallsignProblem | null {
  const callsign = normalized(text);
  if (callsign === '') return 'empty';
  if (/[^A-Z0-9-]/.test(callsign)) return 'characters';
  const match = ON_AIR_CALLSIGN.exec(callsign);
  if (match) {
    if (Number(match[2] ?? 0) > AX25_MAX_SSID) return 'ssid';
    return PLACEHOLDER_CALLS.includes(match[1]!) ? 'placeholder' : null;
  }
  const { length } = baseCall(callsign);
  return length === 0 || length > LONGEST_CALL ? 'length' : 'ssid';
}

export function isStationCallsign(text: string): boolean {
  return stationCallsignProblem(text) === null;
}

/** The catalog key of the text that explains a problem; an empty field explains itself. */
export function stationCallsignProblemKey(problem: CallsignProblem | null) {
  return problem && PROBLEM_KEYS[problem];
}

export function stationCallsignCommit(edited: string, current: string): CallsignCommit {
  const callsign = normalized(edited);
  if (callsign === '') return { action: 'revert' };
  if (callsign === normalized(current)) return { action: 'none' };
  const problem = stationCallsignProblem(callsign);
  return problem ? { action: 'refuse', problem } : { action: 'save', callsign };
}

/** APRS-IS takes names that could never go on the air, so only these two are refused. */
export function aprsIsCallsignProblem(text: string): 'empty' | 'placeholder' | null {
  if (text.trim() === '') return 'empty';
  return isPlaceholderCallsign(text) ? 'placeholder' : null;
}

export function looksLikeCallsign(text: string): boolean {
  return AMATEUR_CALL.test(baseCall(normalized(text)));
}

function normalized(text: string): string {
  return text.trim().toUpperCase();
}

function baseCall(callsign: string): string {
  return callsign.split('-', 1)[0]!;
}

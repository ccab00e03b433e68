import { isRecord, textPairs } from '../../../foundation/json';
import { loadState, saveState } from '../../../foundation/state/state-file';

// What the operator writes to nets, kept for the next time: the words of the last check-in to each, and what was typed and
// not sent. Both are lists of key and words, the latest at the end.

const SENT_WORDS = 'nets-words.json';
const DRAFTS = 'nets-drafts.json';
const WORDS_KEPT = 50;
const LONGEST_WORDS = 200;

export function lastCheckInWords(slug: string): string | null {
  return load(SENT_WORDS).get(slug) ?? null;
}

export function rememberCheckInWords(slug: string, words: string): void {
  saveState(SENT_WORDS, withKeptWords(load(SENT_WORDS), slug, words));
}

export function netDraft(key: string): string | null {
  return load(DRAFTS).get(key) ?? null;
}

/** Null forgets the draft. */
export function keepNetDraft(key: string, text: string | null): void {
  const kept = load(DRAFTS);
  if ((kept.get(key) ?? null) === text) return;
  saveState(DRAFTS, text === null ? [...kept].filter(([other]) => other !== key) : withKeptWords(kept, key, text));
}

/** Tells the draft of a group's room from those of nets. */
export function netRoomDraftKey(group: string): string {
  return `room:${group}`;
}

type Words = ReadonlyMap<string, string>;

function load(file: string): Words {
  return loadState(file, readKeptWords) ?? new Map();
}

/** Also reads the plain record that earlier versions wrote. */
function readKeptWords(stored: unknown): Words | null {
  const pairs = isRecord(stored) ? Object.entries(stored) : stored;
  return Array.isArray(pairs) ? new Map(textPairs(pairs)) : null;
}

function withKeptWords(kept: Words, key: string, words: string): readonly (readonly [string, string])[] {
  const others = [...kept].filter(([other]) => other !== key);
  return [...others, [key, words.slice(0, LONGEST_WORDS)] as const].slice(-WORDS_KEPT);
}

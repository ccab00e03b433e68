import { useSyncExternalStore } from 'react';
import type { ForumPlace } from './forum-links';

/** A question that many users have, with its answer in the user forum. */
export interface CommonQuestion {
  readonly id: number;
  /** In English. */
  readonly text: string;
  /** By language code. */
  readonly texts: ReadonlyMap<string, string>;
  readonly url: string;
}

let questions: readonly CommonQuestion[] = [];
const listeners = new Set<() => void>();

/** The back-end keeps them with the forum links; whoever fetches those publishes them here whole. */
export function publishCommonQuestions(next: readonly CommonQuestion[]): void {
  questions = next;
  for (const listener of [...listeners]) listener();
}

export function useCommonQuestions(): readonly CommonQuestion[] {
  const read = () => questions;
  return useSyncExternalStore(subscribe, read, read);
}

export function questionText({ text, texts }: CommonQuestion, language: string): string {
  return texts.get(language) ?? text;
}

export function questionPlace(id: number): ForumPlace {
  return `question-${id}`;
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

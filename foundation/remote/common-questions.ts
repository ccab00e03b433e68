import type { ForumPlace } from './forum-links';
import { Served, useServed } from './served';

/** A question that many users have, with its answer in the user forum. */
export interface CommonQuestion {
  readonly id: number;
  /** In English. */
  readonly text: string;
  /** By language code. */
  readonly texts: ReadonlyMap<string, string>;
  readonly url: string;
}

/** The back-end keeps them with the forum links. */
export const commonQuestions = new Served<readonly CommonQuestion[]>([]);

export function useCommonQuestions(): readonly CommonQuestion[] {
  return useServed(commonQuestions, (questions) => questions);
}

export function questionText({ text, texts }: CommonQuestion, language: string): string {
  return texts.get(language) ?? text;
}

export function questionPlace(id: number): ForumPlace {
  return `question-${id}`;
}

import type { Message } from '../../../storage';
import { readReply } from '../bot-replies';
import type { WinlinkLogin } from '../winlink-state';

/** From 0 up to 1. */
type Random = () => number;

export type LoginAnswer =
  | {
      readonly ok: true;
      readonly response: string;
      /** Whether the whole password was typed, or only the characters that were asked for. */
      readonly from: 'password' | 'characters';
    }
  /** The password has no character at that position, or one that APRS can't carry. */
  | { readonly ok: false; readonly reason: 'short' | 'unsendable'; readonly position: number };

const RANDOM_CHARACTERS = 3;
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';
const UNSENDABLE = /[{|~\u0000-\u001f\u007f]/;

/**
 * What Winlink takes for an answer: the characters that it asks for among random ones, in any order. Whoever listens
 * learns little of the password from it.
 */
export function loginResponse(typed: string, positions: readonly number[], random: Random = Math.random): LoginAnswer {
  const characters = [...typed];
  const from = characters.length === positions.length ? 'characters' : 'password';
  const asked: string[] = [];
  for (const [place, position] of positions.entries()) {
    const character = characters[from === 'characters' ? place : position - 1];
    if (character === undefined) return { ok: false, reason: 'short', position };
    if (UNSENDABLE.test(character)) return { ok: false, reason: 'unsendable', position };
    asked.push(character);
  }
  const padding = Array.from({ length: RANDOM_CHARACTERS }, () => ALPHABET[below(ALPHABET.length, random)] ?? 'X');
  const answer = shuffled([...asked, ...padding], random);
  // Blanks at the ends of a message are lost on the way.
  for (const end of [0, answer.length - 1]) {
    const inner = answer.findIndex((character, i) => i > 0 && i < answer.length - 1 && character.trim() !== '');
    if (answer[end]?.trim() === '' && inner > 0) swap(answer, end, inner);
  }
  return { ok: true, response: answer.join(''), from };
}

type AutoLogin =
  | { readonly kind: 'wait' }
  /** The saved password doesn't do. */
  | { readonly kind: 'refused' }
  | { readonly kind: 'answer'; readonly key: string; readonly response: string };

/** The last login check that the station answered by itself. */
interface AnsweredCheck {
  readonly key: string;
  readonly wasWrong: boolean;
}

/**
 * Whether the station answers a login check by itself. It does so once for each: three wrong answers lock the callsign
 * out, and some of them are the user's.
 */
export function autoLogin(
  login: WinlinkLogin,
  password: string | null,
  answered: AnsweredCheck | null,
  random?: Random,
): AutoLogin {
  if (password === null) return { kind: 'wait' };
  if (answered?.wasWrong) return { kind: 'refused' };
  if (login.kind !== 'challenged' || login.answeredAt !== null || login.attemptsRemaining !== null) {
    return { kind: 'wait' };
  }
  const key = `${login.challenge}:${login.at}`;
  if (key === answered?.key) return { kind: 'wait' };
  const answer = loginResponse(password, login.positions, random);
  if (!answer.ok || answer.from !== 'password') return { kind: 'refused' };
  return { kind: 'answer', key, response: answer.response };
}

/** What Winlink said first to an answer that was sent at this time. */
export function wasAnswerWrong(messages: readonly Message[], sentAt: number): boolean {
  for (const { direction, text, createdAt } of messages) {
    if (direction !== 'in' || createdAt < sentAt) continue;
    const { kind } = readReply(text.trim());
    if (kind === 'hello' || kind === 'wrong-answer') return kind === 'wrong-answer';
  }
  return false;
}

function shuffled(characters: readonly string[], random: Random): string[] {
  const mixed = [...characters];
  for (let i = mixed.length - 1; i > 0; i--) swap(mixed, i, below(i + 1, random));
  return mixed;
}

function swap(characters: string[], one: number, other: number): void {
  [characters[one], characters[other]] = [characters[other]!, characters[one]!];
}

function below(limit: number, random: Random): number {
  return Math.floor(random() * limit) % limit;
}

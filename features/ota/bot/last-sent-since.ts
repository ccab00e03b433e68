import type { Message } from '../../../storage';
import { lastSent } from '../../services/sent-commands';

/** The newest command with this word that belongs to an op which began then. */
export function lastSentSince(messages: readonly Message[], word: string, startedAt: number): Message | null {
  const sent = lastSent(messages, word);
  return sent && sent.createdAt >= startedAt ? sent : null;
}

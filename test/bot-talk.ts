import type { Message } from '../storage';
import { storedMessage } from './stored-message';

/** A conversation with a bot, a minute between two lines. Those that begin with ">" are the station's own. */
export function botTalk(...lines: readonly string[]): readonly Message[] {
  return lines.map((line, minute) =>
    storedMessage({
      id: String(minute),
      direction: line.startsWith('>') ? 'out' : 'in',
      text: line.replace(/^>/, ''),
      createdAt: minute * 60_000,
    }),
  );
}

import type { Message } from '../../../storage';

/** A request to a bot, found in its conversation. */
export interface BotRequest {
  /** That of the message that asked. */
  readonly id: string;
  readonly askedAt: number;
  readonly query: Message;
}

/** A search by a bot that answers in lines of a known form, and sometimes in others. */
export interface BotSearch extends BotRequest {
  /** The lines of no known form. */
  readonly notes: readonly string[];
  /** The bot looks around the last position of whoever asks, and knows none. */
  readonly needsBeacon: boolean;
}

interface Answered<Request> extends BotRequest {
  readonly request: Request;
  /** Each once, as a bot repeats a line until it is acknowledged. */
  readonly lines: readonly string[];
}

/** Bots don't say what they answer: their lines belong to the request before them, unless another command came between. */
export function pairWithReplies<Request extends object>(
  messages: readonly Message[],
  parseRequest: (text: string) => Request | null,
): readonly Answered<Request>[] {
  const requests: Answered<Request>[] = [];
  let lines: string[] | null = null;
  for (const message of messages.toSorted((a, b) => a.createdAt - b.createdAt)) {
    const text = message.text.trim();
    if (message.direction === 'out') {
      const request = parseRequest(text);
      lines = request && [];
      if (lines && request) {
        requests.push({ id: message.id, askedAt: message.createdAt, query: message, request, lines });
      }
    } else if (lines && !lines.includes(text)) lines.push(text);
  }
  return requests;
}

export function saysNoLocation(notes: readonly string[]): boolean {
  return notes.some((note) => /unable to find location/i.test(note));
}

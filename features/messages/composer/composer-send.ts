export interface ComposerSendRequest {
  /** The box as typed. */
  readonly input: string;
  readonly blocked: boolean;
  /** Empties the box and keeps a second send out until `end`. */
  readonly begin: () => void;
  /** Resolves when the station has taken the message. */
  readonly send: (text: string) => Promise<void>;
  /** Gives words back to the box. */
  readonly restore: (text: string) => void;
  readonly end: () => void;
}

export type ComposerSendResult =
  { readonly kind: 'blocked' } | { readonly kind: 'sent' } | { readonly kind: 'failed'; readonly error: unknown };

/** Sends what is in the box. Words that can't be sent come back to it. */
export async function sendFromComposer(request: ComposerSendRequest): Promise<ComposerSendResult> {
  const { input, blocked, begin, send, restore, end } = request;
  const text = input.trim();
  if (blocked || text === '') return { kind: 'blocked' };
  begin();
  try {
    await send(text);
    return { kind: 'sent' };
  } catch (error) {
    restore(input);
    return { kind: 'failed', error };
  } finally {
    end();
  }
}

/** The words that came back, above what was typed meanwhile. */
export function restoredInput(failedText: string, currentInput: string): string {
  return currentInput === '' ? failedText : `${failedText}\n${currentInput}`;
}

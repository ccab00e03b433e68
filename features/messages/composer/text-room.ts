import { BULLETIN_SLOTS, splitMessageInfo, utf8Length } from '../../../core';

/** What is left of a message's room, for the counter beside the text. */
export interface TextRoom {
  /** In bytes, as they travel; below 0 the text needs several messages. */
  readonly remaining: number;
  readonly split: { readonly count: number; readonly freeBytes: number } | null;
  /** More messages than a bulletin may have. */
  readonly overflow: boolean;
}

/** `opening` is what every message begins with on the air, where the text names the one it is for. */
export function textRoom(text: string, limit: number, bulletin: boolean, opening = ''): TextRoom {
  const remaining = limit - utf8Length(opening + text);
  if (remaining >= 0) return { remaining, split: null, overflow: false };
  // Bulletins are put in order by their slot, all others by a counter in their text.
  const split = splitMessageInfo(text, bulletin ? { counters: false } : { maxText: limit, opening });
  return { remaining, split, overflow: bulletin && split.count > BULLETIN_SLOTS };
}

import { utf8Length } from '../core';
import type { DeliveryState, Message } from '../storage';

// Long texts travel as several messages, each with a counter such as "(2/3)". Conversations show them as one.

/** One row of a conversation. */
export type ConversationItem = SingleItem | PartsItem;

interface SingleItem {
  readonly kind: 'single';
  readonly message: Message;
}

export interface PartsItem {
  readonly kind: 'parts';
  /** In the order in which the conversation lists them, not in that of the parts. */
  readonly first: Message;
  readonly last: Message;
  readonly total: number;
  /** Those that are here, by their number. */
  readonly parts: readonly { readonly index: number; readonly message: Message }[];
  readonly segments: readonly TextSegment[];
  readonly text: string;
}

export type TextSegment =
  | { readonly kind: 'text'; readonly text: string }
  /** Both numbers are missing, and all between them. */
  | { readonly kind: 'missing'; readonly from: number; readonly to: number };

interface PartCounter {
  readonly index: number;
  readonly total: number;
  /** Where the counter stands and in which brackets: a sender writes all of its counters alike. */
  readonly style: string;
  readonly body: string;
}

const JOIN_WINDOW_MS = 1_800_000;
const MISSING_MARK = '…';
/** A part this long without a blank was cut inside a word: there was no better place. */
const UNBROKEN_BYTES = 56;

const COUNTER = String.raw`([([]?)(\d{1,2})\/(\d{1,2})([)\]]?)`;
const AT_END = new RegExp(String.raw`(?:\s|(?=[([]))${COUNTER}$`);
const AT_START = new RegExp(String.raw`^${COUNTER}\s+(?=\S)`);

export function readPartCounter(text: string): PartCounter | null {
  const trimmed = text.trim();
  const atEnd = AT_END.exec(trimmed);
  const atStart = AT_START.exec(trimmed);
  return (
    (atEnd && counterOf('end', atEnd, trimmed.slice(0, atEnd.index))) ||
    (atStart && counterOf('start', atStart, trimmed.slice(atStart[0].length)))
  );
}

/** Takes a conversation's messages, oldest first, and puts those that belong together into one row. */
export function rejoinParts(messages: readonly Message[]): readonly ConversationItem[] {
  const items: ConversationItem[] = [];
  let run: Part[] = [];
  for (const message of messages) {
    const part = partOf(message);
    if (part && joins(run, part)) {
      run.push(part);
      continue;
    }
    items.push(...itemsOf(run));
    run = part ? [part] : [];
    if (!part) items.push({ kind: 'single', message });
  }
  return [...items, ...itemsOf(run)];
}

/** What a notification says of a message that is a part of a longer one. */
export interface PartsNotice {
  /** The same for all parts of a text. */
  readonly key: string;
  readonly text: string;
  /** Another part was there before this one. */
  readonly later: boolean;
}

export function partsNotice(messages: readonly Message[], message: Message): PartsNotice | null {
  for (const item of rejoinParts(messages)) {
    if (item.kind !== 'parts' || !item.parts.some((part) => part.message.id === message.id)) continue;
    return { key: item.first.id, text: item.text, later: item.first.id !== message.id };
  }
  return null;
}

const PROGRESS: readonly (DeliveryState | null)[] = ['queued', 'transmitted', 'digipeated', 'acked'];

/** A long message has come as far as the part that is furthest behind. */
export function combinedState(states: readonly (DeliveryState | null)[]): DeliveryState {
  if (states.includes('failed')) return 'failed';
  if (states.includes('rejected')) return 'rejected';
  const least = Math.min(...states.map((state) => PROGRESS.indexOf(state)));
  return PROGRESS[least] ?? 'queued';
}

export function itemFirst(item: ConversationItem): Message {
  return item.kind === 'single' ? item.message : item.first;
}

export function itemLast(item: ConversationItem): Message {
  return item.kind === 'single' ? item.message : item.last;
}

export function itemMessages(item: ConversationItem): readonly Message[] {
  return item.kind === 'single' ? [item.message] : item.parts.map(({ message }) => message);
}

interface Part extends PartCounter {
  readonly message: Message;
  /** Shared by the parts that this station split itself. */
  readonly group: string | null;
}

function counterOf(place: 'end' | 'start', match: RegExpExecArray, around: string): PartCounter | null {
  const [, opening = '', first = '', second = '', closing = ''] = match;
  const brackets = opening + closing;
  const [index, total] = [Number(first), Number(second)];
  const body = around.trim();
  const isCounter = ['', '()', '[]'].includes(brackets) && total >= 2 && index >= 1 && index <= total;
  return isCounter && body !== '' ? { index, total, style: place + brackets, body } : null;
}

function partOf(message: Message): Part | null {
  const { origin, groupId, partIndex, partTotal, text, kind } = message;
  // A request to another device holds the whole text.
  if (origin === 'relay') return null;
  const counter = readPartCounter(text);
  if (groupId !== null && partIndex !== null && partTotal !== null && partTotal > 1) {
    const isItsOwn = counter?.index === partIndex && counter.total === partTotal;
    const body = isItsOwn ? counter.body : text.trim();
    return { message, group: groupId, index: partIndex, total: partTotal, style: 'group', body };
  }
  return counter && kind === 'message' ? { ...counter, message, group: null } : null;
}

function joins(run: readonly Part[], part: Part): boolean {
  const [first] = run;
  if (!first || run.some(({ index }) => index === part.index)) return false;
  if (first.group !== null || part.group !== null) return first.group === part.group;
  return (
    first.message.direction === part.message.direction &&
    first.message.peer === part.message.peer &&
    first.message.own === part.message.own &&
    first.total === part.total &&
    first.style === part.style &&
    part.message.createdAt - first.message.createdAt <= JOIN_WINDOW_MS &&
    run.every((other) => numberedAlike(other, part))
  );
}

/**
 * Programs number the parts of a text one after the other, counting in base 36 or in base 10. Two texts of one station
 * are told apart by that. Numbers of any other form say nothing.
 */
function numberedAlike(a: Part, b: Part): boolean {
  const [idA, idB] = [a.message.wireId, b.message.wireId];
  if (!idA || !idB || idA.length !== idB.length || !/^[0-9a-z]+$/i.test(idA + idB)) return true;
  const apart = (base: number) => {
    const range = base ** idA.length;
    const steps = Number.parseInt(idB, base) - Number.parseInt(idA, base) - (b.index - a.index);
    return steps % range === 0;
  };
  return apart(36) || (/^\d+$/.test(idA + idB) && apart(10));
}

function itemsOf(run: readonly Part[]): readonly ConversationItem[] {
  const [first] = run;
  const last = run.at(-1);
  if (!first || !last) return [];
  if (run.length === 1) return [{ kind: 'single', message: first.message }];
  const parts = [...run].sort((a, b) => a.index - b.index);
  const segments = segmentsOf(parts, first.total);
  return [
    {
      kind: 'parts',
      first: first.message,
      last: last.message,
      total: first.total,
      parts: parts.map(({ index, message }) => ({ index, message })),
      segments,
      text: segments.map((segment) => (segment.kind === 'text' ? segment.text : MISSING_MARK)).join(' '),
    },
  ];
}

function segmentsOf(parts: readonly Part[], total: number): readonly TextSegment[] {
  const segments: TextSegment[] = [];
  let text = '';
  let glue = '';
  let expected = 1;
  const closeText = () => {
    if (text !== '') segments.push({ kind: 'text', text });
    text = '';
  };
  for (const { index, body } of parts) {
    if (index > expected) {
      closeText();
      segments.push({ kind: 'missing', from: expected, to: index - 1 });
    }
    text += text === '' ? body : glue + body;
    glue = isCutInWord(body) ? '' : ' ';
    expected = index + 1;
  }
  closeText();
  if (expected <= total) segments.push({ kind: 'missing', from: expected, to: total });
  return segments;
}

function isCutInWord(body: string): boolean {
  return !/\s/.test(body) && utf8Length(body) >= UNBROKEN_BYTES;
}

import { isRecord } from '../../foundation/json';
import { isFiniteNumber, oneOf } from '../../foundation/state/stored-values';
import { DAY_MS } from '../../foundation/time/durations';

/** One line of the Morse log: an over that was heard, or a text that was sent. */
export interface CwLogLine {
  readonly id: string;
  readonly kind: 'heard' | 'sent';
  readonly text: string;
  readonly at: number;
  /** Still being read or sent. */
  readonly live: boolean;
  readonly pitchHz?: number;
  readonly wpm?: number;
  /** How much of a text went out that was stopped or failed. */
  readonly sentUpTo?: number;
  /** Of a sent line that has ended. */
  readonly result?: CwSendResult;
}

type CwSendResult = 'sent' | 'stopped' | 'failed';

const CW_LOG_DAYS = 30;
const CW_LOG_LINES = 500;

/** What the listener reports of one over while it reads it, and once more when it is over. */
interface HeardReport {
  readonly text: string;
  readonly final: boolean;
  readonly over: number;
  readonly startedAt: number;
  readonly pitchHz: number;
  readonly wpm: number;
}

export function heardLineId(start: number, over: number): string {
  return `heard-${start}-${over}`;
}

/** The log with what is known of an over now. An over of which nothing readable is left has no line. */
export function withHeard(lines: readonly CwLogLine[], start: number, heard: HeardReport): readonly CwLogLine[] {
  const id = heardLineId(start, heard.over);
  const text = heard.text.trim();
  if (text === '') return lines.filter((line) => line.id !== id);
  const line: CwLogLine = {
    id,
    kind: 'heard',
    text,
    at: heard.startedAt,
    live: !heard.final,
    ...(heard.pitchHz > 0 && { pitchHz: Math.round(heard.pitchHz) }),
    ...(heard.wpm > 0 && { wpm: Math.round(heard.wpm) }),
  };
  return lines.some((other) => other.id === id)
    ? lines.map((other) => (other.id === id ? line : other))
    : [...lines, line];
}

export function withSent(
  lines: readonly CwLogLine[],
  text: string,
  wpm: number,
  pitchHz: number,
  at: number,
): readonly CwLogLine[] {
  return [...lines, { id: `sent-${at}`, kind: 'sent', text, at, live: true, wpm, pitchHz }];
}

export function withSendFinished(
  lines: readonly CwLogLine[],
  id: string,
  finish: { readonly result: CwSendResult; readonly position: number },
): readonly CwLogLine[] {
  return lines.map((line) => {
    if (line.id !== id) return line;
    const ended = { ...line, live: false, result: finish.result };
    return finish.result === 'sent' ? ended : { ...ended, sentUpTo: Math.min(finish.position, line.text.length) };
  });
}

export function prunedLog(lines: readonly CwLogLine[], now: number): readonly CwLogLine[] {
  const oldest = now - CW_LOG_DAYS * DAY_MS;
  return lines.filter((line) => line.at >= oldest).slice(-CW_LOG_LINES);
}

/** The log as its file holds it. What was live then has ended with the process. */
export function asCwLog(stored: unknown): readonly CwLogLine[] {
  return Array.isArray(stored) ? stored.flatMap(readLine) : [];
}

function readLine(stored: unknown): readonly CwLogLine[] {
  if (!isRecord(stored)) return [];
  const { id, text, at } = stored;
  const kind = oneOf(stored.kind, ['heard', 'sent'], null);
  if (typeof id !== 'string' || typeof text !== 'string' || !isFiniteNumber(at) || kind === null) return [];
  const result = oneOf(stored.result, ['sent', 'stopped', 'failed'], 'stopped');
  return [
    {
      id,
      kind,
      text,
      at,
      live: false,
      ...(isFiniteNumber(stored.pitchHz) && { pitchHz: stored.pitchHz }),
      ...(isFiniteNumber(stored.wpm) && { wpm: stored.wpm }),
      ...(isFiniteNumber(stored.sentUpTo) && { sentUpTo: stored.sentUpTo }),
      ...(kind === 'sent' && { result }),
    },
  ];
}

/** The log to copy and share: "14:05  Heard (18 WPM, 650 Hz): CQ CQ". */
export function logAsText(
  lines: readonly CwLogLine[],
  clock: (at: number) => string,
  words: { readonly heard: string; readonly sent: string },
): string {
  return lines
    .map((line) => {
      const measures = [
        line.wpm === undefined ? null : `${line.wpm} WPM`,
        line.pitchHz === undefined ? null : `${line.pitchHz} Hz`,
      ].filter(Boolean);
      const measured = measures.length === 0 ? '' : ` (${measures.join(', ')})`;
      return `${clock(line.at)}  ${words[line.kind]}${measured}: ${line.text.slice(0, line.sentUpTo)}`;
    })
    .join('\n');
}

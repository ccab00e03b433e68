/*
 * Decides, from a line and the one before it, whether a time or a day divider belongs there.
 */
import { isSameLocalDay } from '../../foundation/locale/format-time';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { PacketLine } from '../packet-sessions/packet-session';

type Timed = Pick<PacketLine, 'at'>;

/** Whether a line shows its time: the first one of each minute does. */
export function showsTime(lines: readonly Timed[], index: number): boolean {
  return begins(lines, index, (one, other) => Math.floor(one / MINUTE_MS) === Math.floor(other / MINUTE_MS));
}

export function startsDay(lines: readonly Timed[], index: number): boolean {
  return begins(lines, index, isSameLocalDay);
}

/**
 * The first line always begins something, having none before it; an index outside the list begins
 * nothing. Neighbours 10:00:59 and 10:01:00 differ in minute.
 */
function begins(lines: readonly Timed[], index: number, isSame: (one: number, other: number) => boolean): boolean {
  const line = lines[index];
  const before = lines[index - 1];
  return line !== undefined && (before === undefined || !isSame(before.at, line.at));
}

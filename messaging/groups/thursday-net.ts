import { DAY_MS } from '../../foundation/time/durations';
import type { Message } from '../../storage';

/** The group of #APRSThursday, which runs for as long as it is Thursday in UTC. */
export const APRS_THURSDAY_GROUP = 'HOTG';
/** The bot that lists who has checked in to it. */
export const NET_LOGGER_THREAD = 'service:APRSPH';

const THURSDAY = 4;

export interface ThursdayWindow {
  readonly live: boolean;
  /** When it ends, or begins again. */
  readonly changesAt: number;
}

export function aprsThursdayWindow(time: number): ThursdayWindow {
  const midnight = Math.floor(time / DAY_MS) * DAY_MS;
  const daysUntil = (THURSDAY - new Date(time).getUTCDay() + 7) % 7;
  return { live: daysUntil === 0, changesAt: midnight + (daysUntil || 1) * DAY_MS };
}

/** The logger's word that a check-in is on the list. */
export interface LogReceipt {
  readonly date: string;
  readonly time: string;
  readonly url: string | null;
  readonly at: number;
}

export function parseLogReceipt(text: string, at: number): LogReceipt | null {
  const [, date, time, url = null] = /^Logged:\s*(\d{4})\s+(\d{3,4}Z)(?:\s+(\S+))?/i.exec(text.trim()) ?? [];
  return date && time ? { date, time: time.toUpperCase(), url, at } : null;
}

/** The newest receipt for the net that is on, or was on last. */
export function latestLogReceipt(
  messages: readonly Pick<Message, 'direction' | 'text' | 'createdAt'>[],
  now: number,
): LogReceipt | null {
  const { live, changesAt } = aprsThursdayWindow(now);
  const beganAt = changesAt - (live ? 1 : 7) * DAY_MS;
  let latest: LogReceipt | null = null;
  for (const { direction, text, createdAt } of messages) {
    const receipt = direction === 'in' ? parseLogReceipt(text, createdAt) : null;
    if (receipt && receipt.at >= beganAt && (!latest || receipt.at > latest.at)) latest = receipt;
  }
  return latest;
}

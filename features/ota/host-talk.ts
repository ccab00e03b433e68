/*
 * Works out from the stored messages what has been said with the bot about one host: the newest
 * INFO question and its answers, the last call, the last blast and its outcome, and the blasts
 * received. All of it is derived anew from the list and the given time, so nothing is remembered
 * between calls. The messages have to come oldest first, because the searches take the last match
 * for the newest.
 */
import type { Message } from '../../storage';
import {
  type OtaHostInfo,
  parseChaseRefusal,
  parseHostInfo,
  parseNowChasing,
  parseOwnCall,
  parseOwnOpInfo,
  parsePositionRequest,
  parseRelay,
} from './bot-replies';
import {
  blastOutcome,
  extractBlasts,
  type OtaBlastOutcome,
  type OtaReceivedBlast,
  parseBlast,
  parseBlastReceipt,
  parseBlastRefusal,
} from './broadcasts';
import { sameStation } from './calls';

/** What the conversation with the bot tells about one host, beside the chase itself. */
export interface HostTalk {
  readonly lastInfo: Message | null;
  /** What came back to it, oldest first. */
  readonly infoReplies: readonly Message[];
  readonly botInfo: { readonly info: OtaHostInfo; readonly at: number } | null;
  readonly lastCall: Message | null;
  readonly lastBlast: Message | null;
  readonly blastResult: OtaBlastOutcome | null;
  readonly blasts: readonly OtaReceivedBlast[];
}

/** Longer than an op can last. */
const LOOK_BACK_MS = 7_200_000;
/**
 * Five minutes, both ends included: asked at 1,000,000, an answer counts up to 1,300,000.
 */
const INFO_ANSWER_MS = 300_000;
const MOST_REPLIES = 6;

export function hostTalk(messages: readonly Message[], host: string, now: number): HostTalk {
  const since = now - LOOK_BACK_MS;
  const sent = messages.filter(({ direction, createdAt }) => direction === 'out' && createdAt >= since);
  const lastInfo = sent.findLast(({ text }) => asksAbout(text, host)) ?? null;
  // Without a question there is no moment to count answers from, so the list stays empty and
  // `botInfo` becomes null.
  const infoReplies = lastInfo ? repliesTo(lastInfo, messages, host) : [];
  const lastBlast = sent.findLast(({ text }) => blasts(text, host)) ?? null;
  return {
    lastInfo,
    infoReplies,
    botInfo: newestInfo(infoReplies),
    lastCall: sent.findLast(({ text }) => sameStation(parseOwnCall(text)?.callsign ?? '', host)) ?? null,
    lastBlast,
    blastResult: lastBlast && blastOutcome(messages, lastBlast),
    blasts: extractBlasts(messages, { since, op: host }),
  };
}

function asksAbout(text: string, host: string): boolean {
  // `INFO! N0CALL` yields `N0CALL`. A bare `INFO` doesn't match and is compared as empty text.
  const [, asked = ''] = /^INFO!?\s+(\S+)/i.exec(text.trim()) ?? [];
  return sameStation(asked, host);
}

function blasts(text: string, host: string): boolean {
  const [word = '', to = ''] = text.trim().split(/\s+/);
  return word.toUpperCase() === 'BLAST' && sameStation(to.replace(/^@/, ''), host);
}

function repliesTo(question: Message, messages: readonly Message[], host: string): readonly Message[] {
  const { createdAt: askedAt } = question;
  // The cut keeps the first six replies after the question, not the latest six.
  return messages
    .filter(({ direction, createdAt }) => direction === 'in' && createdAt >= askedAt)
    .filter(({ text, createdAt }) => createdAt <= askedAt + INFO_ANSWER_MS && !isAboutElse(text, host))
    .slice(0, MOST_REPLIES);
}

/** Other news that the bot may send in between. */
function isAboutElse(text: string, host: string): boolean {
  const info = parseHostInfo(text);
  // Info about this host goes on to the readers below, and a match there still drops it.
  if (info && !sameStation(info.callsign, host)) return true;
  const readers = [
    parseBlast,
    parseBlastReceipt,
    parseBlastRefusal,
    parseRelay,
    parseNowChasing,
    parsePositionRequest,
    parseOwnOpInfo,
    parseChaseRefusal,
  ];
  return readers.some((read) => read(text) !== null);
}

function newestInfo(replies: readonly Message[]): HostTalk['botInfo'] {
  // Goes backwards so that a later report wins over an earlier one.
  for (const { text, createdAt: at } of replies.toReversed()) {
    const info = parseHostInfo(text);
    if (info) return { info, at };
  }
  return null;
}

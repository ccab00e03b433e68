/*
 * Gathers what the station last asked about or sent to one host, and what came back. hostTalk
 * narrows the messages to the last two hours, finds the newest command of each kind and lets
 * repliesTo pick the answers to the last question. Nothing is sorted here, so the messages have to
 * come in oldest first.
 */
import type { Message } from '../../../storage';
import type { OtaInfo } from './bot-replies';
import { blastOutcome, blastsOn, type OtaBlastOutcome, type OtaReceivedBlast } from './broadcasts';
import { sameStation } from './calls';
import { isBetween, isInbound, type Line, lastOnAirAt, lineOf, linesOf } from './thread-lines';

/** What the conversation with the bot tells about one host, beside the chase itself. */
export interface HostTalk {
  readonly lastInfo: Message | null;
  /** What came back to it, oldest first. */
  readonly infoReplies: readonly Message[];
  readonly botInfo: { readonly info: OtaInfo; readonly at: number } | null;
  readonly lastCall: Message | null;
  readonly lastBlast: Message | null;
  readonly blastResult: OtaBlastOutcome | null;
  readonly blasts: readonly OtaReceivedBlast[];
}

/** Longer than an op can last. */
const LOOK_BACK_MS = 7_200_000;
const INFO_ANSWER_MS = 300_000;
/**
 * Counted from the oldest after other news has been dropped, so an INFO reply beyond the sixth
 * doesn't reach botInfo either.
 */
const MOST_REPLIES = 6;

export function hostTalk(messages: readonly Message[], host: string, now: number): HostTalk {
  const since = now - LOOK_BACK_MS;
  const recent = messages.filter(({ createdAt }) => createdAt >= since);
  const lastSent = (kind: 'ask-info' | 'call' | 'own-blast') =>
    linesOf(recent, kind).findLast(({ line }) => sameStation(line.callsign ?? '', host))?.message ?? null;
  const lastInfo = lastSent('ask-info');
  const infoReplies = lastInfo ? repliesTo(lastInfo, messages, host) : [];
  const told = linesOf(infoReplies, 'info').at(-1);
  const lastBlast = lastSent('own-blast');
  return {
    lastInfo,
    infoReplies,
    botInfo: told ? { info: told.line, at: told.message.createdAt } : null,
    lastCall: lastSent('call'),
    lastBlast,
    blastResult: lastBlast && blastOutcome(messages, lastBlast),
    blasts: blastsOn(host, recent),
  };
}

function repliesTo(question: Message, messages: readonly Message[], host: string): readonly Message[] {
  // Sending the question again moves the end of the wait but not its start, so answers to the
  // first sending still count.
  const until = lastOnAirAt(question) + INFO_ANSWER_MS;
  return messages
    .filter((message) => isInbound(message) && isBetween(message, question.createdAt, until))
    .filter((message) => !isAboutElse(lineOf(message), host))
    .slice(0, MOST_REPLIES);
}

/** Other news that the bot may send in between. */
function isAboutElse(line: Line, host: string): boolean {
  switch (line.kind) {
    case 'blast':
    case 'blast-sent':
    case 'blast-refused':
    case 'relay':
    case 'now-chasing':
    case 'position-request':
    case 'not-on-air':
    case 'no-beacon':
    case 'host-refused':
    case 'qsl-refused':
    case 'no-chase':
      return true;
    case 'info':
    case 'on-air':
    case 'complete':
      // A summary such as 'Op complete: 1 QSO' names nobody, so it can't be taken for news of this
      // host.
      return line.callsign === null || !sameStation(line.callsign, host);
    // Text of no listed kind is kept, which is how 'Try again later' gets among the replies.
    default:
      return false;
  }
}

import { looksLikeCallsign, sanitizeMessageText, splitMessageText } from '../../core';
import type { DeliveryState, Message } from '../../storage';
import { LAPSE_MS, readReply } from './bot-replies';
import { senderName } from './mailbox/read-mail';

/** Mail that takes several messages to the Winlink bot, each sent when the one before has been taken. */
export interface WinlinkJob {
  /** Its kind and when it began. */
  readonly id: string;
  readonly kind: 'short' | 'message' | 'reply' | 'accept-list';
  /** As the user wrote it. */
  readonly to: string;
  readonly steps: readonly JobStep[];
  readonly index: number;
  /** When the current step was sent, as the conversation has it; null until then. */
  readonly sentAt: number | null;
  /** "login" while the bot wants to know the user first. */
  readonly status: 'running' | 'login' | 'done' | 'failed';
  readonly failure: JobFailure | null;
  /** How often it began anew after a login. */
  readonly restarts: number;
  readonly startedAt: number;
}

interface JobStep {
  readonly text: string;
  /** Whether the bot has to open a message, to acknowledge a line, or to send the whole off. */
  readonly until: 'opened' | 'acked' | 'sent';
}

type JobFailure =
  | { readonly kind: 'stopped' | 'undelivered' | 'timeout' }
  /** In the bot's words. */
  | { readonly kind: 'refused'; readonly line: string };

const STEP_TIMEOUT_MS = 300_000;
/** Somebody who asks for logins in the name of Winlink would have the mail begin again and again. */
const MOST_RESTARTS = 3;
const FINISH = '/EX';

// The list of those whose mail from the internet Winlink lets through is changed by mail to Winlink itself.
export const ACCEPT_LIST_ADDRESS = 'SYSTEM@winlink.org';
export const ACCEPT_LIST_SUBJECT = 'ACCEPTLIST';
const ACCEPT_LIST_WORDS = { list: 'LIST:', accept: 'ACCEPT:', reject: 'REJECT:', delete: 'DELETE:' } as const;
export type AcceptListAction = keyof typeof ACCEPT_LIST_WORDS;

export function isRunning(job: WinlinkJob | null): job is WinlinkJob {
  return job?.status === 'running' || job?.status === 'login';
}

/** How the text of a mail goes on the air. */
export function bodyLines(body: string): readonly string[] {
  const lines = body.split(/\r?\n/).flatMap((line) => splitMessageText(line, { counters: false }));
  // These words alone are commands to the bot, also in the middle of a message. "SP" and more drops the message and
  // begins another one; such a line may be full, so its blank makes room for the point.
  return lines.map((line) => line.replace(/^(?:\/EX|SP|P)$/i, '$&.').replace(/^(SP)\s/i, '$1.'));
}

/** The command says who gets the message and what it is about. */
export function messageJob(command: string, to: string, body: string, startedAt: number): WinlinkJob {
  return newJob('message', to, withLines(command, bodyLines(body)), startedAt);
}

export function replyJob(command: string, to: string, body: string, startedAt: number): WinlinkJob {
  return newJob('reply', to, withLines(command, bodyLines(body)), startedAt);
}

/** The command holds the whole message. */
export function shortJob(command: string, to: string, startedAt: number): WinlinkJob {
  return newJob('short', to, [{ text: command, until: 'sent' }], startedAt);
}

export function acceptListJob(command: string, action: AcceptListAction, value: string, startedAt: number): WinlinkJob {
  const word = ACCEPT_LIST_WORDS[action];
  const line = action === 'list' ? word : `${word} ${sanitizeMessageText(value).trim()}`;
  return newJob('accept-list', ACCEPT_LIST_ADDRESS, withLines(command, [line]), startedAt);
}

function newJob(kind: WinlinkJob['kind'], to: string, steps: readonly JobStep[], startedAt: number): WinlinkJob {
  const id = `${kind}:${startedAt}`;
  return { id, kind, to, steps, index: 0, sentAt: null, status: 'running', failure: null, restarts: 0, startedAt };
}

function withLines(command: string, lines: readonly string[]): readonly JobStep[] {
  return [
    { text: command, until: 'opened' },
    ...lines.map((text) => ({ text, until: 'acked' }) as const),
    { text: FINISH, until: 'sent' },
  ];
}

interface AdvancedJob {
  /** The same record while nothing has changed. */
  readonly job: WinlinkJob;
  /** What is to be sent now. */
  readonly send: string | null;
}

/** Where a job stands after what the conversation with the bot says by now, and after waiting for so long. */
export function advanceJob(job: WinlinkJob, messages: readonly Message[], waitedMs: number): AdvancedJob {
  const step = job.steps[job.index];
  if (!isRunning(job)) return { job, send: null };
  if (!step) return { job: { ...job, status: 'done' }, send: null };
  const { sentAt } = job;
  if (sentAt === null) return { job, send: step.text };

  const since = messages.filter(({ createdAt }) => createdAt >= sentAt).sort((a, b) => a.createdAt - b.createdAt);
  let current = job;
  for (const { direction, text } of since) {
    if (direction !== 'in') continue;
    const next = afterReply(current, step, text.trim(), messages);
    if (next.status === 'login') current = next;
    else if (next !== current) return { job: next, send: null };
  }
  if (current.status === 'login') {
    const isOver = waitedMs > STEP_TIMEOUT_MS && isLoginAnswered(since);
    return { job: isOver ? failedJob(current, { kind: 'timeout' }) : current, send: null };
  }

  const sent = since.find(({ direction, text }) => direction === 'out' && text.trim() === step.text.trim());
  if (step.until === 'acked' && sent?.state === 'acked') return { job: nextStep(current), send: null };
  const isUndelivered = sent?.state === 'failed' || sent?.state === 'rejected';
  if (step.until === 'acked' && isUndelivered) return { job: failedJob(current, { kind: 'undelivered' }), send: null };
  if (waitedMs > STEP_TIMEOUT_MS) return { job: failedJob(current, { kind: 'timeout' }), send: null };
  return { job: current, send: null };
}

/** Whether Winlink has the answer to its login check and nothing has come of it. */
function isLoginAnswered(since: readonly Message[]): boolean {
  const isCheck = ({ direction, text }: Message) => direction === 'in' && readReply(text.trim()).kind === 'challenge';
  const place = since.findLastIndex(({ direction }) => direction === 'out');
  const answer = since.slice(0, place).some(isCheck) ? since[place] : undefined;
  return answer?.state === 'acked' && since.slice(place + 1).every(isCheck);
}

function afterReply(job: WinlinkJob, step: JobStep, line: string, messages: readonly Message[]): WinlinkJob {
  const reply = readReply(line);
  if (reply.kind === 'challenge') {
    if (job.status === 'login') return job;
    return job.restarts < MOST_RESTARTS ? { ...job, status: 'login' } : failedJob(job, { kind: 'refused', line });
  }
  if (job.status === 'login') {
    // The bot has kept nothing of what came before.
    if (reply.kind !== 'hello') return job;
    return { ...job, status: 'running', index: 0, sentAt: null, restarts: job.restarts + 1 };
  }
  switch (reply.kind) {
    case 'refused':
    // The check itself got lost, and Winlink took this for an answer. Each further try would be one, until it locks.
    case 'wrong-answer':
    case 'no-account':
    case 'locked':
      return failedJob(job, { kind: 'refused', line });
    case 'opened': {
      if (step.until !== 'opened') return job;
      // Winlink may have made a new list meanwhile, in which the number means somebody else's mail.
      const isForAnother = job.kind === 'reply' && !isRecipient(job.to, reply.to);
      const earlier = earlierMail(reply.to, job, messages);
      if (isForAnother || earlier === 'open') return failedJob(job, { kind: 'refused', line });
      return earlier === 'sent' ? job : nextStep(job);
    }
    case 'sent':
      if (step.until !== 'sent' || earlierMail(reply.to, job, messages)) return job;
      return { ...nextStep(job), status: 'done' };
    default:
      return job;
  }
}

/**
 * The earlier mail to somebody else that Winlink speaks of, late or once more. While that one is open, the lines of this
 * mail would go to its recipient.
 */
function earlierMail(to: string, { to: recipient, startedAt }: WinlinkJob, messages: readonly Message[]) {
  if (isRecipient(recipient, to)) return null;
  const name = mailbox(to);
  const earlier = messages.filter(({ createdAt }) => createdAt < startedAt && startedAt - createdAt < LAPSE_MS);
  const last = earlier.findLast(({ direction, text }) => {
    if (direction === 'out') return mailbox(/^(?:SP|SMS) (\S+)/i.exec(text)?.[1] ?? '') === name;
    const reply = readReply(text.trim());
    return reply.kind === 'sent' && mailbox(reply.to) === name;
  });
  if (last?.direction === 'out') return 'open';
  // Winlink may know this recipient by a short name, which stands for the same address.
  const isShortName = !recipient.includes('@') && !looksLikeCallsign(recipient);
  return last && !isShortName ? 'sent' : null;
}

/** Whether Winlink speaks of this recipient. The end of a very long address comes in a message of its own. */
function isRecipient(recipient: string, to: string): boolean {
  const [wanted, name] = [mailbox(recipient), mailbox(to)];
  return name === wanted || (name.includes('@') && wanted.startsWith(name));
}

/** An address however it is written: "SMTP:" marks those on the internet, and callsigns do without their domain. */
function mailbox(address: string): string {
  return senderName(address)
    .replace(/@winlink\.org$/i, '')
    .toUpperCase();
}

function nextStep(job: WinlinkJob): WinlinkJob {
  return { ...job, index: job.index + 1, sentAt: null };
}

export function failedJob(job: WinlinkJob, failure: JobFailure): WinlinkJob {
  return { ...job, status: 'failed', failure };
}

export function jobSent(job: WinlinkJob, sentAt: number): WinlinkJob {
  return { ...job, sentAt };
}

/** How far the mail of a job has come. */
export function jobDeliveryState(job: WinlinkJob, messages: readonly Message[]): DeliveryState {
  if (job.status === 'done') return 'acked';
  if (job.status === 'failed') return 'failed';
  const isOnItsWay = messages.some(
    ({ direction, createdAt, state }) => direction === 'out' && createdAt >= job.startedAt && state !== 'queued',
  );
  return isOnItsWay ? 'transmitted' : 'queued';
}

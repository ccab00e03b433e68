import { truncateUtf8 } from '../../core';
import type { Message } from '../../storage';

/** E-mail is stored as one text, whose first line is the subject. */
interface EmailText {
  readonly subject: string;
  readonly body: string;
}

/** Winlink takes no longer ones. */
const SUBJECT_MAX = 30;
/** What the longest address leaves of the message that opens a mail. */
const SUBJECT_BYTES = 33;

export function emailText(subject: string, body: string): string {
  return `${subject.trim()}\n${body.trim()}`;
}

export function splitEmailText(text: string): EmailText {
  const end = text.indexOf('\n');
  if (end < 0) return { subject: '', body: text };
  return { subject: text.slice(0, end).trim(), body: text.slice(end + 1).trim() };
}

/** One line for lists. */
export function emailPreview(subject: string, body: string): string {
  const line = body.trim().replace(/\s+/g, ' ');
  return subject.trim() === '' ? line : `${subject.trim()} · ${line}`;
}

export function replySubject(subject: string): string {
  const trimmed = subject.trim();
  const reply = /^re:/i.test(trimmed) ? trimmed : `Re: ${trimmed}`;
  return truncateUtf8(reply.slice(0, SUBJECT_MAX), SUBJECT_BYTES).trim();
}

/** What a conversation by e-mail was about last; null where no mail says. */
export function threadSubject(messages: readonly Message[]): string | null {
  for (const { text } of [...messages].reverse()) {
    const { subject } = splitEmailText(text);
    if (subject !== '') return subject;
  }
  return null;
}

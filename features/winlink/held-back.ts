import type { SentCommand } from './winlink-state';

const RESEND_WITHIN_MS = 600_000;
/** What sends a mail, or begins one. */
const MAIL_COMMAND = /^(?:SMS|SP|Y\s*[0-9])\b/i;

/**
 * Whether the station itself sends a command again that the login check held back. One of long ago is left to the user,
 * and so is mail: it may have been stopped since, or a restart has ended its job.
 */
export function isSentAgain({ text, at }: SentCommand, loginAt: number): boolean {
  return loginAt - at <= RESEND_WITHIN_MS && !MAIL_COMMAND.test(text);
}

import type { SentCommand } from '../winlink-state';

const RESEND_WITHIN_MS = 600_000;

/**
 * Whether the station itself sends a command again that the login check held back. One of long ago is left to the user,
 * and so is a line of a mail that was stopped, or that a restart has ended.
 */
export function isSentAgain({ at }: SentCommand, loginAt: number, idleSince: number): boolean {
  return loginAt - at <= RESEND_WITHIN_MS && at >= idleSince;
}

import { HOUR_MS } from '../../../foundation/time/durations';
import { LAPSE_MS } from '../bot-replies';
import type { LoginChallenge, SentCommand, WinlinkLogin } from '../winlink-state';

/** Winlink greets whoever has answered well. When nothing comes for so long, the greeting got lost. */
const GREETING_MS = 300_000;

/** Follows the login through the conversation with the bot. */
export class LoginTalk {
  private login: WinlinkLogin = { kind: 'unknown' };
  private challengeSeenAt = 0;
  /** The check that Winlink let the station in after. */
  private passedCheck: string | null = null;

  /** The station has said something. Answers whether Winlink takes it for the answer to its check, and for nothing else. */
  said(at: number, isAcked: boolean): boolean {
    const { login } = this;
    if (login.kind === 'challenged' && this.isAsked(login, at)) {
      this.login = { ...login, answeredAt: at, hasAnswer: login.hasAnswer || isAcked };
      return true;
    }
    if (login.kind === 'challenged') this.login = { kind: 'unknown' };
    if (login.kind === 'in') this.login = { ...login, resend: null };
    return false;
  }

  /** Winlink draws new digits for each check. The same ones during a login are a copy that was long on its way. */
  hasPassed(digits: string, at: number): boolean {
    return this.login.kind === 'in' && at < this.login.until && digits === this.passedCheck;
  }

  /** Answers false when the bot says its last check again, since it has missed the answer. */
  challenged(challenge: string, at: number, blocked: SentCommand | null): boolean {
    const { login } = this;
    const isRepeated =
      login.kind === 'challenged' && login.challenge === challenge && at - this.challengeSeenAt < LAPSE_MS;
    this.challengeSeenAt = at;
    if (isRepeated) return false;
    this.login = {
      kind: 'challenged',
      challenge,
      positions: [...challenge].map(Number),
      at,
      attemptsRemaining: null,
      answeredAt: null,
      hasAnswer: false,
      blocked,
    };
    return true;
  }

  /** The answer was wrong. Answers false when no check is known that it was for. */
  refused(attemptsRemaining: number, at: number): boolean {
    if (this.login.kind !== 'challenged') return false;
    this.challengeSeenAt = at;
    this.login = { ...this.login, attemptsRemaining, answeredAt: null, hasAnswer: false };
    return true;
  }

  greeted(hours: number, at: number, line: string): void {
    const resend = this.login.kind === 'challenged' ? this.login.blocked : null;
    if (this.login.kind === 'challenged') this.passedCheck = this.login.challenge;
    this.login = { kind: 'in', at, until: at + hours * HOUR_MS, line, resend };
  }

  locked(hours: number, at: number, line: string): void {
    this.login = { kind: 'locked', at, until: at + hours * HOUR_MS, line };
  }

  ended(login: Extract<WinlinkLogin, { readonly kind: 'no-account' | 'out' }>): void {
    this.login = login;
  }

  standAt(now: number): WinlinkLogin {
    const { login } = this;
    switch (login.kind) {
      case 'in':
        return login.until <= now ? { kind: 'expired', at: login.at, until: login.until } : login;
      case 'locked':
        return login.until <= now ? { kind: 'unknown' } : login;
      case 'challenged':
        return this.isAsked(login, now) ? login : { kind: 'unknown' };
      default:
        return login;
    }
  }

  /** Whether Winlink takes the next text for an answer to its check, or is still looking at one. */
  private isAsked({ answeredAt, hasAnswer }: LoginChallenge, now: number): boolean {
    const lapse = hasAnswer ? GREETING_MS : LAPSE_MS;
    return now - Math.max(this.challengeSeenAt, answeredAt ?? 0) < lapse;
  }
}

import type { AccountFailure } from '../../../engine/features/cloud';
import { trackAccountCreated, trackAccountSignedIn } from '../../../foundation/reports/analytics';
import type { SignInResult } from '../account/account-answers';
import { type AccountNote, errorNote } from '../account/account-note';
import { type AccountPhase, type SignInMethod, type SignInWay, signInProblem } from '../account/account-rules';

/** Where a step of signing in leads. */
export interface SignInOutcome {
  /** Null when the screen stays as it is. */
  readonly phase: AccountPhase | null;
  readonly note: AccountNote | null;
}

interface SignInContext {
  /** How the sign-in began. */
  readonly method: SignInMethod;
  /** It completes a new account. */
  readonly created: boolean;
  /** Given where somebody who hasn't confirmed their address yet can go on with its code. */
  readonly email?: string;
}

export function signInOutcome(
  answer: SignInResult | AccountFailure,
  way: SignInWay,
  { method, created, email }: SignInContext,
): SignInOutcome {
  switch (answer.status) {
    case 'signed-in':
      if (created) trackAccountCreated();
      else trackAccountSignedIn(method);
      return { phase: { kind: 'signed-in', account: answer.account, recentAuth: true }, note: null };
    case 'totp-required':
      return { phase: { kind: 'totp', challenge: answer.challenge, method, created }, note: null };
    case 'error':
      return { phase: null, note: errorNote(answer.message) };
    default: {
      const confirms = answer.status === 'unverified' && email !== undefined;
      return {
        phase: confirms ? { kind: 'check-email', email, flow: 'signup' } : null,
        note: errorNote(signInProblem(answer.status, way)),
      };
    }
  }
}

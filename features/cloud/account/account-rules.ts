import type { Account, AccountAnswer, AccountDevice } from '../../../engine/features/cloud';
import { computerOsName } from '../../../foundation/desktop';
import { t } from '../../../foundation/locale/language';
import type { MessageKey } from '../../../i18n/catalog';
import type { SignInRefusal } from './account-answers';

// What the screens of the account have in common: checks of what is typed, and what they show next.

const PASSWORD_MIN_LENGTH = 10;
const PASSWORD_MAX_LENGTH = 200;
const NEW_ACCOUNT_MS = 1_800_000;

/** What the account screen shows. */
export type AccountPhase =
  | { readonly kind: 'loading' }
  | { readonly kind: 'unavailable'; readonly message: string }
  | { readonly kind: 'signed-out' }
  | { readonly kind: 'check-email'; readonly email: string; readonly flow: 'signup' | 'link' }
  | TotpPhase
  | { readonly kind: 'signed-in'; readonly account: Account; readonly recentAuth: boolean };

/** The second step of a sign-in: how the first one was made, and whether it completes a new account. */
export interface TotpPhase {
  readonly kind: 'totp';
  readonly challenge: string;
  readonly method: SignInMethod;
  readonly created: boolean;
}

export type SignInMethod = 'password' | 'link';

/** What a step of signing in was made with. */
export type SignInWay = 'password' | 'code' | 'link' | 'totp';

/** What opens from an e-mailed link; "code" for whoever can only type the code. */
export type LinkTarget = 'app' | 'app-dev' | 'web' | 'code';

/** Null for an address that may be one, else what is wrong with it. */
export function emailProblem(text: string): string | null {
  const email = text.trim();
  if (email === '') return t('account.problem.emailEmpty');
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? null : t('account.problem.email');
}

export function passwordProblem(password: string): string | null {
  if (password.length < PASSWORD_MIN_LENGTH) return t('account.problem.passwordShort', { count: PASSWORD_MIN_LENGTH });
  if (password.length > PASSWORD_MAX_LENGTH) return t('account.problem.passwordLong', { count: PASSWORD_MAX_LENGTH });
  return null;
}

/** A code as the back-end knows it. People type those of six digits in groups; hyphens belong to recovery codes only. */
export function normalizeCode(text: string): string {
  const typed = text.replace(/\s+/g, '');
  const digits = typed.replaceAll('-', '');
  return /^[0-9]+$/.test(digits) ? digits : typed.toLowerCase();
}

export function linkTarget(
  platform: string,
  schemes: string | readonly string[] | undefined,
  prefersCode = false,
): LinkTarget {
  if (platform === 'web') return prefersCode ? 'code' : 'web';
  return [schemes ?? []].flat().includes('quilvane-dev') ? 'app-dev' : 'app';
}

/** A sign-in that is under way isn't lost to an answer that knows nothing of it yet. */
export function phaseAfterLoad(phase: AccountPhase, answer: AccountAnswer): AccountPhase {
  if (answer.status === 'signed-in') {
    return { kind: 'signed-in', account: answer.account, recentAuth: answer.recentAuth };
  }
  if (phase.kind === 'check-email' || phase.kind === 'totp') return phase;
  return answer.status === 'error' ? { kind: 'unavailable', message: answer.message } : { kind: 'signed-out' };
}

const INVALID = {
  password: 'account.result.invalidPassword',
  totp: 'account.result.invalidTotp',
  link: 'account.result.invalidLink',
  code: 'account.result.invalidCode',
} as const satisfies Record<SignInWay, MessageKey>;

const REFUSED: ReadonlyMap<string, MessageKey> = new Map([
  ['expired', 'account.result.expired'],
  ['unverified', 'account.result.unverified'],
  ['locked', 'account.result.locked'],
]);

/** Why a step of signing in failed; null for a status that is no refusal. */
export function signInProblem(status: SignInRefusal, way: SignInWay): string;
export function signInProblem(status: string, way: SignInWay): string | null;
export function signInProblem(status: string, way: SignInWay): string | null {
  const key = status === 'invalid' ? INVALID[way] : REFUSED.get(status);
  return key ? t(key) : null;
}

export function looksNewlyCreated({ createdAt }: Pick<Account, 'createdAt'>, now: number): boolean {
  // Comparing with a time that is none is false.
  return now - Date.parse(createdAt) < NEW_ACCOUNT_MS;
}

const PLATFORMS = new Map([
  ['android', 'Android'],
  ['ios', 'iOS'],
  ['web', 'Web'],
]);

/** What the user's other devices call one: by its name, or by what it runs on. */
export function deviceLabelFor(name: string | null, platform: string, appVersion: string | null): string | null {
  const given = name?.trim();
  if (given) return given;
  const system = platform.trim().toLowerCase();
  const word = PLATFORMS.get(system) ?? computerOsName(system);
  const version = appVersion?.trim();
  return word && version ? `${word} · ${version}` : (word ?? null);
}

export function accountDeviceLabel({ name, platform, appVersion }: AccountDevice): string | null {
  return deviceLabelFor(name, platform, appVersion);
}

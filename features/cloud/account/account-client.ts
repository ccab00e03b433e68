/*
 * Gives the screens one typed method for each account action and turns whatever goes wrong into an
 * answer of status "error" with a translated message. The methods tidy what was typed, then go
 * through a shared poster that logs the outcome; loading skips the log. Below that, one function
 * fetches the install's headers, asks the back-end, sorts out HTTP failures and hands the body to
 * the reader for that action. A reader's null becomes an error too, so callers look at the status
 * and need no try.
 */
import type { AccountAnswer, AccountDevice, AccountFailure } from '../../../engine/features/cloud';
import { isRecord } from '../../../foundation/json';
import { t } from '../../../foundation/locale/language';
import { askBackEnd, BackEndTimeout, type InstallAuth } from '../../../foundation/remote/back-end';
import {
  type RecoveryCodes,
  readAccountState,
  readRecoveryCodes,
  readRenamedDevice,
  readSignInResult,
  readStatus,
  readTwoFactorSetup,
  type SignInResult,
  type TwoFactorSetup,
} from './account-answers';
import { type LinkTarget, normalizeCode } from './account-rules';

const ACCOUNT_TIMEOUT_MS = 15_000;

/**
 * Shorthand for the calls whose answer is a status word and nothing more.
 */
type Answered<Status extends string> = Promise<{ readonly status: Status } | AccountFailure>;

/**
 * The account, as the back-end keeps it. Signing in or out changes which account this install belongs to; there is no
 * other token than the install's own. Nothing here ever fails otherwise than by its answer.
 */
export interface AccountClient {
  load(): Promise<AccountAnswer>;
  /** The e-mail that this sends has a link, made for `link`, and a code. */
  signUp(email: string, password: string, link: LinkTarget): Answered<'sent'>;
  sendLink(email: string, link: LinkTarget): Answered<'sent'>;
  /** With the token of an e-mailed link. */
  verifyToken(token: string): Promise<SignInResult | AccountFailure>;
  /**
   * Needs the address too, unlike the token of a link, which is sent alone.
   */
  verifyCode(email: string, code: string): Promise<SignInResult | AccountFailure>;
  signIn(email: string, password: string): Promise<SignInResult | AccountFailure>;
  /** The second step, with the challenge that the first one was answered with. */
  signInTotp(challenge: string, code: string): Promise<SignInResult | AccountFailure>;
  signOut(everywhere: boolean): Answered<'signed-out'>;
  /** Confirms once more who is there, for changes to what protects the account. */
  reauth(password: string, code?: string): Answered<'ok' | 'invalid' | 'totp-required' | 'locked'>;
  /**
   * The current password is left out of the request if it isn't given.
   */
  setPassword(password: string, current?: string): Answered<'ok' | 'invalid' | 'reauth-required'>;
  setupTwoFactor(): Promise<TwoFactorSetup | AccountFailure>;
  enableTwoFactor(code: string): Promise<RecoveryCodes | AccountFailure>;
  disableTwoFactor(code: string): Answered<'ok' | 'invalid' | 'reauth-required'>;
  newRecoveryCodes(code: string): Promise<RecoveryCodes | AccountFailure>;
  deleteAccount(code?: string): Answered<'deleted' | 'reauth-required' | 'invalid' | 'staff'>;
  /**
   * A null name is sent on as null.
   */
  renameDevice(
    id: string,
    name: string | null,
  ): Promise<{ readonly status: 'ok'; readonly device: AccountDevice } | AccountFailure>;
  removeDevice(id: string): Answered<'ok' | 'this-device'>;
}

interface AccountClientOptions {
  readonly baseUrl: string;
  readonly auth: InstallAuth;
  /** Told in one line how each call ended, for the log. */
  readonly note?: (line: string) => void;
  /**
   * In milliseconds for one request; 15,000 if left out.
   */
  readonly timeoutMs?: number;
}

export function createAccountClient(options: AccountClientOptions): AccountClient {
  // The note is split off because ask takes the remaining options and knows nothing of logging.
  const { note, ...calls } = options;

  /** The label stands for the path in the log, where ids have no business. */
  async function post<Answer extends { readonly status: string }>(
    path: string,
    json: unknown,
    read: (body: unknown) => Answer | null,
    label = path,
  ): Promise<Answer | AccountFailure> {
    const answer = await ask(calls, path, json, read);
    // A message marks a failure, as the answers read by the account readers have no such field. A
    // line reads "/signin: signed-in" or "/signin: failed (…)".
    note?.(`${label}: ${'message' in answer ? `failed (${answer.message})` : answer.status}`);
    return answer;
  }

  return {
    // Bypasses post, so loading writes no line to the log, and passes no JSON, where the actions
    // send at least an empty object.
    load: () => ask(calls, '/', undefined, readAccountState),
    signUp: (email, password, link) => post('/signup', { email: email.trim(), password, link }, readStatus('sent')),
    sendLink: (email, link) => post('/link', { email: email.trim(), link }, readStatus('sent')),
    // Both ways of verifying share one path; the label tells them apart in the log.
    verifyToken: (token) => post('/link/verify', { token }, readSignInResult, '/link/verify (link)'),
    verifyCode: (email, code) =>
      post('/link/verify', { email: email.trim(), code: normalizeCode(code) }, readSignInResult, '/link/verify (code)'),
    signIn: (email, password) => post('/signin', { email: email.trim(), password }, readSignInResult),
    signInTotp: (challenge, code) => post('/signin/totp', { challenge, code: normalizeCode(code) }, readSignInResult),
    signOut: (everywhere) => post('/signout', { everywhere }, readStatus('signed-out')),
    reauth: (password, code) =>
      post('/reauth', { password, ...givenCode(code) }, readStatus('ok', 'invalid', 'totp-required', 'locked')),
    // Passwords go out exactly as typed, because blanks at the ends may belong to them.
    setPassword: (password, current) =>
      post(
        '/password',
        { password, ...(current !== undefined && { current }) },
        readStatus('ok', 'invalid', 'reauth-required'),
      ),
    setupTwoFactor: () => post('/2fa/setup', {}, readTwoFactorSetup),
    enableTwoFactor: (code) => post('/2fa/enable', { code: normalizeCode(code) }, readRecoveryCodes),
    disableTwoFactor: (code) =>
      post('/2fa/disable', { code: normalizeCode(code) }, readStatus('ok', 'invalid', 'reauth-required')),
    newRecoveryCodes: (code) => post('/2fa/recovery-codes', { code: normalizeCode(code) }, readRecoveryCodes),
    deleteAccount: (code) =>
      post('/delete', givenCode(code), readStatus('deleted', 'reauth-required', 'invalid', 'staff')),
    // The id is encoded so that a slash or question mark in it can't change the path, and the
    // label keeps it out of the log.
    renameDevice: (id, name) =>
      post(`/devices/${encodeURIComponent(id)}/name`, { name }, readRenamedDevice, '/devices/name'),
    removeDevice: (id) =>
      post(`/devices/${encodeURIComponent(id)}/remove`, {}, readStatus('ok', 'this-device'), '/devices/remove'),
  };
}

/**
 * A missing or blank code gives an empty object, so that the back-end sees no code instead of an
 * empty one. " 123 456" gives the code 123456.
 */
function givenCode(code = ''): { readonly code?: string } {
  return code.trim() === '' ? {} : { code: normalizeCode(code) };
}

async function ask<Answer>(
  { baseUrl, auth, timeoutMs = ACCOUNT_TIMEOUT_MS }: Omit<AccountClientOptions, 'note'>,
  path: string,
  json: unknown,
  read: (body: unknown) => Answer | null,
): Promise<Answer | AccountFailure> {
  try {
    // Inside the try, so that an auth that throws also ends as an answer. Null headers mean that
    // there is no install to speak for, and nothing is sent.
    const headers = await auth();
    if (!headers) return failure(t('account.error.noInstall'));
    const { status, ok, body } = await askBackEnd(`/api/account${path}`, {
      headers: { accept: 'application/json', ...headers },
      json,
      base: baseUrl,
      timeoutMs,
    });
    // A refused token reads like a missing one: either way the install isn't known.
    if (status === 401) return failure(t('account.error.noInstall'));
    if (status === 429) return failure(t('account.error.rateLimited'));
    // The back-end's own words are shown for a 400 alone. If it gives none, or an empty text, the
    // message names the status, as for a 503.
    if (!ok) return failure((status === 400 && firstProblem(body)) || t('account.error.status', { status }));
    // The readers return null for a body that makes no sense, and here that becomes a message.
    return read(body) ?? failure(t('account.error.unreadable'));
  } catch (error) {
    // Catches what the reader or auth throws as well; all but a timeout is told as a server out of
    // reach.
    return failure(t(error instanceof BackEndTimeout ? 'account.error.timeout' : 'account.error.unreachable'));
  }
}

function failure(message: string): AccountFailure {
  return { status: 'error', message };
}

/** What the back-end has against the first of the values that it refuses. */
function firstProblem(body: unknown): string | null {
  // A body of another shape counts as one without problems. For {email: "No"} the text is no list,
  // so it is passed over and the result is null.
  const errors = isRecord(body) && isRecord(body.errors) ? body.errors : {};
  for (const problems of Object.values(errors)) {
    if (Array.isArray(problems) && typeof problems[0] === 'string') return problems[0];
  }
  return null;
}

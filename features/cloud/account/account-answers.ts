/*
 * Turns the untyped bodies of the back-end's account answers into typed results. The exported
 * readers take a body of unknown shape and give null unless the fields they need are there, so a
 * caller has one check to make for an unreadable answer. Readers for accounts and devices are
 * shared among them, and a general reader covers the answers that consist of a status word alone.
 * Optional details fall back to null, false or an empty text instead of spoiling the whole answer.
 */
import type { Account, AccountDevice, AccountState } from '../../../engine/features/cloud';
import { isRecord } from '../../../foundation/json';
import { isFiniteNumber, textOr, textsOf } from '../../../foundation/state/stored-values';

// What the back-end answers about the account, read field by field. Null for what makes no sense.

export type SignInResult =
  | { readonly status: 'signed-in'; readonly account: Account }
  /** The account has two-step verification: the challenge goes back with the code. */
  | { readonly status: 'totp-required'; readonly challenge: string }
  | { readonly status: SignInRefusal };

export type SignInRefusal = 'invalid' | 'expired' | 'unverified' | 'locked';

export type TwoFactorSetup =
  | {
      readonly status: 'ok';
      /** The shared key, also in the address and the picture. */
      readonly secret: string;
      readonly otpauthUri: string;
      readonly qrSvg: string;
    }
  | { readonly status: 'reauth-required' };

export type RecoveryCodes =
  | { readonly status: 'ok'; readonly recoveryCodes: readonly string[] }
  | { readonly status: 'invalid' | 'reauth-required' };

export function readAccountState(body: unknown): AccountState | null {
  if (!isRecord(body)) return null;
  // Settled before the account is read, since an answer for nobody needs none.
  if (body.signedIn === false) return { status: 'signed-out' };
  const account = readAccount(body.account);
  if (body.signedIn !== true || !account) return null;
  const inAccount = isRecord(body.account) ? body.account.devices : null;
  // The list may stand beside the account or inside it. The outer one wins if both are arrays;
  // with neither, the account has no devices.
  const devices = [body.devices, inAccount].find((list) => Array.isArray(list)) ?? [];
  return {
    status: 'signed-in',
    account,
    recentAuth: body.recentAuth === true,
    devices: devices.flatMap((device: unknown) => readDevice(device) ?? []),
  };
}

/**
 * The id, address and both flags are required. A missing time of creation becomes an empty text,
 * which parses as no date.
 */
function readAccount(value: unknown): Account | null {
  if (!isRecord(value)) return null;
  const { id, email, hasPassword, twoFactor, createdAt } = value;
  if (typeof id !== 'string' || typeof email !== 'string') return null;
  if (typeof hasPassword !== 'boolean' || typeof twoFactor !== 'boolean') return null;
  return { id, email, hasPassword, twoFactor, createdAt: textOr(createdAt, '') };
}

/**
 * A device without an id gives null, and the flatMap in readAccountState then drops it while the
 * others stay. A blank name counts as none.
 */
function readDevice(value: unknown): AccountDevice | null {
  if (!isRecord(value) || typeof value.id !== 'string' || value.id === '') return null;
  const { id, name, platform, appVersion, lastSeenAt, current } = value;
  return {
    id,
    name: typeof name === 'string' && name.trim() !== '' ? name : null,
    platform: textOr(platform, ''),
    appVersion: typeof appVersion === 'string' ? appVersion : null,
    lastSeenAt: isFiniteNumber(lastSeenAt) ? lastSeenAt : null,
    current: current === true,
  };
}

/**
 * The type checks that these words are refusals, not that the list is complete: a word added to
 * SignInRefusal but not here would read as null.
 */
const REFUSALS: readonly SignInRefusal[] = ['invalid', 'expired', 'unverified', 'locked'];

export function readSignInResult(body: unknown): SignInResult | null {
  if (!isRecord(body)) return null;
  const { status, challenge } = body;
  if (status === 'signed-in') {
    const account = readAccount(body.account);
    return account && { status, account };
  }
  if (status === 'totp-required') {
    // Without a challenge the second step can't be sent, so such an answer is unreadable.
    return typeof challenge === 'string' && challenge !== '' ? { status, challenge } : null;
  }
  return readStatus(...REFUSALS)(body);
}

export function readTwoFactorSetup(body: unknown): TwoFactorSetup | null {
  if (!isRecord(body)) return null;
  const { status, secret, otpauthUri, qrSvg } = body;
  if (status === 'reauth-required') return { status };
  if (status !== 'ok') return null;
  if (typeof secret !== 'string' || typeof otpauthUri !== 'string' || typeof qrSvg !== 'string') return null;
  return { status, secret, otpauthUri, qrSvg };
}

export function readRecoveryCodes(body: unknown): RecoveryCodes | null {
  // Anything but "ok" ends here: one of the two words is passed on, the rest gives null, a body
  // that is no record included.
  if (!isRecord(body) || body.status !== 'ok') return readStatus('invalid', 'reauth-required')(body);
  const recoveryCodes = textsOf(body.recoveryCodes);
  // An "ok" without a single code is no answer, as the user would have nothing to keep.
  return recoveryCodes.length === 0 ? null : { status: 'ok', recoveryCodes };
}

export function readRenamedDevice(body: unknown): { readonly status: 'ok'; readonly device: AccountDevice } | null {
  const device = isRecord(body) && body.status === 'ok' ? readDevice(body.device) : null;
  return device && { status: 'ok', device };
}

/** Reads an answer that is one of a few words and nothing else. */
export function readStatus<Status extends string>(...known: readonly Status[]) {
  // Builds a new object from the matching word, so other fields of the body don't get through.
  return (body: unknown): { readonly status: Status } | null => {
    const status = isRecord(body) ? known.find((word) => word === body.status) : undefined;
    return status === undefined ? null : { status };
  };
}

export const APRS_IS_SOFTWARE_NAME = 'Quilvane';

/** The settings key under which the suffix of this install is kept. */
export const APRS_IS_LOGIN_SUFFIX_KEY = 'aprsIs.loginSuffix';

/** The shortest time between two new login names picked because somebody else seems to use the old one. */
export const LOGIN_REPICK_AFTER_MS = 600_000;

/**
 * The number by which APRS-IS tells licensed stations from listeners. It is a published hash of the call, no secret:
 * it only keeps people without a call from transmitting by accident.
 */
export function aprsPasscode(callsign: string): number {
  const call = (callsign.split('-', 1)[0] ?? '').toUpperCase();
  let hash = 0x73e2;
  for (let place = 0; place < call.length; place++) {
    hash ^= call.charCodeAt(place) << (place % 2 === 0 ? 8 : 0);
  }
  return hash & 0x7fff;
}

/** The words that name the software in the login line; a blank inside the version would end it early. */
export function aprsIsSoftware(version: string): { readonly appName: string; readonly appVersion: string } {
  const word = version
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .replace(/\s+/g, '-');
  return { appName: APRS_IS_SOFTWARE_NAME, appVersion: word || 'unknown' };
}

/** The name that an install logs in with. Servers drop a client when another one logs in under the same name. */
export interface LoginChoice {
  readonly suffix: string;
  readonly login: string;
  /** The suffix is new and has to be stored. */
  readonly picked: boolean;
}

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';
const LETTERS_AND_DIGITS = `${LETTERS}0123456789`;
const LOWEST_LOGIN_NUMBER = 16;
const LOGIN_NUMBERS = 84;

/** The login name of this install, from the stored suffix where it still serves. */
export function loginNameFor(
  suffix: string | null,
  callsign: string,
  random: () => number = Math.random,
  numbered = false,
): LoginChoice {
  const ssid = ssidText(callsign);
  if (suffix !== null && isDeviceLoginSuffix(suffix) && suffix !== ssid) {
    return { suffix, login: loginWith(suffix, callsign, numbered), picked: false };
  }
  return pickLogin(callsign, random, [ssid], numbered);
}

/** Another name than the one in use, for when somebody else seems to log in with it. */
export function anotherLoginName(
  suffix: string | null,
  callsign: string,
  random: () => number = Math.random,
  numbered = false,
): LoginChoice {
  return pickLogin(callsign, random, [suffix ?? '', ssidText(callsign)], numbered);
}

/** Names for so many links of an install, the first with the suffix itself. Fewer where the callsign takes no suffix. */
export function loginNamesFrom(suffix: string, callsign: string, count: number, numbered = false): readonly string[] {
  const names = new Set<string>();
  const first = LETTERS_AND_DIGITS.indexOf(suffix.charAt(1));
  for (let step = 0; names.size < count && step < LETTERS_AND_DIGITS.length; step++) {
    const next = suffix.charAt(0) + LETTERS_AND_DIGITS.charAt((first + step) % LETTERS_AND_DIGITS.length);
    if (next !== ssidText(callsign)) names.add(loginWith(next, callsign, numbered));
  }
  return [...names];
}

function pickLogin(callsign: string, random: () => number, taken: readonly string[], numbered: boolean): LoginChoice {
  const suffix = pickDeviceLoginSuffix(random, taken);
  return { suffix, login: loginWith(suffix, callsign, numbered), picked: true };
}

function loginWith(suffix: string, callsign: string, numbered: boolean): string {
  return numbered ? numberedLogin(callsign, suffix) : deviceLogin(callsign, suffix);
}

export function pickDeviceLoginSuffix(random: () => number, taken: readonly string[] = []): string {
  const first = drawn(LETTERS, random);
  let second = drawn(LETTERS_AND_DIGITS, random);
  for (let steps = 0; steps < LETTERS_AND_DIGITS.length && taken.includes(first + second); steps++) {
    second = LETTERS_AND_DIGITS.charAt((LETTERS_AND_DIGITS.indexOf(second) + 1) % LETTERS_AND_DIGITS.length);
  }
  return first + second;
}

function drawn(alphabet: string, random: () => number): string {
  const place = Math.floor(random() * alphabet.length);
  return alphabet.charAt(Math.min(alphabet.length - 1, Math.max(0, place)));
}

export function isDeviceLoginSuffix(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Z][A-Z0-9]$/.test(value);
}

/** "N0CALL-9" with "KQ" logs in as "N0CALL-KQ". */
export function deviceLogin(callsign: string, suffix: string): string {
  const call = baseOfLoginCall(callsign);
  return call !== null && isDeviceLoginSuffix(suffix) ? `${call}-${suffix}` : callsign;
}

/** For servers that refuse a suffix with letters: a number from 16 to 99, which no station on the air can have. */
export function numberedLogin(callsign: string, suffix: string): string {
  const call = baseOfLoginCall(callsign);
  if (call === null || !isDeviceLoginSuffix(suffix)) return callsign;
  const place = LETTERS.indexOf(suffix.charAt(0)) * 36 + LETTERS_AND_DIGITS.indexOf(suffix.charAt(1));
  const login = (shift: number) => `${call}-${LOWEST_LOGIN_NUMBER + ((place + shift) % LOGIN_NUMBERS)}`;
  return login(0) === callsign.trim().toUpperCase() ? login(1) : login(0);
}

/** The answer of a server that takes no login name with letters in its suffix. */
export function bridgeRefusedLoginName(text: string): boolean {
  return /the bridge refused[\s\S]*:\s*invalid callsign\s*$/i.test(text);
}

function baseOfLoginCall(callsign: string): string | null {
  return /^([A-Z0-9]{1,6})(?:-[A-Z0-9]{1,2})?$/.exec(callsign.trim().toUpperCase())?.[1] ?? null;
}

function ssidText(callsign: string): string {
  const dash = callsign.indexOf('-');
  return dash === -1
    ? ''
    : callsign
        .slice(dash + 1)
        .trim()
        .toUpperCase();
}

/** A station's address. */
export interface Callsign {
  /**
   * Upper case: one to six letters and digits, or a longer name from the internet that is kept whole. A frame heard on
   * the air keeps the letter case it came in.
   */
  readonly call: string;
  /** 0 to 15 on the air, up to 99 on the internet. */
  readonly ssid: number;
  /** On a hop of a path: it has repeated the frame. */
  readonly used?: boolean;
}

export const AX25_MAX_SSID = 15;

const ADDRESSEE_WIDTH = 9;

const DASH = 0x2d;
const LONGEST_ON_AIR = 6;
const LONGEST_INTERNET_NAME = 9;
const LONGEST_SUFFIX = 2;
const AX25_CALL = /^[A-Z0-9]{1,6}$/;

export function parseCallsign(text: string): Callsign | null {
  const marked = text.trim();
  const used = marked.endsWith('*');
  const name = used ? marked.slice(0, -1) : marked;
  let dash = -1;
  let hasLowerCase = false;
  for (let i = 0; i < name.length; i++) {
    const code = name.charCodeAt(i);
    if (isLowerCase(code)) hasLowerCase = true;
    else if (code === DASH && dash < 0) dash = i;
    else if (!isDigit(code) && !isUpperCase(code)) return null;
  }
  if (!hasKnownForm(name.length, dash)) return null;
  const upperCase = hasLowerCase ? name.toUpperCase() : name;
  const number = dash < 0 ? 0 : Number(upperCase.slice(dash + 1));
  // A suffix with a letter in it belongs to a name from the internet.
  const call = dash < 0 || Number.isNaN(number) ? upperCase : upperCase.slice(0, dash);
  const ssid = number || 0;
  return used ? { call, ssid, used } : { call, ssid };
}

/** As `parseCallsign`, but refuses an SSID that no radio can send. */
export function parseRfCallsign(text: string): Callsign | null {
  const callsign = parseCallsign(text);
  return callsign && callsign.ssid <= AX25_MAX_SSID ? callsign : null;
}

export function isAx25Address(callsign: Callsign): boolean {
  const { call, ssid } = callsign;
  return AX25_CALL.test(call) && Number.isInteger(ssid) && ssid >= 0 && ssid <= AX25_MAX_SSID;
}

export function formatCallsign(callsign: Callsign, markUsed = false): string {
  const name = callsign.ssid === 0 ? callsign.call : `${callsign.call}-${callsign.ssid}`;
  return markUsed && callsign.used ? `${name}*` : name;
}

export function callsignEquals(a: Callsign, b: Callsign): boolean {
  return a.call === b.call && a.ssid === b.ssid;
}

/** Whether a callsign is that call, with whatever SSID. */
export function isOfCall(callsign: string, call: string): boolean {
  return callsign.startsWith(call) && (callsign.length === call.length || callsign[call.length] === '-');
}

export function sameBaseCallsign(a: Callsign, b: Callsign): boolean {
  return a.call === b.call;
}

/** The addressee field of an APRS message, which always has the same width. */
export function formatAddressee(text: string): string {
  return text.toUpperCase().slice(0, ADDRESSEE_WIDTH).padEnd(ADDRESSEE_WIDTH);
}

function hasKnownForm(length: number, dash: number): boolean {
  if (dash < 0) return length > 0 && length <= LONGEST_INTERNET_NAME;
  const suffixLength = length - dash - 1;
  return dash > 0 && dash <= LONGEST_ON_AIR && suffixLength > 0 && suffixLength <= LONGEST_SUFFIX;
}

function isDigit(code: number): boolean {
  return code >= 0x30 && code <= 0x39;
}

function isUpperCase(code: number): boolean {
  return code >= 0x41 && code <= 0x5a;
}

function isLowerCase(code: number): boolean {
  return code >= 0x61 && code <= 0x7a;
}

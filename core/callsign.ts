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

// Matched before upper-casing, because "ß" in capitals is "SS" and would make a callsign out of a stray byte.
const ON_AIR = /^([A-Za-z0-9]{1,6})(?:-([0-9]{1,2}))?$/;
const INTERNET_NAME = /^(?:[A-Za-z0-9]{1,6}-[A-Za-z0-9]{1,2}|[A-Za-z0-9]{7,9})$/;
const AX25_CALL = /^[A-Z0-9]{1,6}$/;

export function parseCallsign(text: string): Callsign | null {
  let name = text.trim();
  const used = name.endsWith('*');
  if (used) name = name.slice(0, -1);
  const onAir = ON_AIR.exec(name);
  let call: string;
  let ssid = 0;
  if (onAir) {
    call = onAir[1]!.toUpperCase();
    if (onAir[2] !== undefined) ssid = Number(onAir[2]);
  } else if (INTERNET_NAME.test(name)) {
    call = name.toUpperCase();
  } else {
    return null;
  }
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

export function sameBaseCallsign(a: Callsign, b: Callsign): boolean {
  return a.call === b.call;
}

/** The addressee field of an APRS message, which always has the same width. */
export function formatAddressee(text: string): string {
  return text.toUpperCase().slice(0, ADDRESSEE_WIDTH).padEnd(ADDRESSEE_WIDTH);
}

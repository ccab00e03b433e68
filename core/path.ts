import { formatCallsign } from './callsign';
import { isDigiAlias } from './digi-alias';
import type { Frame } from './frame';

/** One hop of a path, as screens draw it. */
export interface PathHop {
  /** As written, without its "*". */
  readonly name: string;
  /** "consumed" is an alias that the station before it took up by repeating the packet. */
  readonly kind: 'used' | 'unused' | 'consumed' | 'internet';
  /** A used hop that was itself written with "*". */
  readonly explicit: boolean;
}

const INTERNET_MARKER = /^(?:TCPIP|q[a-z]{2})$/i;
/** Gateways from digital voice networks write their own kind of path, none of which was on APRS radio. */
const CROSS_MODE_GATEWAY = /^(?:DMR|C4FM|DSTAR|DPRS|FUSION|YSF|ECHOLINK|ALLSTAR|M17)$/i;
const INTERNET_CALL = /^TCP(?:IP|XX)$/i;

export function pathHops(path: string): PathHop[] {
  if (path === '') return [];
  const elements = path.split(',');
  const names = elements.map((element) => (element.endsWith('*') ? element.slice(0, -1) : element));
  const boundary = internetBoundary(names);
  const isStarred = (index: number) => elements[index]!.endsWith('*');
  let lastStarred = boundary - 1;
  while (lastStarred >= 0 && !isStarred(lastStarred)) lastStarred--;

  const hops: PathHop[] = [];
  names.forEach((name, index) => {
    if (index >= boundary) hops.push({ name, kind: 'internet', explicit: false });
    else if (index > lastStarred) hops.push({ name, kind: 'unused', explicit: false });
    else if (isConsumed(name, hops[index - 1])) hops.push({ name, kind: 'consumed', explicit: false });
    else hops.push({ name, kind: 'used', explicit: isStarred(index) });
  });
  return hops;
}

/** True when the hop names a station that handled the packet. */
export function hopIsStation(hop: PathHop): boolean {
  if (hop.kind === 'unused' || hop.kind === 'consumed') return false;
  return !INTERNET_MARKER.test(hop.name) && !isAliasHop(hop.name);
}

/** True for a hop that only packets from the internet have. */
export function isInternetCall(call: string): boolean {
  return INTERNET_CALL.test(call);
}

/** True for a hop of a packet that came through another network, and so was not repeated on the air. */
export function isOtherNetwork(call: string): boolean {
  return isInternetCall(call) || CROSS_MODE_GATEWAY.test(call);
}

/** True for a hop that is no station, but asks gateways to keep the packet off the internet. */
export function isInternetBlocker(call: string): boolean {
  return call === 'RFONLY' || call === 'NOGATE';
}

export function pathBlocksInternet(path: readonly string[]): boolean {
  return path.some((hop) => isInternetBlocker(baseOf(hop.trim())));
}

export function frameBlocksInternet(frame: Frame): boolean {
  return pathBlocksInternet(frame.path.map((hop) => formatCallsign(hop)));
}

function internetBoundary(names: readonly string[]): number {
  if (names.some((name) => CROSS_MODE_GATEWAY.test(name))) return 0;
  const first = names.findIndex((name) => INTERNET_MARKER.test(name));
  return first < 0 ? names.length : first;
}

function isConsumed(name: string, previous: PathHop | undefined): boolean {
  return previous?.kind === 'used' && !isAliasHop(previous.name) && isAliasHop(name);
}

function isAliasHop(name: string): boolean {
  return isDigiAlias(baseOf(name));
}

function baseOf(name: string): string {
  return name.split('-', 1)[0]!.toUpperCase();
}

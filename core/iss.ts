import type { Frame } from './frame';
import { pathHops } from './path';

/** The calls that the digipeater on the International Space Station answers to. */
export const ISS_DIGI_CALLS: readonly string[] = ['RS0ISS', 'NA1SS', 'ARISS'];

/** The path of a beacon that goes through the ISS. */
export const ISS_PATH: readonly string[] = ['ARISS'];

export const ISS_FREQUENCY_MHZ = '145.825';

export interface IssHeardStation {
  readonly callsign: string;
  readonly packets: number;
  /** Milliseconds since the epoch. */
  readonly firstAt: number;
  readonly lastAt: number;
  readonly mine: boolean;
}

export interface HeardPacket {
  readonly source: string;
  readonly path: string;
  /** Milliseconds since the epoch. */
  readonly receivedAt: number;
}

const ISS_ALIAS = 'ARISS';
const ISS_CALL_WITHIN = new RegExp(ISS_DIGI_CALLS.join('|'), 'i');

export function isIssHop(hop: string): boolean {
  return ISS_DIGI_CALLS.includes(withoutSsid(hop));
}

/** True for the name that senders write to reach the ISS, whichever of its calls is on the air. */
export function isIssAlias(hop: string): boolean {
  return withoutSsid(hop) === ISS_ALIAS;
}

export function isIssPath(path: readonly string[]): boolean {
  const first = path[0];
  return first !== undefined && isIssHop(first.endsWith('*') ? first.slice(0, -1) : first);
}

/**
 * True when the ISS repeated the packet of a stored path. A digipeater on the ground may also take up the alias, so
 * the alias counts only where nobody repeated the packet after it.
 */
export function viaIss(path: string): boolean {
  // Screens ask this of thousands of paths at a time, hardly any of which names the ISS.
  if (!ISS_CALL_WITHIN.test(path)) return false;
  const hops = pathHops(path);
  const last = hops.findLast((hop) => hop.kind === 'used' || hop.kind === 'consumed');
  return hops.some(
    (hop) => hop.kind === 'used' && isIssHop(hop.name) && (!isIssAlias(hop.name) || (hop.explicit && hop === last)),
  );
}

export function frameViaIss(frame: Frame): boolean {
  if (isIssHop(frame.source.call)) return true;
  const last = frame.path.findLast((hop) => hop.used);
  return frame.path.some((hop) => hop.used && isIssHop(hop.call) && (!isIssAlias(hop.call) || hop === last));
}

/** The stations heard through the ISS, the one heard last first. */
export function summarizeIssHeard(packets: readonly HeardPacket[], ownCall: string): IssHeardStation[] {
  const own = ownCall.trim().toUpperCase();
  const stations = new Map<string, IssHeardStation>();
  for (const { source, path, receivedAt } of packets) {
    const callsign = source.trim().toUpperCase();
    if (callsign === '' || !viaIss(path)) continue;
    const known = stations.get(callsign);
    stations.set(callsign, {
      callsign,
      packets: (known?.packets ?? 0) + 1,
      firstAt: Math.min(known?.firstAt ?? receivedAt, receivedAt),
      lastAt: Math.max(known?.lastAt ?? receivedAt, receivedAt),
      mine: own !== '' && withoutSsid(callsign) === own,
    });
  }
  return [...stations.values()].sort((a, b) => b.lastAt - a.lastAt);
}

function withoutSsid(hop: string): string {
  return hop
    .trim()
    .toUpperCase()
    .replace(/-[0-9]+$/, '');
}

import {
  type Callsign,
  type Frame,
  formatCallsign,
  formatTnc2,
  isInternetCall,
  parseCallsign,
  parseTnc2,
  type Tnc2Line,
} from '../../core';

/** A packet inside another station's packet: so internet traffic goes on the air. */
const THIRD_PARTY_DTI = '}';

interface WrapOptions {
  readonly gateCallsign: Callsign;
  readonly tocall: string;
  readonly path: readonly Callsign[];
}

/** The frame that carries an internet packet on the air. The path it came by stays behind. */
export function wrapThirdParty(frame: Frame, { gateCallsign, tocall, path }: WrapOptions): Frame {
  const [source, destination] = [formatCallsign(frame.source), formatCallsign(frame.destination)];
  const header = `${source}>${destination},TCPIP,${formatCallsign(gateCallsign)}*`;
  const wrapped = {
    source: gateCallsign,
    destination: parseCallsign(tocall) ?? { call: tocall.slice(0, 6).toUpperCase(), ssid: 0 },
    path,
    payload: `${THIRD_PARTY_DTI}${header}:${frame.payload}`,
    raw: '',
  };
  return { ...wrapped, raw: formatTnc2(wrapped) };
}

export function isThirdParty(frame: Frame): boolean {
  return frame.payload.startsWith(THIRD_PARTY_DTI);
}

/** The packet inside, or null where there is none that can be read. */
export function unwrapThirdParty(frame: Frame): Tnc2Line | null {
  if (!isThirdParty(frame)) return null;
  const inner = parseTnc2(frame.payload.slice(THIRD_PARTY_DTI.length));
  return inner.ok ? inner.value : null;
}

/** The addresses of the inner header: its destination and its path. None where the header is broken. */
export function thirdPartyHeaderPath(frame: Frame): readonly string[] {
  if (!isThirdParty(frame)) return [];
  const header = frame.payload.slice(THIRD_PARTY_DTI.length, Math.max(1, frame.payload.indexOf(':')));
  const source = header.indexOf('>');
  return source < 1
    ? []
    : header
        .slice(source + 1)
        .split(',')
        .map(addressOf);
}

export function pathCameFromInternet(addresses: readonly string[]): boolean {
  return addresses.map(addressOf).some(isInternetCall);
}

function addressOf(text: string): string {
  return text.trim().toUpperCase().replace(/\*$/, '').trim();
}

import type { LinkStatusRow } from '../../engine/app-engine';
import { timeOfDay } from '../../foundation/time/timing';
import { lowBatteryNow } from '../../links/radios/tnc-battery';
import { isLineStale } from '../../links/receive-health';

/** The links to radios, or those to the internet, taken together. */
export interface LinkSide {
  /** The link that speaks for the others: the best of them. */
  readonly link: LinkStatusRow | null;
  readonly state: 'connected' | 'trying' | 'off';
  readonly framesReceived: number;
  readonly framesSent: number;
}

interface RadioSide extends LinkSide {
  readonly batteryLow: boolean;
}

interface InternetSide extends LinkSide {
  /** Its server has fallen silent and is being dialled again. */
  readonly stale: boolean;
}

export function radioSide(links: readonly LinkStatusRow[], now = timeOfDay()): RadioSide {
  const radios = links.filter((link) => !isOfInternet(link));
  const batteryLow = radios.some(({ batteryMv, batteryAt }) => lowBatteryNow(batteryMv, batteryAt, now));
  return { ...sideOf(radios), batteryLow };
}

export function internetSide(links: readonly LinkStatusRow[]): InternetSide {
  const side = sideOf(links.filter(isOfInternet));
  const stale = side.link !== null && isLineStale(side.link);
  return { ...side, stale, state: stale ? 'trying' : side.state };
}

/** A recording reaches nobody's radio, whatever it was recorded from. */
function isOfInternet({ isLocalRF, kind }: LinkStatusRow): boolean {
  return !isLocalRF || kind === 'replay';
}

function sideOf(links: readonly LinkStatusRow[]): LinkSide {
  const connected = links.find(({ state }) => state === 'connected');
  const trying = links.find(({ state }) => state === 'connecting' || state === 'reconnecting' || state === 'error');
  return {
    link: connected ?? trying ?? links[0] ?? null,
    state: connected ? 'connected' : trying ? 'trying' : 'off',
    framesReceived: links.reduce((total, { framesReceived }) => total + framesReceived, 0),
    framesSent: links.reduce((total, { framesSent }) => total + framesSent, 0),
  };
}

import type { AppEngine } from '../../engine/app-engine';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { owedAllClears } from './emergency-beacon';

/** Whether the station calls for help in vain: it can't start, it may not transmit, or the last call didn't go out. */
export function isUnheard({ ready, error, config, beacon }: AppEngine): boolean {
  const cannotStart = !ready && error !== null;
  const isStopped = beacon.kind === 'no-permission' || beacon.kind === 'location-off';
  const fails = beacon.kind === 'running' && Boolean(beacon.emergency?.error);
  return cannotStart || isStopped || fails || transmitCallsignBlock(config.callsign) !== null;
}

/** Whether others don't know yet that the emergency is over, because nothing could carry the all-clear. */
export function allClearWaits({ config, isStandingDown }: AppEngine): boolean {
  return !isStandingDown && owedAllClears(config).length > 0;
}

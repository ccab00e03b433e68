import type { AppEngine } from '../../engine/app-engine';
import { transmitCallsignBlock } from '../../links/guarded-hub';

/** Whether the station calls for help in vain: it may not transmit, or the last call didn't go out. */
export function isUnheard({ config, beacon }: AppEngine): boolean {
  const isStopped = beacon.kind === 'no-permission' || beacon.kind === 'location-off';
  const fails = beacon.kind === 'running' && Boolean(beacon.emergency?.error);
  return isStopped || fails || transmitCallsignBlock(config.callsign) !== null;
}

import type { AppEngine, LinkStatusRow, LinkStatusView } from '../../engine/app-engine';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { isLoginUnverified } from '../radio/link-state';

/** Whether the station calls for help in vain. */
export function useUnheard(): boolean {
  const isSilent = useEngineValue(isUnsent);
  const isLost = useLinkStatusValue(isDiscarded);
  return isSilent || isLost;
}

/** The station may not transmit, or the last call didn't go out. */
function isUnsent({ config, beacon }: AppEngine): boolean {
  const isStopped = beacon.kind === 'no-permission' || beacon.kind === 'location-off';
  const fails = beacon.kind === 'running' && Boolean(beacon.emergency?.error);
  return isStopped || fails || transmitCallsignBlock(config.callsign) !== null;
}

/** Nothing takes the call but servers that throw it away. */
export function isDiscarded({ transports }: LinkStatusView): boolean {
  return transports.some((link) => link.state === 'connected' && isLoginUnverified(link)) && !transports.some(canCarry);
}

export function canCarry(link: LinkStatusRow): boolean {
  return link.state === 'connected' && link.canTransmit && !isLoginUnverified(link);
}

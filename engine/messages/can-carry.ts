import { isPlaceholderCallsign, parseCallsign, pathBlocksInternet } from '../../core';
import { stationPath } from '../../features/beacon/beacon-profile';
import type { AppEngine, LinkStatusView } from '../app-engine';
import { linkPathsOf, sendTargetOf, sendViaOf } from './message-routing';

/** Whether a message could go out from this device now, by what a window knows of the links. */
export function canCarry(
  { config, registry }: Pick<AppEngine, 'config' | 'registry'>,
  { transports }: LinkStatusView,
  message: { readonly to: string; readonly text: string },
): boolean {
  const to = parseCallsign(message.to);
  if (!to || !parseCallsign(config.callsign) || isPlaceholderCallsign(config.callsign)) return false;

  const via = sendViaOf(config, to);
  const links = linkPathsOf(transports);
  if (!links.hasPathVia(via)) return false;

  const target = sendTargetOf({ config, registry, links }, { to, text: message.text, attempts: 0 });
  const needsRf = target === 'rf' || pathBlocksInternet(stationPath(config));
  if (needsRf && !links.hasRfPath(via)) return false;
  if (target !== 'internet-only') return true;
  return !needsRf && links.hasInternetPath(via);
}

import type { Channel } from '../../links/channels/channel';
import { radioIdentity } from '../../links/radios/radio-identity';
import type { ReportsFeature } from '../features/reports';

/** Which radios work and which don't is the one thing that the makers can't try out themselves. */
export function reportRadioOutcomes(
  reports: Pick<ReportsFeature, 'trackRadio'>,
  channels: readonly Channel[],
  transportId: string,
  outcomes: readonly string[],
): void {
  const channel = channels.find(({ id }) => id === transportId);
  if (!channel) return;
  const { type, model } = radioIdentity(channel);
  for (const outcome of outcomes) reports.trackRadio(type, model ?? '', outcome);
}

/*
 * Turns a channel's server address and callsign into an APRS-IS link over a line-based TCP stream.
 * The settings step settles the login name and the filter as plain data, and the build step adds
 * the app's version and the stream. One callsign check serves both ends: it words the problem
 * shown to the user, and it keeps a link from being built on such a callsign.
 */
import { aprsIsCallsignProblem, placeholderBaseCall } from '../../core';
import { t } from '../../foundation/locale/language';
import { appFacts } from '../../native/app-facts';
import { FilterBuilder, ownTraffic, resolveChannelFilter } from '../aprs-is/aprs-is-filter';
import { aprsIsSoftware } from '../aprs-is/aprs-is-login';
import { AprsIsTransport } from '../aprs-is/aprs-is-transport';
import type { Channel } from '../channels/channel';
import type { StreamFactories } from '../streams/stream-factories';
import { createTcpLineStream } from '../streams/tcp';
import type { Transport } from '../transport';
import { type LinkKind, type LinkStation, noteFor } from './link-kind';

export const aprsIs: LinkKind<Settings> = {
  label: 'APRS-IS',
  tag: 'IS',
  detail: ({ isHost, isPort }) => `${isHost}:${isPort}`,
  problem: (_, { callsign }) => callsignProblem(callsign),
  settings,
  build,
};

type Settings = ReturnType<typeof settings>;

function settings(channel: Channel, { callsign, extraIdentities = [], aprsIsLogin }: LinkStation) {
  const { id, isHost: host, isPort: port, isTransmit: mayTransmit } = channel;
  const chosen = resolveChannelFilter(channel, callsign, null, extraIdentities);
  const filter = withMessages(chosen, callsign, extraIdentities);
  // Without a login name of its own the station logs in under its callsign. The filter is part of
  // the settings, so a changed filter counts as a changed link.
  return { id, address: { host, port }, callsign, login: aprsIsLogin ?? callsign, mayTransmit, filter };
}

/** Messages to the station's other callsigns come whatever the operator's own filter asks for, as those to its first do. */
function withMessages(filter: string, callsign: string, identities: readonly string[]): string {
  const messages = new FilterBuilder().group(...ownTraffic(callsign, identities).addressees).build();
  // Whole terms are compared, split at whitespace, so a filter that already holds this exact term
  // doesn't get it twice. The operator's own terms stay in front, unaltered.
  return messages === '' || filter.split(/\s+/).includes(messages) ? filter : `${filter} ${messages}`;
}

function build(settings: Settings, { tcp }: StreamFactories): Transport | null {
  const { id, address, callsign, login, mayTransmit, filter } = settings;
  if (aprsIsCallsignProblem(callsign) !== null) return null;
  // The stream is made in a callback, so building the link opens nothing yet. Spreading false adds
  // no key: passcode is set to -1 only where the channel may not transmit.
  return new AprsIsTransport(id, () => createTcpLineStream(tcp(address, 'APRS-IS'), noteFor(id)), {
    callsign,
    login,
    // A client that shows the passcode of its callsign may send.
    ...(!mayTransmit && { passcode: -1 }),
    filter,
    ...aprsIsSoftware(appFacts.appVersion ?? ''),
  });
}

function callsignProblem(callsign: string): string | null {
  switch (aprsIsCallsignProblem(callsign)) {
    case 'empty':
      return t('channel.problem.noCallsign');
    case 'placeholder':
      return t('channel.problem.placeholderCallsign', { call: placeholderBaseCall(callsign) });
    case null:
      return null;
  }
}

import { type Callsign, callsignEquals, type Packet, parseCallsign } from '../../core';
import { namesChannel } from '../../links/channels/channel-ids';

/** A callsign besides the station's own that this station also listens for. */
export interface IdentityPattern {
  readonly call: string;
  /** Null stands for every SSID of the call. */
  readonly ssid: number | null;
  /** Its messages go into the station's own conversations instead of separate ones. */
  readonly mergeThreads?: boolean;
}

/** A message group that the station takes part in. */
export interface ListeningGroup {
  readonly name: string;
  /** The channels on which the group is heard; none named means every channel. */
  readonly receiveVia: readonly string[];
}

/** Everything that a message can be addressed to and still be for this station. */
export interface StationNames {
  readonly identities: readonly Callsign[];
  readonly extraIdentities: readonly IdentityPattern[];
  readonly groups: readonly ListeningGroup[];
}

export interface MessageRecipient {
  /** The callsign under which the message is filed. */
  readonly identity: Callsign;
  readonly extra: boolean;
  /** The name of the message group, for a message to a group. */
  readonly group?: string;
}

/** The link that heard a packet, or sent it. */
interface MessageOrigin {
  readonly transportId?: string;
  readonly sentByUs?: boolean;
}

/**
 * For whom of this station's callsigns and groups a packet is a message, or null. Groups count only for a packet
 * that was heard on a link, since each group has the links it is heard on.
 */
export function recipientOf(
  packet: Packet,
  names: StationNames,
  { transportId, sentByUs = false }: MessageOrigin = {},
): MessageRecipient | null {
  const message = packet.message;
  if (!message || message.kind === 'ack' || message.kind === 'rej' || message.kind === 'telemetry') return null;
  const station = names.identities[0];
  // What the station itself says to everybody stands in the conversation as sent.
  const fromHere = sentByUs || names.identities.some((own) => callsignEquals(own, packet.frame.source));
  if (message.kind === 'bulletin' || message.kind === 'announcement') {
    return station && !fromHere ? { identity: station, extra: false } : null;
  }

  const addressee = parseCallsign(message.addressee);
  if (!addressee) return null;
  const identity = names.identities.find((own) => callsignEquals(own, addressee));
  if (identity) return { identity, extra: false };

  if (transportId !== undefined && addressee.ssid === 0 && station) {
    const group = names.groups.find(({ name }) => name === addressee.call);
    const heardHere = group && namesChannel(group.receiveVia, transportId);
    if (heardHere && !fromHere) return { identity: station, extra: false, group: group.name };
  }

  return patternFor(addressee, names.extraIdentities) ? { identity: addressee, extra: true } : null;
}

/** Whether conversations held under a callsign stand apart from the station's own; null when it is no extra identity. */
export function threadingOf(callsign: Callsign, names: StationNames): 'separate' | 'merged' | null {
  if (names.identities.some((own) => callsignEquals(own, callsign))) return null;
  const pattern = patternFor(callsign, names.extraIdentities);
  if (!pattern) return null;
  return pattern.mergeThreads ? 'merged' : 'separate';
}

/** A pattern for the exact SSID wins over one for every SSID wherever the two stand in the list. */
function patternFor(callsign: Callsign, patterns: readonly IdentityPattern[]): IdentityPattern | undefined {
  return (
    patterns.find(({ call, ssid }) => call === callsign.call && ssid === callsign.ssid) ??
    patterns.find(({ call, ssid }) => call === callsign.call && ssid === null)
  );
}

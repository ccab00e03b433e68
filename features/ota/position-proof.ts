import type { StoredPacket } from '../../storage';
import type { BeaconProfile } from '../beacon/beacon-profile';
import { unbuilt } from './unbuilt';

// The bot takes a position only from the very callsign and SSID that sent it a command.

/** Why no beacon would tell the bot where the station is. */
export type OtaBeaconProblem =
  { readonly kind: 'no-position-beacon' } | { readonly kind: 'wrong-callsign'; readonly willSendAs: string };

/** That the station's position was heard by somebody. */
export interface OtaPositionProof {
  readonly repeated: boolean;
}

export type HostBeaconState = 'settled' | 'idle' | 'due' | 'sent' | 'heard' | 'repeated';

export const positionBeaconProblem: (
  beacons: readonly Pick<BeaconProfile, 'enabled' | 'kind' | 'callsign'>[],
  callsign: string,
) => OtaBeaconProblem | null = unbuilt;
export const describePositionBeaconProblem: (problem: OtaBeaconProblem | null, callsign: string) => string | null =
  unbuilt;
export const positionProof: (
  packets: readonly Pick<StoredPacket, 'receivedAt' | 'type' | 'source' | 'sentByUs' | 'digipeated'>[],
  callsign: string,
  since: number,
) => OtaPositionProof | null = unbuilt;
export const hostBeaconState: (facts: {
  readonly awaitingGoAhead: boolean;
  readonly beaconedSince: boolean;
  readonly proof: OtaPositionProof | null;
  readonly beaconing: boolean;
}) => HostBeaconState = unbuilt;

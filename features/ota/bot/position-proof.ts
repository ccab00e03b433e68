import { t } from '../../../foundation/locale/language';
import type { StoredPacket } from '../../../storage';
import type { BeaconProfile } from '../../beacon/beacon-profile';

// The bot takes a position only from the very callsign and SSID that sent it a command.

/** Why no beacon would tell the bot where the station is. */
export type OtaBeaconProblem =
  { readonly kind: 'no-position-beacon' } | { readonly kind: 'wrong-callsign'; readonly willSendAs: string };

/** That the station's position was heard by somebody. */
export interface OtaPositionProof {
  readonly repeated: boolean;
}

type HostBeaconState = 'settled' | 'idle' | 'due' | 'sent' | 'heard' | 'repeated';

export function positionBeaconProblem(
  beacons: readonly Pick<BeaconProfile, 'enabled' | 'kind' | 'callsign'>[],
  callsign: string,
): OtaBeaconProblem | null {
  const own = asSent(callsign);
  const senders = beacons
    .filter(({ enabled, kind }) => enabled && kind !== 'object')
    .map((beacon) => asSent(beacon.callsign) || own);
  const [willSendAs] = senders;
  if (willSendAs === undefined) return { kind: 'no-position-beacon' };
  return senders.includes(own) ? null : { kind: 'wrong-callsign', willSendAs };
}

export function describePositionBeaconProblem(problem: OtaBeaconProblem | null, callsign: string): string | null {
  if (!problem) return null;
  return problem.kind === 'no-position-beacon'
    ? t('otaPosition.noPositionBeacon', { callsign })
    : t('otaPosition.wrongCallsign', { callsign, willSendAs: problem.willSendAs });
}

export function positionProof(
  packets: readonly Pick<StoredPacket, 'receivedAt' | 'type' | 'source' | 'sentByUs' | 'digipeated'>[],
  callsign: string,
  since: number,
): OtaPositionProof | null {
  const own = asSent(callsign);
  const heard = packets.filter(
    ({ receivedAt, type, source, sentByUs, digipeated }) =>
      // That the station sent it doesn't mean that anybody has heard it.
      receivedAt >= since && type === 'position' && asSent(source) === own && (!sentByUs || digipeated),
  );
  return heard.length === 0 ? null : { repeated: heard.some(({ digipeated }) => digipeated) };
}

/** How far the position report has got that the bot waits for. */
export function hostBeaconState(facts: {
  readonly awaitingGoAhead: boolean;
  readonly beaconedSince: boolean;
  readonly proof: OtaPositionProof | null;
  readonly beaconing: boolean;
}): HostBeaconState {
  const { awaitingGoAhead, beaconedSince, proof, beaconing } = facts;
  if (!awaitingGoAhead) return 'settled';
  if (proof) return proof.repeated ? 'repeated' : 'heard';
  if (beaconedSince) return 'sent';
  return beaconing ? 'due' : 'idle';
}

function asSent(callsign: string): string {
  return callsign.trim().toUpperCase();
}

import { useState } from 'react';
import { formatCallsign } from '../../core';
import { useEngine, usePacketsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { hapticTap } from '../../ui';
import { type ChasePosition, chasePosition } from './chase-position';
import type { OtaChase } from './chase-state';
import { describePositionBeaconProblem, positionBeaconProblem, positionProof } from './position-proof';

export interface PositionReport extends ChasePosition {
  readonly isSending: boolean;
  /** Why no report can satisfy the bot. */
  readonly beaconProblem: string | null;
  /** How the last attempt went. */
  readonly note: { readonly text: string; readonly isProblem: boolean } | null;
  send(): void;
}

/** The position report that the bot asks a chaser for: one beacon, from the device that is on the air as the station. */
export function usePositionReport(chase: OtaChase, now: number): PositionReport {
  const t = useT();
  const { identity, config, lease, leaseHolder, beacon, requestHolderBeacon, beaconNow } = useEngine();
  const packets = usePacketsValue((view) => view.packets);
  const [pressedAt, setPressedAt] = useState<number | null>(null);
  const [isSending, setSending] = useState(false);
  const [note, setNote] = useState<PositionReport['note']>(null);
  const own = formatCallsign(identity);
  const askedAt = chase.positionRequestedAt;
  const holderReport = lease.kind === 'elsewhere' ? lease.report : null;
  const position = chasePosition({
    chase,
    now,
    proof: askedAt === null ? null : positionProof(packets, own, askedAt),
    pressedAt,
    holderAt: holderReport?.beacon?.at ?? null,
    beaconedAt: beacon.kind === 'running' ? beacon.lastBeaconAt : null,
  });

  /** Whether that device deals with it. */
  async function askHolder(holder: string): Promise<boolean> {
    const answer = await requestHolderBeacon();
    if (answer === 'asked') {
      // Its next report tells when the beacon went out; without reports there is only the asking to go by.
      if (!holderReport) setPressedAt(Date.now());
      setNote({ text: t('ota.host.beaconAsked', { holder }), isProblem: false });
    } else if (answer === 'holder-no-radio') {
      setNote({ text: t('ota.host.beaconHolderNoRadio', { holder }), isProblem: true });
    }
    return answer !== 'nobody';
  }

  async function send(): Promise<void> {
    if (isSending) return;
    hapticTap();
    setSending(true);
    setNote(null);
    try {
      if (leaseHolder !== null && (await askHolder(leaseHolder))) return;
      const problem = await beaconNow();
      if (problem === null) setPressedAt(Date.now());
      else setNote({ text: problem, isProblem: true });
    } finally {
      setSending(false);
    }
  }

  return {
    ...position,
    isSending,
    beaconProblem: describePositionBeaconProblem(positionBeaconProblem(config.beacons, own), own),
    note,
    send: () => detached('otaHost.sendPosition', send()),
  };
}

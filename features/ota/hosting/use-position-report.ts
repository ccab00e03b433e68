import { useState } from 'react';
import { formatCallsign } from '../../../core';
import { useEngine, usePacketsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { timeOfDay } from '../../../foundation/time/timing';
import { hapticTap } from '../../../ui';
import { holderBeacon } from '../../cloud/remote-station/holder-views';
import type { TonedText } from '../../cloud/remote-station/holder-words';
import { useStationBeacon } from '../../cloud/remote-station/use-station-beacon';
import { describePositionBeaconProblem, positionBeaconProblem, positionProof } from '../bot/position-proof';
import { type ChasePosition, chasePosition } from '../chasing/chase-position';
import type { OtaChase } from '../chasing/chase-state';

export interface PositionReport extends ChasePosition {
  readonly isSending: boolean;
  /** Why no report can satisfy the bot. */
  readonly beaconProblem: string | null;
  /** How the last attempt went. */
  readonly note: TonedText | null;
  send(): void;
}

/** The position report that the bot asks a chaser for: one beacon, from the device that is on the air as the station. */
export function usePositionReport(chase: OtaChase, now: number): PositionReport {
  const { identity, config, lease, beacon, beaconNow } = useEngine();
  const packets = usePacketsValue((view) => view.packets);
  const [pressedAt, setPressedAt] = useState<number | null>(null);
  const [isSending, setSending] = useState(false);
  const [problem, setProblem] = useState<{ readonly askedAt: number | null; readonly text: string } | null>(null);
  const station = useStationBeacon();
  const own = formatCallsign(identity);
  const askedAt = chase.positionRequestedAt;
  const holderReport = lease.kind === 'elsewhere' ? lease.report : null;
  const position = chasePosition({
    chase,
    now,
    proof: askedAt === null ? null : positionProof(packets, own, askedAt),
    pressedAt,
    holderAt: holderBeacon(lease)?.at ?? null,
    beaconedAt: beacon.kind === 'running' ? beacon.lastBeaconAt : null,
  });

  async function send(): Promise<void> {
    if (isSending) return;
    hapticTap();
    setSending(true);
    setProblem(null);
    try {
      const outcome = await station.send(() => beaconNow({ everywhere: true }));
      if (outcome.kind === 'problem') setProblem({ askedAt, text: outcome.text });
      // The other device's next report tells when its beacon went out; without reports there is only the asking to go by.
      else if (outcome.kind === 'sent' || !holderReport) setPressedAt(timeOfDay());
    } finally {
      setSending(false);
    }
  }

  return {
    ...position,
    isSending,
    beaconProblem: describePositionBeaconProblem(positionBeaconProblem(config.beacons, own), own),
    note: problem?.askedAt === askedAt ? { text: problem.text, tone: 'bad' } : station.answer,
    send: () => detached('otaHost.sendPosition', send()),
  };
}

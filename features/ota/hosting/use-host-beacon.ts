import { useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { hapticTap, useOneAction } from '../../../ui';
import type { TonedText } from '../../cloud/remote-station/holder-words';
import { useStationBeacon } from '../../cloud/remote-station/use-station-beacon';

/** The position report that the bot wants to see before it starts an op. */
export interface HostBeacon {
  readonly isSending: boolean;
  readonly problem: string | null;
  /** The last one that went out. */
  readonly sent: SentReport | null;
  /** What that device has made of it; null while it wasn't asked. */
  readonly answer: TonedText | null;
  /** For the op that was asked for at this time. */
  send(askedAt: number): void;
}

interface SentReport {
  readonly askedAt: number;
  /** This station, or the user's device that is on the air as it. */
  readonly by: 'this-station' | 'holder';
}

export function useHostBeacon(): HostBeacon {
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const station = useStationBeacon();
  const { busy, run } = useOneAction<'beacon'>();
  const [problem, setProblem] = useState<string | null>(null);
  const [sent, setSent] = useState<SentReport | null>(null);

  async function send(askedAt: number) {
    hapticTap();
    setProblem(null);
    const outcome = await station.send(() => beaconNow({ route: 'rf' }));
    if (outcome.kind === 'problem') setProblem(outcome.text);
    else setSent({ askedAt, by: outcome.kind === 'asked' ? 'holder' : 'this-station' });
  }

  return {
    isSending: busy !== null,
    problem,
    sent,
    answer: station.answer,
    send: (askedAt) =>
      detached(
        'ota.beacon',
        run('beacon', () => send(askedAt)),
      ),
  };
}

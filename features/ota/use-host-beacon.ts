import { useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { hapticTap, useOneAction } from '../../ui';
import type { TonedText } from '../cloud/holder-words';
import { useStationBeacon } from '../cloud/use-station-beacon';

/** The position report that the bot wants to see before it starts an op. */
export interface HostBeacon {
  readonly isSending: boolean;
  readonly problem: string | null;
  /** Whether the last one went out, and by whom: this station, or the user's device that is on the air as it. */
  readonly sentBy: 'this-station' | 'holder' | null;
  /** What that device has made of it; null while it wasn't asked. */
  readonly answer: TonedText | null;
  send(): void;
}

export function useHostBeacon(): HostBeacon {
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const station = useStationBeacon();
  const { busy, run } = useOneAction<'beacon'>();
  const [problem, setProblem] = useState<string | null>(null);
  const [sentBy, setSentBy] = useState<HostBeacon['sentBy']>(null);

  async function send() {
    hapticTap();
    setProblem(null);
    const outcome = await station.send(() => beaconNow({ route: 'rf' }));
    if (outcome.kind === 'problem') setProblem(outcome.text);
    else setSentBy(outcome.kind === 'asked' ? 'holder' : 'this-station');
  }

  return {
    isSending: busy !== null,
    problem,
    sentBy,
    answer: station.answer,
    send: () => detached('ota.beacon', run('beacon', send)),
  };
}

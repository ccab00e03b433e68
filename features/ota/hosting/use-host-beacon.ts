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
  /** Who sent the last one: this station, or the user's device that is on the air as it. */
  readonly sentBy: 'this-station' | 'holder' | null;
  /** What that device has made of it; null while it wasn't asked. */
  readonly answer: TonedText | null;
  send(): void;
}

type Outcome = Pick<HostBeacon, 'problem' | 'sentBy'>;

const NOTHING_SENT: Outcome = { problem: null, sentBy: null };

/** For the op that was asked for at this time: what came of a report says nothing about the next one. */
export function useHostBeacon(askedAt: number | null): HostBeacon {
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const station = useStationBeacon();
  const { busy, run } = useOneAction<'beacon'>();
  const [last, setLast] = useState({ askedAt, ...NOTHING_SENT });
  const { problem, sentBy } = last.askedAt === askedAt ? last : NOTHING_SENT;
  const note = (outcome: Outcome) => setLast({ askedAt, ...outcome });

  async function send() {
    hapticTap();
    note({ problem: null, sentBy });
    const outcome = await station.send(() => beaconNow({ route: 'rf' }));
    if (outcome.kind === 'problem') note({ problem: outcome.text, sentBy: null });
    else note({ problem: null, sentBy: outcome.kind === 'asked' ? 'holder' : 'this-station' });
  }

  return {
    isSending: busy !== null,
    problem,
    sentBy,
    answer: station.answer,
    send: () => detached('ota.beacon', run('beacon', send)),
  };
}

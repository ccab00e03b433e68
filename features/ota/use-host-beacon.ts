import { useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { hapticTap, useOneAction } from '../../ui';

/** The position report that the bot wants to see before it starts an op. */
export interface HostBeacon {
  readonly isSending: boolean;
  readonly problem: string | null;
  /** Whether the last one went out, and by whom: this station, or the user's device that is on the air as it. */
  readonly sentBy: 'this-station' | 'holder' | null;
  send(): void;
}

export function useHostBeacon(): HostBeacon {
  const t = useT();
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const requestHolderBeacon = useEngineValue((engine) => engine.requestHolderBeacon);
  const { busy, run } = useOneAction<'beacon'>();
  const [problem, setProblem] = useState<string | null>(null);
  const [sentBy, setSentBy] = useState<HostBeacon['sentBy']>(null);

  async function send() {
    hapticTap();
    setProblem(null);
    const answer = holder === null ? 'nobody' : await requestHolderBeacon();
    if (answer === 'asked') {
      setSentBy('holder');
    } else if (answer === 'holder-no-radio') {
      setProblem(t('ota.host.beaconHolderNoRadio', { holder: holder ?? '' }));
    } else {
      const failure = await beaconNow({ route: 'rf' });
      setProblem(failure);
      if (failure === null) setSentBy('this-station');
    }
  }

  return {
    isSending: busy !== null,
    problem,
    sentBy,
    send: () => detached('ota.beacon', run('beacon', send)),
  };
}

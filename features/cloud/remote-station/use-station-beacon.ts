import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useClock } from '../../../ui';
import { beaconAskWords, type TonedText } from './holder-words';
import { useBeaconAsk } from './use-beacon-ask';

type StationBeaconOutcome =
  { readonly kind: 'asked' } | { readonly kind: 'sent' } | { readonly kind: 'problem'; readonly text: string };

interface StationBeacon {
  /** `beaconHere` is how this device does it when no other one holds the station; it answers as `beaconNow` does. */
  send(beaconHere: () => Promise<string | null>): Promise<StationBeaconOutcome>;
  /** What has come of asking the other device; null unless it was asked. */
  readonly answer: TonedText | null;
  readonly isAwaited: boolean;
}

/** Has the station beacon from whichever of the user's devices is on the air. */
export function useStationBeacon(): StationBeacon {
  const t = useT();
  const { clock } = useClock();
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const { ask, view } = useBeaconAsk();
  return {
    async send(beaconHere) {
      if (holder !== null) {
        const answer = await ask();
        if (answer === 'asked') return { kind: 'asked' };
        if (answer === 'holder-no-radio')
          return { kind: 'problem', text: t('ota.host.beaconHolderNoRadio', { holder }) };
      }
      const problem = await beaconHere();
      return problem === null ? { kind: 'sent' } : { kind: 'problem', text: problem };
    },
    answer: view && holder !== null ? beaconAskWords(view, holder, clock, t) : null,
    isAwaited: view?.kind === 'asked',
  };
}

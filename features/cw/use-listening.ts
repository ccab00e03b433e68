/*
 * Turns the listening settings of the config into requests to the station, for starting and for
 * changing the pitch. The input device by id and name is added on computers only.
 */
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useDesktop } from '../../ui';
import type { CwListenRequest } from './cw-service';

export interface CwListening {
  /** The way it is set up. */
  readonly start: () => Promise<void>;
  /** Keeps to the signal of one pitch from now on; 0 for the whole band. */
  readonly holdPitch: (pitchHz: number) => void;
}

export function useListening(): CwListening {
  const { cw } = useStation();
  const isComputer = useDesktop();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const { pitch, type, input } = useEngineValue(({ config }) => ({
    pitch: config.cwListenPitchHz,
    type: config.cwInputDevice,
    input: { id: config.cwDesktopInputId, name: config.cwDesktopInputName },
  }));

  const request = (pitchHz: number): CwListenRequest => ({
    pitchHz,
    inputDeviceType: type,
    ...(isComputer && { inputDevice: input }),
  });

  return {
    start: () => cw.startCwListening(request(pitch)),
    // The new pitch goes straight into the request, because the pitch read above is still that of
    // the last render. Saving and relistening run side by side, and neither waits for the other.
    holdPitch(cwListenPitchHz) {
      detached('cw.listenPitch', updateConfig({ cwListenPitchHz }));
      detached('cw.relisten', cw.relistenCw(request(cwListenPitchHz)));
    },
  };
}

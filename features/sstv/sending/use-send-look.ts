import { useMemo } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { type TransmitCallsignBlock, transmitCallsignBlock } from '../../../links/guarded-hub';
import type { SstvMode } from '../../../modem/sstv-mode';
import { useSnapshotPart } from '../../../seam/use-snapshot';
import { SSTV_MODES } from '../sstv-modes';
import { pictureComposer, type SstvSendLook } from './picture-composer';

export interface SendLook {
  /** The same object until something in it changes: each new one has the picture made again. */
  readonly look: SstvSendLook;
  readonly mode: SstvMode;
  /** Without SSID. */
  readonly callsign: string;
  /** Why the station may not transmit; null when it may. */
  readonly block: TransmitCallsignBlock | null;
}

/** How the picture to send is to look, by the settings of the station and the choices of this window. */
export function useSendLook(): SendLook {
  const config = useEngineValue(({ config }) => ({
    mode: config.sstvSendMode,
    text: config.sstvSendText,
    shows: config.sstvSendCallsign,
    callsign: config.callsign,
  }));
  const cardColour = useSnapshotPart(pictureComposer.composition, colourOf);
  const mode = SSTV_MODES.find(({ name }) => name === config.mode) ?? SSTV_MODES[0]!;
  const callsign = config.callsign.trim().toUpperCase().split('-')[0]!;
  const block = transmitCallsignBlock(config.callsign);
  const { name } = mode;
  const { text } = config;
  const shown = config.shows && !block ? callsign : '';
  const look = useMemo(() => ({ mode: name, callsign: shown, text, cardColour }), [name, shown, text, cardColour]);
  return { look, mode, callsign, block };
}

function colourOf({ cardColour }: { readonly cardColour: number }): number {
  return cardColour;
}

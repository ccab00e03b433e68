/*
 * Guards the switching of a repeat: turning it on composes the packet first, and a blocking issue
 * or an unconfirmed wide path leaves everything unsaved, the edits included.
 */
import { APP_TOCALL } from '../../config/app-tocall';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackComposer } from '../../foundation/reports/analytics';
import { type ComposeIssue, composePacket, isBlocking, WIDE_PATH_HOPS } from './compose-packet';
import { confirmWidePath } from './confirm-wide-path';
import type { SavedPacket } from './saved-packet';
import { type SavedPacketPatch, useSavedPackets } from './use-saved-packets';

/**
 * Switches a saved packet's repeat on or off, and saves the edits that are given with it. One that can't be sent stays off:
 * then `refuse` is told what speaks against it.
 */
export function useComposerRepeat(
  refuse: (packet: SavedPacket, issue: ComposeIssue) => void,
): (packet: SavedPacket, on: boolean, edits?: SavedPacketPatch) => void {
  const t = useT();
  const stationCallsign = useEngineValue(({ config }) => config.callsign);
  const { change } = useSavedPackets();

  function save(packet: SavedPacket, repeat: boolean, edits?: SavedPacketPatch) {
    trackComposer(repeat ? 'repeat_on' : 'repeat_off');
    // The switch state is spread last, so it wins over a repeat value among the edits.
    detached('composer.repeat', change(packet.id, { ...edits, repeat }));
  }

  return (packet, on, edits) => {
    // Switching off needs no check, so a packet that has become invalid can still be stopped.
    if (!on) return save(packet, false, edits);
    const { issues, hops } = composePacket(packet, { stationCallsign, tocall: APP_TOCALL });
    // Issues that don't block are passed over here without a word to the caller.
    const blocking = issues.find(isBlocking);
    if (blocking) return refuse(packet, blocking);
    if (hops < WIDE_PATH_HOPS) return save(packet, true, edits);
    const ask = async () => {
      if (await confirmWidePath(hops, 'composer.wideConfirm.repeat', t)) save(packet, true, edits);
    };
    // The question is answered later, so the returned function ends before anything is saved.
    detached('composer.repeatWide', ask());
  };
}

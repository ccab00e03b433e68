/*
 * Holds the one CW store of the runtime and wraps it as the service that the windows of a station
 * use. Store and audience sit at module level, so cwServices may run again for a restarted station
 * without losing what is being heard. Other code can ask whether CW is listening or sending, and
 * can end a transmission, without having a service.
 */
import { backgroundLink } from '../../engine/background/background-link';
import type { Holdings } from '../../engine/holdings';
import { isFeatureOn, onFeatureFlagsChange } from '../../foundation/remote/feature-flags';
import { isAudioChannelRunning } from '../../links/sound/audio-modem';
import * as cw from '../../links/sound/cw';
import { Audience } from '../../seam/audience';
import type { CwService } from './cw-service';
import { effectiveSpacing } from './cw-settings';
import { CwStore } from './cw-store';

/** One per runtime: a station that is started again goes on listening. */
const store = new CwStore({
  modem: cw,
  endService: () => backgroundLink.setServiceReason('cw', false),
});
/**
 * Leaving ends the listening only; a text on its way out isn't touched here.
 */
const audience = new Audience(() => store.stopCwListening('left the CW screen'));

export function isCwListening(): boolean {
  return store.isListening;
}

export function isCwSending(): boolean {
  return store.state.get().sending !== null;
}

export function endMorse(why: string): void {
  store.stopSendingCwText(why);
}

/** The services for the windows of a station. */
export function cwServices(engine: Holdings): (gone: AbortSignal) => CwService {
  // Runs on a change of the flags and acts only if cw is off: sending ends first, then listening.
  const endFollowing = onFeatureFlagsChange(() => {
    if (isFeatureOn('cw')) return;
    store.stopSendingCwText();
    engine.detach('cw.flag', () => store.stopCwListening('the cw feature flag went off'));
  });
  engine.whileRunning(endFollowing);

  const common: Omit<CwService, 'attend'> = {
    state: store.state,
    loadCwLog: async () => store.loadCwLog(),
    startCwListening: (request) => store.startCwListening(request),
    stopCwListening: (reason) => store.stopCwListening(reason),
    relistenCw: (request) => store.relistenCw(request),
    cwStats: async () => cw.cwStats(),
    sendCwText: (request) => store.sendCwText(request),
    stopSendingCwText: async () => store.stopSendingCwText(),
    // A failed calculation gives 0, which the send box takes as not known.
    cwSendSeconds: ({ text, wpm, spacingWpm, pitchHz }) =>
      cw
        .cwSendSeconds({ text, wpm, spacingWpm: effectiveSpacing(wpm, spacingWpm), pitchHz, hold: false })
        .catch(() => 0),
    isAudioChannelRunning: async () => isAudioChannelRunning(),
    clearCwLog: async () => store.clearCwLog(),
  };
  // The windows share all methods but attend, which is bound to the signal of its own window.
  return (gone) => ({ ...common, attend: async () => audience.attend(gone) });
}

/*
 * Sends a batch of frames over one channel, after checking the callsign, the hold on transmitting
 * and the link, in that order. Frames go out one at a time, each awaited through `hub.inTime` and
 * then passed to `noteLink` if there is one. The first refusal ends the batch with false, although
 * earlier frames may already have been taken. Failures are noted for each channel without
 * immediate repeats.
 */
import { bytesToLatin1, type Frame, parseCallsign } from '../../../core';
import { asError } from '../../../foundation/as-error';
import { transmitCallsignBlock } from '../../../links/guarded-hub';
import type { StationFrame } from '../pacsat/pacsat-air';
import { isReady } from './file-channels';
import { describeFileFrame } from './file-frame-text';
import type { RadioFilesDeps } from './radio-files-deps';

/** Puts the frames of file transfers on the air. What doesn't get through, the stations ask for again. */
export class FrameSender {
  private readonly deps: Pick<RadioFilesDeps, 'hub' | 'callsign' | 'note' | 'noteLink'>;
  /**
   * Holds just the latest failure text of each channel, so a different failure in between lets an
   * earlier one be noted again.
   */
  private readonly lastFailures = new Map<string, string>();

  constructor(deps: FrameSender['deps']) {
    this.deps = deps;
  }

  /** False when the radio didn't take them. */
  async send(channelId: string, frames: readonly StationFrame[]): Promise<boolean> {
    const { hub, callsign, noteLink } = this.deps;
    const name = hub.nameOf(channelId);
    // A blocked callsign is treated like one that doesn't parse: the result is false, and nothing
    // is noted.
    const source = transmitCallsignBlock(callsign()) ? null : parseCallsign(callsign());
    if (!source) return false;
    if (hub.transmitHeld !== null) {
      this.noteFailure(channelId, `another device is running this station: frames for ${name} were not sent`);
      return false;
    }
    const link = hub.get(channelId);
    if (!link || !isReady(link)) {
      this.noteFailure(channelId, `${name} is not connected: frames for it were not sent`);
      return false;
    }
    for (const { destination, pid, info } of frames) {
      const frame: Frame = { source, destination, path: [], payload: bytesToLatin1(info), raw: '', pid };
      try {
        await hub.inTime(link.send(frame));
      } catch (error) {
        this.noteFailure(channelId, `${name} refused a frame: ${asError(error).message}`);
        return false;
      }
      noteLink?.(channelId, 'tx', describeFileFrame(frame));
    }
    return true;
  }

  /** Once, as it would come again with every frame. */
  private noteFailure(channelId: string, text: string): void {
    if (this.lastFailures.get(channelId) === text) return;
    this.lastFailures.set(channelId, text);
    this.deps.note(text);
  }
}

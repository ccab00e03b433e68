import { bytesToLatin1 } from '../../core';

/** A station that missed a frame is sent it again after seconds, or at once when it says so. */
const MOST_ALIKE = 3;
const WITHIN_MS = 5_000;

/**
 * Notices frames that go round in circles. A channel may lead to the station's own port, or two stations may be each
 * other's TNC: a single frame would then keep their radios transmitting.
 */
export class CirclingFrames {
  /** When each frame came lately, the one that came last at the end. */
  private readonly times = new Map<string, readonly number[]>();

  /** Whether the frame has come too often by now. */
  notice(ax25: Uint8Array, uptime: number): boolean {
    const isPast = (at: number) => uptime - at >= WITHIN_MS;
    for (const [frame, times] of this.times) {
      if (!times.every(isPast)) break;
      this.times.delete(frame);
    }
    const frame = bytesToLatin1(ax25);
    const lately = (this.times.get(frame) ?? []).filter((at) => !isPast(at));
    if (lately.length >= MOST_ALIKE) return true;
    this.times.delete(frame);
    this.times.set(frame, [...lately, uptime]);
    return false;
  }
}

/*
 * Stops a picture whose way out never asks for sound, and expects the stop to be told as an event
 * with no lines sent.
 */
import { expect, test, vi } from 'vitest';
import { sstvModesJson } from '../../features/sstv/sstv-modes';
import { Arguments } from '../command';
import type { WayOut } from './sound-channels';
import { DEFAULT_DEVICE } from './sound-system';
import { SstvSender } from './sstv-sender';
import { SstvTransmission } from './sstv-transmission';

test('a picture can be stopped though its sound card has taken no sound yet', async () => {
  const emit = vi.fn();
  const sender = new SstvSender(emit);
  const transmission = new SstvTransmission(new Arguments({ modesJson: sstvModesJson(), mode: 'PD290', cwId: '' }));
  // This way leaves its sound untouched and only rejects on abort, so the empty pixels are never
  // read and linesSent keeps its initial 0.
  const way: WayOut = {
    name: 'audio-channel',
    output: DEFAULT_DEVICE,
    send: (_sound, _seconds, signal) =>
      new Promise((_, fail) => signal.addEventListener('abort', () => fail(signal.reason))),
  };
  // The way is still pending here, so this completes through the PLAYS_AFTER_MS timer.
  await sender.send(transmission, { width: 800, height: 616, pixels: new Uint8Array() }, way);
  sender.stop();
  const outcome = { result: 'stopped', mode: 'PD290', linesSent: 0, height: 616 };
  await vi.waitFor(() => expect(emit).toHaveBeenLastCalledWith('onSstvSendFinished', outcome));
});

/*
 * Checks that progress and the final event of CwSender come from the clock and not from how much
 * sound was fetched. The way out here takes all the sound at once and then stays pending until it
 * is aborted, so the faked time alone moves the position.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { MorseKeyer } from '../../modem/morse-keyer';
import { CwSender } from './cw-sender';
import type { WayOut } from './sound-channels';
import { DEFAULT_DEVICE } from './sound-system';

test('progress follows the clock, since the sound is asked for ahead of its time', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance', 'setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const emit = vi.fn();
  const sender = new CwSender(emit);
  const text = 'EE TT';
  // A dot and the gap behind it are four units of 60 ms.
  const keyer = new MorseKeyer({ text, wpm: 20, spacingWpm: 0, pitchHz: 700, hold: 0 });
  const way: WayOut = {
    name: 'sound-card',
    output: DEFAULT_DEVICE,
    send: (sound, _, signal) => {
      expect([...sound].length).toBeGreaterThan(0);
      return new Promise((_, fail) => signal.addEventListener('abort', () => fail(signal.reason)));
    },
  };
  const sent = sender.send(text, keyer, way);
  // Ticks come at 100, 200 and 300 ms. The second letter begins at 240 ms, so the tick at 200
  // finds nothing new and only two events are emitted.
  vi.advanceTimersByTime(350);
  expect(emit.mock.calls).toEqual([
    ['cw-send-progress', { position: 1 }],
    ['cw-send-progress', { position: 2 }],
  ]);
  sender.stop();
  await sent;
  const outcome = { result: 'stopped', position: 2, reason: '', via: 'sound-card', length: 5 };
  await vi.waitFor(() => expect(emit).toHaveBeenLastCalledWith('cw-send-finished', outcome));
  expect(sender.isSending).toBe(false);
});

/*
 * Lets listenTo start a shell script in the place of arecord, so that its handling of a failing
 * recorder is tested without a sound card. One script goes silent while its process lives on, the
 * other fails at once. The scripts are found through PATH, which is restored after each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listenTo } from './sound-card';
import { DEFAULT_DEVICE } from './sound-system';

/** In the place of the system's program that records. */
function recordWith(script: string): void {
  const folder = mkdtempSync(join(tmpdir(), 'sound-'));
  writeFileSync(join(folder, 'arecord'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  // In front, so that this arecord is found first; the rest stays, for the script needs head and
  // sleep.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
}

const UNHEARD = { onSound: () => {}, onOverrun: () => {}, onEnd: () => {} };

test('a device that hangs is given up, so that the link can open it again', async () => {
  // Sends 1920 bytes, which are 960 samples of 16 bits, then nothing more. With exec, sleep takes
  // over the shell's process, so ending that process leaves no child behind.
  recordWith('head -c 1920 /dev/zero\nexec sleep 60');
  // Before listenTo, so that the timers it sets are the false ones.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const onEnd = vi.fn();
  await listenTo(DEFAULT_DEVICE, { ...UNHEARD, onEnd });
  vi.advanceTimersByTime(9000);
  expect(onEnd).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledOnce());
});

test('a computer without a sound card says so', async () => {
  // The end of this message is what ALSA.withoutCard looks for.
  recordWith('echo "arecord: main:831: audio open error: No such file or directory" >&2\nexit 1');
  await expect(listenTo(DEFAULT_DEVICE, UNHEARD)).rejects.toThrow('No sound card was found.');
});

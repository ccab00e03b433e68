import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { DEFAULT_DEVICE, listenTo } from './sound-card';

test('a device that hangs is given up, so that the link can open it again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sound-'));
  writeFileSync(join(folder, 'arecord'), '#!/bin/sh\nhead -c 1920 /dev/zero\nexec sleep 60\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  const onEnd = vi.fn();
  await listenTo(DEFAULT_DEVICE, { onSound: () => {}, onOverrun: () => {}, onEnd });
  vi.advanceTimersByTime(9000);
  expect(onEnd).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledOnce());
});

/*
 * Checks what happens when a device hangs, is missing or has moved to another id. The first three
 * tests let listenTo and play start real child processes, whose programs are shell scripts that
 * soundBy puts first in the PATH. The last two hand invented lists to deviceOf and start nothing.
 * What deviceOf remembers by id outlives a test, so those two ask for different ids.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { deviceOf, listenTo, play, soundSystem } from './sound-card';
import { DEFAULT_DEVICE } from './sound-system';

/** In the place of the system's programs that record and play. */
function soundBy(script: string): void {
  const folder = mkdtempSync(join(tmpdir(), 'sound-'));
  for (const program of ['arecord', 'aplay']) {
    writeFileSync(join(folder, program), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
}

/** A program that waits for its driver stays when it is killed, as a part of this one does. */
function hangBy(script: string): void {
  // The background sleep inherits stdout and stderr and holds them open after the shell is killed.
  // No close event comes then, and exitOf has to give up by its own timer.
  soundBy(`sleep 30 &\n${script}`);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

const UNHEARD = { onSound: () => {}, onOverrun: () => {}, onEnd: () => {} };

test('a device that hangs is given up, so that the link can open it again', async () => {
  // Without -q as the first argument this line lands on stderr, and endOf would report what
  // follows its last colon, "Signed 16 bit, Mono", as the reason.
  const greeting = `case "$1" in -q) ;; *) echo "Recording raw data 'stdin' : Signed 16 bit, Mono" >&2 ;; esac`;
  hangBy(`${greeting}\nhead -c 1920 /dev/zero; exec sleep 30`);
  const onEnd = vi.fn();
  await listenTo(DEFAULT_DEVICE, { ...UNHEARD, onEnd });
  // The silence that came restarted the wait of 10,000 ms, so 9000 are too few. At 10,000 the
  // recorder is killed, and at 11,000 its pipes are destroyed and onEnd is due.
  vi.advanceTimersByTime(9000);
  expect(onEnd).not.toHaveBeenCalled();
  vi.advanceTimersByTime(2000);
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledOnce());
  expect(onEnd).toHaveBeenCalledWith(new Error('The system’s sound device could not be used.'));
});

test('a device that hangs while it plays is not waited for, since a radio is keyed meanwhile', async () => {
  hangBy('exec cat > /dev/null');
  const ending = new AbortController();
  const hasBegun = vi.fn();
  function* sound() {
    yield new Int16Array(200_000);
    hasBegun();
  }
  const played = expect(play(DEFAULT_DEVICE, sound(), ending.signal)).rejects.toThrow('enough');
  await vi.waitFor(() => expect(hasBegun).toHaveBeenCalled());
  ending.abort(new Error('enough'));
  // This is the time exitOf grants a killed program; play then throws the reason of the abort, not
  // the player's error.
  vi.advanceTimersByTime(1000);
  await played;
});

test('a computer without a sound card says so', async () => {
  soundBy('echo "arecord: main:831: audio open error: No such file or directory" >&2\nexit 1');
  await expect(listenTo(DEFAULT_DEVICE, UNHEARD)).rejects.toThrow('No sound card was found.');
});

test('while a radio is off, the card of another one that has its name is not taken for it', () => {
  const connectionOf = vi.spyOn(soundSystem(), 'connectionOf');
  onTestFinished(() => connectionOf.mockRestore());
  const find = (connections: Readonly<Record<string, string>>) => {
    connectionOf.mockImplementation(({ id }) => connections[id]!);
    const listed = Object.keys(connections).map((id) => ({ id, name: 'USB Audio CODEC' }));
    return deviceOf(listed, 'CODEC_1', 'USB Audio CODEC').id;
  };
  expect(find({ CODEC: '001/003', CODEC_1: '001/004' })).toBe('CODEC_1');
  expect(() => find({ CODEC: '001/003' })).toThrow('not connected');
  // Asked twice, because a failed search must not overwrite the remembered neighbour 001/003.
  expect(() => find({ CODEC: '001/003' })).toThrow('not connected');
  // The other one was switched off, and this one on: alone, it has the first name.
  expect(find({ CODEC: '001/005' })).toBe('CODEC');
});

test('a headset that has the id of a radio’s sound card since that is gone, or since a restart, is not taken for it', () => {
  const [RADIO, HEADSET] = ['USB PnP Sound Device, USB Audio', 'USB Audio Device, USB Audio'];
  const find = (...names: readonly string[]) =>
    deviceOf(
      names.map((name, i) => ({ id: `Device_${i}`, name })),
      'Device_0',
      RADIO,
    ).name;
  expect(find(RADIO, HEADSET)).toBe(RADIO);
  // Ids follow the place in the list, so the headset now has Device_0 and the radio Device_1: the
  // name has to win.
  expect(find(HEADSET, RADIO)).toBe(RADIO);
  expect(() => find(HEADSET)).toThrow('not connected');
});

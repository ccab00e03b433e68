import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { KissCommand, kissEncode } from '../../core';
import { SAMPLE_RATE } from './sound-system';
import { SoundTnc, type SoundTncOptions } from './sound-tnc';

const PACKET = kissEncode(Uint8Array.from({ length: 40 }, (_, i) => i + 40));
/**
 * Makes waiting short: with persistence 255 a free channel is nearly always taken at the first
 * try, a slot lasts 10 ms, and the delay after keying is 10 steps of 10 ms, so 100 ms.
 */
const EAGER = [
  ...kissEncode(Uint8Array.of(255), KissCommand.Persistence),
  ...kissEncode(Uint8Array.of(1), KissCommand.SlotTime),
  ...kissEncode(Uint8Array.of(10), KissCommand.TxDelay),
];

/**
 * Holds the TNC made last, which is the one that the hook stops after a test.
 */
let tnc: SoundTnc | null = null;
afterEach(() => tnc?.stop());

/** Notes when the radio is keyed, and every sound between. */
function tncWith(play: SoundTncOptions['play'], key = async (_isOn: boolean) => {}) {
  const log: string[] = [];
  const onFailure = vi.fn<(error: Error) => void>();
  const made = new SoundTnc({
    mode: 'vhf1200',
    maximumEffort: false,
    fx25CheckBytes: 0,
    keying: {
      kind: 'serial',
      async key(isOn) {
        // Noted only once the line is set: an order that fails leaves no entry, and a slow one
        // appears when it completes.
        await key(isOn);
        log.push(isOn ? 'on' : 'off');
      },
      release: async () => void log.push('released'),
    },
    isTaken: () => false,
    ready: async () => {},
    play: async (sound, signal) => {
      log.push('sound');
      await play(sound, signal);
    },
    onData: () => {},
    note: (text) => log.push(text),
    onFailure,
  });
  // These frames only set parameters. The queue stays empty, so no transmission begins here.
  made.write(Uint8Array.from(EAGER));
  tnc = made;
  return { tnc: made, log, onFailure };
}

const untilAborted = (_sound: unknown, signal: AbortSignal) =>
  new Promise<void>((_, fail) => signal.addEventListener('abort', () => fail(signal.reason)));

test('the radio is keyed for the sound alone, and packets that wait go together', async () => {
  const { tnc, log } = tncWith(async () => {});
  tnc.write(Uint8Array.from([...PACKET, ...PACKET]));
  await vi.waitFor(() => expect(log).toEqual(['on', 'sound', 'off']));
  expect(tnc.burstsSent).toBe(1);
});

test('the radio is let go when the sound fails, when it never ends and when the modem stops', async () => {
  const failing = tncWith(async () => {
    throw new Error('no such device');
  });
  failing.tnc.write(PACKET);
  await vi.waitFor(() => expect(failing.onFailure).toHaveBeenCalledWith(new Error('no such device')));
  expect(failing.log).toEqual(['on', 'sound', 'off']);

  const hanging = tncWith(untilAborted);
  hanging.tnc.write(PACKET);
  await vi.waitFor(() => expect(hanging.log).toEqual(['on', 'sound', 'off']));
  expect(hanging.onFailure.mock.calls[0]?.[0].message).toContain('watchdog');

  const stopped = tncWith(untilAborted);
  stopped.tnc.write(PACKET);
  await vi.waitFor(() => expect(stopped.log).toEqual(['on', 'sound']));
  await stopped.tnc.stop();
  // The order matters: stop waits for the transmission to unkey the radio before it releases the
  // line. The abort is no failure, so onFailure stays silent.
  expect(stopped.log).toEqual(['on', 'sound', 'off', 'released']);
  expect(stopped.onFailure).not.toHaveBeenCalled();
});

test('who sends something else is told when the channel stops', async () => {
  const { tnc, log } = tncWith(untilAborted);
  const sent = tnc.sendSound([], 60, new AbortController().signal);
  await vi.waitFor(() => expect(log).toEqual(['on', 'sound']));
  void tnc.stop();
  await expect(sent).rejects.toThrow('The audio channel has stopped.');
});

test('what would wait for minutes behind a picture is refused, until that is ended', async () => {
  const { tnc, log } = tncWith(untilAborted);
  const stopping = new AbortController();
  const sent = tnc.sendSound([], 120, stopping.signal);
  await vi.waitFor(() => expect(log).toEqual(['on', 'sound']));
  // Nearly 120 seconds are left, more than the 60 that a packet may wait.
  expect(() => tnc.write(PACKET)).toThrow('longer than a packet can wait');
  stopping.abort();
  // Accepted at once, though the picture may not have unkeyed yet: enqueue looks at the aborted
  // signal, and waitForTurn holds the packet back until the sound is gone.
  tnc.write(PACKET);
  await expect(sent).rejects.toThrow();
  await vi.waitFor(() => expect(log).toEqual(['on', 'sound', 'off', 'on', 'sound']));
});

test('a radio that does not hear that it is let go takes the channel with it', async () => {
  const { tnc, onFailure } = tncWith(
    async () => {},
    async (isOn) => {
      if (!isOn) throw new Error('unplugged');
    },
  );
  // Completes although unkeying fails, since the sound itself went out; the failure is told
  // through onFailure alone.
  await tnc.sendSound([], 0, new AbortController().signal);
  expect(onFailure).toHaveBeenCalledWith(new Error('unplugged'));
  expect(tnc.isTransmitting).toBe(false);
});

test('a radio that is being told to go on is let go after that', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const slow = { keying: async () => {}, ends: () => {}, isOver: () => {} };
  const { tnc, log } = tncWith(
    () => new Promise((resolve) => (slow.isOver = resolve)),
    () => slow.keying(),
  );
  const sent = tnc.sendSound([], 60, new AbortController().signal);
  await vi.waitFor(() => expect(log).toEqual(['on', 'sound']));
  slow.keying = () => new Promise((resolve) => (slow.ends = resolve));
  // Fires the repeated order to transmit, which now hangs until slow.ends is called.
  vi.advanceTimersToNextTimer();
  slow.keying = async () => {};
  slow.isOver();
  // Leaves time for a premature "off". If transmit did not wait for the repeated order, the log
  // would end in "on" and the radio would stay keyed.
  await sleep(10);
  slow.ends();
  await sent;
  expect(log).toEqual(['on', 'sound', 'on', 'off']);
});

test('a packet waits until the others have ended theirs', async () => {
  let sound = new Int16Array();
  const other = tncWith(async ([played]) => {
    sound = Int16Array.from(played ?? []);
  });
  other.tnc.write(PACKET);
  await vi.waitFor(() => expect(sound.length).toBeGreaterThan(0));

  const { tnc, log } = tncWith(async () => {});
  tnc.hear(sound.subarray(0, sound.length / 2));
  tnc.write(PACKET);
  // About ten slots pass. With this persistence the packet would almost surely have gone out by
  // then if half a packet in the receiver did not mark the channel as busy.
  await sleep(100);
  expect(log).toEqual([]);
  tnc.hear(sound.subarray(sound.length / 2));
  // A tenth of a second of silence, 4800 samples, follows the other packet, so that the receiver
  // can notice its end.
  tnc.hear(new Int16Array(SAMPLE_RATE / 10));
  await vi.waitFor(() => expect(log).toEqual(['on', 'sound', 'off']));
});

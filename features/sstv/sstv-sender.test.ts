/*
 * Drives the sender against a mocked modem and checks the published transmission as it starts,
 * advances, stops, finishes and fails. The modem's events are played by hand through the handlers
 * that the sender subscribes with on its first send, so a test decides whether an event comes
 * before or after the modem's answer.
 */
import { expect, test, vi } from 'vitest';
import type { SstvHandlers, SstvSendOptions } from '../../links/sound/sstv';
import { SstvSender } from './sstv-sender';

const OPTIONS: SstvSendOptions = {
  picture: 'a.png',
  mode: 'Robot 36',
  cwId: 'DE Q0OWN',
  cwWpm: 20,
  cwPitchHz: 800,
  cwHold: false,
};
const prepare = async () => OPTIONS;
const SENT = { result: 'sent', mode: 'Robot 36', linesSent: 240, height: 240 };

function senderOnModem() {
  let handlers: SstvHandlers = {};
  const modem = {
    sendSstv: vi.fn(async () => 'audio-channel'),
    stopSendingSstv: vi.fn(),
    sstvSendSeconds: vi.fn(async () => 41.6),
    exportSstvSound: vi.fn(async () => 'a.wav'),
    saveSstvRecording: vi.fn(async () => {}),
    setSstvSendSpeaker: vi.fn(),
    subscribeSstv(those: SstvHandlers) {
      handlers = those;
      return () => {};
    },
  };
  const sender = new SstvSender(modem);
  // `tells` reads the handlers at the moment of the call, since they stay empty until the first
  // send subscribes.
  return { sender, modem, state: () => sender.transmission.get(), tells: () => handlers };
}

test('one picture goes out at a time, and tells how far it is and how it ended', async () => {
  const { sender, modem, state, tells } = senderOnModem();
  const copy = { on: true, volume: 50, output: { id: 'hw:1', name: 'Speakers' } };
  // The second call is turned away while the first is still preparing, the third by the picture
  // that is then going out.
  await Promise.all([sender.send(prepare, 240, copy), sender.send(prepare, 240)]);
  await sender.send(prepare, 240);
  expect(modem.sendSstv).toHaveBeenCalledOnce();
  expect(modem.setSstvSendSpeaker).toHaveBeenCalledWith(true, 0.25, copy.output);
  expect(state().sending).toEqual({
    via: 'audio-channel',
    mode: 'Robot 36',
    linesSent: 0,
    height: 240,
    part: 'picture',
  });
  tells().sendProgress?.({ linesSent: 240, height: 240, part: 'id' });
  expect(state().sending).toMatchObject({ linesSent: 240, part: 'id' });
  // Stopping only asks the modem; `sending` stays set until the finished event clears it.
  sender.stopSending();
  expect(modem.stopSendingSstv).toHaveBeenCalledOnce();
  tells().sendFinished?.({ ...SENT, result: 'failed', reason: 'the radio is gone' });
  expect(state()).toMatchObject({ sending: null, last: { result: 'failed' }, problem: 'the radio is gone' });
  sender.forgetOutcome();
  expect(state()).toMatchObject({ last: null, problem: null });
});

test('a picture that has to give way to an emergency while it starts is ended at once', async () => {
  const { sender, modem } = senderOnModem();
  const started = sender.send(prepare, 240);
  // Nothing is being sent yet, so the reason is only kept, and `send` acts on it once the modem
  // has answered.
  sender.stopSending('for an emergency');
  await started;
  expect(modem.stopSendingSstv).toHaveBeenCalledOnce();
});

test('a picture that is out before the modem has answered is not shown as being sent', async () => {
  const { sender, modem, state, tells } = senderOnModem();
  // The finished event comes inside the modem's call; `send` then finds `last` filled and doesn't
  // set `sending`.
  modem.sendSstv.mockImplementationOnce(async () => {
    tells().sendFinished?.(SENT);
    return 'device';
  });
  await sender.send(prepare, 240);
  expect(state()).toMatchObject({ sending: null, last: { result: 'sent' }, problem: null });

  // A new send clears the last result first, so the failure stands alone.
  modem.sendSstv.mockRejectedValueOnce(new Error('no output'));
  await sender.send(prepare, 240);
  expect(state()).toMatchObject({ sending: null, last: null, problem: 'no output' });
  modem.exportSstvSound.mockRejectedValueOnce(new Error('no such mode'));
  expect(await sender.soundFile(prepare, 'a')).toBeNull();
  expect(state().problem).toBe('no such mode');
});

test('a picture that can’t be kept for the modem is told of, and the next one may go out', async () => {
  const { sender, modem, state } = senderOnModem();
  const fail = async () => {
    throw new Error('disk full');
  };
  // The error is caught in `send`, which also frees the sender; the modem is first reached by the
  // later call.
  await sender.send(fail, 240);
  expect(state()).toMatchObject({ sending: null, problem: 'disk full' });
  sender.forgetOutcome();
  expect([await sender.soundFile(fail, 'a'), state().problem]).toEqual([null, 'disk full']);
  await sender.send(prepare, 240);
  expect(modem.sendSstv).toHaveBeenCalledOnce();
});

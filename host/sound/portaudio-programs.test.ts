/*
 * Runs the PortAudio way to the sound cards against a sound server with two named devices. Each
 * station couples a SoundTnc to a waiting player, and what one plays the other hears through
 * listenTo. The tests that need sound share the one server and are skipped where it or the library
 * is absent; the comparison of card names needs neither. The last test stops the server and starts
 * it again, standing in for a card that is pulled out and put back.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { KissCommand, KissDeframer, kissEncode } from '../../core';
import type { DesktopAudioDevice } from '../../links/sound/desktop-modem';
import { HAS_SOUND_SERVER, SoundServer } from '../../test/sound-server';
import { PORTAUDIO } from './portaudio-programs';
import { listenTo, listSoundDevices, play, standBy } from './sound-card';
import { SoundTnc } from './sound-tnc';

/** Linux takes another way to its sound cards unless it is told to. */
const CAN_TRY = HAS_SOUND_SERVER && PORTAUDIO.missingPackage() === null;

/**
 * Names outside ASCII, one of them with brackets, have to survive the arguments and the output of
 * the program, since the name is also the id.
 */
const [HERE, THERE] = ['Funkgerät (Höhe)', 'ラジオ'].map((name): DesktopAudioDevice => ({ id: name, name })) as [
  DesktopAudioDevice,
  DesktopAudioDevice,
];
const server = new SoundServer(HERE.name, THERE.name);

beforeAll(async () => {
  vi.stubEnv('QUILVANE_SOUND', 'portaudio');
  for (const [name, value] of Object.entries(server.environment)) vi.stubEnv(name, value);
  if (CAN_TRY) await server.start();
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await server.remove();
});

// The text in brackets is compared, and one may be the beginning of the other: "2- USB Audio CODE"
// begins "2- USB Audio CODEC ", so a name cut short still matches. Without brackets the whole name
// counts.
test.each([
  ['Lautsprecher (2- USB Audio CODE', 'Mikrofon (2- USB Audio CODEC )', true],
  ['Speakers (Realtek(R) Audio)', 'Microphone (USB Audio CODEC )', false],
  ['USB Audio CODEC', 'USB Audio CODEC', true],
  ['MacBook Pro Speakers', 'USB Audio CODEC', false],
])('whether “%s” and “%s” are on one card: %s', (output, input, areOnOne) => {
  expect(PORTAUDIO.areOnOneCard({ id: output, name: output }, { id: input, name: input })).toBe(areOnOne);
});

function stationAt(device: DesktopAudioDevice, tell: (what: string) => void): SoundTnc {
  const deframer = new KissDeframer();
  const player = standBy(device);
  onTestFinished(player.end);
  const tnc = new SoundTnc({
    mode: 'vhf1200',
    maximumEffort: false,
    fx25CheckBytes: 0,
    keying: { kind: 'vox', key: async (isOn) => tell(isOn ? 'keyed' : 'released'), release: async () => {} },
    isTaken: () => false,
    ready: player.ready,
    play: (sound, signal) => play(device, sound, signal),
    onData(bytes) {
      for (const { data } of deframer.push(bytes)) tell(Buffer.from(data).toString());
    },
    note: tell,
    onFailure: ({ message }) => tell(message),
  });
  // In KISS, 255 stands for a probability of 1, so no random wait holds up a packet. The delay
  // below is in units of 10 ms, thus 200 ms.
  tnc.write(kissEncode(Uint8Array.of(255), KissCommand.Persistence));
  tnc.write(kissEncode(Uint8Array.of(20), KissCommand.TxDelay));
  onTestFinished(() => tnc.stop());
  return tnc;
}

test.skipIf(!CAN_TRY)('every packet gets from one card to the other, while the radio is keyed', async () => {
  const log: string[] = [];
  const sender = stationAt(HERE, (what) => log.push(what));
  const heard: string[] = [];
  const receiver = stationAt(THERE, (what) => heard.push(what));
  const endListening = await listenTo(THERE, {
    onSound(samples) {
      // Noted only straight after "keyed", so at most once per transmission. Sound that came only
      // after the release would leave no entry, and the comparison at the end would fail.
      if (log.at(-1) === 'keyed' && samples.some((sample) => sample !== 0)) log.push('sound');
      receiver.hear(samples);
    },
    onOverrun: () => {},
    onEnd: ({ message }) => heard.push(message),
  });
  onTestFinished(endListening);
  const packets = Array.from({ length: 5 }, (_, i) => `This is packet ${i} of a few`);
  for (const packet of packets) {
    sender.write(kissEncode(Buffer.from(packet)));
    // The last bits are cut off if the player ends too early.
    await vi.waitFor(() => expect(heard.at(-1)).toBe(packet));
    // The next packet waits for the release, so that each gets a transmission of its own and the
    // log repeats the same three entries.
    await vi.waitFor(() => expect(log.at(-1)).toBe('released'));
  }
  expect(heard).toEqual(packets);
  expect(log).toEqual(packets.flatMap(() => ['keyed', 'sound', 'released']));
});

test.skipIf(!CAN_TRY)('a card that is pulled out is missed, and used again when it is back', async () => {
  const onEnd = vi.fn();
  const input = { onSound: () => {}, onOverrun: () => {}, onEnd };
  const endFirst = await listenTo(THERE, input);
  await server.stop();
  // The end of the recording has to be noticed without anyone asking for it, which may take far
  // longer than the usual wait of one second.
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledOnce(), 20_000);
  await endFirst();
  expect((await listSoundDevices()).inputs).toEqual([]);
  await expect(play(THERE, [new Int16Array(4800)], new AbortController().signal)).rejects.toThrow(
    'The sound device “ラジオ” could not be used: No such device.',
  );

  await server.start();
  expect((await listSoundDevices()).inputs).toContainEqual(THERE);
  const endListening = await listenTo(THERE, input);
  // A tenth of a second of silence is enough: the play has to complete, where the same call was
  // rejected while the server was down.
  await play(THERE, [new Int16Array(4800)], new AbortController().signal);
  await endListening();
});

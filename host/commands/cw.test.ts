/*
 * Runs the Morse and modem commands of two hosts on fake sound cards, through the bridge that a
 * station calls. Each host has its own command table, and `takeTurn` decides which of them the
 * bridge reaches, so a test takes a turn before it makes a store or a link. What was begun in one
 * host's turn goes on in the other's: Valley still listens while Hill sends. The hosts and cards
 * are shared by all the tests, so each one has to end what it began.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { CwStore } from '../../features/cw/cw-store';
import { KissTransport } from '../../links/kiss-transport';
import type { CwSendOptions } from '../../links/sound/cw';
import { createDesktopAudioModemStream } from '../../links/sound/desktop-modem';
import { FakeSoundCards } from '../../test/fake-sound-cards';
import { frameOf } from '../../test/frame-of';
import { HAS_SOCAT } from '../../test/serial-cable';
import { Arguments } from '../command';
import { CommandTable } from '../command-table';
import { SoundChannels } from '../sound/sound-channels';
import { cwCommands } from './cw';
import { modemCommands } from './modem';

const cards = new FakeSoundCards('Hill', 'Valley');
/** Two computers. The station's modules are those of whoever has its turn. */
const hillChannels = new SoundChannels();
/**
 * Made outside the host, because two tests ask these channels directly for a way out.
 */
const hill = hostWithSound(hillChannels);
const valley = hostWithSound();
let bridge: typeof import('../../links/sound/cw');

function hostWithSound(channels = new SoundChannels()): CommandTable {
  const host = new CommandTable();
  // Both groups get the same `channels`: this is how the Morse commands find the audio channel
  // that the modem commands have started.
  host.add(modemCommands(host.emit, cards.folder, channels));
  host.add(cwCommands(host.emit, channels));
  return host;
}

beforeAll(async () => {
  await cards.start();
  // The fake cards' folder comes first, so that its programs are found before the system's of the
  // same name.
  vi.stubEnv('PATH', `${cards.folder}:${process.env.PATH}`);
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux', cw: true });
  // Imported only now, since a static import would load the module before PATH and the desktop
  // global are set.
  bridge = await import('../../links/sound/cw');
});
afterAll(async () => {
  // The hosts end while the cards are still there, as stopping a host may have to close an input
  // or a sound.
  await hill.stop();
  await valley.stop();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  cards.stop();
});

function takeTurn(host: CommandTable): void {
  vi.stubGlobal('__APRS_BRIDGE__', host.forStation);
}

const cardOf = (name: string) => ({ id: `plughw:CARD=${name},DEV=0`, name: `Radio ${name}, USB Audio` });
const newStore = () => new CwStore({ modem: bridge, endService: async () => {} });

const SENDING: CwSendOptions = {
  text: 'CQ CQ DE N1CALL N1CALL K',
  ...{ wpm: 20, spacingWpm: 0, pitchHz: 700, hold: true, holdLevel: 0.1 },
  outputDevice: cardOf('Hill'),
};

async function connectChannel(): Promise<KissTransport> {
  const { id, name } = cardOf('Hill');
  const devices = { inputId: id, inputName: name, outputId: id, outputName: name };
  const desktop = { ...devices, pttMode: 'vox', pttPort: '' } as const;
  const options = { modemMode: 'vhf1200', maximumEffort: false, fx25CheckBytes: 0, desktop } as const;
  // By the KISS protocol a persistence of 255 is a chance of (255 + 1) / 256 = 1, so a packet
  // isn't held back by chance.
  const link = new KissTransport('Hill', () => createDesktopAudioModemStream(options), {
    kind: 'audio',
    tncConfig: { persistence: 255, slotTime: 1 },
  });
  await link.connect();
  return link;
}

test.skipIf(!HAS_SOCAT)('one station logs what another sends, also for after a restart', async () => {
  takeTurn(valley);
  const store = newStore();
  const startedAt = Date.now();
  // Listening begins with a pitch of 0, not the 700 Hz that are sent, so the check of `pitchHz`
  // below shows that the tone was found in the sound itself.
  await store.startCwListening({ pitchHz: 0, inputDeviceType: 0, inputDevice: cardOf('Valley') });
  expect(store.state.get()).toMatchObject({ listening: true, source: 'sound-card', problem: null });

  takeTurn(hill);
  const sent = vi.fn();
  bridge.subscribeCw({ sendFinished: sent });
  const link = await connectChannel();
  // The channel has the radio, whatever else was chosen.
  expect(await bridge.sendCw({ ...SENDING, outputDevice: cardOf('Valley') })).toBe('audio-channel');
  const { length } = SENDING.text;
  // A position equal to the length means that the text went out to its last character.
  const outcome = { result: 'sent', via: 'audio-channel', position: length, length, reason: '' };
  await vi.waitFor(() => expect(sent).toHaveBeenCalledWith(outcome));
  await link.close();

  const { lines } = await vi.waitFor(() => {
    const state = store.state.get();
    // With no line yet this is `undefined`, which isn't `false` either, so the wait goes on until
    // a line is there and finished.
    expect(state.lines[0]?.live).toBe(false);
    return state;
  });
  expect(lines).toMatchObject([{ kind: 'heard', text: SENDING.text, wpm: 20 }]);
  expect(Math.abs(lines[0]!.pitchHz! - 700)).toBeLessThan(10);
  expect(lines[0]!.at).toBeGreaterThan(startedAt - 30_000);
  const restarted = newStore();
  // The new store has only what the first one has kept, so equal lines prove that the log was
  // written.
  restarted.loadCwLog();
  expect(restarted.state.get().lines).toEqual(lines);
});

test.skipIf(!HAS_SOCAT)('a text is stopped, and one that can’t be sent says why', async () => {
  takeTurn(hill);
  const finished = vi.fn();
  bridge.subscribeCw({ sendFinished: finished });
  // An hour of Morse code is still on its way to the sound card when it is stopped.
  const text = SENDING.text.repeat(100);
  // The first test has closed its link. Were a channel still running, this would be
  // `audio-channel`.
  expect(await bridge.sendCw({ ...SENDING, text, wpm: 5 })).toBe('sound-card');
  // The first call has returned while its text is still playing, so the second meets a busy
  // sender.
  await expect(bridge.sendCw(SENDING)).rejects.toThrow('Another text is being sent');
  const { id, name } = cardOf('Hill');
  const picture = await hillChannels.wayOut(new Arguments({ channel: null }), id, name);
  // Refused even with no sound to send: the text holds the card against other users of the
  // channels too, not just against more Morse.
  await expect(picture.send([], 1, new AbortController().signal)).rejects.toThrow('sending something else');
  bridge.stopSendingCw();
  // The refused text has no outcome of its own; only the stopped one is reported.
  await vi.waitFor(() => expect(finished).toHaveBeenCalledOnce());
  expect(finished.mock.calls[0]).toMatchObject([{ result: 'stopped', length: text.length }]);

  // The keyer comes out at 0 seconds, which is refused before a card is looked for.
  await expect(bridge.sendCw({ ...SENDING, text: '#' })).rejects.toThrow('Morse has no sign');
  const outputDevice = { id: 'plughw:CARD=Gone,DEV=0', name: 'Gone' };
  await expect(bridge.sendCw({ ...SENDING, outputDevice })).rejects.toThrow('“Gone” is not connected');
});

test.skipIf(!HAS_SOCAT)('a packet waits for the end of what was begun before its channel was on', async () => {
  takeTurn(hill);
  const link = await connectChannel();
  const { id, name } = cardOf('Hill');
  const way = await hillChannels.wayOut(new Arguments({ channel: null }), id, name);
  // Much more than is on its way at once.
  const sound = [new Int16Array(10_000_000)];
  cards.slow.add('Hill');
  const ending = new AbortController();
  const sent = way.send(sound, 60, ending.signal);
  const played = () => cards.played.get('Hill')!;
  // Earlier tests may have played on this card, so the counts are relative: the long sound makes
  // it one more, the packet two.
  const before = played();
  await vi.waitFor(() => expect(played()).toBe(before + 1));
  await link.send(frameOf('N1CALL>APZQVL:>On the hill'));
  // `send` returns before the packet is heard. The pause gives a packet that doesn't wait the time
  // to show up in the count.
  await sleep(300);
  expect(played()).toBe(before + 1);
  ending.abort();
  await expect(sent).rejects.toThrow();
  await vi.waitFor(() => expect(played()).toBe(before + 2));
  await link.close();
});

test.skipIf(!HAS_SOCAT)('a card that is pulled out ends the listening', async () => {
  takeTurn(valley);
  const store = newStore();
  await store.startCwListening({ pitchHz: 700, inputDeviceType: 0, inputDevice: cardOf('Valley') });
  cards.pullOut('Valley');
  // Nobody sends a stop here: the end has to come from the input itself, with the reason in
  // `problem`.
  await vi.waitFor(() => expect(store.state.get().listening).toBe(false));
  expect(store.state.get().problem).toContain(cardOf('Valley').name);
});

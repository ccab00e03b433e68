/*
 * Runs the picture commands end to end. Two hosts in one process, each with its own command table
 * and sound channels, work on the same fake sound cards, and the client module reaches whichever
 * host is behind the bridge global. A test gives a host its turn, subscribes to its events, then
 * acts and waits for the events to come in. The cards, the home folder and the kept files are
 * shared by the tests, so what one changes on them has to be put back.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { SSTV_MODES, sstvModesJson } from '../../features/sstv/sstv-modes';
import { KissTransport } from '../../links/kiss-transport';
import { createDesktopAudioModemStream } from '../../links/sound/desktop-modem';
import type { SstvHandlers, SstvSendOptions } from '../../links/sound/sstv';
import type { RgbPicture } from '../../modem/sstv-colour';
import { keptFiles } from '../../native/kept-files';
import type { SoundDevice } from '../../native/link-modules/api';
import { FakeSoundCards } from '../../test/fake-sound-cards';
import { HAS_SOCAT } from '../../test/serial-cable';
import { CommandTable } from '../command-table';
import { decodePng, encodePng } from '../sound/png';
import { SoundChannels } from '../sound/sound-channels';
import { modemCommands } from './modem';
import { sstvCommands } from './sstv';

const cards = new FakeSoundCards('Hill', 'Valley', 'Speakers');
const home = mkdtempSync(join(tmpdir(), 'home-'));
/** Two computers. The station's modules are those of whoever has its turn. */
const hill = hostWithSound();
const valley = hostWithSound();
let bridge: typeof import('../../links/sound/sstv');

function hostWithSound(): CommandTable {
  const host = new CommandTable();
  // Both command groups get the same channels, so the picture commands know of a link that was
  // opened through the modem commands.
  const channels = new SoundChannels();
  host.add(modemCommands(host.emit, cards.folder, channels));
  host.add(sstvCommands(host.emit, channels));
  return host;
}

beforeAll(async () => {
  cards.loudspeakers.add('Speakers');
  await cards.start();
  // The folder of the fake cards comes first, so that programs in it are found before the system's
  // own.
  vi.stubEnv('PATH', `${cards.folder}:${process.env.PATH}`);
  vi.stubEnv('HOME', home);
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux', sstv: true });
  // Imported only here, because a static import would run the module before the globals and the
  // environment are stubbed.
  bridge = await import('../../links/sound/sstv');
  bridge.provideSstvModes(sstvModesJson);
});
// Hill has the turn unless a test hands it to Valley, and gets it back before the next test.
beforeEach(() => takeTurn(hill));
afterAll(async () => {
  await hill.stop();
  await valley.stop();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  cards.stop();
  rmSync(home, { recursive: true });
});

function takeTurn(host: CommandTable): void {
  // Only later calls go to the new host. What was subscribed before still comes from the earlier
  // one, as the first test needs.
  vi.stubGlobal('__APRS_BRIDGE__', host.forStation);
}

const cardOf = (name: string) => ({ id: `plughw:CARD=${name},DEV=0`, name: `Radio ${name}, USB Audio` });

const { width, height } = SSTV_MODES[0]!;
/**
 * Grey stripes of 100 pixels, or 300 bytes. In a row 320 pixels wide, the byte offset runs from 0
 * to 959, so the values are 60, 100 and 140, and 180 for the last 20 pixels.
 */
const PICTURE: RgbPicture = {
  width,
  height,
  pixels: Uint8Array.from({ length: width * height * 3 }, (_, i) => 60 + 40 * Math.floor((i % (3 * width)) / 300)),
};

/**
 * Writes the picture anew under the same name at each call. Its size is that of the first mode in
 * the list, so the mode named here has to have the same size.
 */
async function sendingThrough(outputDevice: SoundDevice): Promise<SstvSendOptions> {
  await keptFiles.write('sstv/1-to-send.png', await encodePng(PICTURE));
  const picture = keptFiles.address('sstv/1-to-send.png')!;
  return { picture, mode: 'Robot 36', cwId: 'DE N0CALL', cwWpm: 20, cwPitchHz: 800, cwHold: true, outputDevice };
}

/**
 * Opens an audio channel that has its input and its output on the same card. The caller has to
 * close the link, or the card stays taken for the tests that follow.
 */
async function connectChannel(card: string): Promise<KissTransport> {
  const { id, name } = cardOf(card);
  const devices = { inputId: id, inputName: name, outputId: id, outputName: name };
  const desktop = { ...devices, pttMode: 'vox', pttPort: '' } as const;
  const options = { modemMode: 'vhf1200', maximumEffort: false, fx25CheckBytes: 0, desktop } as const;
  const link = new KissTransport(card, () => createDesktopAudioModemStream(options), { kind: 'audio' });
  await link.connect();
  return link;
}

/** What the host whose turn it is tells of one thing. */
function heardOf<Name extends keyof SstvHandlers>(name: Name): Parameters<NonNullable<SstvHandlers[Name]>>[0][] {
  // Returned while still empty and filled as events come in, so it has to be asked for before the
  // action and read after waiting.
  const events: Parameters<NonNullable<SstvHandlers[Name]>>[0][] = [];
  bridge.subscribeSstv({ [name]: (event: (typeof events)[number]) => void events.push(event) });
  return events;
}

const LISTENING = { lockedMode: '', inputDeviceType: 0, inputDevice: cardOf('Valley'), record: true };

test.skipIf(!HAS_SOCAT)('a picture goes from one station to another, keyed by the audio channel', async () => {
  takeTurn(valley);
  const [started, progress, finished] = [heardOf('started'), heardOf('progress'), heardOf('finished')];
  const [recorded, speaker] = [heardOf('recorded'), heardOf('speaker')];
  const identified = heardOf('identified');
  bridge.setSstvSpeaker(true, 0.5, cardOf('Speakers'));
  expect(await bridge.startSstv(LISTENING)).toBe('sound-card');

  // From here on calls go to Hill, while the arrays above still collect what Valley tells.
  takeTurn(hill);
  const sent = heardOf('sendFinished');
  const link = await connectChannel('Hill');
  // The channel has the radio, whatever else was chosen.
  expect(await bridge.sendSstv(await sendingThrough(cardOf('Speakers')))).toBe('audio-channel');
  // Gets up to 30 seconds, because the whole picture has to pass as sound before its recording is
  // complete.
  await vi.waitFor(() => expect(recorded).toHaveLength(1), 30_000);
  await vi.waitFor(() => expect(sent).toEqual([{ result: 'sent', mode: 'Robot 36', linesSent: 240, height: 240 }]));
  await link.close();

  const { picture = '' } = started[0]!;
  expect(started).toMatchObject([{ mode: 'Robot 36', fromVis: true, height: 240 }]);
  expect(progress.length).toBeGreaterThan(1);
  expect(finished).toMatchObject([{ uri: picture, finish: 'complete', linesDone: 240 }]);
  expect(recorded).toMatchObject([{ picture, recording: picture.replace('.png', '.wav') }]);
  expect(speaker).toMatchObject([{ part: 'receive', state: 'playing', detail: cardOf('Speakers').name }]);
  // The text may be told several times while it is being read; only the last report has to be
  // final.
  await vi.waitFor(() => expect(identified.at(-1)?.final).toBe(true));
  expect(identified.at(-1)).toMatchObject({ text: 'DE N0CALL', after: true, picture });
  const { pixels } = await decodePng((await keptFiles.fetch(picture))!);
  // The mean difference per colour byte. The picture has been through sound, so it can't be
  // expected to match exactly: bytes that are off by 1 and 2 average 1.5 and would pass.
  const error = pixels.reduce((sum, value, i) => sum + Math.abs(value - PICTURE.pixels[i]!), 0) / pixels.length;
  expect(error).toBeLessThan(2);
});

test.skipIf(!HAS_SOCAT)('sending can be stopped, and needs a sound card that is there', async () => {
  const [sent, speaker] = [heardOf('sendFinished'), heardOf('speaker')];
  bridge.setSstvSendSpeaker(true, 1, cardOf('Hill'));
  // Slows the card down so that the stop comes before the picture is through. It is cleared again
  // below, since later tests use the same cards.
  cards.slow.add('Hill');
  expect(await bridge.sendSstv(await sendingThrough(cardOf('Hill')))).toBe('sound-card');
  bridge.stopSendingSstv();
  await vi.waitFor(() => expect(sent).toMatchObject([{ result: 'stopped', height: 240 }]));
  cards.slow.clear();
  expect(speaker).toMatchObject([{ part: 'send', state: 'on-speaker' }]);

  // The picture keeps its size, so naming a mode of another size is enough to have it turned down.
  const wrongSize = { ...(await sendingThrough(cardOf('Hill'))), mode: 'PD120' };
  await expect(bridge.sendSstv(wrongSize)).rejects.toThrow('PD120 takes 640 × 496');
  const gone = await sendingThrough({ id: 'plughw:CARD=Gone,DEV=0', name: 'Gone' });
  await expect(bridge.sendSstv(gone)).rejects.toThrow('“Gone” is not connected');
});

test.skipIf(!HAS_SOCAT)('what is heard never goes back to the radio’s own sound card', async () => {
  takeTurn(valley);
  const speaker = heardOf('speaker');
  // LISTENING takes its input from Valley too, so input and speaker are on one card, which is what
  // the host refuses.
  bridge.setSstvSpeaker(true, 1, cardOf('Valley'));
  await bridge.startSstv(LISTENING);
  await bridge.stopSstv();
  expect(speaker.map(({ state }) => state)).toContain('refused');
});

test.skipIf(!HAS_SOCAT)('a recording is played on speakers, and never to the radio of a channel', async () => {
  const recording = await bridge.exportSstvSound(await sendingThrough(cardOf('Hill')), 'Robot 36');
  const link = await connectChannel('Hill');
  // Hill now belongs to the open channel, so playing there would key its radio. The same recording
  // is accepted as soon as the choice is Speakers.
  bridge.setSstvSpeaker(true, 1, cardOf('Hill'));
  await expect(bridge.playSstvRecording(recording)).rejects.toThrow('The radio would transmit it');
  bridge.setSstvSpeaker(true, 1, cardOf('Speakers'));
  await bridge.playSstvRecording(recording);
  bridge.stopSstvPlayback();
  await link.close();
});

test('pictures and their sound go to the user’s own folders, and replace nothing there', async () => {
  mkdirSync(join(home, '.config'));
  // Folder names that differ from the usual English ones show that this file is really consulted.
  writeFileSync(join(home, '.config/user-dirs.dirs'), 'XDG_MUSIC_DIR="$HOME/Musik"\nXDG_PICTURES_DIR="$HOME/Bilder"\n');
  const sending = await sendingThrough(cardOf('Hill'));
  const sound = await bridge.exportSstvSound(sending, 'SSTV Robot 36 2024-03-09 07.05');
  // Without the 44 bytes of the WAV header, 24,000 bytes make a second: a file of 240,044 bytes
  // lasts 10 seconds.
  const seconds = ((await keptFiles.fetch(sound))!.length - 44) / 24_000;
  expect(seconds).toBeCloseTo(await bridge.sstvSendSeconds(sending), 1);

  await bridge.saveSstvToPhotos(sending.picture, 'Quilvane SSTV', 'SSTV PD120 2024-03-09 07.05');
  // The same name once more: the first file has to stay, and this one gets "(2)".
  await bridge.saveSstvToPhotos(sending.picture, 'Quilvane SSTV', 'SSTV PD120 2024-03-09 07.05');
  // The leading path must not lead out of the album; only "Robot 36" is left of it.
  await bridge.saveSstvRecording(sound, '../../Robot 36');
  expect(readdirSync(join(home, 'Bilder/Quilvane SSTV'))).toEqual([
    'SSTV PD120 2024-03-09 07.05 (2).png',
    'SSTV PD120 2024-03-09 07.05.png',
  ]);
  expect(readdirSync(join(home, 'Musik/Quilvane SSTV'))).toEqual(['Robot 36.wav']);
});

test.skipIf(!HAS_SOCAT)('a card that is pulled out ends the listening', async () => {
  takeTurn(valley);
  const stopped = heardOf('stopped');
  await bridge.startSstv(LISTENING);
  cards.pullOut('Valley');
  await vi.waitFor(() => expect(stopped).toHaveLength(1));
  expect(stopped[0]).toContain(cardOf('Valley').name);
});

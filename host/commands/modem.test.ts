/*
 * Runs the real modem commands against fake sound cards, with KissTransport links as their user.
 * The host commands are lent once for the whole run, while each test opens its own links through
 * connect and afterEach closes them. Tests steer the cards with occupy and pullOut, then watch a
 * link's state and lastError. These change some time after the cause, hence the many waits.
 */
import { readFileSync } from 'node:fs';
import { SerialPort } from 'serialport';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { Frame } from '../../core';
import { KissTransport } from '../../links/kiss-transport';
import type { PttMode } from '../../links/sound/audio-channel';
import {
  createDesktopAudioModemStream,
  desktopModemStats,
  listDesktopAudioDevices,
  startDesktopModemCapture,
} from '../../links/sound/desktop-modem';
import { FakeSoundCards } from '../../test/fake-sound-cards';
import { frameOf } from '../../test/frame-of';
import { lendHostCommands } from '../../test/host-bridge';
import { HAS_SOCAT } from '../../test/serial-cable';
import { SerialTnc } from '../../test/serial-tnc';
import { modemCommands } from './modem';

const cards = new FakeSoundCards('Hill', 'Valley');
const links: KissTransport[] = [];
/**
 * Does nothing until the commands are lent, so that afterAll can call it even when the cards
 * failed to start.
 */
let takeCommandsAway = async () => {};

beforeAll(async () => {
  await cards.start();
  // The folder comes first in the path, so programs in it are found before the system's own.
  vi.stubEnv('PATH', `${cards.folder}:${process.env.PATH}`);
  takeCommandsAway = lendHostCommands((emit) => modemCommands(emit, cards.folder));
});
afterEach(async () => {
  // Splicing empties the list while it closes the links, so no link is closed again after a later
  // test.
  await Promise.all(links.splice(0).map((link) => link.close()));
});
afterAll(async () => {
  await takeCommandsAway();
  vi.unstubAllEnvs();
  cards.stop();
});

async function connect(card: string, pttMode: PttMode = 'vox', pttVendorId = 0): Promise<KissTransport> {
  const name = `Radio ${card}, USB Audio`;
  const device = { inputId: `plughw:CARD=${card},DEV=0`, inputName: name };
  const options = {
    pttVendorId,
    pttProductId: 1,
    pttUseRts: true,
    maximumEffort: false,
    modemMode: 'vhf1200',
    fx25CheckBytes: card === 'Hill' ? 32 : 0,
    cm108: null,
    desktop: { ...device, outputId: device.inputId, outputName: name, pttMode, pttPort: '' },
  } as const;
  const link = new KissTransport(card, () => createDesktopAudioModemStream(options), {
    kind: 'audio',
    tncConfig: { txDelay: 30, persistence: 255, slotTime: 1 },
  });
  // Noted before connecting, so that a link whose connecting fails is closed too.
  links.push(link);
  await link.connect();
  return link;
}

test.skipIf(!HAS_SOCAT)('two stations hear each other through their sound cards', async () => {
  expect((await listDesktopAudioDevices()).inputs.map(({ name }) => name)).toEqual([
    'Radio Hill, USB Audio',
    'Radio Valley, USB Audio',
  ]);
  const hill = await connect('Hill');
  const valley = await connect('Valley');
  const heard: Frame[] = [];
  valley.onFrame((frame) => heard.push(frame));
  hill.onFrame((frame) => heard.push(frame));

  const asked = frameOf('N0CALL-7>APZQVL,WIDE1-1:>Anybody in the valley?');
  const answered = frameOf('N1CALL>APZQVL::N0CALL-7 :Here, loud and clear{1');
  await hill.send(asked);
  await vi.waitFor(() => expect(heard).toEqual([asked]));
  await valley.send(answered);
  await vi.waitFor(() => expect(heard).toEqual([asked, answered]));
  // Each station has sent one packet and decoded one, so the numbers fit whichever modem answers.
  await vi.waitFor(() => expect(desktopModemStats()).toMatchObject({ burstsSent: 1, framesDecoded: 1, fcsErrors: 0 }));
});

test.skipIf(!HAS_SOCAT)('while another program plays to the card, no packet passes for sent', async () => {
  const hill = await connect('Hill');
  const valley = await connect('Valley');
  const onFrame = vi.fn();
  hill.onFrame(onFrame);
  cards.occupy('Valley');
  const busy = 'The sound device “Radio Valley, USB Audio” could not be used: Device or resource busy.';
  // The first one shows it.
  await valley.send(frameOf('N1CALL>APZQVL:>One'));
  // The first packet was accepted because nothing was known against the card. Its playing fails
  // afterwards, the link reconnects, and the reason stays in lastError although the state is
  // connected again.
  await vi.waitFor(() => expect([valley.state, valley.lastError?.message]).toEqual(['reconnecting', busy]));
  await vi.waitFor(() => expect([valley.state, valley.lastError?.message]).toEqual(['connected', busy]), 5000);
  // Now the failure is known, so silence is tried first and the packet is refused at once. The
  // link itself stays up.
  await expect(valley.send(frameOf('N1CALL>APZQVL:>Two'))).rejects.toThrow(busy);
  expect([valley.state, valley.lastError?.message]).toEqual(['connected', busy]);

  cards.occupy('');
  const third = frameOf('N1CALL>APZQVL:>Three');
  await valley.send(third);
  expect(valley.lastError).toBeNull();
  // Exactly one frame arrives: neither "One" nor "Two" was kept back and sent late.
  await vi.waitFor(() => expect(onFrame).toHaveBeenCalledExactlyOnceWith(third, expect.anything()));
});

test.skipIf(!HAS_SOCAT)('a card that another program has silences no other one', async () => {
  onTestFinished(() => cards.occupy(''));
  const hill = await connect('Hill');
  const valley = await connect('Valley');
  // Leaves both outputs marked as failed, while only Hill, the last in the loop, is still
  // occupied. Valley has to find out by its own trial that it is free.
  for (const link of [valley, hill]) {
    cards.occupy(link.id);
    await link.send(frameOf('N1CALL>APZQVL:>One'));
    await vi.waitFor(() => expect(link.lastError?.message).toContain('busy'));
    await link.connect();
  }
  const beacon = frameOf('N1CALL>APZQVL:>Two');
  // Both trials run at the same time. If they shared one result, the two packets would meet the
  // same fate.
  const sent = await Promise.allSettled([hill.send(beacon), valley.send(beacon)]);
  expect(sent.map(({ status }) => status)).toEqual(['rejected', 'fulfilled']);

  cards.occupy('');
  // Starting again tries the failed output, and the success clears the old error.
  await hill.connect();
  expect([hill.state, hill.lastError]).toEqual(['connected', null]);
});

test.skipIf(!HAS_SOCAT)('what the card delivers is recorded to a file', async () => {
  await connect('Hill');
  const answer = await startDesktopModemCapture(2);
  const file = readFileSync(answer ?? '');
  expect(file.toString('latin1', 0, 4)).toBe('RIFF');
  // A WAV head of 44 bytes, then two seconds of 96,000 bytes each, which is 48,000 samples of 16
  // bits per second.
  expect(file.length).toBe(44 + 2 * 96_000);
});

test.skipIf(!HAS_SOCAT)('a radio that nothing would key is not waited for', async () => {
  const link = await connect('Hill', 'serial');
  expect(link.lastError?.message).toContain('Choose the serial port');
});

test.skipIf(!HAS_SOCAT)('a card that is pulled out is missed', async () => {
  const hill = await connect('Hill');
  expect(hill.state).toBe('connected');
  // Nothing is sent in this test: the listening side alone has to notice the loss.
  cards.pullOut('Hill');
  const missing = 'The sound device “Radio Hill, USB Audio” is not connected.';
  await vi.waitFor(() => expect(hill.lastError?.message).toBe(missing));
});

test.skipIf(!HAS_SOCAT)('a serial port that keys the radio is missed before a packet needs it', async () => {
  const port = new SerialTnc();
  await port.start();
  onTestFinished(() => port.stop());
  // The path already begins with the cards' folder, so the programs of both fakes are found.
  vi.stubEnv('PATH', `${port.deviceLister()}:${process.env.PATH}`);
  // The lines of a real port.
  const setting = vi.spyOn(SerialPort.prototype, 'set').mockImplementation((_, done) => done?.(null));
  onTestFinished(() => setting.mockRestore());
  // Whoever opens one keys the radio for a moment, so it waits for the sound.
  const opening = vi.spyOn(SerialPort.prototype, 'open');
  onTestFinished(() => opening.mockRestore());
  // With the input busy, start fails at its listening trial, which comes before the keying is
  // opened. That is why the count below is zero.
  cards.occupy('Valley', 'input');
  const link = await connect('Valley', 'serial', 0x1209);
  expect([link.lastError?.message, opening.mock.calls.length]).toEqual([expect.stringContaining('busy'), 0]);
  cards.occupy('');
  await link.connect();
  expect(link.state).toBe('connected');
  port.pullOut();
  const missing = 'The serial port that keys the radio is not connected.';
  await vi.waitFor(() => expect(link.lastError?.message).toBe(missing));
});

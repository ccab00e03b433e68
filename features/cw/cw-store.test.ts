/*
 * Drives CwStore with a mocked modem and checks what it publishes, what it files and what it notes
 * in the app log. The store hands its handlers to the modem on the first start or send, and the
 * tests then play the modem by calling those handlers through hear, finish and stopByItself. State
 * is read right after each call, since the handlers work synchronously. The log file and the app
 * log outlast a single store, so both are emptied before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { stateFile } from '../../foundation/state/state-file';
import type { CwHandlers } from '../../links/sound/cw';
import type { AudioModemEvents } from '../../native/link-modules/api';
import type { CwSendRequest } from './cw-service';
import { CwStore } from './cw-store';

/**
 * Pitch 0 listens to the whole band, so tests that need a narrow one override it.
 */
const LISTENING = { pitchHz: 0, inputDeviceType: 0 };
/**
 * The blanks and small letters are deliberate: the store trims and capitalises this to "CQ DE
 * N1CALL", the 12 characters that the log notes count.
 */
const SENDING: CwSendRequest = {
  text: ' cq de n1call ',
  ...{ wpm: 20, spacingWpm: 12, pitchHz: 700, hold: true, holdDb: -20 },
};
const FILE = stateFile('cw-log.json');

beforeEach(() => {
  clearAppLog();
  FILE.delete();
});

/** A store on a modem that tells what the test has it tell. */
function storeOnModem() {
  // Empty until the store subscribes, so hear, finish and stopByItself do nothing before the first
  // start or send.
  let handlers: CwHandlers = {};
  const modem = {
    isCwAvailable: () => true,
    startCw: vi.fn(async () => 'device'),
    stopCw: vi.fn(async () => {}),
    sendCw: vi.fn(async () => 'audio-channel'),
    stopSendingCw: vi.fn(),
    subscribeCw(those: CwHandlers) {
      handlers = those;
      return () => {};
    },
  };
  const endService = vi.fn(async () => {});
  const store = new CwStore({ modem, endService });
  // The fractions show the rounding: 650.4 Hz and 18.2 WPM have to come out as 650 and 18.
  const hear = (over: number, text: string, final = false) =>
    handlers.heard?.({ over, text, final, startedAt: Date.now(), pitchHz: 650.4, wpm: 18.2 });
  const finish = (event: Partial<AudioModemEvents['onCwSendFinished']>) =>
    handlers.sendFinished?.({ result: 'sent', via: '', position: 0, length: 12, reason: '', ...event });
  const stopByItself = (reason: string) => handlers.stopped?.(reason);
  return { store, modem, endService, state: () => store.state.get(), hear, finish, stopByItself };
}

/**
 * Cuts off all that stands before the message, so that the expected notes don't depend on the
 * time.
 */
const logged = () => readAppLog().map((line) => line.replace(/^.*? cw +/, ''));
const filed = () => JSON.parse(FILE.textSync()) as readonly unknown[];

test('every over has one line, which is filed when the over ends', async () => {
  const { store, state, hear } = storeOnModem();
  await store.startCwListening({ ...LISTENING, pitchHz: 700 });
  hear(1, 'CQ');
  hear(1, 'CQ CQ ');
  expect(state().lines).toMatchObject([{ text: 'CQ CQ', live: true }]);
  // Reports that aren't final change only the state; the file is written first when the over ends.
  expect(FILE.exists()).toBe(false);
  hear(1, 'CQ CQ K', true);
  hear(2, 'E');
  // An over that ends blank loses its line, although "E" had already shown one. It still leaves a
  // note in the app log.
  hear(2, ' ', true);
  expect(filed()).toEqual(state().lines);
  expect(state().lines).toMatchObject([{ text: 'CQ CQ K', live: false, wpm: 18, pitchHz: 650 }]);
  expect(logged()).toEqual([
    "listening on the phone's input (device type 0), 600 to 800 Hz",
    'over 1 read: 7 characters at 18 WPM, 650 Hz',
    'over 2 read as nothing',
  ]);
});

test('an over that is cut off stays, and its last report still counts', async () => {
  // With the clock held still, two runs would begin at the same moment; the test moves it on by
  // hand between them.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { store, modem, endService, state, hear } = storeOnModem();
  await store.startCwListening(LISTENING);
  hear(1, 'DE N1C');
  await store.stopCwListening('left the CW screen');
  expect(filed()).toMatchObject([{ text: 'DE N1C', live: false }]);
  // After the stop a partial report is ignored, while the final one replaces the line that was cut
  // off. That works because the start time of the run is kept until the next start.
  hear(1, 'DE N1CA');
  hear(1, 'DE N1CALL', true);
  expect(state()).toMatchObject({ listening: false, lines: [{ text: 'DE N1CALL' }] });
  expect(endService).toHaveBeenCalledOnce();

  // Another run counts its overs from one again.
  vi.advanceTimersByTime(1);
  await store.startCwListening(LISTENING);
  // A band is changed by stopping and starting again, so this is the third startCw, now with 650 ±
  // 100 Hz.
  await store.relistenCw({ ...LISTENING, pitchHz: 650 });
  hear(1, 'K', true);
  expect(state().lines.map(({ text }) => text)).toEqual(['DE N1CALL', 'K']);
  expect(modem.startCw).toHaveBeenLastCalledWith(expect.objectContaining({ minHz: 550, maxHz: 750 }));
  vi.useRealTimers();
});

test('whoever leaves while the listening starts doesn’t leave it on', async () => {
  const { store, modem, state } = storeOnModem();
  // Not awaited, so the stop arrives while startCw is pending. It finds nothing listening yet and
  // leaves its reason behind, and the one stopCw follows once the start is through.
  const started = store.startCwListening(LISTENING);
  await store.stopCwListening('left the CW screen');
  await started;
  expect(modem.stopCw).toHaveBeenCalledOnce();
  expect(state()).toMatchObject({ listening: false, starting: false });
});

test.each([
  ['device', true],
  // Only a microphone is left to listen to.
  ['audio-channel', false],
])('when the sound of the %s fails, the station tries to read on: %s', async (source, isTried) => {
  // Only the timers are faked, as the next attempt waits for one; promises run on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const { store, modem, state, stopByItself } = storeOnModem();
  modem.startCw.mockResolvedValueOnce(source);
  await store.startCwListening({ ...LISTENING, pitchHz: 700 });
  stopByItself('unplugged');
  await vi.advanceTimersByTimeAsync(5000);
  // The pitch has to survive the loss, because the new attempt uses the request of the last start.
  expect(state()).toMatchObject({ listening: isTried, listenPitchHz: 700, problem: isTried ? null : 'unplugged' });
  await store.stopCwListening('left the CW screen');
});

test('sound that is lost while somebody stops the listening brings it back no more', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const { store, modem, state, stopByItself } = storeOnModem();
  // The loss is told while stopCw is still pending and the state still says listening, so an
  // attempt to come back is arranged. The stop has to cancel it afterwards.
  modem.stopCw.mockImplementation(async () => stopByItself('unplugged'));
  await store.startCwListening(LISTENING);
  await store.stopCwListening('stopped by the operator');
  // By now nothing listens, so this second report must not arrange another attempt.
  stopByItself('unplugged');
  await vi.advanceTimersByTimeAsync(60_000);
  expect([state().listening, store.isListening]).toEqual([false, false]);
});

test('of many changes of the pitch the last one counts, unless somebody has left', async () => {
  const { store, modem, state } = storeOnModem();
  await store.startCwListening(LISTENING);
  // The first call does the work and the other two only leave their request, so 720 is what it
  // ends up with.
  await Promise.all([700, 710, 720].map((pitchHz) => store.relistenCw({ ...LISTENING, pitchHz })));
  expect(state()).toMatchObject({ listening: true, listenPitchHz: 720 });
  const starts = modem.startCw.mock.calls.length;
  // The stop takes back the request while the old band is being ended, so no further startCw may
  // follow.
  await Promise.all([store.relistenCw(LISTENING), store.stopCwListening('left the CW screen')]);
  expect(state().listening).toBe(false);
  expect(modem.startCw).toHaveBeenCalledTimes(starts);
});

test('a text is logged as it goes out, once at a time', async () => {
  const { store, modem, state, finish } = storeOnModem();
  // A blank text is dropped before it reaches the modem, and "QRZ" is refused because the text
  // before it is still going out.
  await store.sendCwText({ ...SENDING, text: '  ' });
  await store.sendCwText(SENDING);
  await store.sendCwText({ ...SENDING, text: 'QRZ' });
  expect(modem.sendCw).toHaveBeenCalledOnce();
  // Spacing of 12 is slower than 20 WPM and is therefore kept, and -20 dB becomes 10 ** (-20 / 20)
  // = 0.1.
  expect(modem.sendCw).toHaveBeenCalledWith(
    expect.objectContaining({ text: 'CQ DE N1CALL', spacingWpm: 12, holdLevel: 0.1 }),
  );
  // Clearing in the middle of a text keeps its live line, or the result below would have no line
  // to go to.
  store.clearCwLog();
  store.stopSendingCwText();
  finish({ result: 'stopped', position: 5 });
  expect(state().sending).toBeNull();
  expect(filed()).toMatchObject([{ text: 'CQ DE N1CALL', result: 'stopped', sentUpTo: 5, live: false }]);
  expect(logged()).toEqual([
    'sending 12 characters at 20 WPM spaced to 12, 700 Hz, through the audio channel, held for VOX at -20 dB',
    'log cleared, 1 line',
    'sending stopped by the operator',
    'sending stopped at 5 of 12 characters',
  ]);
});

test('a text that is stopped before the modem has taken it doesn’t go on', async () => {
  const { store, modem } = storeOnModem();
  let isOnTheAir = false;
  // The modem goes on the air one step after it is called, so the first stop comes too early to
  // have an effect. The store has to stop it again once sendCw has answered.
  modem.sendCw.mockImplementationOnce(async () => {
    await Promise.resolve();
    isOnTheAir = true;
    return 'device';
  });
  modem.stopSendingCw.mockImplementation(() => {
    isOnTheAir = false;
  });
  const sent = store.sendCwText(SENDING);
  store.stopSendingCwText();
  await sent;
  expect(isOnTheAir).toBe(false);
});

test('what fails says why, until the next attempt', async () => {
  const { store, modem, state, finish, stopByItself } = storeOnModem();
  modem.startCw.mockRejectedValueOnce(new Error('no microphone'));
  await store.startCwListening(LISTENING);
  expect(state()).toMatchObject({ listening: false, starting: false, problem: 'no microphone' });
  await store.startCwListening(LISTENING);
  expect(state()).toMatchObject({ listening: true, problem: null });
  stopByItself('unplugged');
  expect(state()).toMatchObject({ listening: false, problem: 'unplugged' });

  modem.sendCw.mockRejectedValueOnce(new Error('busy'));
  // The caller gets the error as well as the state, and the line is filed as failed at position 0.
  await expect(store.sendCwText(SENDING)).rejects.toThrow('busy');
  expect(state()).toMatchObject({ sending: null, problem: 'busy' });
  expect(filed()).toMatchObject([{ result: 'failed', sentUpTo: 0, live: false }]);
  // The later time gives this text an id of its own, since ids of sent lines are made from their
  // time.
  await store.sendCwText(SENDING, Date.now() + 1);
  finish({ result: 'failed', position: 3, reason: 'the radio let go' });
  expect(state()).toMatchObject({ problem: 'the radio let go', lines: [{}, { sentUpTo: 3 }] });
});

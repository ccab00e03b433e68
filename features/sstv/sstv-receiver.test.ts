/*
 * Drives an SstvReceiver by hand: a modem object made of mocks takes the receiver's handlers, each
 * test tells it modem events, and the checks read the published state, the app log and the calls
 * that reached the modem. Listening or playback has to begin first, because that is when the
 * receiver subscribes. The gallery list is written to a state file that outlives a receiver, so
 * pictures filed by one test can show up in a later one. For that reason later tests look pictures
 * up by id and use ids of their own.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { stateFile } from '../../foundation/state/state-file';
import { encodePng } from '../../host/sound/png';
import type { SstvHandlers } from '../../links/sound/sstv';
import { keptFiles } from '../../native/kept-files';
import type { SstvEvents } from '../../native/link-modules/api';
import { nextIssPasses } from '../iss/passes/pass-search';
import { type SstvListenOptions, SstvReceiver } from './sstv-receiver';

const TLE = {
  name: 'ISS',
  line1: '1 25544U 98067A   24080.50000000  .00016717  00000-0  30000-3 0  9993',
  line2: '2 25544  51.6400  80.0000 0004000  80.0000 280.0000 15.50000000400000',
};
const MUNICH = { latitude: 48.1, longitude: 11.6 };
/**
 * Months count from zero in Date.UTC, so this is noon on 20 March 2024, day 80.5 of that year. It
 * equals the epoch in the first line of TLE, which keeps the computed passes close to the orbit
 * data.
 */
const START = Date.UTC(2024, 2, 20, 12);

const OPTIONS: SstvListenOptions = {
  lockedMode: '',
  inputDeviceType: 0,
  record: true,
  speaker: false,
  speakerVolume: 30,
  // With a place and an orbit known, each finished picture is checked for a pass. The log expected
  // in the first test has no ", during an ISS pass", so START must stay clear of passes over this
  // place.
  here: () => MUNICH,
  autoSave: () => false,
};

/** A receiver on a modem that tells what the test has it tell. */
function receiverOnModem() {
  // Empty until the receiver subscribes, so telling an event before startListening or
  // playRecording would throw.
  let handlers: SstvHandlers = {};
  const modem = {
    isSstvAvailable: () => true,
    startSstv: vi.fn(async () => 'device'),
    stopSstv: vi.fn(async () => {}),
    setSstvLockedMode: vi.fn(),
    setSstvSpeaker: vi.fn(),
    // The receiver subscribes once in its life, so these handlers also serve when it stops and
    // starts again.
    subscribeSstv(those: SstvHandlers) {
      handlers = those;
      return () => {};
    },
    saveSstvToPhotos: vi.fn(async () => {}),
    saveSstvRecording: vi.fn(async () => {}),
    playSstvRecording: vi.fn(async () => {}),
    stopSstvPlayback: vi.fn(),
  };
  const endService = vi.fn(async () => {});
  // The log is shared by the whole process. Clearing it here lets a test compare complete lists of
  // lines, but also wipes what an earlier receiver in the same test had logged.
  clearAppLog();
  const receiver = new SstvReceiver({ modem, tle: () => TLE, endService });
  return {
    receiver,
    modem,
    endService,
    state: () => receiver.state.get(),
    // Ties the event's type to the handler's name. Handlers run before this returns, and a
    // finished picture is filed by then too, since the receiver awaits nothing until it saves to
    // Photos.
    tell: <Name extends keyof SstvHandlers>(name: Name, event: Parameters<NonNullable<SstvHandlers[Name]>>[0]) =>
      (handlers[name] as (told: typeof event) => void)(event),
  };
}

function finished(name: string, change: Partial<SstvEvents['onSstvFinished']> = {}): SstvEvents['onSstvFinished'] {
  // An empty name gives an empty uri rather than a bare folder path.
  const uri = name && `/kept/sstv/${name}`;
  const size = { width: 640, linesDone: 496, height: 496 };
  const times = { startedAt: START, finishedAt: START + 120_000 };
  // The changes are spread last so that they win. The slant of 12.4 ppm is logged as 12.
  return { uri, mode: 'PD120', ...size, finish: 'complete', fromVis: true, slantPpm: 12.4, ...times, ...change };
}

/**
 * Cuts the lazy match at the first "sstv" tag, so a later "sstv" within the message itself would
 * stay.
 */
const logged = () => readAppLog().map((line) => line.replace(/^.*? sstv +/, ''));

test('a picture is filed with the Morse code around it, its sender and its sound', async () => {
  const { receiver, state, tell } = receiverOnModem();
  await receiver.startListening(OPTIONS);
  const id = { final: true, after: false, pitchHz: 799.6, wpm: 20.2, picture: '' };
  tell('identified', { ...id, text: 'CQ DE W1AW' });
  expect(state()).toMatchObject({ listening: true, source: 'device', heard: 'CQ DE W1AW' });

  const uri = '/kept/sstv/1-a.png';
  // The code heard just before moves from heard into the live picture's cw. A mistune of -14.6 Hz
  // rounds to -15, which passes the 10 Hz threshold and is logged as 15 Hz low.
  tell('started', { mode: 'PD120', fromVis: true, height: 496, picture: uri, mistuneHz: -14.6 });
  tell('progress', { linesDone: 8, preview: 'p8.png' });
  expect(state()).toMatchObject({
    heard: '',
    live: { id: '1-a.png', cw: 'CQ DE W1AW', linesDone: 8, preview: 'p8.png' },
  });
  // Tidying takes the earlier of finishedAt and the present as its now, so a picture dated 2024
  // isn't cleared as past its days.
  tell('finished', finished('1-a.png'));
  // No seconds are told, so the length comes from the size: (2,400,044 - 44) / 24,000 = 100
  // seconds.
  tell('recorded', { picture: uri, recording: '/kept/sstv/1-a.wav', bytes: 2_400_044 });
  expect(state()).toMatchObject({
    live: null,
    pictures: [{ id: '1-a.png', lines: 496, sender: 'W1AW', senderFromCw: true, recordingSeconds: 100 }],
  });
  // What follows the picture counts together with what came before it.
  tell('identified', { ...id, after: true, picture: uri, text: 'K1ABC K1ABC K1ABC' });
  // The sender is read from both texts joined, the later one first, and W1AW still wins. The log
  // line reads the later text alone and therefore names K1ABC.
  expect(state().pictures[0]).toMatchObject({ sender: 'W1AW', cwBefore: 'CQ DE W1AW', cwAfter: 'K1ABC K1ABC K1ABC' });
  // The typed sender is trimmed and put in capitals, and the mark that it came from Morse code is
  // removed. Without that mark, later code can't replace it.
  receiver.setPictureSender('1-a.png', 'n0call ');
  tell('identified', { ...id, after: true, picture: uri, text: 'DE K1ABC' });
  expect(state().pictures[0]).toMatchObject({ sender: 'N0CALL', cwAfter: 'DE K1ABC' });
  expect(state().pictures[0]).not.toHaveProperty('senderFromCw');

  // A sender that was typed goes for all that follow.
  receiver.setTypedSender('q1aaa');
  tell('started', { mode: 'PD120', fromVis: false, height: 496 });
  tell('finished', finished('2-b.png', { startedAt: START + 1, finish: 'signal_lost', linesDone: 40 }));
  // Three lines are too few to keep: this one leaves a log line but no picture.
  tell('finished', finished('', { linesDone: 3, finish: 'interrupted' }));
  // A recording whose picture isn't in the gallery is ignored, so the log below has a single
  // "recording kept".
  tell('recorded', { picture: '/kept/sstv/unknown.png', recording: 'x.wav', bytes: 1 });
  expect(state().pictures.map(({ id, sender }) => [id, sender])).toEqual([
    ['2-b.png', 'Q1AAA'],
    ['1-a.png', 'N0CALL'],
  ]);
  await receiver.stopListening('stopped by the operator');
  expect(state()).toMatchObject({ listening: false, source: '', typedSender: null });
  expect(logged()).toEqual([
    "listening on the phone's input (device type 0), mode Auto, recording on",
    'CW before the picture: "CQ DE W1AW" (800 Hz, 20 WPM), sender W1AW',
    'picture started: PD120, from its header, tuned 15 Hz low, corrected',
    'picture received: PD120, complete, 496 of 496 lines, slant 12 ppm',
    'recording kept, 2.4 MB',
    'CW after the picture: "K1ABC K1ABC K1ABC" (800 Hz, 20 WPM), sender K1ABC',
    'CW after the picture: "DE K1ABC" (800 Hz, 20 WPM), sender K1ABC',
    'picture started: PD120, joined late, from its sync pulses',
    'picture received: PD120, signal lost, 40 of 496 lines, slant 12 ppm',
    'picture dropped as too short (PD120, interrupted, 3 of 496 lines, slant 12 ppm)',
    'stopped listening: stopped by the operator',
  ]);

  // A second receiver has nothing in memory and must read the list from its file, which shows that
  // each change was written. START is passed as the present so that the pictures aren't too old.
  const again = receiverOnModem();
  again.receiver.loadSstvGallery(START);
  expect(again.state().pictures).toEqual(state().pictures);
});

test('a repeater that gives its callsign around a picture is not taken for the sender', async () => {
  const { receiver, state, tell } = receiverOnModem();
  await receiver.startListening(OPTIONS);
  const hear = (text: string, final = true, picture = '') =>
    tell('identified', { text, final, after: picture !== '', pitchHz: 800, wpm: 20, picture });
  hear('DE W1AW/R');
  tell('started', { mode: 'PD120', fromVis: true, height: 496 });
  tell('finished', finished('6-f.png'));
  // Code that isn't final may hold half a callsign. It updates the picture but doesn't settle the
  // sender, so the full K1ABC can still replace it.
  hear('DE K1A', false, '6-f.png');
  hear('DE K1ABC', true, '6-f.png');
  // The final K1ABC has marked this picture as identified. From then on, further code changes only
  // cwAfter.
  hear('DE W1AW/R', true, '6-f.png');
  expect(state().pictures.find(({ id }) => id === '6-f.png')?.sender).toBe('K1ABC');
});

// The limit is exclusive: 59,000 ms is below 60,000 and counts, while exactly 60,000 doesn't.
test.each([
  [59, 'DB0XY'],
  [60, undefined],
])('Morse code %i seconds before a picture makes its sender %s', async (seconds, sender) => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const { receiver, state, tell } = receiverOnModem();
  await receiver.startListening(OPTIONS);
  tell('identified', { text: 'DE DB0XY', final: true, after: false, pitchHz: 800, wpm: 20, picture: '' });
  vi.advanceTimersByTime(seconds * 1000);
  // The age of the code is judged here, when the picture starts, so the real clock can come back
  // before it finishes.
  tell('started', { mode: 'PD120', fromVis: true, height: 496 });
  vi.useRealTimers();
  tell('finished', finished('0-cw.png'));
  expect(state().pictures.find(({ id }) => id === '0-cw.png')?.sender).toBe(sender);
  // Both rows use the same id and the gallery outlives the receiver, so the picture must go before
  // the next row runs.
  await receiver.deletePicture('0-cw.png');
});

test('a picture belongs to the pass of the ISS that it came in, and may be saved at once', async () => {
  const { receiver, modem, state, tell } = receiverOnModem();
  await receiver.startListening({ ...OPTIONS, autoSave: () => true });
  const [pass] = nextIssPasses(TLE, MUNICH, START, 24, 0);
  // A minute after the pass has set still counts as its pass. The search begins 20 minutes before
  // the picture, so it can find a pass that is already over.
  tell('finished', finished('3-c.png', { startedAt: pass!.setAt + 60_000 }));
  // The search window reaches 25 minutes past the picture's start, so a pass rising 15 minutes
  // later lies within it and still must not be attached. The lost signal also keeps this one from
  // being saved by itself.
  tell('finished', finished('4-d.png', { startedAt: pass!.riseAt - 900_000, finish: 'signal_lost' }));
  // Saving goes on after tell has returned, so the album has to be polled for.
  await expect.poll(() => state().pictures.find(({ id }) => id === '3-c.png')?.album).toBe('Quilvane SSTV');
  // A precision of -4 allows a difference of less than 5 seconds, since the two searches start
  // from different moments.
  expect(state().pictures.find(({ id }) => id === '3-c.png')?.iss?.riseAt).toBeCloseTo(pass!.riseAt, -4);
  expect(state().pictures.find(({ id }) => id === '4-d.png')).not.toHaveProperty('iss');
  expect(modem.saveSstvToPhotos).toHaveBeenCalledOnce();

  modem.saveSstvToPhotos.mockRejectedValueOnce(Object.assign(new Error('no'), { code: 'ERR_PHOTOS_NEED_ANDROID_10' }));
  expect(await receiver.savePicture('4-d.png')).toBe('needs-share');
  modem.saveSstvToPhotos.mockRejectedValueOnce(Object.assign(new Error('no'), { code: 'ERR_PHOTOS_REFUSED' }));
  expect(await receiver.savePicture('4-d.png')).toBe('refused');
  expect(await receiver.savePicture('unknown')).toBe('failed');
});

test('listening starts once, and whoever leaves before it has started finds it stopped', async () => {
  const { receiver, modem, endService, state, tell } = receiverOnModem();
  modem.startSstv.mockRejectedValueOnce(new Error('no input'));
  await receiver.startListening(OPTIONS);
  expect(state()).toMatchObject({ listening: false, starting: false, problem: 'no input' });

  const starting = receiver.startListening(OPTIONS);
  await receiver.startListening({ ...OPTIONS, lockedMode: 'PD120' });
  await receiver.stopListening('left the SSTV screen');
  await starting;
  expect(state()).toMatchObject({ listening: false, problem: null });
  // Two starts: the one that failed and the one that was stopped. The call with PD120 came while a
  // start was under way and never reached the modem.
  expect([modem.startSstv, modem.stopSstv, endService].map(({ mock }) => mock.calls.length)).toEqual([2, 1, 1]);

  await receiver.startListening(OPTIONS);
  tell('stopped', 'the sound card is gone');
  expect(state()).toMatchObject({ listening: false, problem: 'the sound card is gone' });
  expect(endService).toHaveBeenCalledTimes(2);
});

test('a computer listens on when sound that failed is back, unless somebody has left or no picture can be kept', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
  // Runs even when a check fails, so fake timers and the desktop global can't leak into other
  // tests.
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const { receiver, modem, state, tell } = receiverOnModem();
  await receiver.startListening(OPTIONS);
  // The receiver also stores the mode in its options, which is how the restart further down comes
  // to ask for PD120.
  receiver.setListeningMode('PD120');
  tell('stopped', 'the sound card is gone');
  modem.startSstv.mockRejectedValue(new Error('it is not connected'));
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(state()).toMatchObject({ listening: false, starting: false, problem: 'it is not connected' });
  // An update waits for its end.
  expect(receiver.isListening).toBe(true);
  modem.startSstv.mockResolvedValue('device');
  await vi.advanceTimersByTimeAsync(5000);
  expect(state()).toMatchObject({ listening: true, problem: null });
  expect(modem.startSstv).toHaveBeenLastCalledWith(expect.objectContaining({ lockedMode: 'PD120' }));
  // Listening, mode set, stopped, could not start, listening again. An hour of failed attempts
  // adds one line, because a problem equal to the one already shown isn't logged again.
  expect(logged()).toHaveLength(5);

  tell('stopped', 'the sound card is gone');
  // It isn't listening at this moment, yet stopping must still end the wait for the sound.
  await receiver.stopListening('left the SSTV screen');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(receiver.isListening).toBe(false);

  // The same news may come when somebody has just stopped it.
  await receiver.startListening(OPTIONS);
  await receiver.stopListening('stopped by the operator');
  tell('stopped', 'the sound card is gone');
  expect(receiver.isListening).toBe(false);

  await receiver.startListening(OPTIONS);
  // The receiver compares the beginning of this reason with PICTURES_UNKEPT, so its wording
  // decides that no restart is awaited. The modem would start again here, which would have cleared
  // the problem.
  tell('stopped', 'Pictures can’t be kept: no space left on device');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(state()).toMatchObject({ listening: false, problem: expect.stringContaining('no space left') });
});

test('a sound card that was put away is not waited for after the night', async () => {
  // The clocks are faked along with the timers, so that hours pass for code that measures elapsed
  // time too.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const { receiver, modem, tell } = receiverOnModem();
  await receiver.startListening(OPTIONS);
  tell('stopped', 'the sound card is gone');
  modem.startSstv.mockRejectedValue(new Error('it is not connected'));
  await vi.advanceTimersByTimeAsync(11 * 3_600_000);
  expect(receiver.isListening).toBe(true);
  // Thirteen hours in all: the wait is still on after eleven and given up by now.
  await vi.advanceTimersByTimeAsync(2 * 3_600_000);
  expect(receiver.isListening).toBe(false);
});

test('a recording plays until it ends, or its picture is deleted', async () => {
  const { receiver, modem, state, tell } = receiverOnModem();
  await receiver.startListening(OPTIONS);
  tell('finished', finished('5-e.png'));
  expect(await receiver.playRecording('5-e.png')).toBe(false);
  tell('recorded', { picture: '5-e.png', recording: '5-e.wav', bytes: 9, seconds: 3 });
  expect(await receiver.playRecording('5-e.png')).toBe(true);
  // Only the end of the recording that belongs to the playing picture clears the state.
  tell('playbackEnded', 'another.wav');
  expect(state().playing).toBe('5-e.png');
  tell('playbackEnded', '5-e.wav');
  expect(state().playing).toBeNull();
  // Players that are stopped at once say that they have failed.
  modem.playSstvRecording.mockImplementationOnce(async () => {
    receiver.stopPlayback();
    throw new Error('stopped');
  });
  // Stopping raised the playback count, so the error belongs to a playback that is over and isn't
  // reported as a failure.
  expect(await receiver.playRecording('5-e.png')).toBe(true);
  modem.playSstvRecording.mockRejectedValueOnce(new Error('no speaker'));
  expect(await receiver.playRecording('5-e.png')).toBe(false);
  await receiver.playRecording('5-e.png');
  await receiver.deletePicture('5-e.png');
  // One stop came from inside the mocked player and one from deleting the picture. Playback that
  // ended or failed by itself needs none.
  expect(modem.stopSstvPlayback).toHaveBeenCalledTimes(2);
  expect(state().playing).toBeNull();
  expect(state().pictures.some(({ id }) => id === '5-e.png')).toBe(false);
});

test('pictures whose list is lost are found again by their files', async () => {
  const picture = { width: 320, height: 100, pixels: new Uint8Array(3 * 320 * 100) };
  for (const name of ['1000-martin-1', '2000-pd50'])
    await keptFiles.write(`sstv/${name}.png`, await encodePng(picture));
  // JSON that breaks off can't be read as a list, which sends loading down the path that recovers
  // pictures from their files.
  stateFile('sstv-gallery.json').write('[{"id": "1000-mart');
  const { receiver, state } = receiverOnModem();
  receiver.loadSstvGallery(5000);
  // The mode comes back from the file name and the lines from the image, while height is the full
  // 256 of the mode. With 100 of them there, the picture counts as interrupted.
  const found = { id: '1000-martin-1.png', mode: 'Martin 1', lines: 100, height: 256, finish: 'interrupted' };
  // Recovery runs detached, hence the wait. The array must match in length as well: pictures of
  // earlier tests had no files written here and don't return.
  await vi.waitFor(() => expect(state().pictures).toMatchObject([{ id: '2000-pd50.png' }, found]));
});

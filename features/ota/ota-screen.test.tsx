/*
 * Runs the whole tab against a scripted talk with the bot and checks what is on screen and what
 * would be sent. A test hands its lines to show(), which dates them up to now, mounts the screen
 * on a fake engine and fake devices, and returns the station. Through that station a test can
 * later change the config or replace the talk while the screen stays mounted. In a talk, a leading
 * ">" marks a line from the user.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../seam/service';
import type { Message } from '../../storage';
import { botTalk } from '../../test/bot-talk';
import { type ConfiguredStation, showConfigured } from '../../test/configured-station';
import { leaveScreen, visits } from '../../test/screen-router';
import { press } from '../../test/use-screen';
import { serviceRegistry } from '../services/service-directory';
import { OtaScreen } from './ota-screen';
import { DEFAULT_CARD_STYLE } from './share/card-style';
import type { OtaNow, OtaOp } from './site/site-pages';

/**
 * Mock factories are hoisted above the imports, so this object has to be created just as early.
 * The factory copies the real settings onto it, which may overwrite the value given here; that is
 * why beforeEach sets it again. A test can then switch the back end on by writing to it.
 */
const settings = vi.hoisted(() => ({ HAS_BACK_END: false }));
vi.mock('../../foundation/build-settings', async (original) => Object.assign(settings, await original<object>()));
vi.mock('../../native/place-finder', () => ({ findPlace: async () => null }));

const send = vi.fn(async () => {});
const watchStations = vi.fn(async () => {});

beforeEach(() => {
  leaveScreen();
  vi.clearAllMocks();
  settings.HAS_BACK_END = false;
});

/** What the programme's site has told last. It can't be reached any more. */
let cached: OtaNow | null = null;

/** This talk with the bot, which ended a minute ago. */
function said(...talk: readonly string[]) {
  // One minute per line: a talk of two lines begins 120,000 ms ago. The times from botTalk are
  // shifted by that start, so the age of a talk depends on its length.
  const began = Date.now() - talk.length * 60_000;
  const messages = botTalk(...talk).map((message): Message => ({ ...message, createdAt: message.createdAt + began }));
  return { messagesFor: async () => messages };
}

/** The tab after this talk with the bot. */
async function show(...talk: readonly string[]): Promise<ConfiguredStation> {
  // The talk is spread in as messagesFor, next to the two spies that record what the screen sends
  // and whom it watches.
  const engine = { registry: serviceRegistry([]), ...said(...talk), send, watchStations };
  const ota = {
    cachedOtaNow: async () => cached,
    refreshOtaNow: async () => ({ kind: 'failed', reason: 'unreachable', cached }),
    refreshOtaStation: async () => ({ kind: 'failed', reason: 'unreachable' }),
    cachedCardStyle: async () => DEFAULT_CARD_STYLE,
    refreshCardStyle: async () => DEFAULT_CARD_STYLE,
  };
  const devices = {
    ota,
    opPlaces: { remember: async () => {} },
    location: { place: new Published({ measured: null, home: null }) },
  };
  const station = showConfigured(<OtaScreen />, { callsign: 'N1CALL-9' }, engine, devices as object);
  // Lets the promises of the fakes settle, so that a test doesn't query a screen that is still
  // loading.
  await act(async () => {});
  return station;
}
/**
 * The text is the second argument of send; the first is skipped.
 */
const sent = () => send.mock.calls.map(([, text]: readonly unknown[]) => text);
const ON_AIR = ['>HOST', 'N1CALL-9 is on the air from Anytown.'] as const;

test('the list shows who is on the air, and a press leads to the host', async () => {
  await show('>CQ!', 'CQ! 1/1 2 N2CALL-7 JO40HC 42 N3CALL JN48 8');
  await press(/^N3CALL, 7 min left/);
  expect(visits.at(-1)?.to).toMatchObject({ params: { callsign: 'N3CALL' } });
  // Both presses come before any answer from the bot, and just one of them may reach send.
  await press('SEND CQ AGAIN');
  await press('SEND CQ AGAIN');
  expect(sent(), 'a double click is one press').toEqual(['CQ!']);
});

test('without a radio nobody goes on the air', async () => {
  await show();
  await press(/^HOST AN OP/);
  await press('HOST AN OP');
  expect(sent()).toEqual([]);
  screen.getByText(/^Hosting needs a radio: the bot only accepts HOST sent over RF/);
});

test('the form for an op begins with the comment of the settings, also when that was changed meanwhile', async () => {
  const station = await show();
  // Changed after the screen was mounted but before the form opens, so a comment that was read at
  // mount would be out of date here.
  await station.change({ otaHostComment: 'By the lake' });
  await press(/^HOST AN OP/);
  const field = screen.getByRole('textbox');
  expect(field).toHaveProperty('value', 'By the lake');
  // An emptied field has to stay empty and not fall back on the comment of the settings.
  await act(async () => void fireEvent.change(field, { target: { value: '' } }));
  expect(field).toHaveProperty('value', '');
});

test('why a position report failed is said of the op that it was for, and not of the next', async () => {
  const station = await show('>HOST', 'Send a position report to go on the air');
  await station.show({ beaconNow: async () => 'No beacon is enabled.' });
  await press(/^HOST AN OP/);
  await press('SEND POSITION REPORT');
  screen.getByText('No beacon is enabled.');
  // The new HOST starts another op while the same screen stays mounted, so the old failure must be
  // dropped and not merely unmounted.
  await station.show(said('>HOST'));
  expect(screen.queryByText('No beacon is enabled.')).toBeNull();
});

test.each([
  [['>HOST', 'Send a position report to go on the air'], /^HOST AN OP/, 'The bot wants your position first'],
  [['>INFO!'], /^HOST AN OP/, /^Asked .* waiting for the bot/],
  [['>CQ!'], 'SEND CQ', 'Asked the bot…'],
  [['>CQ!', 'CQ! 1/1 1 N2CALL JO40 42'], 'SEND CQ', 'Nobody is on the air'],
])('hours after %j nothing of that is said of now', async (talk, button, said) => {
  // The 121 extra lines push the talk into the past: with one line before them it begins 122
  // minutes ago.
  await show(...talk, ...Array.from({ length: 121 }, () => '>'));
  await press(button);
  expect(screen.queryByText(said)).toBeNull();
});

test('nobody waits for the bot after a CQ that was given up, but its answer counts', async () => {
  const station = await show();
  // The question and its answer are taken apart, so that the question can first be shown alone as
  // failed and then again with the answer behind it.
  const [asked, ...answer] = await said('>CQ!', 'CQ! 1/1 0').messagesFor();
  const lost = { ...asked!, state: 'failed' } as const;
  await station.show({ messagesFor: async () => [lost] });
  screen.getByText('Ask the bot who is on');
  screen.getByText(/^CQ · Not delivered/);
  await station.show({ messagesFor: async () => [lost, ...answer] });
  screen.getByText('Nobody is on the air');
});

test.each([
  [119, 'N3CALL'],
  [120, 'N2CALL'],
])('without internet, a list of %i minutes ago shows %s', async (minutes, host) => {
  // The bot's answer names N2CALL and the site's cached list N3CALL, so the button tells which
  // source won. The cached list wins at 119 minutes and has lost at 120.
  settings.HAS_BACK_END = true;
  const op = { station: 'N3CALL', opNumber: 3, grid: null, startedAt: null, minutesLeft: 40 } as OtaOp;
  cached = { fetchedAt: Date.now() - minutes * 60_000, cacheSeconds: 60, stale: false, onAir: [op], recent: [] };
  await show('>CQ!', 'CQ! 1/1 1 N2CALL JO40 42');
  screen.getByRole('button', { name: new RegExp(`^${host},`) });
});

test('a chaser gets the words that are chosen, and ending the op takes a second press', async () => {
  await show(...ON_AIR, 'DE N2CALL JO40 hi');
  await press('CONFIRM N2CALL');
  await press('Write your own', 'radio');
  const field = screen.getByRole('textbox');
  await act(async () => void fireEvent.change(field, { target: { value: 'Bye {name}!' } }));
  await press('CONFIRM N2CALL');
  // No name is known for N2CALL, so "Bye {name}!" goes out as "Bye!", without the placeholder and
  // the space before it.
  expect(sent()).toEqual(['QSL N2CALL Thx for the chase! 73', 'QSL N2CALL Bye!']);
  expect(watchStations).toHaveBeenCalledWith(['N2CALL'], 'chaser');
  await press('END');
  // Still the two confirmations: the first press on END only turns its label into "END?".
  expect(sent()).toHaveLength(2);
  await press('END?');
  expect(sent().at(-1)).toBe('DONE');
});

test('an answer that is being written stays when its chaser calls again', async () => {
  const station = await show(...ON_AIR, 'DE N2CALL JO40 hi');
  await press('Write your own', 'radio');
  const field = screen.getByRole('textbox');
  await act(async () => void fireEvent.change(field, { target: { value: 'Greetings from' } }));
  await station.show(said(...ON_AIR, 'DE N2CALL JO40 hi', 'DE N2CALL JO40 hello?'));
  screen.getByText('hello?');
  // Compares the element itself, not just its text: a field that was mounted anew would have lost
  // the focus.
  expect(screen.getByRole('textbox')).toBe(field);
  expect(field).toHaveProperty('value', 'Greetings from');
});

test('how the op went stays on screen until it is put aside', async () => {
  const station = await show(...ON_AIR, '>DONE', 'Op complete: 5 QSOs, 120 pts, 2 unanswered');
  screen.getByRole('img', { name: 'POINTS 120' });
  await press('Done');
  screen.getByText('Ask the bot who is on');
  expect(station.config().otaWrapUpDismissed).toBeGreaterThan(0);
});

/*
 * Renders the SSTV screens on a test station and checks what they show and what they ask of it.
 * `show` sets up receiving and transmission as published values, so a test can push a new state
 * and read the result from the screen. The service's mocks write some calls back into the
 * receiving state, which closes the loop for listening, naming a sender and deleting. Address
 * parameters are set in `place.params` before `show`, because the starting tab is read on the
 * first render.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { ATTACHED } from '../../engine/window-engine';
import type { StationLink } from '../../seam/attach';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { stillDevices } from '../../test/still-devices';
import { SstvPictureScreen } from './gallery/picture-screen';
import type { SstvPicture } from './gallery/sstv-gallery';
import { SstvScreen } from './sstv-screen';
import type { SstvService } from './sstv-service';
import { SstvSettingsScreen } from './sstv-settings-screen';

// The bridge to the modem looks for the host while it loads.
vi.hoisted(() => {
  globalThis.__APRS_DESKTOP__ = { os: 'linux', sstv: true, cw: true };
});
const PREVIEW = 'data:image/png;base64,AQID';
vi.mock('../../native/picture-maker', () => ({
  pictureMaker: {
    sstvPickPicture: async () => null,
    sstvMakePicture: async () => ({ uri: PREVIEW, photoWidth: 0, photoHeight: 0 }),
  },
}));

// Without a layout, a list that draws only what is in sight draws nothing.
vi.mock('../../native/long-list', () => import('../../test/whole-list'));

/**
 * Months count from 0, so 4 is May. The time is local, which keeps clock labels such as 11:57 the
 * same in any time zone.
 */
const NOON = new Date(2031, 4, 9, 12).getTime();

function picture(id: string, rest: Partial<SstvPicture> = {}): SstvPicture {
  // The id is also the age in minutes: '3' started at 11:57, which lets a test find a picture by
  // its time.
  const startedAt = NOON - Number(id) * 60_000;
  const found = { finish: 'complete', fromVis: true, slantPpm: 0, startedAt, finishedAt: startedAt } as const;
  return { id, uri: `/kept/sstv/${id}`, mode: 'Martin 1', width: 320, lines: 256, height: 256, ...found, ...rest };
}

beforeEach(() => {
  // Without fake timers this fixes only the date; promises and timers go on running by themselves.
  vi.setSystemTime(NOON);
  // The same three bytes whatever the address; the transmit test looks for them in what is sent.
  vi.stubGlobal('fetch', async () => new Response(Uint8Array.of(1, 2, 3)));
});
afterEach(() => {
  leaveScreen();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A station whose pictures and transmissions the test changes. */
async function show(content: React.ReactNode, pictures: readonly SstvPicture[] = [], config: Partial<AppConfig> = {}) {
  // Availability is forced on, or the SSTV screen would show only its page for devices without
  // sound.
  const receiving = new Published({ ...stillDevices.sstv.receiving.get(), available: true, pictures });
  const transmission = new Published(stillDevices.sstv.transmission.get());
  const left = vi.fn(async () => {});
  // Changes are written back into the published state, so the screen under test reacts to its own
  // requests. `satisfies` checks the shape but keeps the mock types for the expectations.
  const sstv = {
    ...stillDevices.sstv,
    receiving,
    transmission,
    attend: vi.fn(async () => left),
    loadGallery: vi.fn(async () => {}),
    startListening: vi.fn(async () => receiving.update((state) => ({ ...state, listening: true }))),
    setTypedSender: vi.fn(async () => {}),
    setPictureSender: vi.fn(async (id: string, sender: string) =>
      receiving.update((state) => ({
        ...state,
        pictures: state.pictures.map((one) => (one.id === id ? { ...one, sender } : one)),
      })),
    ),
    deletePicture: vi.fn(async (id: string) =>
      receiving.update((state) => ({ ...state, pictures: state.pictures.filter((one) => one.id !== id) })),
    ),
    // Not a whole number, so that rounding up shows: 41.2 becomes 42 s on the screen.
    sendSeconds: async () => 41.2,
    send: vi.fn(async () => {}),
    setSpeaker: vi.fn(async () => {}),
  } satisfies SstvService;
  const permission = async () => ({ status: 'denied', granted: false, canAskAgain: false, expires: 'never' }) as const;
  const location = {
    place: new Published({ position: null, measured: null, home: null }),
    permission,
  };
  const iss = {
    orbit: new Published({ tle: null, fetchedAt: null, refreshing: false, error: null }),
    ensure: async () => {},
  };
  const station = showConfigured(content, config, {}, { sstv, location, iss });
  // Lets the promises started by the first render, such as attending and loading the gallery,
  // settle before the test looks.
  await act(async () => {});
  return { station, sstv, receiving, transmission, left };
}

/**
 * Takes the first match, as several controls may share a name. A string has to match the whole
 * name, so 'Martin' doesn't hit 'Martin 1'.
 */
const press = (name: string | RegExp, role = 'button') =>
  act(async () => void fireEvent.click(screen.getAllByRole(role, { name })[0]!));
const shows = (text: string | RegExp) => expect(screen.getAllByText(text)[0]).toBeTruthy();
const enter = (label: string, value: string) =>
  act(async () => void fireEvent.change(screen.getByLabelText(label), { target: { value } }));

test('a picture comes in line by line, and listening ends with whoever looks', async () => {
  const { station, sstv, receiving, left } = await show(<SstvScreen />);
  shows('Not listening');
  await press('Martin', 'radio');
  expect(station.config().sstvMode).toBe('');
  await press('Martin 1', 'radio');
  expect(station.config().sstvMode).toBe('Martin 1');
  await press('Listen');
  expect(sstv.startListening).toHaveBeenCalledOnce();
  shows('Listening for Martin 1');

  // The sender field takes the callsign after DE while nothing is typed, and what is typed reaches
  // the service in capitals.
  const live = { mode: 'Martin 1', height: 256, linesDone: 12, fromVis: true, cw: 'CQ DE W1AW' };
  await act(async () => receiving.update((state) => ({ ...state, live })));
  shows('Martin 1, line 12 of 256');
  shows('Heard in CW: CQ DE W1AW');
  expect(screen.getByLabelText<HTMLInputElement>('Sent by').value).toBe('W1AW');
  await enter('Sent by', 'k1abc');
  expect(sstv.setTypedSender).toHaveBeenLastCalledWith('K1ABC');

  await press('SSTV settings', 'link');
  // Going on to the settings doesn't count as leaving; the attendance ends later, with
  // `station.leave`.
  expect(visits.at(-1)).toEqual({ how: 'push', to: '/sstv-settings' });
  expect(left).not.toHaveBeenCalled();
  await station.leave();
  expect(left).toHaveBeenCalledOnce();
});

test('a window that lost its station for a while is known to look again, once, and asks for the pictures anew', async () => {
  const link = ATTACHED as Published<StationLink>;
  const { sstv, left } = await show(<SstvScreen />);
  // Losing the link alone doesn't attend again. Coming back attends a second time and lets go of
  // one attendance, so one is still held.
  await act(async () => link.set({ kind: 'lost', since: NOON }));
  expect(sstv.attend).toHaveBeenCalledOnce();
  await act(async () => link.set({ kind: 'attached' }));
  expect(sstv.attend).toHaveBeenCalledTimes(2);
  expect(sstv.loadGallery).toHaveBeenCalledTimes(2);
  expect(left).toHaveBeenCalledOnce();
});

test('the gallery shows one sender, until their last picture is gone', async () => {
  place.params.tab = 'pictures';
  const pictures = [picture('1', { sender: 'W1AW' }), picture('2'), picture('3', { sender: 'W1AW' })];
  const { receiving } = await show(<SstvScreen />, pictures);
  await press('W1AW', 'radio');
  expect(screen.getAllByRole('button', { name: /^Martin 1, / })).toHaveLength(2);
  await press(/^Martin 1, 11:57/);
  expect(visits.at(-1)!.to).toEqual({ pathname: '/sstv-picture', params: { id: '3', group: 'sender:W1AW' } });
  // With the chosen sender's last picture gone, the filter goes as well and the remaining picture
  // shows instead of an empty list.
  await act(async () => receiving.update((state) => ({ ...state, pictures: [picture('2')] })));
  expect(screen.queryByRole('radio', { name: 'All' })).toBeNull();
  expect(screen.getAllByRole('button', { name: /^Martin 1, / })).toHaveLength(1);
});

test('a picture stays in sight while its sender is typed, and the next one follows a deleted one', async () => {
  Object.assign(place.params, { id: '2', group: 'sender:W1AW' });
  const [first, second, third] = ['1', '2', '3'].map((id) => picture(id, { sender: 'W1AW' }));
  // The peak of 60.7 shows rounded as 61°. Picture 4 has no sender, so the group counts three.
  const partial = { ...second!, lines: 100, finish: 'signal_lost', iss: { riseAt: 1, maxElevation: 60.7 } } as const;
  const { sstv } = await show(<SstvPictureScreen />, [first!, partial, third!, picture('4')]);
  shows('100 of 256 lines · Signal lost · During an ISS pass, peak 61° · 2 / 3');
  // The typed text no longer fits the group's sender, yet the picture keeps its place, 2 of 3.
  await enter('Sent by', 'W1A');
  expect(sstv.setPictureSender).toHaveBeenLastCalledWith('2', 'W1A');
  shows(/2 \/ 3$/);

  await press('Delete');
  // Looked up inside the dialog, because the page behind has a Delete of its own.
  await act(async () => void fireEvent.click(within(screen.getByRole('alertdialog')).getByText('Delete')));
  expect(sstv.deletePicture).toHaveBeenCalledWith('2');
  shows('256 of 256 lines · 2 / 2');
  // Picture 3 has moved up into the place of the deleted one, and its id goes into the parameters
  // that the SSTV screen turns into a sending request.
  await press('Send');
  expect(visits.at(-1)).toEqual({ how: 'dismissTo', to: { pathname: '/sstv', params: { tab: 'send', send: '3' } } });
});

test('a card goes out after a question, with the callsign behind it', async () => {
  place.params.tab = 'send';
  const { sstv, transmission } = await show(<SstvScreen />, [], { sstvCwHold: true });
  shows('Pick a picture to send.');
  await press('Card');
  shows('Robot 36 · 42s · with your CW ID');
  await press('Transmit');
  shows(/^Robot 36, 42s\. It plays through the computer’s sound output/);
  await act(async () => void fireEvent.click(within(screen.getByRole('alertdialog')).getByText('Transmit')));
  const onAir = { mode: 'Robot 36', cwId: 'DE N1CALL', cwWpm: 20, cwPitchHz: 800, cwHold: true, cwHoldLevel: 0.1 };
  const nowhere = { id: '', name: '' };
  const copy = { on: false, volume: 100, output: nowhere };
  expect(sstv.send).toHaveBeenCalledWith({ ...onAir, outputDevice: nowhere }, Uint8Array.of(1, 2, 3), 240, copy);

  // 60 of 240 lines make 25 percent. Saving as sound isn't offered while a transmission runs.
  const sending = { via: 'device', mode: 'Robot 36', linesSent: 60, height: 240, part: 'picture' };
  await act(async () => transmission.update((state) => ({ ...state, sending })));
  shows('Sending Robot 36 · line 60 of 240');
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('25');
  expect(screen.queryByRole('button', { name: 'Save as sound' })).toBeNull();
});

test('a station without a callsign sends nothing, and can still make the sound', async () => {
  place.params.tab = 'send';
  await show(<SstvScreen />, [], { callsign: 'N0CALL' });
  await press('Card');
  shows('Set your callsign in Settings to transmit.');
  expect(screen.getByRole('button', { name: 'Transmit' }).getAttribute('aria-disabled')).toBe('true');
  // An enabled button may lack the attribute or carry 'false', so only 'true' is ruled out.
  expect(screen.getByRole('button', { name: 'Save as sound' }).getAttribute('aria-disabled')).not.toBe('true');
});

test('the volume stands once, under the first speaker that is on, and is heard at once', async () => {
  const { station, sstv } = await show(<SstvSettingsScreen />, [], { sstvSpeaker: true, sstvSendSpeaker: true });
  await press('Lower Speaker volume');
  // One step down is 10, from 100 to 90, and it reaches the service for both uses as well as the
  // saved setting.
  expect(sstv.setSpeaker).toHaveBeenLastCalledWith({ heard: true, sent: true }, 90, { id: '', name: '' });
  expect(station.config().sstvSpeakerVolume).toBe(90);
  await press('Play on the computer’s speakers', 'switch');
  expect(screen.getAllByText('Speaker volume')).toHaveLength(1);
  await press('Send your callsign in CW after each picture', 'switch');
  expect(screen.queryByText('Keep VOX keyed during the CW ID')).toBeNull();
});

/*
 * Renders the host page and the op page over a mocked station and a scripted talk with the bot,
 * then checks what is sent, shown, marked and deleted. `show` builds a page from the lines of the
 * talk, and `press` works its buttons by name. Route parameters go into `place` before `show` is
 * called. The clock is faked and starts three minutes after the talk began, so times left can be
 * expected as fixed words.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../../seam/service';
import { botTalk } from '../../../test/bot-talk';
import { showConfigured } from '../../../test/configured-station';
import { leaveScreen, place, visits } from '../../../test/screen-router';
import { serviceRegistry } from '../../services/service-directory';
import { OtaOpScreen } from '../record/op-screen';
import { OtaHostScreen } from './host-screen';

const MINUTE = 60_000;
/**
 * The tests share these mocks. A null from `beaconNow` stands for a beacon that went out, a string
 * for the reason it didn't.
 */
const station = {
  send: vi.fn(async () => {}),
  beaconNow: vi.fn(async (): Promise<string | null> => null),
  requestHolderBeacon: vi.fn(async () => 'nobody' as 'nobody' | 'holder-no-radio'),
  watchStations: vi.fn(async () => {}),
  markMessagesRead: vi.fn(async () => {}),
  deleteMessage: vi.fn(async () => {}),
};

const BEGAN = Date.UTC(2027, 0, 1);

beforeEach(() => {
  leaveScreen();
  // Forgets the recorded calls but keeps the default answers given above.
  vi.clearAllMocks();
  // With `shouldAdvanceTime` the fake clock also moves along with the real one, so waiting code
  // isn't stuck.
  vi.useFakeTimers({ now: BEGAN + 3 * MINUTE, shouldAdvanceTime: true });
});
afterEach(() => void vi.useRealTimers());

/** A page after this talk with the bot, which began three minutes ago. */
async function show(page: ReactNode, talk: readonly string[], engine = {}, config = {}) {
  const devices = {
    location: { place: new Published({ measured: null, home: null }) },
    opPlaces: { placesOf: async () => [] },
  };
  const registry = serviceRegistry([]);
  const messagesFor = async () => botTalk(...talk).map((line) => ({ ...line, createdAt: BEGAN + line.createdAt }));
  // `engine` is spread last, so a test can replace `messagesFor` or one of the station's mocks.
  const shown = showConfigured(page, config, { registry, messagesFor, ...station, ...engine }, devices as object);
  // Lets promised data, such as the messages, arrive before the test looks at the page.
  await act(async () => {});
  return shown;
}

const press = (name: string) => act(async () => void fireEvent.click(screen.getAllByRole('button', { name })[0]!));

const CALL = '>@N2CALL 73';
const ASKED = 'Send position report within 5 min to chase N2CALL';

test('a host is called with the words that were typed, also when somebody comes back to them', async () => {
  place.params = { callsign: 'n2call' };
  const first = await show(<OtaHostScreen />, []);
  await act(
    async () => void fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Greetings from the lake' } }),
  );
  await first.leave();
  await show(<OtaHostScreen />, []);
  await press('CALL');
  expect(station.send).toHaveBeenCalledWith('OTA', '@N2CALL Greetings from the lake', { requestAck: true });
  expect(station.watchStations).toHaveBeenCalledWith(['N2CALL'], 'host');
});

test('the position report is a beacon of the device that is on the air', async () => {
  place.params = { callsign: 'N2CALL' };
  station.beaconNow.mockResolvedValueOnce('No beacon is enabled.');
  const { leave } = await show(<OtaHostScreen />, [CALL, ASKED]);
  // The bot grants 5 minutes. With 3:00 left at minute three, the request counts from minute one:
  // 5 - (3 - 1) = 3.
  screen.getAllByText('OTA wants your position: 3:00 left');
  await press('SEND POSITION REPORT');
  screen.getAllByText('No beacon is enabled.');
  await press('SEND POSITION REPORT');
  screen.getByText('Position report sent. Waiting for the bot to confirm.');
  screen.getByText(/Sending works again in 30 s/);
  await leave();

  // The first half has already called this mock, which would spoil the last expectation below.
  station.beaconNow.mockClear();
  station.requestHolderBeacon.mockResolvedValueOnce('holder-no-radio');
  await show(<OtaHostScreen />, [CALL, ASKED], { leaseHolder: 'Shack' });
  await press('SEND POSITION REPORT');
  screen.getAllByText(/^Shack is on the air as this station, but over APRS-IS alone/);
  expect(station.beaconNow).not.toHaveBeenCalled();
});

test('nobody waits for the bot when the call hasn’t reached it', async () => {
  place.params = { callsign: 'N2CALL' };
  const [call] = botTalk(CALL);
  await show(<OtaHostScreen />, [], { messagesFor: async () => [{ ...call, createdAt: BEGAN, state: 'failed' }] });
  expect(screen.getByRole('status').textContent).toBe('Not delivered');
  expect(screen.queryByText('waiting')).toBeNull();
});

test('an op is read once it is opened, and deleted with all that was said on it and nothing else', async () => {
  const talk = [CALL, ASKED, 'DE N3CALL JN48 QSL 73', 'Now chasing N2CALL'];
  place.params = { key: 'chase:0' };
  const config = { archivedOtaOps: ['chase:0', 'chase:9'] };
  const { config: saved } = await show(<OtaOpScreen />, talk, {}, config);
  // Messages 1 and 3 are the bot's words on this op. Message 0 is the user's own call, and 2 is
  // about N3CALL.
  expect(station.markMessagesRead.mock.calls).toEqual([[['1', '3']]]);
  // The labels outlast the marking, so the reader still sees what was new on opening.
  expect(screen.getAllByText('NEW')).toHaveLength(2);
  await press('DELETE');
  await act(async () => void fireEvent.click(screen.getByText('Delete 3 messages')));
  // Newest first, and message 2 stays because it belongs to another station.
  expect(station.deleteMessage.mock.calls).toEqual([['3'], ['1'], ['0']]);
  expect(saved().archivedOtaOps).toEqual(['chase:9']);
  expect(visits).toEqual([{ how: 'back', to: null }]);
});

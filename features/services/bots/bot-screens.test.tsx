/*
 * Works the QRX and WHO-IS screens through their buttons and checks which commands go out. Each
 * test gives the earlier talk as plain lines, with > before those the station sent, and then
 * compares the texts that reached the shared send spy. No bot answers during a test, so what a
 * screen knows comes from that talk alone.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { showConfigured } from '../../../test/configured-station';
import { leaveScreen, place } from '../../../test/screen-router';
import { press } from '../../../test/use-screen';
import { serviceRegistry } from '../service-directory';
import { QrxScreen } from './qrx-screen';
import { WhoisScreen } from './whois-screen';

const send = vi.fn(async () => {});

// The spy outlives a single test; uncleared, the commands of one would count in the next.
beforeEach(() => {
  leaveScreen();
  send.mockClear();
});

/** A bot's screen after this talk with it. */
async function show(content: ReactNode, ...talk: readonly string[]) {
  const engine = { registry: serviceRegistry([]), messagesFor: async () => botTalk(...talk), send };
  const station = showConfigured(content, { callsign: 'Q0OWN-7' }, engine);
  // The messages come by a promise, which has to settle before the first press.
  await act(async () => {});
  return station;
}
const sent = () => send.mock.calls.map(([, text]: readonly unknown[]) => text);

test('what QRX can not bring back takes a second press, and soon', async () => {
  // The fake clock also moves along with real time, so that awaited work can still finish.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  await show(<QrxScreen />, 'No msgs waiting.');
  await press('CLEAR ALL');
  await press('UNREGISTER');
  await press('CLEAR ALL');
  await press('READ');
  await press('CLEAR ALL');
  await act(async () => void vi.advanceTimersByTime(4000));
  // Each CLEAR ALL so far lost its effect: to UNREGISTER, to READ, and to the 4000 ms that passed.
  // Only READ has sent anything.
  expect(sent()).toEqual(['R']);
  await press('CLEAR ALL');
  await press('TAP AGAIN TO CLEAR');
  expect(sent()).toEqual(['R', 'CLR']);
  vi.useRealTimers();
});

test('nothing is deleted at QRX while it may be at another message than the one that was read', async () => {
  const talk = ['>R', 'Msg 1/2 from N2CALL to N0CALL 2026-05-04 18:30 msg to follow', 'On my way'];
  await show(<QrxScreen />, ...talk, '>Next');
  await press('DELETE READ');
  // Next was sent but not answered, so the message at hand is unknown. Below, "Msg 2/2" has
  // answered, and D goes out.
  expect(sent()).toEqual([]);
  cleanup();
  await show(<QrxScreen />, ...talk, '>N', 'Msg 2/2 from N3CALL to N0CALL 2026-05-04 18:31 msg to follow');
  await press('DELETE READ');
  expect(sent()).toEqual(['D']);
});

test('the mailbox of another callsign is not taken for the station’s', async () => {
  const station = await show(<QrxScreen />, '>REG', 'Registered Q0OWN. Msgs will be held.');
  screen.getByText('Registered Q0OWN. Msgs will be held.');
  // The registration on record is for Q0OWN, so under the new callsign the button to register is
  // offered again.
  await station.change({ callsign: 'Q0NEW' });
  await press('REGISTER WITH QRX');
  expect(sent()).toEqual(['REG']);
});

test('WHO-IS is asked for licences, and its answer follows what is typed', async () => {
  place.params = { callsign: 'n2call-7' };
  await show(<WhoisScreen />, '>N2CALL', 'N2CALL: Alex Sample/Germany', '>f N3CALL');
  const field = screen.getByRole('textbox');
  const type = (value: string) => act(async () => void fireEvent.change(field, { target: { value } }));
  expect(field).toHaveProperty('value', 'N2CALL');
  screen.getByText('Alex Sample');
  await type('');
  expect(screen.queryByText('Alex Sample')).toBeNull();
  // With the field empty, the unanswered request for N3CALL is what shows.
  screen.getByText(/nothing back yet/);
  await type('toolong');
  await press('LOOK UP');
  screen.getByText(/^Enter a callsign with no SSID/);
  await type('n3call-12');
  await press('FULL DETAILS — NAME AND ADDRESS');
  expect(sent()).toEqual(['f N3CALL']);
});

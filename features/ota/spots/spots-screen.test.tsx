/*
 * Drives the whole SpotsScreen against a made-up message history and checks what reaches the send
 * mock or appears on screen. Each test seeds its conversations through show, presses and types as
 * a user would, then reads the calls through sent. The mock stores nothing, so a spot sent during
 * a test never joins the history. The clock is faked at NOW, from which the ages of the seeded
 * spots are counted.
 */
import { act, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DeliveryState } from '../../../storage';
import { showConfigured } from '../../../test/configured-station';
import { leaveScreen } from '../../../test/screen-router';
import { storedMessage } from '../../../test/stored-message';
import { press, typeInto } from '../../../test/use-screen';
import { serviceRegistry } from '../../services/service-directory';
import { SpotsScreen } from './spots-screen';

/**
 * Months count from zero, so this is noon UTC on 1 May.
 */
const NOW = Date.UTC(2026, 4, 1, 12);
const MINUTE = 60_000;
const send = vi.fn(async () => {});

beforeEach(() => {
  leaveScreen();
  send.mockClear();
  // Time still moves on with the real clock, so that waits inside the testing library can end.
  vi.useFakeTimers({ now: NOW, shouldAdvanceTime: true });
});
afterEach(() => void vi.useRealTimers());

/** The screen after these spots, which went out so many minutes ago. */
async function show(
  ...spots: readonly (readonly [minutesAgo: number, text: string, state?: DeliveryState])[]
): Promise<void> {
  // The text doubles as the id, so give each spot within a test its own text.
  const sent = spots.map(([minutesAgo, text, state = null]) =>
    storedMessage({ id: text, direction: 'out', text, state, createdAt: NOW - minutesAgo * MINUTE }),
  );
  // A leading "!" decides the conversation: those messages belong to APSPOT, and the rest,
  // "/spots/3" included, come back for any other thread.
  const messagesFor = async (thread: string) => {
    if (thread === 'service:APSPOT') return sent.filter(({ text }) => text.startsWith('!'));
    // One conversation is read after the other.
    await vi.advanceTimersByTimeAsync(1);
    return sent.filter(({ text }) => !text.startsWith('!'));
  };
  showConfigured(<SpotsScreen />, {}, { registry: serviceRegistry([]), messagesFor, send });
  await act(async () => {});
}
/**
 * The mock is declared without parameters, so its calls are widened here to let tests take them
 * apart.
 */
const sent = () => send.mock.calls.map((call: readonly unknown[]) => call);

test('a spot goes out once its reference and frequency can be right', async () => {
  await show();
  await press('SPOT');
  screen.getByText('Enter the reference, such as US-0050.');
  await typeInto('Park', 'us 0050');
  await press('SPOT');
  screen.getByText('Enter the frequency in MHz, such as 14.285.');
  await typeInto('Frequency (MHz)', '14285');
  await press('TEST');
  await press('SOTA', 'radio');
  expect(screen.getByRole('textbox', { name: 'Comment' })).toHaveProperty('value', 'CQ SOTA');
  await typeInto('Summit', 'w4g/hc-001');
  await press('SPOT');
  expect(sent()).toEqual([
    ['APSPOT', '! POTA US-0050 14.285 SSB CQ POTA APTEST', { requestAck: false }],
    ['SOTA', 'W4G/HC-001 14.285 SSB CQ SOTA', { requestAck: false }],
  ]);
});

// The newer spot carries APTEST and is passed over, so the form starts from the one 90 minutes
// old. QRT then goes out with that spot's SSB, not with the CW chosen in between.
test('the form goes on where the activation stands, which QRT ends', async () => {
  await show([90, '! POTA US-0050 14.285 SSB CQ POTA'], [5, '! POTA US-0050 14.074 DATA FT8 CQ POTA APTEST']);
  await press('SPOT AGAIN');
  await press('CW', 'radio');
  await press('SPOT NEW FREQUENCY');
  await press('QRT');
  expect(sent().map(([, text]) => text)).toEqual([
    '! POTA US-0050 14.285 SSB CQ POTA',
    '! POTA US-0050 14.285 CW CQ POTA',
    '! POTA US-0050 14.285 SSB QRT',
  ]);
});

test('the form begins with the newest spot, whichever gateway has taken it', async () => {
  await show([90, '! POTA US-0050 14.285 SSB CQ POTA'], [5, 'W4G/HC-001 7.032 CW CQ SOTA']);
  await press('SPOT AGAIN');
  expect(sent().map(([, text]) => text)).toEqual(['W4G/HC-001 7.032 CW CQ SOTA']);
});

// Half a minute has passed, so 30 of the 60 seconds remain and neither SPOT AGAIN nor QRT sends
// anything. The question still goes out, and unlike a spot it requests an acknowledgement.
test('gateways take one spot a minute, and any question', async () => {
  await show([0.5, '! POTA US-0050 14.285 SSB CQ POTA']);
  screen.getByText('The gateway takes one spot a minute. Ready in 30 s.');
  await press('SPOT AGAIN');
  await press('QRT');
  await press('On the air', 'radio');
  await press('CW', 'radio');
  await press('ASK WHO IS ON THE AIR');
  expect(sent()).toEqual([['APSPOT', 'spots POTA CW', { requestAck: true }]]);
});

test('a spot that waits for a link isn’t called sent', async () => {
  await show([5, '! POTA US-0050 14.285 SSB CQ POTA', 'queued']);
  expect(screen.queryByText('Sent, not confirmed')).toBeNull();
  screen.getByText('Queued');
});

// Exactly 24 hours before NOW is 30 April. The pattern leaves the hour open, as it may depend on
// the time zone.
test('who was on the air yesterday isn’t taken for today', async () => {
  await show([24 * 60, '/spots/3']);
  await press('On the air', 'radio');
  await press('SOTA', 'radio');
  screen.getByText(/^Apr 30 \d/);
});

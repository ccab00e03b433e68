/*
 * Drives the whole emergency screen against a configured station and a fake clock, by key, mouse,
 * touch and screen reader. The tests follow the path from the hold to the start, then the failures
 * of a start, and then what the page claims while nothing goes out. The engine's activation is a
 * mock where it matters, so a test that needs an active emergency sets the configuration itself.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { showConfigured } from '../../test/configured-station';
import { linkRow } from '../../test/link-row';
import { pass, press } from '../../test/use-screen';
import type { RunningBeacon } from '../beacon/beacon-status';
import { elapsed } from './emergency-active';
import { EmergencyScreen } from './emergency-screen';

beforeEach(() => {
  // Comes before anything is rendered, so the timers of the hold, the arming and the late answer
  // run on the fake clock.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The hold button is found by its present label, which changes as it is held and armed; finding it
 * by a name thus also checks its state.
 */
const HOLD = 'HOLD 3s TO ENABLE';
const ARMED = 'ARMED — TAP TO CANCEL';
const START = 'START TRANSMITTING EMERGENCY';

/**
 * Throws where there is no such button, so a bare call serves as an assertion.
 */
const button = (name: string) => screen.getByRole('button', { name });

const keyDown = () => act(async () => fireEvent.keyDown(button(HOLD), { key: ' ' }));
const keyUp = (name: string) => act(async () => fireEvent.keyUp(button(name), { key: ' ' }));

/**
 * Ends 300 ms after the release. These count towards the 15 s for which the button stays armed.
 */
async function arm(): Promise<void> {
  await keyDown();
  await pass(3000);
  await keyUp(ARMED);
  await pass(300);
}

// The hold of 2.9 s is too short, and the 5 s after it show that it doesn't arm late. After a full
// hold, 300 and 14 600 ms make 14.9 s, when the start button is still there; 100 ms more reach 15
// s and it is gone.
test('only a button that was held for three seconds arms, and not for long', async () => {
  showConfigured(<EmergencyScreen />, {});
  await keyDown();
  await pass(2900);
  await keyUp('KEEP HOLDING…');
  await pass(5000);
  await arm();
  await pass(14_600);
  button(START);
  await pass(100);
  expect(screen.queryByRole('button', { name: START })).toBeNull();
  await arm();
  await press(ARMED);
  button(HOLD);
});

/**
 * Without a pressure, which each use adds: 0 stands for events that a screen reader makes up, 0.5
 * for a real button pressed down.
 */
const MOUSE = { pointerType: 'mouse', isPrimary: true, button: 0, clientX: 100, clientY: 20 };

test.each([
  ['a click alone', async () => press(HOLD)],
  ['the events of a mouse without force', async () => act(async () => click({ ...MOUSE, pressure: 0 }))],
])('a screen reader, which sends %s, arms at once, and a second button still has to be pressed', async (_, ask) => {
  const activateEmergency = vi.fn(async () => null);
  showConfigured(<EmergencyScreen />, {}, { activateEmergency });
  await ask();
  await pass(200);
  expect(activateEmergency).not.toHaveBeenCalled();
  await press(START);
  expect(activateEmergency).toHaveBeenCalledOnce();
});

// The first round clicks on the spot, the second moves 40 pixels before it lets go. Waiting 3 s
// after each shows that no hold goes on counting once the button is up.
test('a short click arms nothing, nor does a mouse that flicks over the button', async () => {
  showConfigured(<EmergencyScreen />, {});
  for (const clientX of [100, 140]) {
    await act(async () => click({ ...MOUSE, pressure: 0.5 }, clientX));
    await pass(3000);
    button(HOLD);
  }
});

/**
 * Sends the events of a mouse click in the order in which a browser does. The target is looked up
 * once, as its label may change between them.
 */
function click(down: PointerEventInit, clientX = down.clientX): void {
  const target = button(HOLD);
  fireEvent.pointerDown(target, down);
  fireEvent.pointerMove(target, { ...down, clientX });
  fireEvent.pointerUp(target, { ...down, clientX, pressure: 0 });
  fireEvent.click(target, { ...down, clientX, detail: 1 });
}

// Right after the release both buttons get a click with a detail of 1, as from a finger. Finding
// the start button after the first click shows that it cancelled nothing, and the mock shows that
// the second started nothing. After 300 ms a press does count.
test('the end of the long press neither starts an emergency nor cancels it', async () => {
  const activateEmergency = vi.fn(async () => null);
  showConfigured(<EmergencyScreen />, {}, { activateEmergency });
  const finger = { pointerType: 'touch', isPrimary: true, button: 0 };
  await act(async () => fireEvent.pointerDown(button(HOLD), finger));
  await pass(3100);
  await act(async () => fireEvent.pointerUp(button(ARMED), finger));
  // Where the page has moved meanwhile, a browser gives the click to what is under the finger now.
  for (const name of [ARMED, START]) await act(async () => fireEvent.click(button(name), { ...finger, detail: 1 }));
  expect(activateEmergency).not.toHaveBeenCalled();
  await pass(300);
  await press(START);
  expect(activateEmergency).toHaveBeenCalledOnce();
});

test('an emergency starts with its message, and says why when it doesn’t', async () => {
  const activateEmergency = vi
    .fn(async (_text: string): Promise<string | null> => null)
    .mockReturnValueOnce(new Promise(() => {}))
    .mockRejectedValueOnce(new Error('The station is gone'))
    .mockResolvedValueOnce('Engine is not ready yet.');
  const station = showConfigured(<EmergencyScreen />, {}, { activateEmergency });
  fireEvent.change(screen.getByRole('textbox'), { target: { value: ' 2 aboard ' } });
  const unsent = 'Nothing was transmitted.';
  // The mock first never answers, then rejects, then gives a reason. Only the first has to wait:
  // its text must be absent right after the press and there 3 s later. The fourth call falls back
  // to null and succeeds.
  for (const [problem, afterMs] of [
    [unsent, 3000],
    [unsent, 0],
    ['Engine is not ready yet.', 0],
  ] as const) {
    await arm();
    await press(START);
    expect(screen.queryByText(problem) === null).toBe(afterMs > 0);
    await pass(afterMs);
    screen.getByText(problem);
  }
  await arm();
  await press(START);
  expect(activateEmergency.mock.lastCall).toEqual(['2 aboard']);
  expect(screen.queryByText('Engine is not ready yet.')).toBeNull();

  // The mock leaves the configuration alone, so the active state is set by hand. No beacon runs
  // here, which goes unmentioned within the first 5 s and is reported after 60 s.
  await station.change({ emergencyActive: true, emergencyStartedAt: Date.now(), emergencyText: '2 aboard' });
  screen.getByText('EMERGENCY 2 aboard');
  screen.getByText('nothing sent yet');
  const stopped = /^The beacon engine is not running/;
  expect(screen.queryByText(stopped)).toBeNull();
  await pass(60_000);
  screen.getByText(stopped);
  screen.getByText(/^Active for 1 min/);
});

// Runs for both faces of the page, before an emergency and during one: neither may offer the hold
// button.
test.each<Partial<AppConfig>>([{ emergencyActive: false }, { emergencyActive: true }])(
  'nobody is led to believe that a placeholder calls for help: %o',
  async (config) => {
    showConfigured(<EmergencyScreen />, { callsign: 'N0CALL-7', ...config });
    screen.getByText('N0CALL is a placeholder, not a callsign, so no emergency beacon can be transmitted.');
    expect(screen.queryByRole('button', { name: HOLD })).toBeNull();
    if (config.emergencyActive) screen.getByText('EMERGENCY BEACONING — NOT TRANSMITTING');
  },
);

test('a call for help that doesn’t go out is not called one', async () => {
  const emergency = { lastBeaconAt: null, beaconCount: 0, error: 'No GPS fix yet.' };
  // The cast allows for a beacon with just the fields that this test needs.
  const beacon = { kind: 'running', emergency } as RunningBeacon;
  showConfigured(<EmergencyScreen />, { emergencyActive: true, emergencyStartedAt: Date.now() }, { beacon });
  screen.getByText('Active for 0 s · nothing is being transmitted.');
  screen.getByText('No GPS fix yet.');
});

// Reported at 0 s already: a station known to be unable to send gets none of the 5 s in which
// others may start.
test('nor is that of a station that can’t start', () => {
  const failed = { ready: false, error: 'database is locked' };
  showConfigured(<EmergencyScreen />, { emergencyActive: true, emergencyStartedAt: Date.now() }, failed);
  screen.getByText('Active for 0 s · nothing is being transmitted.');
  screen.getByText(/^The beacon engine is not running/);
});

// The notice follows the list of callsigns in the configuration and goes when that is empty. The
// hold button stays beside it, so a new emergency can be started meanwhile.
test('whoever has stood down without a link reads that others don’t know it yet', async () => {
  const station = showConfigured(<EmergencyScreen />, { callsign: 'Q0OWN-7', emergencyCallsigns: ['Q0OWN'] });
  screen.getByText(/^EMERGENCY CANCELLED has not gone out yet/);
  button(HOLD);
  await station.change({ emergencyCallsigns: [] });
  expect(screen.queryByText(/^EMERGENCY CANCELLED has not gone out yet/)).toBeNull();
});

test('a server that throws away what the station sends carries no call for help', async () => {
  const station = showConfigured(<EmergencyScreen />, {});
  const server = linkRow({ kind: 'aprs-is', isLocalRF: false, verified: false });
  await station.showLinks([server]);
  screen.getByText(/^Nothing connected can transmit/);
  // The text has to match as a whole, so the name of the server in the same line would fail the
  // test.
  await station.showLinks([server, linkRow({ id: 'Radio' })]);
  screen.getByText('Radio');
});

// Takes both sides of the step from seconds to minutes, the last second before an hour, and an
// hour with minutes left over.
test.each([
  [59, '59 s'],
  [60, '1 min'],
  [3599, '59 min'],
  [5400, '1 h 30 min'],
])('after %i seconds it has been active for %s', (seconds, text) => expect(elapsed(0, seconds * 1000)).toBe(text));

/*
 * Drives the Morse screens against a fake station, whose published state and signal readings each
 * test changes by hand. The clock is faked and starts at a fixed noon, so what the screens do on
 * timers waits until a test lets time pass. The checks look at the text and labels on the page,
 * the calls that reach the service and the configuration that was saved.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { ATTACHED } from '../../engine/window-engine';
import type { CwStats } from '../../native/link-modules/api';
import type { StationLink } from '../../seam/attach';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { leaveScreen, visits } from '../../test/screen-router';
import { stillDevices } from '../../test/still-devices';
import { pass, press } from '../../test/use-screen';
import { CwChartScreen } from './cw-chart-screen';
import { CwScreen } from './cw-screen';
import type { CwListenRequest, CwSendRequest, CwService } from './cw-service';
import { CwSettingsScreen } from './cw-settings-screen';

// The bridge to the modem looks for the host while it loads.
vi.hoisted(() => {
  // An ordinary statement would run only after the imports, which is too late for this flag.
  globalThis.__APRS_DESKTOP__ = { os: 'linux', sstv: true, cw: true };
});

/**
 * Made from local parts, so that the log shows 12:00 in whatever time zone the tests run.
 */
const NOON = new Date(2031, 4, 9, 12).getTime();
const SYSTEM_DEFAULT = { id: '', name: '' };

beforeEach(() => vi.useFakeTimers({ now: NOON }));
afterEach(() => {
  leaveScreen();
  vi.useRealTimers();
});

/** A station that listens as soon as it is told to, and hears what the test lets it hear. */
async function show(content: React.ReactNode, config: Partial<AppConfig> = {}) {
  // Only `available` differs from the still devices at first; without it `CwScreen` would show its
  // explaining page.
  const state = new Published({ ...stillDevices.cw.state.get(), available: true });
  // Wrapped in an object, so that a test can swap the stats later and the next `cwStats` call
  // answers the new ones.
  const heard: { stats: CwStats } = { stats: { level: 0, markMsAgo: null, pitchHz: 0, wpm: 0, pattern: '' } };
  const left = vi.fn(async () => {});
  // Starting and listening anew both take effect at once, with no `starting` phase in between.
  const listen = async ({ pitchHz }: CwListenRequest) =>
    state.update((before) => ({ ...before, listening: true, listenPitchHz: pitchHz }));
  const cw = {
    ...stillDevices.cw,
    state,
    // Each visit gets the same spy, which tells a test whether the screen has left.
    attend: async () => left,
    startCwListening: vi.fn(listen),
    relistenCw: vi.fn(listen),
    cwStats: async () => heard.stats,
    sendCwText: vi.fn(async (_request: CwSendRequest) => {}),
    // A fraction on purpose: the page is expected to round it up to 12s.
    cwSendSeconds: async () => 11.2,
  } satisfies CwService;
  // Time doesn't advance here, but what the first render asked for can settle before the test goes
  // on.
  const station = showConfigured(content, config, {}, { cw });
  await pass(0);
  return { station, cw, state, heard, left };
}

/**
 * Sets the whole value in one change event, not key by key.
 */
const enter = (label: string, value: string) =>
  act(async () => void fireEvent.change(screen.getByLabelText(label), { target: { value } }));
/**
 * `getByText` throws on no match and also on several, so the text has to stand on the page exactly
 * once.
 */
const shows = (text: string | RegExp) => expect(screen.getByText(text)).toBeTruthy();
const isDisabled = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-disabled') === 'true';
const textToSend = () => screen.getByLabelText<HTMLTextAreaElement>('Type what to send');

test('what is heard can be held by its pitch, and listening ends with whoever looks', async () => {
  const { station, cw, heard, left } = await show(<CwScreen />);
  shows('Not listening');
  await press('Listen');
  expect(cw.startCwListening).toHaveBeenCalledWith({ pitchHz: 0, inputDeviceType: 0, inputDevice: SYSTEM_DEFAULT });
  shows('No signal found yet');

  // The page rounds 651.4 Hz to 651 and 17.8 WPM to 18, and a level of 0.125 puts the meter at 50.
  // A mark 40 ms ago still counts as a tone.
  heard.stats = { level: 0.125, markMsAgo: 40, pitchHz: 651.4, wpm: 17.8, pattern: '-.-' };
  await pass(100);
  shows('Reading 651 Hz, 18 WPM');
  shows('−·−');
  expect(screen.getByLabelText('Tone on')).toBeTruthy();
  expect(screen.getByRole('meter').getAttribute('aria-valuenow')).toBe('50');

  await press('Read only 651 Hz');
  expect(station.config().cwListenPitchHz).toBe(651);
  // With the signal gone the page falls back to the pitch that is held.
  heard.stats = { ...heard.stats, pitchHz: 0, wpm: 0, markMsAgo: 900 };
  await pass(100);
  shows('Listening for CW at 651 Hz');
  await press('Read the whole band again');
  // Holding a pitch and letting it go each listen anew once; 0 stands for the whole band.
  expect(cw.relistenCw.mock.calls.map(([{ pitchHz }]) => pitchHz)).toEqual([651, 0]);

  // The chart is pushed on top of the page, which must not end the attendance. Only leaving the
  // station's page does.
  await press('Morse chart', 'link');
  expect(visits.at(-1)).toEqual({ how: 'push', to: '/cw-chart' });
  expect(left).not.toHaveBeenCalled();
  await station.leave();
  expect(left).toHaveBeenCalledOnce();
});

test('macros and prosigns fill the text, which stays until it is on its way', async () => {
  const { cw, state } = await show(<CwScreen />, { cwSpacingWpm: 12 });
  expect(isDisabled('Send')).toBe(true);
  await enter('Their call', 'k1abc');
  await press('K1ABC DE N1CALL-9');
  await press('<SK>');
  // The call is put in capitals, and each insertion ends with a space so that the next one stands
  // apart.
  expect(textToSend().value).toBe('K1ABC DE N1CALL-9 N1CALL-9 K <SK> ');
  await pass(200);
  shows('20 WPM spaced to 12, 700 Hz · 12s');

  // The first attempt is refused, so the text has to survive it; the second succeeds and empties
  // the field.
  cw.sendCwText.mockRejectedValueOnce(new Error('The sound card is gone'));
  await press('Send');
  expect(textToSend().value).not.toBe('');
  await press('Send');
  expect(textToSend().value).toBe('');
  // The space after the last insertion isn't sent.
  const timing = { text: 'K1ABC DE N1CALL-9 N1CALL-9 K <SK>', wpm: 20, spacingWpm: 12, pitchHz: 700 };
  expect(cw.sendCwText).toHaveBeenLastCalledWith({ ...timing, hold: false, holdDb: -20, outputDevice: SYSTEM_DEFAULT });

  const failed = {
    id: 'sent-0',
    kind: 'sent',
    text: 'E',
    at: NOON,
    live: false,
    result: 'failed',
    sentUpTo: 0,
  } as const;
  await act(async () => state.update((before) => ({ ...before, lines: [failed], problem: 'No sound card' })));
  expect(screen.getAllByText('No sound card')).toHaveLength(2);

  const line = { id: 'sent-1', kind: 'sent', text: 'CQ ES', at: NOON, live: true, wpm: 20, pitchHz: 700 } as const;
  // Position 3 of "CQ ES" means that "CQ " is out, so the page shows E with its single dot.
  const sending = { id: line.id, text: line.text, position: 3 };
  await act(async () => state.update((before) => ({ ...before, lines: [line], sending })));
  shows('12:00 · Sent · 20 WPM · 700 Hz');
  shows(/^E ·/);
  shows('Sending…');
});

// In the first row nothing is left to send once the # signs are dropped. In the second the text is
// fine, but N0CALL doesn't count as a callsign.
test.each([
  ['###', {}, 'Morse has no sign for #, so it is left out.'],
  ['CQ', { callsign: 'N0CALL' }, 'Set your callsign in Settings to transmit.'],
])('"%s" with %o is not sent', async (text, config, reason) => {
  await show(<CwScreen />, config);
  await enter('Type what to send', text);
  shows(reason);
  expect(isDisabled('Send')).toBe(true);
});

// The first spacing is five below the speed, but at most 10 and at least 5: 12 gives 7, while 8
// would give 3 and is lifted to 5. At 5 both are equal, so the hint has to appear.
test.each([
  [20, 10],
  [12, 7],
  [8, 5],
  [5, 5],
])('longer gaps at %i words a minute start at %i', async (cwWpm, cwSpacingWpm) => {
  const { station } = await show(<CwSettingsScreen />, { cwWpm });
  await press('Farnsworth spacing', 'switch');
  expect(station.config().cwSpacingWpm).toBe(cwSpacingWpm);
  expect(screen.queryAllByText('Set it below the speed to take effect.')).toHaveLength(cwSpacingWpm < cwWpm ? 0 : 1);
});

test('macros are added, written and moved', async () => {
  const { station } = await show(<CwSettingsScreen />, { cwMacros: [{ id: 'de', label: 'DE', text: 'DE {MYCALL}' }] });
  await press('Add a macro');
  await enter('Button', 'name');
  await enter('Text', 'name is anna');
  await press('{CALL}');
  // A new macro is added after the others, so it takes one move to come before "de".
  await press('Move up');
  const [first, second] = station.config().cwMacros;
  expect(first).toMatchObject({ label: 'NAME', text: 'NAME IS ANNA {CALL}' });
  expect(second?.id).toBe('de');
  // The six characters of "{CALL}" would bring the text to at least 201, which no longer fits.
  await enter('Text', 'X'.repeat(195));
  expect(isDisabled('{CALL}')).toBe(true);
  await press('Delete');
  expect(station.config().cwMacros).toHaveLength(1);
});

test('a macro that is written while the station is away is saved once, as it stands by then', async () => {
  const { station } = await show(<CwSettingsScreen />, { cwMacros: [{ id: 'de', label: 'DE', text: '' }] });
  await press('DE');
  // The cast gives the test `set`, so that it can cut and restore the link itself.
  const link = ATTACHED as Published<StationLink>;
  link.set({ kind: 'lost', since: NOON });
  // Four edits are made while the link is lost. Once it is back, the last text and the last label
  // have to arrive together in a single save.
  for (const typed of ['d', 'de', 'de n1call']) await enter('Text', typed);
  await enter('Button', 'me');
  await act(async () => link.set({ kind: 'attached' }));
  expect(station.config().cwMacros).toEqual([{ id: 'de', label: 'ME', text: 'DE N1CALL' }]);
  expect(station.saves()).toBe(1);
});

test('the chart says its signs aloud', async () => {
  await show(<CwChartScreen />);
  // The sign comes first in the label, then its pattern ".-" in words.
  expect(screen.getByLabelText('A: dit dah')).toBeTruthy();
});

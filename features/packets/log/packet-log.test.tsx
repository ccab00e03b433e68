import { act, cleanup, screen } from '@testing-library/react';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { EngineContext } from '../../../engine/use-engine';
import { DAY_MS } from '../../../foundation/time/durations';
import { type DrivenStation, startDrivenStation } from '../../../test/driven-station';
import { outside } from '../../../test/outside-files';
import { renderScreen } from '../../../test/render-screen';
import { press } from '../../../test/use-screen';
import { captureTimes } from './capture-texts';
import { PacketLogScreen } from './packet-log-screen';

// The page is drawn as in a browser, but its station is a whole one that runs in Node.js.
vi.mock('../../../native/outside-files', () => import('../../../test/outside-files'));
// Vitest moves these mocks above the imports, so the station already gets them when it loads.
vi.mock('../../../native/sqlite', () => import('../../../native/sqlite/index.node'));
// Keeps the rest of the module and turns only these two functions into ones that do nothing.
vi.mock('../../../native/tab-lock', async (original) => ({
  ...(await original<object>()),
  holdTabLock: async () => {},
  askToKeepStorage: () => {},
}));

let station: DrivenStation;
beforeAll(async () => {
  station = await startDrivenStation({ config: { callsign: 'Q0OWN-7' } });
  await station.connected();
});
afterAll(() => station.stop());
// The old page has to go first, or its texts would be found beside those of the new one.
beforeEach(() => {
  cleanup();
  outside.files.clear();
  renderScreen(
    <EngineContext value={station.window}>
      <PacketLogScreen />
    </EngineContext>,
  );
});
const shown = (text: string | RegExp) => screen.findByText(text);

async function pick(name: string) {
  outside.picked = name;
  await press('CHOOSE A CAPTURE FILE');
}

test('the log is saved, cleared at the second press, and filed again from its file', async () => {
  // Holds only while the shared station has heard nothing, so this test has to stay the first.
  await shown('Nothing recorded yet.');
  await act(() => station.hearOnline('Q1ABC-7>APRS,TCPIP*,qAC,T2FAKE:>First'));
  await act(() => station.hearOnline('Q2ABC-7>APRS,TCPIP*,qAC,T2FAKE:>Second'));
  // The page counts when it opens, not with each packet, so it is drawn anew to show the two.
  cleanup();
  renderScreen(
    <EngineContext value={station.window}>
      <PacketLogScreen />
    </EngineContext>,
  );
  await shown(/^2 packets/);
  await press('SAVE CAPTURE TO A FOLDER');
  await shown('2 packets to Radio');
  // The files were emptied before the test, so the first name is that of the saved capture. It is
  // picked again below.
  const [name = ''] = outside.files.keys();
  expect(name).toMatch(/^quilvane-packets-Q0OWN-7-.*\.ndjson$/);

  await act(() => station.time.advance(1000));
  await press('CLEAR PACKET LOG');
  // Cancelling disarms the button, so the next press asks again instead of deleting.
  await press('Keep the log — cancel');
  await press('CLEAR PACKET LOG');
  await press('CONFIRM — DELETE 2 PACKETS');
  await shown('Cleared 2 packets');

  await pick(name);
  await press('IMPORT WITHOUT PLAYING');
  await shown('Imported 2 packets');
  expect((await station.app.listPackets()).map(({ source }) => source).toSorted()).toEqual(['Q1ABC-7', 'Q2ABC-7']);
});

test('a recording is watched until somebody stops it', async () => {
  const at = Date.UTC(2025, 2, 14);
  const header = { app: 'quilvane', kind: 'packet-log', formatVersion: 1 };
  // The two packets are 120,000 ms apart, which the page shows as 2m.
  const packets = [0, 120_000].map((after) => ({ at: at + after, raw: 'Q3ABC>APRS:>Seen', rf: true, via: 'tnc' }));
  outside.files.set('field-day.ndjson', [header, ...packets].map((line) => JSON.stringify(line)).join('\n'));
  await pick('field-day.ndjson');
  await shown('2m of traffic, gaps preserved');
  await press('60×', 'radio');
  await press('START REPLAY');
  await shown('2 packets at 60× — arriving as if heard now');
  await press('STOP');
  expect(station.app.replay).toBeNull();
  expect(screen.queryByText(/^Replaying/)).toBeNull();
});

test('whoever imports what the log doesn’t keep for so long is told before', async () => {
  // One packet on each side of the 30 days for which the log is kept here.
  const [old = 0, recent = 0] = [60, 1].map((days) => Date.now() - days * DAY_MS);
  const packet = (at: number) => `${JSON.stringify({ at, raw: 'Q3ABC>APRS:>Seen' })}\n`;
  const warning = /^What is older than 30 days is soon deleted again/;
  outside.files.set('this-year.ndjson', packet(old) + packet(recent));
  await pick('this-year.ndjson');
  await shown(warning);
  // Without a limit nothing is deleted for its age, and the open page takes the warning away
  // without a new pick.
  await act(() => station.app.updateConfig({ packetLogDays: null }));
  expect(screen.queryByText(warning)).toBeNull();
});

test('a file with more packets than are read doesn’t look as if it were whole', async () => {
  // One line more than the limit, so reading ends at 200,000 and the page has to say so.
  outside.files.set('busy.ndjson', '{"raw":"Q3ABC>APRS:>Seen"}\n'.repeat(200_001));
  await pick('busy.ndjson');
  await shown('Only the first 200,000 packets of a file are read.');
});

test('another app’s file is refused', async () => {
  outside.files.set('other.ndjson', '{"app":"other","kind":"packet-log","formatVersion":1}');
  await pick('other.ndjson');
  await shown('Not a usable capture');
});

test('the station remembers for as long as was chosen', async () => {
  // Looks inside the named row, because labels such as 7D and ALL appear in more than one.
  const choose = async (row: string, days: string) =>
    press(days, 'radio', screen.getByRole('radiogroup', { name: row }));
  await choose('Keep packets for', '7D');
  await choose('Keep trails for', 'ALL');
  // The coverage row wasn't touched and keeps its 730 days.
  expect(station.app.config).toMatchObject({ packetLogDays: 7, trackDays: null, coverageDays: 730 });
});

test('a capture says when it was heard, if it knows', () => {
  const heard = (...times: readonly number[]) => times.map((at) => ({ at, raw: '', rf: false, via: '' }));
  // Both this clock and the times below use local hours, so the result is the same in each time
  // zone.
  const clock = (time: number) => `${new Date(time).getHours()} h`;
  const at = (day: number, hour: number) => new Date(2025, 2, day, hour).getTime();
  expect(captureTimes(heard(at(14, 9), at(14, 11)), clock)).toBe('Mar 14, 2025 9 h – 11 h');
  expect(captureTimes(heard(at(14, 9), at(15, 11)), clock)).toBe('Mar 14, 2025 9 h – Mar 15, 2025 11 h');
  // A time of 0 means unknown, and one unknown end is enough to give no times at all.
  expect(captureTimes(heard(0, at(15, 11)), clock)).toBeNull();
});

import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EngineContext } from '../../engine/use-engine';
import { type DrivenStation, startDrivenStation } from '../../test/driven-station';
import { outside } from '../../test/outside-files';
import { renderScreen } from '../../test/render-screen';
import { visits } from '../../test/screen-router';
import { press } from '../../test/use-screen';
import { backupFileName } from './backup-files';
import { BackupScreen, FirstBackupScreen } from './backup-screen';

// The page is drawn as in a browser, but its station is a whole one that runs in Node.js.
vi.mock('../../native/outside-files', () => import('../../test/outside-files'));
vi.mock('../../native/sqlite', () => import('../../native/sqlite/index.node'));
vi.mock('../../native/tab-lock', async (original) => ({
  ...(await original<object>()),
  // Resolves at once, so a second station in the same test needn't wait for the first to let go.
  holdTabLock: async () => {},
  askToKeepStorage: () => {},
}));

const stations: DrivenStation[] = [];
beforeEach(() => outside.files.clear());
// Pages are unmounted first, so none is still drawing from a station that stops. `splice(0)` also
// empties the list, so the next test doesn't stop these again.
afterEach(async () => {
  cleanup();
  for (const station of stations.splice(0)) await station.stop();
});

async function openPage(
  config: Parameters<typeof startDrivenStation>[0],
  page = <BackupScreen />,
): Promise<DrivenStation> {
  const station = await startDrivenStation(config);
  stations.push(station);
  // Without this the former station's page would stay in the document, and a search for a button
  // could find two.
  cleanup();
  renderScreen(<EngineContext value={station.window}>{page}</EngineContext>);
  return station;
}

const shown = (text: string | RegExp) => screen.findByText(text);

async function pick(name: string) {
  outside.picked = name;
  await press('CHOOSE A BACKUP FILE');
}

test('what one station saves is there in another that restores it, which saves its own first', async () => {
  const old = await openPage({ config: { callsign: 'Q0OWN-7', clockFormat: '12h' } });
  await old.connected();
  // APRS pads the addressee to nine characters, hence two spaces after Q0OWN-7 and four after
  // Q0NEW further down. What follows the brace is the message number.
  await act(() => old.hearOnline('Q1ABC-7>APRS,TCPIP*,qAC,T2FAKE::Q0OWN-7  :Still there?{1'));
  await act(() => old.app.block('Q9BAD'));
  // Leaves the blocked callsigns out of the file, which is why the summary below counts 0 blocked
  // although Q9BAD was blocked.
  await press('Blocked callsigns', 'switch');
  await press('SAVE TO A FOLDER');
  await shown(/^Radio · [\d.]+ KB$/);
  const [name = ''] = outside.files.keys();
  expect(name).toMatch(/^quilvane-Q0OWN-7-[\d-]{10}\.json$/);

  const young = await openPage({ config: { callsign: 'Q0NEW' } });
  await young.connected();
  await pick(name);
  await shown(/· 1 message · 1 thread · 0 blocked/);
  await press('Restore', 'radio');
  await press('REPLACE EVERYTHING');
  await shown(/^The file takes the place of 0 messages/);
  await press('Cancel');
  expect(young.app.config.callsign).toBe('Q0NEW');
  // A download may have been cancelled without the page learning of it.
  outside.downloads = true;
  // Now that saving is a download, a second question follows it. Cancelling there must leave the
  // configuration alone too.
  await press('REPLACE EVERYTHING');
  await press('Save and replace');
  await shown(/^Is quilvane-Q0NEW-\S+ saved\?$/);
  await press('Cancel');
  expect(young.app.config.callsign).toBe('Q0NEW');
  await press('REPLACE EVERYTHING');
  await shown(/^The file takes the place of 0 messages/);
  // Arrives while the first question is open, the next message while the second one is. The last
  // file has to hold both, so it must be written after the final yes.
  await act(() => young.hearOnline('Q1ABC-7>APRS,TCPIP*,qAC,T2FAKE::Q0NEW    :While you decide{2'));
  await press('Save and replace');
  await shown(/^Is quilvane-Q0NEW-\S+ saved\?$/);
  await act(() => young.hearOnline('Q1ABC-7>APRS,TCPIP*,qAC,T2FAKE::Q0NEW    :While you look{3'));
  await press('Yes, replace');
  // `beforeEach` clears the files but not this flag, so it is put back by hand.
  outside.downloads = false;
  await shown('Restored');
  const [savedAs, saved] = [...outside.files].at(-1)!;
  expect(savedAs).toMatch(/^quilvane-Q0NEW-/);
  for (const text of ['While you decide', 'While you look']) expect(saved).toContain(text);
  expect(young.app.config).toMatchObject({ callsign: 'Q0OWN-7', clockFormat: '12h' });
  expect((await young.app.searchMessages('Still there')).map(({ peer }) => peer)).toEqual(['Q1ABC-7']);
  expect(screen.queryByRole('button', { name: 'REPLACE EVERYTHING' })).toBeNull();

  // Whoever begins with a backup has nothing to lose, and is led on.
  const fresh = await openPage({ config: { callsign: '', onboardingCompleted: false } }, <FirstBackupScreen />);
  // The name still stands for the first station's file, though the second has saved its own since.
  await pick(name);
  await press('Restore');
  await shown('Restored');
  expect(fresh.app.config.onboardingCompleted).toBe(true);
  await press('Continue');
  expect(visits).toEqual([{ how: 'back', to: null }]);
});

test('a file that is no backup is refused, and one with faults says what will be left out', async () => {
  await openPage({});
  outside.files.set('notes.json', '{"app":"notes"}');
  await pick('notes.json');
  await shown('This file cannot be imported');
  expect(screen.queryByRole('button', { name: /^MERGE/ })).toBeNull();

  // None of the twelve strings is a message. Eight are listed and 12 - 8 = 4 are counted in the
  // last line.
  const messages = Array.from({ length: 12 }, () => 'none');
  outside.files.set('edited.json', JSON.stringify({ app: 'quilvane', formatVersion: 1, messages }));
  await pick('edited.json');
  await shown(/12 entries will be skipped(.|\n)*…and 4 more\.$/);
});

test('nothing is written without a section or a folder', async () => {
  await openPage({});
  outside.hasFolder = false;
  await press('SAVE TO A FOLDER');
  outside.hasFolder = true;
  // The folder is back by now, so the second press can be held up by the missing sections alone.
  // The size at the end covers both presses.
  for (const section of screen.getAllByRole('switch')) await act(async () => fireEvent.click(section));
  await press('SAVE TO A FOLDER');
  expect(outside.files.size).toBe(0);
});

// Outer spaces and slashes go, the case stays, and an empty callsign becomes "backup". Months
// count from 0, so 2 is March; at 23:30 UTC it is already the 15th further east, which would show
// in a name made from local time there.
test.each([
  ['N0CALL-9 ', 'quilvane-N0CALL-9-2025-03-14.json'],
  ['n0/call', 'quilvane-n0call-2025-03-14.json'],
  ['', 'quilvane-backup-2025-03-14.json'],
])('a backup of "%s" is called %s', (callsign, name) =>
  expect(backupFileName(Date.UTC(2025, 2, 14, 23, 30), callsign)).toBe(name),
);

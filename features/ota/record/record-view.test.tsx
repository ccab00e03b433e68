import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { DAY_MS } from '../../../foundation/time/durations';
import { Published } from '../../../seam/service';
import { showConfigured } from '../../../test/configured-station';
import type { OtaPointsFeed } from '../site/points-log';
import type { OtaPointsLog, OtaProfile } from '../site/site-pages';
import type { OtaPageResult } from '../site/site-service';
import { OtaRecord } from './record-view';

const PROFILE: OtaProfile = {
  call: 'N1CALL',
  url: 'https://example.com/N1CALL',
  points: 1234,
  qsos: 56,
  hostedOps: 7,
  scoreboard: [],
  recentQsos: [],
};
/**
 * Points differ from the profile's 1,234, so the figure on the page tells which source it came
 * from. The entry is dated now, which puts it in the current month for the "firsts" block.
 */
const LOG: OtaPointsLog = {
  call: 'N1CALL',
  points: 1200,
  qsos: 50,
  opsHosted: 6,
  since: Date.now() - 40 * DAY_MS,
  complete: true,
  countriesComplete: true,
  allTime: null,
  log: [
    { at: Date.now(), points: 9, role: 'host', other: 'N2CALL', country: null, newStation: true, newCountry: false },
  ],
  ops: [],
};
const FAILED = { kind: 'failed', reason: 'unreachable' } as const;
const UNREACHABLE: OtaPointsFeed = { state: 'unreachable', log: null };

async function show(
  answers: readonly OtaPageResult<OtaProfile>[],
  points: OtaPointsFeed,
  call = 'N1CALL',
  allowed = true,
) {
  const refreshOtaStation = vi.fn(async () => FAILED as OtaPageResult<OtaProfile>);
  // Queued answers are used up in order; after that the mock goes back to failing.
  for (const answer of answers) refreshOtaStation.mockResolvedValueOnce(answer);
  const ota = { refreshOtaStation, keptOtaPoints: async () => points, refreshOtaPoints: async () => points };
  const devices = { ota, location: { place: new Published({ measured: null, home: null }) } };
  showConfigured(<OtaRecord ownCall={call} internetAllowed={allowed} focused />, {}, {}, devices as object);
  // An empty async act lets the pending promises settle, so that tests see the page after its
  // first answers.
  await act(async () => {});
  return refreshOtaStation;
}

test('without the internet nothing is asked', async () => {
  const asked = await show([], UNREACHABLE, 'N1CALL', false);
  screen.getByText(/^Your record is read from/);
  expect(asked).not.toHaveBeenCalled();
});

test('a site that does not answer is asked again when told to', async () => {
  const page = { fetchedAt: Date.now(), stale: false, positions: [], page: PROFILE };
  // The first answer brings up the Refresh button, and the second is what pressing it gets.
  await show([FAILED, { kind: 'ok', page }], UNREACHABLE);
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Refresh' })));
  screen.getByRole('img', { name: 'Points 1,234' });
});

test('the kept points stand in for a page that the site has not', async () => {
  // The last check relies on the footer being tied to the site's page, which is missing here.
  await show([{ kind: 'not-found' }], { state: 'ready', log: LOG }, 'N1CALL-7');
  screen.getByRole('img', { name: 'Points 1,200' });
  screen.getByText('1 new station');
  expect(screen.queryByText(/^Figures are/)).toBeNull();
});

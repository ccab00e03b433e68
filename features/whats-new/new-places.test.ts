import { expect, test, vi } from 'vitest';
import type { NavOrder } from '../../config/nav-order';
import { deleteState } from '../../foundation/state/state-file';
import { dataFolder } from '../../native/data-folder';

// The same folder after each start.
process.env.QUILVANE_DATA = dataFolder();

/** A station that has just been started: what is new once a window has told what it offers. */
async function started(offered: NavOrder, freshInstall = false) {
  vi.resetModules();
  const { newPlacesService: places } = await import('./new-places');
  await places.offer(offered, freshInstall);
  return { places, unopened: () => places.state.get()?.unopened };
}

test('a place is new to whoever used the app before it came, until it is opened in any window', async () => {
  const before: NavOrder = ['messages', 'map', 'nets'];
  const { places, unopened } = await started(before);
  expect(unopened()).toEqual(['nets']);
  await places.markOpened('nets');
  await places.offer(before, false);
  expect(unopened()).toEqual([]);

  expect((await started([...before, 'cw'])).unopened()).toEqual(['cw']);
  deleteState('new-nav.json');
  expect((await started(before, true)).unopened()).toEqual([]);
});

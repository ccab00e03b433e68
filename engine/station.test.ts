import { afterAll, expect, test } from 'vitest';
import { closeAllForReload } from '../storage/database';
import { attachWindow } from '../test/attached-window';
import { until } from '../test/driven-station';
import { startStation } from './station';

const station = await startStation({ machine: 'shack' });
const window = await attachWindow(station.servicesFor);
afterAll(async () => {
  await window.close();
  await station.stop();
});

test.each([
  ['directly', station.servicesFor(new AbortController().signal)],
  ['from a window', window.services],
])('the station tells about itself and its database, held %s', async (_, { facts }) => {
  expect(facts.state.get()).toEqual({ machine: 'shack', since: expect.any(Number), host: null });
  expect(await facts.databaseVersion()).toMatch(/^3\.\d+/);
});

test('after a reload that never came the station starts again, and its windows go on', async () => {
  const here = station.servicesFor(new AbortController().signal).engine;
  const there = window.services.engine;
  const name = ({ state }: typeof here) => state.get().ready && state.get().config.callsign;
  await until(() => here.state.get().ready);
  await there.patchConfig({ callsign: 'Q0OWN' }, null);

  await closeAllForReload();
  await expect(there.patchConfig({ callsign: 'Q0LOST' }, null)).rejects.toThrow('already closed');
  const restart = station.startAgain();
  await there.patchConfig({ clockFormat: '12h' }, null);
  await restart;
  await until(() => name(here) === 'Q0OWN' && name(there) === 'Q0OWN');
  expect(here.state.get().config.clockFormat).toBe('12h');
  await here.patchConfig({ callsign: 'Q0NEW' }, null);
  await until(() => name(there) === 'Q0NEW');
  expect(station.stopped.aborted).toBe(false);
});

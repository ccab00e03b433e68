import { afterAll, expect, test } from 'vitest';
import { attachWindow } from '../test/attached-window';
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
  expect(facts.state.get()).toEqual({ machine: 'shack', since: expect.any(Number) });
  expect(await facts.databaseVersion()).toMatch(/^3\.\d+/);
});

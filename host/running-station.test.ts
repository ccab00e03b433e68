/*
 * Puts real window servers on local ports and runs the stop and show commands against them.
 * Stopping goes by the address noted in a temporary data directory, showing by a station passed in
 * directly. What is printed is caught at console.log, and the browser opener is replaced by one
 * that fails.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { holdDataDirectory, StationRuns } from './data-directory';
import { showRunningStation, stopStation } from './running-station';
import { openWindowServer } from './windows/window-server';

vi.mock('./commands/opener', () => ({ openInSystem: () => Promise.reject(new Error('there is no browser')) }));

test('without a look at its lock a station is stopped, and what a power cut has left is taken for none', async () => {
  const data = mkdtempSync(join(tmpdir(), 'quilvane-stop-'));
  onTestFinished(() => rmSync(data, { recursive: true }));
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  const page = { answer: () => {} };
  const directory = holdDataDirectory(data);
  const station = await openWindowServer(0, page);
  directory.noteAddress(station.startAddress);
  // Has to be chained before stopStation is awaited: that call polls the noted address until
  // nobody answers there.
  const stopped = station.stopAsked.then(() => station.stop()).then(() => directory.release());
  expect(await stopStation({ data }, false)).toBe(0);
  expect(said).toHaveBeenLastCalledWith('The station has stopped.');
  await stopped;

  // Noted again after the release, the address now leads to a closed port, as after a power cut.
  directory.noteAddress(station.startAddress);
  await stopStation({ data }, false);
  expect(said).toHaveBeenLastCalledWith('No station is running.');
  // A different station on the same port does answer, but not with success at the old address, so
  // it must be left running.
  const another = await openWindowServer(Number(new URL(station.startAddress).port), page);
  await stopStation({ data }, false);
  expect(said).toHaveBeenLastCalledWith('No station is running.');
  await another.stop();
});

test('where no browser opens, the next who comes is not let in in its place', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const station = await openWindowServer(0, { answer: () => {} });
  onTestFinished(() => station.stop());
  // The failed opening is only told, so the exit code stays 0; sayUnopened then uses up the
  // admission itself.
  expect(await showRunningStation(new StationRuns(tmpdir(), station.startAddress, 0), true)).toBe(0);
  expect((await fetch(new URL('/', station.startAddress))).status).toBe(403);
});

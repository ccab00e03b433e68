import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { holdDataDirectory } from './data-directory';
import { stopStation } from './running-station';
import { openWindowServer } from './windows/window-server';

test('without a look at its lock a station is stopped, and what a power cut has left is taken for none', async () => {
  const data = mkdtempSync(join(tmpdir(), 'quilvane-stop-'));
  onTestFinished(() => rmSync(data, { recursive: true }));
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  const page = { answer: () => {} };
  const directory = holdDataDirectory(data);
  const station = await openWindowServer(0, page);
  directory.noteAddress(station.startAddress);
  const stopped = station.stopAsked.then(() => station.stop()).then(() => directory.release());
  expect(await stopStation({ data }, false)).toBe(0);
  expect(said).toHaveBeenLastCalledWith('The station has stopped.');
  await stopped;

  directory.noteAddress(station.startAddress);
  await stopStation({ data }, false);
  expect(said).toHaveBeenLastCalledWith('No station is running.');
  const another = await openWindowServer(Number(new URL(station.startAddress).port), page);
  await stopStation({ data }, false);
  expect(said).toHaveBeenLastCalledWith('No station is running.');
  await another.stop();
});

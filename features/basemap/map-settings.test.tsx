/*
 * Drives both map settings screens as a user would, with the native modules replaced by fixed
 * answers. The offered regions come from a manifest file that is written before each test, while
 * stored files and download progress are published by the test itself. The download and delete
 * functions only record their calls, so nothing moves on until the test sets a new value.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { stateFile } from '../../foundation/state/state-file';
import type { OfflineRegion } from '../../native/map-regions/api';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { stillDevices } from '../../test/still-devices';
import { press } from '../../test/use-screen';
import { MapCacheScreen } from './map-cache-screen';
import { OfflineMapsScreen } from './offline-maps-screen';
import { shownArea } from './shown-area';

// What this page can keep, a browser's own storage tells; here all of it is there.
vi.mock('../../native/map-regions', () => ({ offlineRegionsAvailable: () => true, regionsLieOn: 'computer' }));
// Vitest lifts these mocks above the imports, so the screens already load with them.
vi.mock('../../native/map-cache', () => ({
  cacheLiesOn: 'computer',
  isTileCacheAvailable: () => true,
  applyMapCacheSize: async () => true,
  measureMapCacheBytes: async () => 3 * 1024 * 1024,
}));

const button = (name: string | RegExp) => screen.getByRole('button', { name });

/**
 * The 2048 bytes appear as '2.0 KB' and the highest zoom as 'detail to z15'.
 */
function stored(id: string): OfflineRegion {
  const file = { fileName: `${id}.pmtiles`, bytes: 2048, url: '' };
  return { id, ...file, minZoom: 0, maxZoom: 15, bounds: [0, 0, 1, 1] };
}

const region = (id: string, name: string) => ({
  id,
  name,
  group: 'United States',
  url: `https://maps.example/${id}-20260830.pmtiles`,
  bytes: 4096,
  sha256: '',
  tileSchema: 'v4',
  buildDate: '20260830',
});

// Five regions are the fewest for which the search field appears. The schema has to be the one
// that the manifest reader accepts, or the file would be passed over for the built-in manifest.
beforeEach(() => {
  const online = { planetUrl: 'https://maps.example/planet.pmtiles', tileSchema: 'v4', buildDate: '20260830' };
  const names = ['Indiana', 'Kentucky', 'Ohio', 'Tennessee', 'Virginia'];
  const regions = names.map((name) => region(name.toLowerCase(), name));
  stateFile('map-manifest.json').write(JSON.stringify({ schemaVersion: 1, online, regions }));
});

test('a region is found, downloaded and followed; a stored one goes at the second press', async () => {
  // Three cases: one file that the catalogue doesn't know, one of the very build on offer, and one
  // of an earlier build, which is offered as an update.
  const files = new Published([stored('hawaii'), stored('indiana-20260830'), stored('virginia-20260530')]);
  const downloads = new Published<Readonly<Record<string, number>>>({});
  const [downloadRegion, deleteRegion] = [vi.fn(async () => {}), vi.fn(async () => {})];
  const mapRegions = { ...stillDevices.mapRegions, stored: files, downloads, downloadRegion, deleteRegion };
  showConfigured(<OfflineMapsScreen />, {}, {}, { mapRegions });

  await press(/Stored regions/);
  expect(screen.getByText('2.0 KB · detail to z15')).toBeTruthy();
  await press('Delete hawaii');
  await press('Delete virginia-20260530');
  // Arming the second file has disarmed the first, whose button is back to its plain name.
  expect(button('Delete hawaii')).toBeTruthy();
  await press('CONFIRM Delete virginia-20260530');
  expect(deleteRegion.mock.calls).toEqual([['virginia-20260530']]);

  const search = await screen.findByRole('textbox', { name: 'Search regions' });
  expect(screen.getByText('2.0 KB · map data from 2026-05-30')).toBeTruthy();
  // Matches the name of the group and of no region, so all five stay, and searching unfolds the
  // group.
  fireEvent.change(search, { target: { value: 'united' } });
  expect(screen.getByText('Stored')).toBeTruthy();
  expect(button('UPDATE Virginia')).toBeTruthy();
  fireEvent.change(search, { target: { value: 'ohio' } });
  await press('DOWNLOAD Ohio');
  expect(downloadRegion).toHaveBeenCalledWith(region('ohio', 'Ohio'));
  // A quarter of 4096 bytes is 1024, hence '1.0 KB of 4.0 KB'.
  act(() => downloads.set({ ohio: 0.25 }));
  expect(screen.getByText('1.0 KB of 4.0 KB')).toBeTruthy();
  expect(button('CANCEL Ohio')).toBeTruthy();
  fireEvent.change(search, { target: { value: 'zz' } });
  expect(screen.getByText('No matching regions.')).toBeTruthy();
});

test('the command that makes a map file names the area on the map', () => {
  // The uneven digits show the rounding: 8.4 becomes 8.40 and 8.91234 becomes 8.91.
  shownArea.set({ west: 8.4, south: 50, east: 8.91234, north: 50.3 });
  showConfigured(<OfflineMapsScreen />, {});
  expect(screen.getByText(/^pmtiles extract https:.* --bbox=8.40,50.00,8.91,50.30$/)).toBeTruthy();
});

test('the limit of the map cache is kept, also one that is no longer offered', async () => {
  const station = showConfigured(<MapCacheScreen />, { mapCacheMb: 300 });
  expect(await screen.findByText('3.0 MB cached')).toBeTruthy();
  expect(screen.getByText('Grows as you browse, up to the 300 MB limit.')).toBeTruthy();
  // The asynchronous act lets the awaited steps behind the press run before the config is looked
  // at.
  await act(async () => void fireEvent.click(screen.getByRole('radio', { name: /^Off/ })));
  expect(station.config().mapCacheMb).toBe(0);
  expect(screen.getByText('Caching is off; this should shrink to nothing.')).toBeTruthy();
});

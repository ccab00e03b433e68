/*
 * Runs the region store and its helpers against real files in the data folder, a fake map server
 * that can break connections, and a local host that serves and receives maps. The store, the
 * folder and the servers are shared by the tests, and their order matters: the first one creates
 * the folder into which later ones write. Log lines serve as the record of what a download went
 * through.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { PMTiles } from 'pmtiles';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readAppLog } from '../../foundation/logs/app-log';
import { withMapRegions } from '../../host/maps/map-regions';
import { dataFolder } from '../../native/data-folder';
import { regionFiles } from '../../native/map-regions/index.node';
import { lacksItsEnd, parsePmtilesHeader, regionFileName } from '../../native/map-regions/region-file';
import { FakeMapFiles } from '../../test/fake-map-files';
import type { ManifestRegion } from './map-manifest';
import { groupCatalogue, searchCatalogue } from './region-catalogue';
import { regionStore } from './region-store';

const maps = new FakeMapFiles();
const page = withMapRegions({ answer: (_, response) => void response.end('the page') });
const host = createServer(page.answer);
const regions = regionStore(regionFiles);
const folder = join(dataFolder(), 'basemaps');

beforeAll(async () => {
  await maps.start();
  // Port 0 lets the system pick a free one, which is why the address is asked for only when a test
  // needs it.
  await new Promise<void>((listening) => host.listen(0, '127.0.0.1', listening));
});
afterAll(async () => {
  // Closing the host only stops new connections, and those kept alive by the tests could hold it
  // open.
  host.closeAllConnections();
  host.close();
  await maps.stop();
});

const hostAddress = () => `http://127.0.0.1:${(host.address() as AddressInfo).port}`;

/**
 * Built on each call, because the address of the map server is read after it has started. The
 * changes are spread last and so win over the defaults.
 */
function offered(change: Partial<ManifestRegion> = {}): ManifestRegion {
  return {
    id: 'de-he',
    name: 'Hessen',
    group: 'Germany',
    url: `${maps.url}/regions/de-he-20270101.pmtiles`,
    bytes: maps.file.length,
    sha256: createHash('sha256').update(maps.file).digest('hex'),
    tileSchema: 'v4',
    buildDate: '20270101',
    ...change,
  };
}

/**
 * Returns the lines that were added while the work ran, cut down to what follows "offline map: ".
 * It counts on the log growing only at its end in that time.
 */
async function linesOf(work: () => Promise<unknown>): Promise<readonly string[]> {
  const before = readAppLog().length;
  await work();
  return readAppLog()
    .slice(before)
    .map((line) => line.replace(/^.*offline map: /, ''));
}

const ids = () => regions.stored.get()?.map(({ id }) => id);

test('a download goes on where the connection broke off, and takes the place of the older build', async () => {
  mkdirSync(folder, { recursive: true });
  // An older build of the region, a map without a day in its name, and the unfinished part of
  // another region. The part and the text file below must not be listed.
  for (const name of ['de-he-20260101.pmtiles', 'hawaii.pmtiles', 'de-by-20270101.pmtiles.part']) {
    writeFileSync(join(folder, name), maps.file);
  }
  writeFileSync(join(folder, 'notes.pmtiles'), 'no map');
  await regions.listRegions();
  expect(ids()).toEqual(['de-he-20260101', 'hawaii']);

  // The connection breaks at 1000 and at 5000 bytes, and 5000 / 1024 gives the 4.9 KB of the log.
  // Both losses are logged as try 1, so the tries don't add up over separate losses.
  maps.breaks.push(1000, 5000);
  const size = `${(maps.file.length / 1024).toFixed(1)} KB`;
  expect(await linesOf(() => regions.downloadRegion(offered()))).toEqual([
    `de-he-20270101.pmtiles: download started, ${size}`,
    'de-he-20270101.pmtiles: connection lost at 1000 B, resuming (try 1 of 65)',
    'de-he-20270101.pmtiles: connection lost at 4.9 KB, resuming (try 1 of 65)',
    `de-he-20270101.pmtiles downloaded, ${size}`,
    'de-he-20260101 deleted',
  ]);
  expect(ids()).toEqual(['de-he-20270101', 'hawaii']);
  expect(regions.downloads.get()).toEqual({});

  // A map reads it from the host, piece by piece.
  const [stored] = regions.stored.get() ?? [];
  // What follows the scheme is the path on the host.
  const archive = new PMTiles(hostAddress() + stored!.url.slice('pmtiles://'.length));
  // At zoom 5 this tile spans 0 to 11.25 degrees east and about 49 to 56 north, so it has land to
  // draw.
  expect((await archive.getZxy(5, 16, 10))?.data.byteLength).toBeGreaterThan(100);

  // The same build once more is refused as existing, and the stored file stays, since other builds
  // are dropped only after a success.
  expect(await linesOf(() => regions.downloadRegion(offered()))).toContain(
    'de-he-20270101.pmtiles: download failed (exists: de-he-20270101.pmtiles)',
  );
  await regions.deleteRegion('../basemaps/hawaii');
  await regions.deleteRegion('hawaii');
  expect(ids()).toEqual(['de-he-20270101']);
});

// A detail of null marks the case that ends for lack of space. Without a path of its own a case
// asks for /x.pmtiles, which the server has.
test.each<[string, Partial<ManifestRegion> & { readonly path?: string }, string | null]>([
  ['is missing', { path: '/x' }, 'HTTP 404'],
  ['is longer than it should be', { bytes: 1000 }, 'size mismatch'],
  ['is shorter', { bytes: 10_000_000 }, 'size mismatch'],
  ['is another one of the same size', { sha256: 'ab' }, 'the file arrived damaged'],
  ['needs more room than there is', { bytes: 1e18 }, null],
])('of a file that %s, nothing stays', async (_, { path = '/x.pmtiles', ...change }, detail) => {
  await regions.downloadRegion(offered({ id: 'x', url: maps.url + path, ...change }));
  const failure = regions.problem.get()?.failure;
  expect(failure).toMatchObject(detail === null ? { reason: 'space', needed: 1e18 } : { reason: 'failed', detail });
  // The prefix catches both the finished file and its part.
  expect(readdirSync(folder).filter((name) => name.startsWith('x.'))).toEqual([]);
});

test('what a stopped station had of a file is not fetched again', async () => {
  const { url, bytes, sha256 } = offered();
  writeFileSync(join(folder, 'half.pmtiles.part'), maps.file.subarray(0, bytes / 2));
  const progress: number[] = [];
  const wanted = { fileName: 'half.pmtiles', url, bytes, sha256 };
  // Called without the store, which publishes a progress of 0 before any download. The first value
  // here comes from the file layer and is about 0.5, as half the bytes were already there.
  const outcome = await regionFiles.download(wanted, (part) => progress.push(part), new AbortController().signal);
  expect(outcome.ok).toBe(true);
  expect(progress[0]).toBeCloseTo(0.5);
});

test('a canceled download leaves nothing', async () => {
  // The break gives the test a moment in which the download is waiting to resume and can be
  // canceled.
  maps.breaks.push(1000);
  const region = offered({ id: 'x', url: `${maps.url}/x.pmtiles` });
  const lines = await linesOf(async () => {
    // Not awaited yet, since it ends only after the cancellation below.
    const ended = regions.downloadRegion(region);
    await expect.poll(() => readAppLog().at(-1)).toContain('connection lost');
    await regions.cancelDownload('x');
    await ended;
  });
  expect(lines.at(-1)).toBe('x.pmtiles: download canceled');
  expect(regions.problem.get()).toBeNull();
  expect(readdirSync(folder).filter((name) => name.startsWith('x.'))).toEqual([]);
});

test('a window brings a file of the user’s to the station', async () => {
  const bring = async (name: string, body: Uint8Array<ArrayBuffer>) => {
    // The answer to the upload is the outcome itself, which the window hands to the store.
    const answer = await fetch(`${hostAddress()}/map-regions/${name}`, { method: 'PUT', body });
    await regions.noteImport(await answer.json());
  };
  const file = new Uint8Array(maps.file);
  await bring('My%20Map%20(2)', file);
  expect(ids()).toContain('My-Map-2-');
  await bring('My%20Map%20(2)', file);
  expect(regions.problem.get()?.failure).toMatchObject({ reason: 'exists', detail: 'My-Map-2-.pmtiles' });
  await bring('letter', new TextEncoder().encode('Dear sirs'));
  expect(regions.problem.get()?.failure).toMatchObject({ reason: 'invalid', detail: 'letter.pmtiles' });
  // The slashes are encoded so that the address reaches the host as one segment and isn't resolved
  // by fetch beforehand.
  expect((await fetch(`${hostAddress()}/map-regions/..%2Fdocuments%2Fwindow-key`)).status).toBe(404);
});

test('a file has another address than a former one of its name, of which an open map remembers the area', async () => {
  const path = join(folder, 'region.pmtiles');
  const address = async () => (await regionFiles.list()).find(({ id }) => id === 'region')?.url;
  writeFileSync(path, maps.file);
  // Puts the file's time back to 1970. Writing the same bytes again then changes the time but
  // neither name nor size, and the address must differ all the same.
  utimesSync(path, 1, 1);
  const former = await address();
  writeFileSync(path, maps.file);
  expect(await address()).not.toBe(former);
});

test('a map file that was cut off is told from a whole one', () => {
  const { length } = maps.file;
  // A whole file, one that lacks its last byte, and one of which only the 127 bytes of the header
  // are there.
  expect([length, length - 1, 127].map((bytes) => lacksItsEnd(maps.file, bytes))).toEqual([false, true, true]);
  // Text that isn't a map at all doesn't count as cut off.
  expect(lacksItsEnd(new TextEncoder().encode('Dear sirs'), 9)).toBe(false);
});

test('only an archive of vector tiles is a map', () => {
  const header = new Uint8Array(maps.file.subarray(0, 127));
  // A changed copy each time, so the good header stays as it is for the next case.
  const changed = (at: number, value: number) => parsePmtilesHeader(header.with(at, value));
  expect(parsePmtilesHeader(header)).toEqual({ minZoom: 0, maxZoom: 15, bounds: [-180, -85, 180, 85] });
  expect([changed(0, 0), changed(7, 2), changed(99, 2), parsePmtilesHeader(header.subarray(1))]).toEqual(
    Array(4).fill(null),
  );
});

test.each([
  ['My Map (2).pmtiles', 'My-Map-2-.pmtiles'],
  ['region', 'region.pmtiles'],
  [' ', 'region.pmtiles'],
  ['../../a..b', '.-.-a.b.pmtiles'],
])('a file "%s" is stored as %s', (picked, stored) => expect(regionFileName(picked)).toBe(stored));

test('regions stand under their headings, those without one last', () => {
  // The ids are the positions in the list: region 0 has no heading and comes first, yet its group
  // must end up last.
  const all = ['', 'Germany', 'France', 'Germany'].map((group, index) => offered({ id: `${index}`, group }));
  const listed = groupCatalogue(all).map(({ name, regions }) => [name, ...regions.map(({ id }) => id)]);
  expect(listed).toEqual([
    ['Germany', '1', '3'],
    ['France', '2'],
    ['', '0'],
  ]);
  // All regions have the same name here, so the match comes from the heading, with blanks and case
  // ignored.
  expect(searchCatalogue(all, ' FRAN ').map(({ id }) => id)).toEqual(['2']);
});

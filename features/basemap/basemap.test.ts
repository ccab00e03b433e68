/*
 * Covers the way from a map manifest to a drawn style, and the counting that heals a damaged tile
 * cache. The manifest test with a back-end feeds its answers through a replaced `fetch`, whereas
 * the choice of a source makes real requests to a fake map server that runs for the whole file. A
 * refreshed manifest is kept in a state file, so that file is deleted before each test. Style and
 * watchdog are plain functions here, given their input and, for the watchdog, the time.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { readAppLog } from '../../foundation/logs/app-log';
import { stateFile } from '../../foundation/state/state-file';
import type { TownTiles } from '../../native/place-finder/api';
import { townTilesAddress } from '../../native/place-finder/town-address';
import { FakeMapFiles } from '../../test/fake-map-files';
import { BasemapSource, unanswered } from './basemap-source';
import { buildStyle } from './basemap-style';
import { INITIAL_WATCHDOG, isDirectoryError, strike } from './basemap-watchdog';
import { cachedManifest, DEFAULT_MANIFEST, readManifest, refreshManifest } from './map-manifest';

/**
 * Complete and valid as it stands. The tests spread it and spoil one field at a time, so a refusal
 * has a single cause.
 */
const REGION = {
  id: 'de-he',
  name: 'Hessen',
  group: 'Germany',
  url: 'https://maps.example/de-he-20270101.pmtiles',
  bytes: 1000,
  sha256: 'ab',
  tileSchema: 'v4',
  buildDate: '20270101',
};
const ONLINE = { planetUrl: 'https://maps.example/planet.pmtiles', tileSchema: 'v4', buildDate: '20270101' };
const MANIFEST = { schemaVersion: 2, online: ONLINE, regions: [REGION] };

const maps = new FakeMapFiles();
const manifestFile = stateFile('map-manifest.json');

beforeAll(() => maps.start());
afterAll(() => maps.stop());
beforeEach(() => manifestFile.delete());

test('a manifest leaves out the regions that make no sense, and is none without its map file', () => {
  const { group: _, ...ungrouped } = REGION;
  const { sha256: __, ...unsigned } = REGION;
  // One of the four is left: a missing group becomes empty, but a missing checksum, an address
  // without https or a null costs the region its place.
  const regions = [ungrouped, unsigned, { ...REGION, url: 'http://maps.example/x' }, null];
  expect(readManifest(JSON.stringify({ ...MANIFEST, regions }))?.regions).toEqual([{ ...REGION, group: '' }]);
  // A list of regions that is no list empties it without costing the manifest; a bad address of
  // the planet file, below, does.
  expect(readManifest(JSON.stringify({ ...MANIFEST, regions: 'none' }))?.regions).toEqual([]);

  const insecure = { ...ONLINE, planetUrl: 'http://maps.example/planet.pmtiles' };
  for (const text of ['', 'null', '{}', JSON.stringify({ ...MANIFEST, online: insecure })]) {
    expect(readManifest(text)).toBeNull();
  }
});

test('the last good manifest stays, whatever the back-end answers later', async () => {
  const answers = vi.spyOn(globalThis, 'fetch');
  // Each call queues one answer for one request. A body can be read once, so every answer is a new
  // `Response`.
  const answer = (body: string, status = 200) => answers.mockResolvedValueOnce(new Response(body, { status }));
  const address = 'https://back-end.example/api/map-manifest';

  answer('gone', 500);
  expect(await refreshManifest(address)).toBe(DEFAULT_MANIFEST);
  // Indented on purpose of the check below: the file must hold the text as it was received, which
  // a manifest written out anew would not match.
  const text = JSON.stringify(MANIFEST, null, 2);
  answer(text);
  expect(await refreshManifest(address)).toEqual(MANIFEST);
  expect(manifestFile.textSync()).toBe(text);

  // Well formed, but for another tile schema than v4, so the stored manifest stays in use.
  answer(JSON.stringify({ ...MANIFEST, online: { ...ONLINE, tileSchema: 'v5' } }));
  expect(await refreshManifest(address)).toEqual(MANIFEST);
  answers.mockRejectedValueOnce(new TypeError('offline'));
  expect(await refreshManifest(address)).toEqual(MANIFEST);
  manifestFile.write('{"half');
  expect(await cachedManifest()).toBe(DEFAULT_MANIFEST);
  // The next test needs the real `fetch` to reach the fake server.
  answers.mockRestore();
});

test('the basemap comes from the map file, else from the hosted service, and the log tells when that changes', async () => {
  const planetUrl = `${maps.url}/planet.pmtiles`;
  const hostedUrl = `${maps.url}/tiles/v4.json?key=0123456789abcdef`;
  const manifest = { ...DEFAULT_MANIFEST, online: { ...DEFAULT_MANIFEST.online, planetUrl } };
  // Serves as both the cached and the refreshed manifest. Their addresses are equal, so each
  // choice probes once and doesn't resolve a second time.
  const known = async () => manifest;
  const source = new BasemapSource({ hostedUrl, cachedManifest: known, refreshManifest: known });
  // The log may hold earlier lines, so those up to here are skipped.
  const logged = readAppLog().length;
  const lines = () =>
    readAppLog()
      .slice(logged)
      .map((line) => line.replace(/^.*map {5}/, ''));
  // All choices go through the same source, because a line is written when its answer differs from
  // the one before.
  const chosen = async (planet: typeof maps.planet, hosted: boolean) => {
    Object.assign(maps, { planet, hosted });
    await source.reprobeOnlineBasemap();
    return source.onlineUrl.get();
  };

  expect(await chosen('there', true)).toBe(`pmtiles://${planetUrl}`);
  // Starting out with the map file is the normal case and leaves no line.
  expect(lines()).toEqual([]);
  expect(await chosen('missing', true)).toBe(hostedUrl);
  expect(await chosen('no map file', true)).toBe(hostedUrl);
  // With neither answering, the address of the map file stays set, so that the map can draw what
  // it has stored.
  expect(await chosen('no map file', false)).toBe(`pmtiles://${planetUrl}`);
  expect(await chosen('there', true)).toBe(`pmtiles://${planetUrl}`);
  // Five choices make three lines: the first is silent, and the third stays with the hosted
  // service, though for another reason than the second.
  expect(lines()).toEqual([
    'basemap: our map file did not answer (HTTP 404); drawing from the hosted fallback',
    'basemap: our map file did not answer (not a map file) and the hosted fallback did not either (HTTP 404); showing what is already stored',
    'basemap: our map file answers again',
  ]);
});

test('a failed request is told in a few words', () => {
  expect(unanswered(new DOMException('', 'AbortError'), 4000)).toBe('no answer in 4 s');
  // The double spaces shrink to one and the leading one goes, so 16 times the five characters of
  // "long " fill the limit of 80 exactly.
  expect(unanswered(new Error(` ${'long  '.repeat(50)}`), 4000)).toBe(`no answer: ${'long '.repeat(16)}`);
  expect(unanswered('', 4000)).toBe('no answer');
});

test('regions lie over the whole world, and every map can be made to load again', () => {
  const regions = [
    { id: 'a', url: 'pmtiles://a', bounds: [7, 49, 10, 52] },
    { id: 'b', url: 'pmtiles://b', bounds: [9, 47, 14, 51] },
  ] as const;
  const parts = { scheme: 'dark', regions, townTiles: townTilesAddress } as const;
  const style = buildStyle({ ...parts, onlineUrl: 'pmtiles://planet', epoch: 0 });
  expect(Object.keys(style.sources)).toEqual(['protomaps', 'region-a', 'region-b', 'ground']);
  const sources = style.layers.map(({ source }) => source);
  // A set keeps the order of first appearance, which is the order of drawing from the bottom up.
  // The undefined one stands for the background layers, which have no source.
  expect([...new Set(sources)]).toEqual([undefined, 'ground', 'protomaps', 'region-a', 'region-b']);
  // Even the topmost online layer must lie below the first one of a region, or the world map would
  // cover it.
  expect(sources.lastIndexOf('protomaps')).toBeLessThan(sources.indexOf('region-a'));
  expect(style.layers.at(-1)!.id).toMatch(/^region-b\//);
  expect(style).not.toHaveProperty('metadata');
  expect(buildStyle({ ...parts, onlineUrl: '', epoch: 2 }).metadata).toEqual({ 'aprs:epoch': 2 });
});

test('towns are named below the regions and not where an online map names them', () => {
  const parts = {
    scheme: 'light',
    regions: [{ id: 'a', url: 'pmtiles://a', bounds: [7, 49, 10, 52] }],
    epoch: 0,
  } as const;
  // Background layers have no source and are dropped by the empty list.
  const sourcesOf = (onlineUrl: string, townTiles: TownTiles) => [
    ...new Set(buildStyle({ ...parts, onlineUrl, townTiles }).layers.flatMap(({ source }) => source ?? [])),
  ];
  expect(sourcesOf('', townTilesAddress)).toEqual(['ground', 'towns', 'region-a']);
  expect(sourcesOf('pmtiles://planet', townTilesAddress)).toEqual(['ground', 'protomaps', 'region-a']);
  // Without an address for town tiles, neither their source nor their layers are added.
  expect(sourcesOf('', () => null)).toEqual(['ground', 'region-a']);
});

test('three errors within a minute heal the cache, at most every ten minutes', () => {
  let state = INITIAL_WATCHDOG;
  const start = 1_800_000_000_000;
  // The state is carried from call to call, so the lines below are one run of time in seconds.
  const heals = (...seconds: number[]) =>
    seconds.map((second) => {
      const next = strike(state, start + second * 1000);
      state = next.state;
      return next.heal;
    });
  // 60.001 s is just past the minute that began at 0, so it counts as the first strike of a new
  // one.
  expect(heals(0, 10, 60.001)).toEqual([null, null, null]);
  // Strikes two and three of the minute begun at 60.001, so the cache is healed at 80 s.
  expect(heals(70, 80)).toEqual([null, 'invalidate']);
  // Three strikes again, but 130 - 80 = 50 s is within the ten minutes of rest.
  expect(heals(110, 120, 130)).toEqual([null, null, null]);
  // The old minute is long over, so 681 starts a new one. At 683 there are three strikes and 603 s
  // since the last heal; being the second, it clears the cache.
  expect(heals(681, 682, 683)).toEqual([null, null, 'clear']);
  expect(isDirectoryError('[style] Error parsing PMTiles directory: bad varint')).toBe(true);
  expect(isDirectoryError('Error parsing a tile')).toBe(false);
});

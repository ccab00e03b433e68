/*
 * Lets the user pick a map file in a window or a browser page and checks it before it is stored. A
 * file that was cut off fails, and one whose layers don't suit is invalid. What passes is sent to
 * the host on the desktop, or written to the browser's own storage elsewhere.
 */
import { isDesktop } from '../../foundation/desktop';
import { isRecord } from '../../foundation/json';
import { CANCELED, failed } from '../downloads/transfer';
import { pickBrowserFile } from '../outside-files/pick-browser-file';
import type { RegionOutcome, RegionPicker } from './api';
import { browserRegions, browserRegionsAvailable, headerOf, importBrowserRegion } from './browser-regions';
import {
  HEADER_BYTES,
  invalid,
  lacksItsEnd,
  MAP_REGIONS_ADDRESS,
  outcomeOf,
  REGION_ENDING,
  regionFileName,
} from './region-file';

export const regionFiles = browserRegions;

export const { offlineRegionsAvailable, regionsLieOn, importRegion }: RegionPicker = {
  regionsLieOn: isDesktop() ? 'computer' : 'browser',
  offlineRegionsAvailable: () => isDesktop() || browserRegionsAvailable(),

  importRegion: () =>
    outcomeOf(async () => {
      const picked = await pickBrowserFile(isDesktop() ? REGION_ENDING : '');
      if (!picked) return CANCELED;
      const firstBytes = new Uint8Array(await picked.slice(0, HEADER_BYTES).arrayBuffer());
      // A file without a valid header passes here, as lacksItsEnd answers false for it; the header
      // check before storing turns it away.
      if (lacksItsEnd(firstBytes, picked.size)) return failed('its end is missing');
      if (!(await hasBasemapLayers(picked))) return invalid(regionFileName(picked.name));
      return isDesktop() ? bringToStation(picked) : importBrowserRegion(picked);
    }),
};

/** Map files come in several schemas, of which the map draws one. A file that doesn't tell its layers may have them. */
async function hasBasemapLayers(picked: File): Promise<boolean> {
  // Loaded only when a picked file is checked, so this module doesn't need the library at its
  // start.
  const { FileSource, PMTiles } = await import('pmtiles');
  const about = await new PMTiles(new FileSource(picked)).getMetadata().catch(() => null);
  if (!isRecord(about) || !Array.isArray(about.vector_layers)) return true;
  // An entry that is no record becomes false, which matches none of the names below.
  const names = about.vector_layers.map((layer) => isRecord(layer) && layer.id);
  return ['earth', 'roads', 'places'].every((name) => names.includes(name));
}

/** The host keeps it, for all windows. */
async function bringToStation(picked: File): Promise<RegionOutcome> {
  const fileName = regionFileName(picked.name);
  if (!(await headerOf(picked))) return invalid(fileName);
  const answer = await fetch(MAP_REGIONS_ADDRESS + fileName, { method: 'PUT', body: picked });
  // The throw becomes a failed outcome in importRegion, which runs this inside outcomeOf.
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.json();
}

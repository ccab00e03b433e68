import { isDesktop } from '../../foundation/desktop';
import { pickBrowserFile } from '../outside-files/pick-browser-file';
import type { RegionOutcome, RegionPicker } from './api';
import { browserRegions, browserRegionsAvailable, headerOf, importBrowserRegion } from './browser-regions';
import { CANCELED, invalid, MAP_REGIONS_ADDRESS, outcomeOf, REGION_ENDING, regionFileName } from './region-file';

export const regionFiles = browserRegions;

export const { offlineRegionsAvailable, regionsLieOn, importRegion }: RegionPicker = {
  regionsLieOn: isDesktop() ? 'computer' : 'browser',
  offlineRegionsAvailable: () => isDesktop() || browserRegionsAvailable(),

  importRegion: () =>
    outcomeOf(async () => {
      const picked = await pickBrowserFile(isDesktop() ? REGION_ENDING : '');
      if (!picked) return CANCELED;
      return isDesktop() ? bringToStation(picked) : importBrowserRegion(picked);
    }),
};

/** The host keeps it, for all windows. */
async function bringToStation(picked: File): Promise<RegionOutcome> {
  const fileName = regionFileName(picked.name);
  if (!(await headerOf(picked))) return invalid(fileName);
  const answer = await fetch(MAP_REGIONS_ADDRESS + fileName, { method: 'PUT', body: picked });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.json();
}

import { regionFileName, regionIdOf } from '../../native/map-regions/region-file';
import type { ManifestRegion } from './map-manifest';

/** How stored map files and the regions that are offered belong together. */

/** The name under which a region is stored. */
export function catalogueFileName({ url }: ManifestRegion): string {
  return regionFileName(url.slice(url.lastIndexOf('/') + 1));
}

export function catalogueFileId(region: ManifestRegion): string {
  return regionIdOf(catalogueFileName(region));
}

/** Which region a stored file is a build of, and of what day: eight digits. Null for a file from elsewhere. */
export function parseStoredId(id: string): { readonly base: string; readonly date: string } | null {
  const [, base, date] = /^(.*)-(\d{8})$/.exec(id) ?? [];
  return base === undefined || date === undefined ? null : { base, date };
}

/** Whether a stored file is a build of the region, whatever its day. */
export function isBuildOf(region: ManifestRegion, storedId: string): boolean {
  return parseStoredId(storedId)?.base === region.id;
}

export interface CatalogueGroup {
  /** Empty for the regions that have no heading. */
  readonly name: string;
  readonly regions: readonly ManifestRegion[];
}

/** In the order of their first regions; those without a heading come last. */
export function groupCatalogue(regions: readonly ManifestRegion[]): readonly CatalogueGroup[] {
  const groups = new Map<string, ManifestRegion[]>();
  for (const region of regions) {
    const group = groups.get(region.group);
    if (group) group.push(region);
    else groups.set(region.group, [region]);
  }
  const all = [...groups].map(([name, regions]) => ({ name, regions }));
  return [...all.filter(({ name }) => name !== ''), ...all.filter(({ name }) => name === '')];
}

export function searchCatalogue(regions: readonly ManifestRegion[], query: string): readonly ManifestRegion[] {
  const wanted = query.trim().toLowerCase();
  return regions.filter(({ name, group }) => [name, group].some((text) => text.toLowerCase().includes(wanted)));
}

import type { addProtocol } from 'maplibre-gl';
import { PMTiles, Protocol } from 'pmtiles';
import { storedRegionKey, storedRegionSource } from '../map-regions/stored-region';

/** Reads map files by their address, and those that the browser keeps for the app, which have none. */
export function mapFileReader(): Parameters<typeof addProtocol>[1] {
  const files = new Protocol();
  return (request, abort) => {
    const key = storedRegionKey(request.url);
    const source = key !== null && !files.get(key) ? storedRegionSource(key) : null;
    if (source) files.add(new PMTiles(source));
    return files.tile(request, abort);
  };
}

import type { FindPlace } from './api';
import { addressIn, type Region } from './gazetteer';

let regions: Promise<readonly Region[]> | null = null;

/** Browsers have no geocoder. The page brings a list of the world's towns, which tells nobody where the user looks. */
export const findPlace: FindPlace = async (latitude, longitude) => {
  regions ??= loadRegions();
  try {
    return addressIn(await regions, latitude, longitude);
  } catch (error) {
    regions = null;
    throw error;
  }
};

async function loadRegions(): Promise<readonly Region[]> {
  const { ok, status, body } = await fetch('/places.bin');
  if (!ok || !body) throw new Error(`The list of towns can't be had: ${status}`);
  return new Response(body.pipeThrough(new DecompressionStream('gzip'))).json();
}

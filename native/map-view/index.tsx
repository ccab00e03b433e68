/*
 * Offers the map and its tile cache where the needed native modules are registered and load, and
 * null elsewhere.
 */
import { NativeModules, TurboModuleRegistry } from 'react-native';
import type { MapProbe, TileCacheProbe } from './api';

const NEEDED = ['MLRNMapViewModule', 'MLRNCameraModule'];

type PhoneMap = typeof import('./phone-map');

/**
 * Undefined until the first probe. Null is an answer too, so a failed load isn't tried again.
 */
let found: PhoneMap | null | undefined;

export const maplibre: MapProbe = () => phoneMap()?.phoneMap ?? null;
export const mapTileCache: TileCacheProbe = () => phoneMap()?.phoneTileCache ?? null;

function phoneMap(): PhoneMap | null {
  if (found === undefined) found = NEEDED.every(isRegistered) ? load() : null;
  return found;
}

function isRegistered(name: string): boolean {
  return !!(TurboModuleRegistry.get(name) ?? NativeModules[name]);
}

/** The library itself fails to load in an app that was built without its native half. */
function load(): PhoneMap | null {
  try {
    // A static import would run outside this `try`.
    return require('./phone-map') as PhoneMap;
  } catch {
    return null;
  }
}

import { NativeModules, TurboModuleRegistry } from 'react-native';
import type { MapModule, MapProbe } from './api';

const NEEDED = ['MLRNMapViewModule', 'MLRNCameraModule'];

let found: MapModule | null | undefined;

export const maplibre: MapProbe = () => {
  if (found === undefined) found = NEEDED.every(isRegistered) ? load() : null;
  return found;
};

function isRegistered(name: string): boolean {
  return !!(TurboModuleRegistry.get(name) ?? NativeModules[name]);
}

/** The library itself fails to load in an app that was built without its native half. */
function load(): MapModule | null {
  try {
    return (require('./phone-map') as typeof import('./phone-map')).phoneMap;
  } catch {
    return null;
  }
}

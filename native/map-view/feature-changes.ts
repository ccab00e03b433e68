import { dequal } from 'dequal';
import type { Feature, FeatureCollection } from './api';

export interface FeatureChanges {
  readonly remove: readonly string[];
  /** New ones, and those that take the place of one with their id. */
  readonly add: readonly Feature[];
}

/** What makes one collection into the other; null where that can't be told, since not every feature has an id. */
export function featureChanges(before: FeatureCollection, after: FeatureCollection): FeatureChanges | null {
  // Nearly all stand where they stood, and looking up tens of thousands by their ids would take a while.
  const known = new Map<string, Feature>();
  for (const [index, feature] of before.features.entries()) {
    if (feature.id === undefined) return null;
    if (feature !== after.features[index]) known.set(feature.id, feature);
  }
  const add: Feature[] = [];
  for (const [index, feature] of after.features.entries()) {
    if (feature.id === undefined) return null;
    if (feature === before.features[index]) continue;
    const same = known.get(feature.id);
    if (same !== feature && !dequal(same, feature)) add.push(feature);
    known.delete(feature.id);
  }
  return { remove: [...known.keys()], add };
}

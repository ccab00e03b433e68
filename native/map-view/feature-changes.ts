import { dequal } from 'dequal';
import type { Feature, FeatureCollection } from './api';

export interface FeatureChanges {
  readonly remove: readonly string[];
  /** New ones, and those that take the place of one with their id. */
  readonly add: readonly Feature[];
}

/** What makes one collection into the other; null where that can't be told, since not every feature has an id. */
export function featureChanges(before: FeatureCollection, after: FeatureCollection): FeatureChanges | null {
  const known = new Map(before.features.map((feature) => [feature.id, feature]));
  const add: Feature[] = [];
  if (known.has(undefined)) return null;
  for (const feature of after.features) {
    if (feature.id === undefined) return null;
    const same = known.get(feature.id);
    if (same !== feature && !dequal(same, feature)) add.push(feature);
    known.delete(feature.id);
  }
  return { remove: [...known.keys()] as string[], add };
}

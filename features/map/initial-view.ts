import type { Callsign } from '../../core';
import type { GeoPoint } from '../../engine/features/location';
import type { Station } from '../../storage';
import type { LngLat } from './map-geometry';
import { lngLatOf } from './shown-stations';

interface InitialView {
  readonly centre: LngLat;
  readonly zoom: number;
  /** How good a place to start from it is: the station's own, somewhere near it, or none at all. */
  readonly rank: 'own' | 'near' | 'none';
}

const RANKS = ['none', 'near', 'own'] as const;

/** The middle of the country that most stations are in. */
const NOWHERE: InitialView = { centre: [-98.5, 39.8], zoom: 4, rank: 'none' };

export function initialView(own: GeoPoint | null, stations: readonly Station[], identity: Callsign): InitialView {
  if (own) return { centre: [own.longitude, own.latitude], zoom: 11, rank: 'own' };
  const ownStation = stations.find(({ callsign }) => callsign.split('-')[0] === identity.call);
  const ownPlace = ownStation && lngLatOf(ownStation);
  if (ownPlace) return { centre: ownPlace, zoom: 11, rank: 'own' };
  const near = firstPlace(stations);
  return near ? { centre: near, zoom: 9, rank: 'near' } : NOWHERE;
}

export function isBetterView(view: InitialView, other: InitialView): boolean {
  return RANKS.indexOf(view.rank) > RANKS.indexOf(other.rank);
}

function firstPlace(stations: readonly Station[]): LngLat | null {
  for (const station of stations) {
    const place = lngLatOf(station);
    if (place) return place;
  }
  return null;
}

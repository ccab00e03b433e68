import type { Callsign } from '../../core';
import type { GeoPoint } from '../../engine/features/location';
import type { Station } from '../../storage';
import { type LngLat, quickDistanceMetres } from './map-geometry';
import { lngLatOf } from './shown-stations';

interface InitialView {
  readonly centre: LngLat;
  readonly zoom: number;
  /** How good a place to start from it is: the station's own, somewhere near it, or none at all. */
  readonly rank: 'own' | 'near' | 'none';
}

const RANKS = ['none', 'near', 'own'] as const;

/** A town, unless there is nobody to be seen in it. */
const ZOOM = { town: 11, region: 9 } as const;

/** The middle of the country that most stations are in. */
const NOWHERE: InitialView = { centre: [-98.5, 39.8], zoom: 4, rank: 'none' };

export function initialView(own: GeoPoint | null, stations: readonly Station[], identity: Callsign): InitialView {
  const isOwn = ({ callsign }: Station) => callsign.split('-')[0] === identity.call;
  const ownPlace = own ?? stations.find(isOwn);
  const centre = ownPlace ? lngLatOf(ownPlace) : null;
  if (centre) {
    const others = stations.filter((station) => !isOwn(station));
    const isTownEmpty = others.length > 0 && !others.some((station) => isClose(station, centre));
    return { centre, zoom: isTownEmpty ? ZOOM.region : ZOOM.town, rank: 'own' };
  }
  const near = firstPlace(stations);
  return near ? { centre: near, zoom: ZOOM.region, rank: 'near' } : NOWHERE;
}

/** Whether a phone has both on its screen while it shows no more than a town. */
function isClose(station: Station, [longitude, latitude]: LngLat): boolean {
  const place = lngLatOf(station);
  return place !== null && quickDistanceMetres(latitude, longitude, place[1], place[0]) < 5000;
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

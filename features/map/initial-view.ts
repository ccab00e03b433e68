import { type Callsign, isOfCall } from '../../core';
import type { LatLon } from '../../foundation/great-circle';
import type { Station } from '../../storage';
import type { MapFitView } from '../map-drawing/fit-view';
import { type LngLat, quickDistanceMetres } from '../map-drawing/map-geometry';
import { lngLatOf } from './shown-stations';

interface InitialView {
  readonly centre: LngLat;
  readonly zoom: number;
  /** How good a place to start from it is: the station's own, where most are heard, its country, or none at all. */
  readonly rank: 'own' | 'near' | 'country' | 'none';
}

const RANKS = ['none', 'country', 'near', 'own'] as const;

/** A town, unless there is nobody to be seen in it. */
const ZOOM = { town: 11, region: 9 } as const;

/** The middle of the country that most stations are in. */
const NOWHERE: InitialView = { centre: [-98.5, 39.8], zoom: 4, rank: 'none' };

interface Surroundings {
  readonly own: LatLon | null;
  readonly stations: readonly Station[];
  readonly identity: Callsign;
  /** The user's, once it is known. */
  readonly country: MapFitView | null;
}

export function initialView({ own, stations, identity, country }: Surroundings): InitialView {
  const isOwn = ({ callsign }: Station) => isOfCall(callsign, identity.call);
  const ownPlace = own ?? stations.find(isOwn);
  const centre = ownPlace ? lngLatOf(ownPlace) : null;
  if (centre) {
    const others = stations.filter((station) => !isOwn(station));
    const isTownEmpty = others.length > 0 && !others.some((station) => isClose(station, centre));
    return { centre, zoom: isTownEmpty ? ZOOM.region : ZOOM.town, rank: 'own' };
  }
  const crowd = crowdedPlace(stations);
  if (crowd) return { centre: crowd, zoom: ZOOM.region, rank: 'near' };
  return country ? { centre: country.center, zoom: country.zoom, rank: 'country' } : NOWHERE;
}

/** Whether a phone has both on its screen while it shows no more than a town. */
function isClose(station: Station, [longitude, latitude]: LngLat): boolean {
  const place = lngLatOf(station);
  return place !== null && quickDistanceMetres(latitude, longitude, place[1], place[0]) < 5000;
}

export function isBetterView(view: InitialView, other: InitialView): boolean {
  return RANKS.indexOf(view.rank) > RANKS.indexOf(other.rank);
}

/** In degrees: about what the map shows of a region. */
const CROWD = 2;

/** Where most stations are. A single one may be a ship, or have told a place where it isn't. */
function crowdedPlace(stations: readonly Station[]): LngLat | null {
  const places = stations.map(lngLatOf).filter((place) => place !== null);
  const cells = new Map<number, LngLat[]>();
  let fullest: readonly LngLat[] = [];
  for (const place of places) {
    const key = Math.floor(place[0] / CROWD) * 360 + Math.floor(place[1] / CROWD);
    const cell = cells.get(key) ?? [];
    cell.push(place);
    cells.set(key, cell);
    if (cell.length > fullest.length) fullest = cell;
  }
  if (fullest.length < 2) return null;
  // Where cells meet, a crowd stands in several.
  const [east, north] = middleOf(fullest);
  return middleOf(places.filter((place) => Math.max(Math.abs(place[0] - east), Math.abs(place[1] - north)) <= CROWD));
}

function middleOf(places: readonly LngLat[]): LngLat {
  const mean = (axis: 0 | 1) => places.reduce((sum, place) => sum + place[axis], 0) / places.length;
  return [mean(0), mean(1)];
}

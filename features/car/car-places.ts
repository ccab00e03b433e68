/*
 * Makes the lists of stations and objects that the car shows, either around a position or for a
 * typed query. Both ways begin with placesOf, which brings stations and objects into one shape and
 * drops what can't be shown, and both sort with the comparison that orderFrom makes. The last
 * step, shown, cuts the list before it looks up texts and pictures, so that work is limited to
 * what is displayed. No state outlives a call.
 */
import type { MapSymbol } from '../../core';
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { AprsObject, Station } from '../../storage';
import { symbolShortLabel } from '../../ui/symbols';
import { symbolImageRef } from '../map-drawing/symbol-images';

/** The longest list that a driver may be shown. */
const MAX_CAR_PLACES = 20;

export interface CarPlace extends LatLon {
  readonly id: string;
  readonly kind: 'station' | 'object';
  readonly text: string;
  /**
   * A point in time and not an age, so an entry stays true however long the list is on show.
   */
  readonly heardAt: number;
  /**
   * Objects can't be pinned here: placesOf gives them false.
   */
  readonly pinned: boolean;
  readonly symbol?: CarSymbol;
}

/** The overlay is there only when there is one. */
export type CarSymbol = { readonly icon: string; readonly overlay?: string };

export interface PlaceInput {
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  /** Null while the own position isn't known: the latest heard then come first. */
  readonly here: LatLon | null;
  /**
   * Compared without regard to case or outer spaces, but with its suffix: Q0OWN hides Q0OWN and
   * leaves Q0OWN-7 in the list.
   */
  readonly ownCallsign: string;
  readonly t: Translate;
}

/**
 * Keeps the raw symbol until the list has been cut.
 */
type Place = Omit<CarPlace, 'text' | 'symbol'> & { readonly symbol: MapSymbol | null };
type Order = (one: Place, other: Place) => number;

export function nearbyPlaces(input: PlaceInput): {
  readonly pinned: readonly CarPlace[];
  readonly nearby: readonly CarPlace[];
} {
  // Sorting in place is fine because placesOf returns a new array. The filter below keeps the
  // order, and each of the two lists has the full limit to itself.
  const places = placesOf(input).sort(orderFrom(input.here));
  const firstOf = (pinned: boolean) =>
    shown(
      places.filter((place) => place.pinned === pinned),
      input,
    );
  return { pinned: firstOf(true), nearby: firstOf(false) };
}

/** The best match first: the whole callsign, then what begins with the query, then what contains it. */
export function searchPlaces(query: string, input: PlaceInput): readonly CarPlace[] {
  // Spaces go wherever they stand, so "q1 ab" becomes "Q1AB". An empty query has to stop here, as
  // it would be found at the start of every id.
  const wanted = query.replace(/\s/g, '').toUpperCase();
  if (wanted === '') return [];
  const order = orderFrom(input.here);
  const found = placesOf(input).flatMap((place) => {
    const at = place.id.toUpperCase().indexOf(wanted);
    if (at < 0) return [];
    // For "Q1AB", XQ1AB matches at index 1 and gets 2, Q1AB-9 is longer than the query and gets 1,
    // and Q1AB itself gets 0.
    const rank = at > 0 ? 2 : place.id.length > wanted.length ? 1 : 0;
    return [{ place, rank }];
  });
  found.sort((one, other) => one.rank - other.rank || order(one.place, other.place));
  return shown(
    found.map(({ place }) => place),
    input,
  );
}

/** Names the pictures of a symbol, if it has any. */
export function carSymbol(symbol: MapSymbol | null): CarSymbol | undefined {
  const icon = symbol && symbolImageRef(symbol.code, symbol.table);
  // A missing symbol and a symbol without a picture both end as undefined, which callers test
  // before they add the key.
  return icon ? { icon: icon.icon, ...(icon.overlay && { overlay: icon.overlay }) } : undefined;
}

function placesOf({ stations, objects, ownCallsign }: PlaceInput): Place[] {
  const own = ownCallsign.trim().toUpperCase();
  const places: Place[] = [];
  for (const { callsign, latitude, longitude, lastHeardAt, pinned, symbol } of stations) {
    // Compared with null because 0 is a valid latitude and longitude.
    if (latitude === null || longitude === null || callsign.toUpperCase() === own) continue;
    places.push({ id: callsign, kind: 'station', latitude, longitude, heardAt: lastHeardAt, pinned, symbol });
  }
  for (const { name, live, latitude, longitude, lastHeardAt, symbol } of objects) {
    if (latitude === null || longitude === null || !live) continue;
    places.push({ id: name, kind: 'object', latitude, longitude, heardAt: lastHeardAt, pinned: false, symbol });
  }
  return places;
}

function orderFrom(here: LatLon | null): Order {
  // Settles ties, so that equal distances or times don't leave the order to the input.
  const byId: Order = (one, other) => one.id.localeCompare(other.id);
  if (!here) return (one, other) => other.heardAt - one.heardAt || byId(one, other);
  // A sort compares the same place many times, so its distance is worked out once. The map belongs
  // to one comparison function and thus to one position.
  const distances = new Map<Place, number>();
  const distanceOf = (place: Place) => {
    const known = distances.get(place) ?? distanceKm(here, place);
    distances.set(place, known);
    return known;
  };
  return (one, other) => distanceOf(one) - distanceOf(other) || byId(one, other);
}

function shown(places: readonly Place[], { t }: PlaceInput): readonly CarPlace[] {
  return places.slice(0, MAX_CAR_PLACES).map(({ symbol, ...place }) => {
    const pictures = carSymbol(symbol);
    return { ...place, text: placeText(place.kind, symbol, t), ...(pictures && { symbol: pictures }) };
  });
}

function placeText(kind: Place['kind'], symbol: MapSymbol | null, t: Translate): string {
  // A symbol's label goes before the kind, for objects too; the general word is for places without
  // a symbol.
  if (symbol) return symbolShortLabel(symbol.table, symbol.code);
  return t(kind === 'object' ? 'car.station.object' : 'car.place.station');
}

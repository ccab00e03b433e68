/*
 * Reads the text parameters of the map's address into a list of openings, and turns each opening
 * into a change of the map's state. Numbers and coordinates are checked on the way in, so an
 * opening holds either a usable place or null. A change is a function from state to state, put
 * together from selecting something and moving the camera. An opening that can't be carried out
 * gives null instead of a change.
 */
import { timeOfDay } from '../../foundation/time/timing';
import type { AprsObject, Station, WorldPoint } from '../../storage';
import type { LngLat } from '../map-drawing/map-geometry';
import { isWorldObject, worldSymbol } from '../world/world-names';
import { focusOn, type MapChange, moveCamera, select, selectStation } from './map-selection';
import { lngLatOf } from './shown-stations';

/** The address of the map says what another screen wants it to show. */
export type MapParameters = Readonly<
  Partial<
    Record<
      | ('focus' | 'object' | 'packet' | 'lat' | 'lon' | 'at' | 'issLat' | 'issLon' | 'issAt')
      | ('world' | 'worldSymbol' | 'worldReported'),
      string
    >
  >
>;

/** One thing that the map was opened on. The key tells one opening from the next on the same thing. */
export type MapOpening = { readonly key: string } & (
  | { readonly kind: 'iss'; readonly at: LngLat | null }
  | { readonly kind: 'world'; readonly point: WorldPoint | null }
  | { readonly kind: 'object'; readonly name: string; readonly report: PacketReport }
  | { readonly kind: 'station'; readonly callsign: string; readonly report: PacketReport | null }
);

/** The packet that somebody was looking at, and where it placed its sender. */
interface PacketReport {
  readonly packetId: number | null;
  readonly position: LngLat | null;
}

const ISS_ZOOM = 2.6;
const WORLD_ZOOM = 13;
const POSITION_ZOOM = 14;

/** In the order in which they are carried out. */
export function mapOpenings(parameters: MapParameters): readonly MapOpening[] {
  const { focus = '', object = '', at = '', issLat, issLon, issAt = '' } = parameters;
  const openings: MapOpening[] = [];
  if (issLat !== undefined && issLon !== undefined) {
    // Latitude 10, longitude 20 and issAt 5 give the key "10,20@5"; another issAt makes it a new
    // opening of the same place.
    openings.push({ kind: 'iss', key: `${issLat},${issLon}@${issAt}`, at: position(issLat, issLon) });
  }
  const { world = '', lat, lon } = parameters;
  if (world !== '' && lat !== undefined && lon !== undefined) {
    openings.push({ kind: 'world', key: `${world}@${at}`, point: worldPoint(world, parameters) });
  }
  const report = packetReport(parameters);
  // An object is opened only along with a report of this same opening, while a station below is
  // opened without one too.
  if (object !== '' && report) openings.push({ kind: 'object', key: `obj:${object}@${at}`, name: object, report });
  if (focus !== '') openings.push({ kind: 'station', key: `${focus}@${at}`, callsign: focus, report });
  return openings;
}

/**
 * Null without a valid position. A time of report that is missing, unreadable or 0 becomes the
 * present time.
 */
function worldPoint(
  id: string,
  { lat, lon, worldSymbol: symbol = '', worldReported }: MapParameters,
): WorldPoint | null {
  const at = position(lat, lon);
  if (!at) return null;
  const [longitude, latitude] = at;
  return {
    ...{ id, latitude, longitude },
    symbol: worldSymbol(symbol) && symbol,
    reportedAt: finite(worldReported) || timeOfDay(),
    object: isWorldObject(id),
  };
}

/** Null when the parameter is left over from an earlier opening. */
function packetReport({ packet, at = '', lat, lon }: MapParameters): PacketReport | null {
  const [id = '', openedAt] = packet?.split('@') ?? [];
  if (packet === undefined || openedAt !== at) return null;
  return { packetId: finite(id), position: position(lat, lon) };
}

/**
 * Takes the latitude first but returns the longitude first, as LngLat has it. One bad half spoils
 * the whole: a latitude of 95 gives null whatever the longitude is.
 */
function position(latitude: string | undefined, longitude: string | undefined): LngLat | null {
  const [lat, lon] = [finite(latitude), finite(longitude)];
  return lat === null || lon === null || Math.abs(lat) > 90 || Math.abs(lon) > 180 ? null : [lon, lat];
}

function finite(text: string | undefined): number | null {
  // Number('') is 0, so blank text is turned into NaN first; otherwise an empty parameter would
  // pass for the equator or the zero meridian.
  const number = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

export interface MapContent {
  /** Every station heard, also those that the filter hides. */
  readonly stations: readonly Station[];
  readonly shownObjects: readonly AprsObject[];
}

/** What an opening does to the map; null when it asks for something that isn't there. */
export function carryOut(opening: MapOpening, { stations, shownObjects }: MapContent): MapChange | null {
  switch (opening.kind) {
    case 'iss':
      return opening.at && lookAt(opening.at, ISS_ZOOM);
    case 'world': {
      const { point } = opening;
      if (!point) return null;
      const shown = select({ kind: 'world', point });
      // Selects first and then moves the camera on the state that comes out of it.
      return (state) => moveCamera([point.longitude, point.latitude], WORLD_ZOOM)(shown(state));
    }
    case 'object': {
      const object = shownObjects.find(({ name }) => name === opening.name);
      if (object) return (state) => focusOn({ object })(select({ kind: 'object', object })(state));
      // An object that isn't among those shown can still be looked at where its report placed it,
      // with nothing selected.
      return opening.report.position && lookAt(opening.report.position, POSITION_ZOOM);
    }
    case 'station': {
      const wanted = opening.callsign.toUpperCase();
      const station = stations.find(({ callsign }) => callsign.toUpperCase() === wanted);
      const at = opening.report?.position ?? null;
      if (!station) return at && lookAt(at, POSITION_ZOOM);
      // The station is known, but neither the report nor the station itself has a place to show.
      if (!at && !lngLatOf(station)) return null;
      const selected = selectStation(station, opening.report?.packetId ?? null);
      // The place in the report goes before the station's own, so the map shows where the packet
      // was sent from even if the station has moved on.
      return (state) => focusOn(at ? { station, at } : { station })(selected(state));
    }
  }
}

function lookAt(place: LngLat, zoom: number): MapChange {
  return (state) => moveCamera(place, zoom)(select(null)(state));
}

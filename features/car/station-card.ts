/*
 * Writes the card for one station or object. Each kind gathers its own rows, in which null stands
 * for a row with nothing to say, and cardOf drops those and adds the picture and the position.
 * Distances and speeds are worded by the units handed in, and ages are measured from the given
 * time, so the same input gives the same card.
 */
import type { MapSymbol } from '../../core';
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import { bearingLabel, type UnitSet } from '../../foundation/locale/format-measure';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { AprsObject, Station } from '../../storage';
import { symbolLabel } from '../../ui/symbols';
import { type DeviceLookups, deviceLabel, stationDevice } from '../stations/device-label';
import { parseFrequency } from '../stations/mobiles/parse-frequency';
import { type CarSymbol, carSymbol } from './car-places';

/** What a car shows of one station or object. Without a position there is nowhere to navigate to. */
export interface CarStationCard {
  readonly title: string;
  readonly rows: readonly { readonly title: string }[];
  readonly symbol?: CarSymbol;
  /**
   * The position and the text for navigating come together or not at all.
   */
  readonly latitude?: number;
  readonly longitude?: number;
  readonly navigate?: string;
}

interface CardInput extends DeviceLookups {
  /**
   * Null leaves out the row with distance and bearing.
   */
  readonly here: LatLon | null;
  readonly units: UnitSet;
  readonly t: Translate;
  readonly now: number;
}

export function stationCard(station: Station, input: CardInput): CarStationCard {
  return cardOf(station.callsign, station, stationRows(station, input), input);
}

export function objectCard(object: AprsObject, input: CardInput): CarStationCard {
  const { t } = input;
  // Tests for emptiness and not just null, so a comment of spaces falls through to the symbol's
  // label and then to the general word.
  const what = object.comment?.trim() || labelOf(object.symbol) || t('car.station.object');
  return cardOf(object.name, object, [what, awayRow(object, input)], input);
}

function cardOf(
  title: string,
  place: Station | AprsObject,
  rows: readonly (string | null)[],
  { t }: CardInput,
): CarStationCard {
  const symbol = carSymbol(place.symbol);
  const position = positionOf(place);
  // Absent parts are left out as keys and aren't set to undefined.
  return {
    title,
    rows: rows.flatMap((row) => (row === null ? [] : [{ title: row }])),
    ...(symbol && { symbol }),
    ...(position && { ...position, navigate: t('car.navigate') }),
  };
}

function stationRows(station: Station, input: CardInput): readonly (string | null)[] {
  const { callsign, symbol, status } = station;
  // The comment is the one that stationDevice returns, not the station's own field. The first row
  // and the frequency both read it.
  const { info, comment } = stationDevice(station, input);
  const frequency = parseFrequency(comment, status)?.label;
  // The first row ends at the callsign, so it has a text even for a station that says nothing. In
  // the last row, missing parts are filtered out before joining, and an empty result becomes null:
  // device and frequency give "Acme X1 · 145.500 MHz", either alone has no separator.
  return [
    comment?.trim() || status?.trim() || labelOf(symbol) || callsign,
    heardRow(station, input),
    awayRow(station, input),
    [deviceLabel(info), frequency].filter(Boolean).join(' · ') || null,
  ];
}

function heardRow({ lastHeardAt, heardRF, heardInternet, speed, course }: Station, input: CardInput): string {
  const { t, now, units } = input;
  // Whatever wasn't heard by RF gets the text for the internet.
  const via = heardRF && heardInternet ? 'both' : heardRF ? 'rf' : 'is';
  const parts = [t('car.station.heard', { age: relativeAgePhrase(lastHeardAt, now) }), t(`car.station.via.${via}`)];
  // A speed of 1 or less is treated as standing still. A course of 0 still counts, as only null is
  // refused. Speed 20 with course 89.6 reads "37 km/h heading 90°" in metric units.
  if (speed !== null && speed > 1 && course !== null) {
    parts.push(t('car.station.moving', { speed: units.speed(speed), course: Math.round(course) }));
  }
  return parts.join(' · ');
}

function awayRow(place: Station | AprsObject, { here, units, t }: CardInput): string | null {
  const position = positionOf(place);
  if (!here || !position) return null;
  const distance = units.distanceApprox(distanceKm(here, position));
  return t('car.station.away', { distance, bearing: bearingLabel(here, position) });
}

function positionOf({ latitude, longitude }: Station | AprsObject): LatLon | null {
  // One missing coordinate makes the whole position missing, while 0 is a valid value.
  return latitude === null || longitude === null ? null : { latitude, longitude };
}

function labelOf(symbol: MapSymbol | null): string | null {
  return symbol && symbolLabel(symbol.table, symbol.code);
}

/*
 * Turns coordinates and movement into the texts that screens show. `coordinates` is more than
 * display: `PlaceField` and `PlaceMap` compare its results to tell whether two places are the
 * same, so its format and precision matter there too.
 */
import type { UnitSet } from '../../foundation/locale/format-measure';
import type { Translate } from '../../foundation/locale/i18n-provider';

export interface Place {
  readonly latitude: number | null;
  readonly longitude: number | null;
  /** The digits that the sender left out. */
  readonly ambiguity: number | null;
}

export interface Movement {
  readonly course: number | null;
  /** In knots. */
  readonly speed: number | null;
}

export function positionText({ latitude, longitude, ambiguity }: Place, t: Translate): string {
  // Compared with null, because 0 is a valid latitude and longitude.
  if (latitude === null || longitude === null) return t('station.row.position.never');
  // Both null and 0 mean that nothing was withheld, and add no text.
  const withheld = ambiguity ? t('station.row.position.withheld', { digits: ambiguity }) : '';
  return coordinates(latitude, longitude) + withheld;
}

export function coordinates(latitude: number, longitude: number, decimals = 5): string {
  return `${latitude.toFixed(decimals)}, ${longitude.toFixed(decimals)}`;
}

/** Null for what has said nothing about moving. */
export function movingText({ course, speed }: Movement, units: UnitSet, t: Translate): string | null {
  // One known value is enough for a text; a dash then stands for the other.
  if (course === null && speed === null) return null;
  return t('map.movingValue', {
    course: course === null ? '—' : degrees(course),
    speed: speed === null ? '—' : units.speed(speed),
  });
}

export function degrees(course: number): string {
  return `${Math.round(course)}°`;
}

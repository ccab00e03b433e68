/*
 * Turns placed people into GeoJSON points and builds the style layers that draw them. The layers
 * read `role`, `estimated` and `label` back from the properties of the points, so a property
 * renamed on one side has to be renamed on the other.
 */
import type { FeatureCollection, StyleLayer } from '../../../native/map-view/api';
import type { OtaPlacedPerson } from './placed-people';

/**
 * The legend uses it too, so that its dot matches the map wherever no other colour is given.
 */
export const OTA_CALLED_COLOUR = '#9b9797';

interface OtaMapColours {
  readonly host: string;
  readonly worked: string;
  readonly chasing: string;
  readonly called?: string;
  readonly halo: string;
  readonly text: string;
}

/**
 * GeoJSON puts the longitude first: 42.5° north, 71° west becomes [-71, 42.5].
 */
export function otaFeatures(placed: readonly OtaPlacedPerson[]): FeatureCollection {
  return {
    type: 'FeatureCollection',
    features: placed.map(({ callsign, role, estimated, latitude, longitude }) => ({
      type: 'Feature',
      properties: { label: callsign, role, estimated },
      geometry: { type: 'Point', coordinates: [longitude, latitude] },
    })),
  };
}

/** Dots for known places, and rings for the middles of grid squares. */
export function otaLayers(
  source: string,
  colours: OtaMapColours,
  { size = 6, labels = true }: { readonly size?: number; readonly labels?: boolean } = {},
): readonly StyleLayer[] {
  const { host, worked, chasing, called = OTA_CALLED_COLOUR, halo, text } = colours;
  // Pairs of role and colour, with the last entry for whatever didn't match; "chasing" gets its
  // colour that way.
  const colour = ['match', ['get', 'role'], 'host', host, 'worked', worked, 'called', called, chasing];
  // One circle layer filters by this and the other by its opposite, so a point is drawn as a ring
  // or as a dot, never both.
  const isEstimated = ['==', ['get', 'estimated'], true];
  const drawn: readonly StyleLayer[] = [
    {
      id: `${source}-estimated`,
      type: 'circle',
      source,
      filter: isEstimated,
      paint: {
        'circle-radius': size + 1,
        'circle-color': colour,
        'circle-opacity': 0.18,
        'circle-stroke-color': colour,
        'circle-stroke-width': 2,
      },
    },
    {
      id: `${source}-exact`,
      type: 'circle',
      source,
      filter: ['!', isEstimated],
      paint: {
        'circle-radius': size,
        'circle-color': colour,
        'circle-stroke-color': halo,
        'circle-stroke-width': 1.5,
      },
    },
  ];
  // Labels come last and so lie above the circles. One that would overlap another is dropped,
  // while its dot stays.
  if (!labels) return drawn;
  return [
    ...drawn,
    {
      id: `${source}-labels`,
      type: 'symbol',
      source,
      layout: {
        'text-field': ['get', 'label'],
        'text-font': ['Noto Sans Regular'],
        'text-size': 10,
        'text-anchor': 'top',
        'text-offset': [0, 0.9],
        'text-allow-overlap': false,
        'text-optional': true,
      },
      paint: { 'text-color': text, 'text-halo-color': halo, 'text-halo-width': 1.6 },
    },
  ];
}

/** A small map fits its view again when this changes. */
export function otaFitKey(points: readonly Pick<OtaPlacedPerson, 'callsign' | 'source'>[]): string {
  // Sorted, so that the order of the points doesn't matter. "N1CALL grid" turning into "N1CALL
  // heard" changes the key; new coordinates alone don't.
  return points
    .map(({ callsign, source }) => `${callsign} ${source}`)
    .sort()
    .join();
}

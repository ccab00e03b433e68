/*
 * Makes the data and the style of a grid that covers the current view. The camera's view becomes
 * bounds, the bounds become a graticule for that zoom and width, and its features end up in one
 * source. The two layers share that source and tell lines from names by the `part` property.
 */
import type { StyleLayer } from '../../../native/map-view/api';
import type { ColorRoles } from '../../../ui/theme';
import { graticuleFor, viewBoundsOf } from '../../grid/graticule';
import { collection } from '../../map-drawing/geojson';
import type { CanvasSize, CanvasView } from '../../map-drawing/map-camera';

export const MAP_GRID_SOURCE = 'map-grid';

/** The Maidenhead grid over the whole view. */
export function mapGridData(view: CanvasView, size: CanvasSize | null) {
  // A canvas with no area yet has no bounds to work out, so there is no data at all.
  if (!size || size.width <= 0 || size.height <= 0) return null;
  const { features } = graticuleFor(viewBoundsOf(view, size), view.zoom, { width: size.width });
  return collection(...features);
}

/**
 * Names stay upright when the map is turned, because their rotation follows the viewport.
 */
export function mapGridLayers({ neutral600, neutral700, mapHalo }: ColorRoles): readonly StyleLayer[] {
  const source = MAP_GRID_SOURCE;
  return [
    {
      id: 'map-grid-line',
      type: 'line',
      source,
      filter: ['==', ['get', 'part'], 'gridLine'],
      paint: { 'line-color': neutral600, 'line-width': 1, 'line-opacity': 0.45 },
    },
    {
      id: 'map-grid-name',
      type: 'symbol',
      source,
      filter: ['==', ['get', 'part'], 'gridName'],
      layout: {
        'text-field': ['get', 'label'],
        'text-font': ['Noto Sans Regular'],
        'text-size': 11,
        'text-padding': 0,
        'text-rotation-alignment': 'viewport',
      },
      paint: { 'text-color': neutral700, 'text-halo-color': mapHalo, 'text-halo-width': 1.4, 'text-opacity': 0.85 },
    },
  ];
}

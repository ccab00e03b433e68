import type { AprsObject, Station } from '../../storage';
import type { LngLat } from './map-geometry';

/** Brings a station or object into the part of the map that the sheet leaves free. Carried out once for each token. */
export type FocusRequest =
  | { readonly token: number; readonly station: Station; readonly at?: LngLat }
  | { readonly token: number; readonly object: AprsObject };

export interface CameraRequest {
  readonly token: number;
  readonly center: LngLat;
  readonly zoom: number;
}

/** The last view that the map came to rest at. */
export interface CanvasView {
  readonly center: LngLat;
  readonly zoom: number;
  /** In degrees. */
  readonly bearing: number;
}

export interface CanvasSize {
  readonly width: number;
  readonly height: number;
}

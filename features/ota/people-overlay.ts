/*
 * Sets out the types and colours for showing people on a map: placed people go in, and features,
 * style layers or a key for fitting the view come out.
 */
import type { FeatureCollection, StyleLayer } from '../../native/map-view/api';
import type { OtaPlacedPerson } from './placed-people';
import { unbuilt } from './unbuilt';

export const OTA_CALLED_COLOUR = '#9b9797';

export interface OtaMapColours {
  readonly host: string;
  readonly worked: string;
  readonly chasing: string;
  /**
   * Only this colour may be left out.
   */
  readonly called?: string;
  readonly halo: string;
  readonly text: string;
}

export const otaFeatures: (placed: readonly OtaPlacedPerson[]) => FeatureCollection = unbuilt;
export const otaLayers: (
  source: string,
  colours: OtaMapColours,
  options?: { readonly size?: number; readonly labels?: boolean },
) => readonly StyleLayer[] = unbuilt;
/** A small map fits its view again when this changes. */
export const otaFitKey: (points: readonly { readonly callsign: string }[]) => string = unbuilt;

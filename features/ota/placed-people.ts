import type { UnitSystem } from '../../foundation/format-measure';
import type { LatLon } from '../../foundation/great-circle';
import { unbuilt } from './unbuilt';

export type OtaRole = 'host' | 'worked' | 'chasing' | 'called';

/** Somebody on an op. "called" stands for a station that called, as the site tells, but was never passed on. */
export interface OtaPerson {
  readonly callsign: string;
  readonly role: OtaRole;
  readonly grid: string | null;
  /** Where the programme's site has them. */
  readonly fix?: LatLon | null;
}

export interface OtaPlacedPerson extends LatLon {
  readonly callsign: string;
  readonly role: OtaRole;
  /** The middle of a grid square. */
  readonly estimated: boolean;
  readonly source: 'heard' | 'server' | 'grid';
}

export interface OtaOpDistance {
  readonly km: number;
  readonly counted: number;
}

export interface OtaDistanceFigure {
  readonly value: string;
  readonly unit: 'km' | 'mi';
}

export const mergeOtaPeople: (people: readonly OtaPerson[]) => readonly OtaPerson[] = unbuilt;
export const placeOtaPeople: (
  people: readonly OtaPerson[],
  heardPosition: (callsign: string) => LatLon | null,
  options?: { readonly preferGrid?: boolean },
) => readonly OtaPlacedPerson[] = unbuilt;
/** How far the op has reached to these chasers, all ways together. */
export const opDistance: (placed: readonly OtaPlacedPerson[], callsigns: readonly string[]) => OtaOpDistance | null =
  unbuilt;
export const distanceFigure: (km: number, units: UnitSystem) => OtaDistanceFigure = unbuilt;

import type { ModuleEvents } from '../link-modules/api';

/**
 * The display of a car that the phone is connected to. Records cross as JSON text where the parameter is a text. Older
 * builds lack the functions marked with "?".
 */
export interface CarModule extends ModuleEvents<CarEvents> {
  sessionState(): CarSessionState;
  /** Keeps the script's timers going while the phone's own screen is dark. */
  holdTimers?(hold: boolean): void;
  /** The map may be shown: its style has been sent. */
  setReady(ready: boolean): void;
  setStyle(style: string): void;
  /** Addresses of local picture files, by the names under which the map's layers know them. */
  setImages(images: Readonly<Record<string, string>>): void;
  setSourceData(sourceId: string, data: string): void;
  setOwnPosition(latitude: number, longitude: number): void;
  clearOwnPosition(): void;
  setStatus(status: CarStatus): void;
  setOptions?(options: string): void;
  setPlaces?(places: string): void;
  setSearchResults?(results: string): void;
  showStation?(card: string): void;
  reportBeaconResult(text: string): void;
}

export interface CarSessionState {
  readonly active: boolean;
  /** The car asks for colours that don't blind at night. */
  readonly darkMode: boolean;
}

export interface CarStatus {
  readonly title: string;
  readonly line: string;
}

export interface CarEvents {
  readonly onSessionChanged: CarSessionState;
  readonly onOptionChanged: { readonly key: string; readonly value: unknown };
  readonly onStationRequested: { readonly callsign: string; readonly kind: 'station' | 'object' };
  readonly onSearchRequested: { readonly query: string };
  /** Where the destination was chosen, and whether a navigation app took it. */
  readonly onNavigated: { readonly from: string; readonly ok: boolean };
  readonly onBeaconRequested: unknown;
}

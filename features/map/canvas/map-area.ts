import { createContext, useContext } from 'react';

/** The room that the map's sheets and controls share. */
export interface MapArea {
  readonly width: number;
  readonly height: number;
  /** Sheets are panels beside the controls. */
  readonly wide: boolean;
  /** How much of the right side belongs to the controls then. */
  readonly controls: number;
  /** What a closed sheet takes of the map's foot, and a panel of its right side. */
  readonly covered: { readonly bottom: number; readonly right: number };
}

export const MapAreaContext = createContext<MapArea>({
  width: 0,
  height: 0,
  wide: false,
  controls: 0,
  covered: { bottom: 0, right: 0 },
});

export function useMapArea(): MapArea {
  return useContext(MapAreaContext);
}

import { createContext, useContext, useEffect } from 'react';
import { detached } from '../foundation/detached';
import type { StationServices } from './station';
import { useStationLost } from './use-engine';

/** Gives the screens below it the services of their station. */
export const StationContext = createContext<StationServices | null>(null);

export function useStation(): StationServices {
  const services = useContext(StationContext);
  if (!services) throw new Error('useStation must be used inside <StationContext>');
  return services;
}

/**
 * Has the station read what it shows only to those who ask, such as its list of pictures. One that was started again while
 * the window stayed open is asked again.
 */
export function useAsked(place: string, read: () => Promise<unknown>): void {
  const isLost = useStationLost();
  useEffect(() => {
    if (!isLost) detached(place, read());
  }, [place, read, isLost]);
}

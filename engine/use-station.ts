import { createContext, useContext } from 'react';
import type { StationServices } from './station';

/** Gives the screens below it the services of their station. */
export const StationContext = createContext<StationServices | null>(null);

export function useStation(): StationServices {
  const services = useContext(StationContext);
  if (!services) throw new Error('useStation must be used inside <StationContext>');
  return services;
}

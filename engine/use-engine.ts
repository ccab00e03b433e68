import { createContext, useContext } from 'react';
import type { NavOrder } from '../config/nav-order';

/** What the pieces that every screen is made of read of the configuration. */
export interface DisplayConfig {
  readonly appearance: 'system' | 'light' | 'dark';
  readonly animations: boolean;
  readonly haptics: boolean;
  readonly clockFormat: '24h' | '12h';
  readonly units: 'imperial' | 'metric';
  readonly speedUnit: 'auto' | 'knots';
  readonly navOrder: NavOrder;
}

/** The engine as screens see it. */
export interface AppEngine {
  readonly config: DisplayConfig;
}

export const EngineContext = createContext<AppEngine | null>(null);

export function useEngine(): AppEngine {
  const engine = useContext(EngineContext);
  if (!engine) throw new Error('useEngine must be used inside <AppEngineProvider>');
  return engine;
}

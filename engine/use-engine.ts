import { createContext, useContext } from 'react';
import type { AppConfig } from '../config/app-config';

/** The engine as screens see it. */
export interface AppEngine {
  readonly config: AppConfig;
}

export const EngineContext = createContext<AppEngine | null>(null);

export function useEngine(): AppEngine {
  const engine = useContext(EngineContext);
  if (!engine) throw new Error('useEngine must be used inside <AppEngineProvider>');
  return engine;
}

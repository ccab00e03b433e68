/*
 * Keeps one engine per mount and shares it through React context with everything rendered beneath.
 * When the link reports that it is attached, that same engine is renewed instead of being
 * replaced. A child that draws nothing sits inside the context, because it reads the configuration
 * through `useEngine` and passes theme and language on to the window.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { applyLanguageSetting } from '../foundation/locale/language';
import { setThemeMode } from '../foundation/theme-mode';
import type { StationLink } from '../seam/attach';
import type { Snapshot } from '../seam/service';
import type { EngineServices } from './engine-services';
import { EngineContext, useEngine } from './use-engine';
import { windowEngine } from './window-engine';

interface AppEngineProviderProps {
  readonly services: EngineServices;
  readonly link: Snapshot<StationLink>;
  readonly children: ReactNode;
}

/** Gives the screens below it the engine, wherever it runs. */
export function AppEngineProvider({ services, link, children }: AppEngineProviderProps) {
  // The engine from the first render is kept, so later values of `services` or `link` build no new
  // one.
  const [engine] = useState(() => windowEngine(services, link));
  useEffect(() => link.subscribe(() => link.get().kind === 'attached' && engine.renew()), [link, engine]);
  return (
    <EngineContext value={engine}>
      <Appearance />
      {children}
    </EngineContext>
  );
}

/** Lets this window look and speak as the configuration says, once that is loaded. */
function Appearance() {
  const { configVersion, config } = useEngine();
  const isLoaded = configVersion > 0;
  // At `configVersion` 0 nothing is applied; from 1 on the theme is set, then again when its value
  // differs. Language has its own effect, so changing it leaves the theme alone.
  useEffect(() => {
    if (isLoaded) setThemeMode(config.appearance);
  }, [isLoaded, config.appearance]);
  useEffect(() => {
    if (isLoaded) void applyLanguageSetting(config.language);
  }, [isLoaded, config.language]);
  return null;
}

/*
 * Picks an engine for the screens by whether the services have an 'engine' member, and hands it
 * down through EngineContext.
 */
import { type ReactNode, useState } from 'react';
import type { EngineServices } from '../engine/engine-service';
import { NO_FEATURES } from '../engine/features';
import type { StationServices } from '../engine/station';
import { stillEngine } from '../engine/still-engine';
import { EngineContext } from '../engine/use-engine';
import { windowEngine } from '../engine/window-engine';

/** Until the station offers its engine, screens hold one that stands still. */
export function EngineOfStation({
  services,
  children,
}: {
  readonly services: StationServices;
  readonly children: ReactNode;
}) {
  // Chosen on the first render and kept: other services passed in later change nothing until this
  // mounts anew.
  const [engine] = useState(() =>
    'engine' in services ? windowEngine(services as unknown as EngineServices, NO_FEATURES) : stillEngine({}),
  );
  return <EngineContext value={engine}>{children}</EngineContext>;
}

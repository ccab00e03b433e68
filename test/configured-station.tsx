import { act } from '@testing-library/react';
import type { ReactNode } from 'react';
import { type AppConfig, DEFAULT_CONFIG, patchedConfig, patchOf } from '../config/app-config';
import type { AppEngine, LinkStatusRow } from '../engine/app-engine';
import type { StationServices } from '../engine/station';
import { EngineContext } from '../engine/use-engine';
import { StationContext } from '../engine/use-station';
import type { Published } from '../seam/service';
import { renderScreen } from './render-screen';
import { stillDevices } from './still-devices';
import { stillEngine } from './still-engine';

export interface ConfiguredStation {
  /** What the configuration has become. */
  readonly config: () => AppConfig;
  /** How often it was saved. */
  readonly saves: () => number;
  /** A change from another window or device. */
  change(change: Partial<AppConfig>): Promise<void>;
  showLinks(links: readonly LinkStatusRow[]): Promise<void>;
  /** Changes anything else that the engine shows. */
  show(changed: Partial<AppEngine>): Promise<void>;
  /** Takes the screen away, as somebody does who leaves it. */
  leave(): Promise<void>;
}

/** Shows a screen of a station that keeps what is set on it and does nothing else. */
export function showConfigured(
  content: ReactNode,
  config: Partial<AppConfig>,
  shown: Partial<AppEngine> = {},
  devices: { readonly [Service in keyof StationServices]?: Partial<StationServices[Service]> } = {},
): ConfiguredStation {
  let saves = 0;
  const engine = stillEngine({
    config: { ...DEFAULT_CONFIG, callsign: 'N1CALL-9', onboardingCompleted: true, ...config },
    async updateConfig(change) {
      const patch = patchOf(change, current());
      if (!patch) return;
      saves++;
      engine.show({ config: patchedConfig(current(), patch) });
    },
    ...shown,
  });
  const current = () => engine.engine.get().config;
  const links = engine.linkStatus as Published<ReturnType<typeof engine.linkStatus.get>>;
  const { unmount } = renderScreen(
    <StationContext value={{ ...stillDevices, ...devices } as StationServices}>
      <EngineContext value={engine}>{content}</EngineContext>
    </StationContext>,
  );
  return {
    config: current,
    saves: () => saves,
    change: (change) => act(async () => engine.show({ config: { ...current(), ...change } })),
    showLinks: (transports) => act(async () => links.update((view) => ({ ...view, transports }))),
    show: (changed) => act(async () => engine.show(changed)),
    leave: () => act(async () => unmount()),
  };
}

import { type ConfigChange, isConfigured, patchOf } from '../config/app-config';
import { leaseHolderName } from '../features/cloud/station-lease';
import { lookupDevice, lookupMicE } from '../features/stations/device-ids';
import { t } from '../foundation/locale/language';
import { onceAttached, type StationLink } from '../seam/attach';
import { Published, type Snapshot } from '../seam/service';
import type { AppEngine, DerivedState, EngineOperations, EngineState, WindowOperations } from './app-engine';
import type { EngineServices } from './engine-services';
import { canCarry } from './messages/can-carry';
import { takeUpDirectory } from './start/service-directory';
import { stationIdentity } from './station-identity';
import type { WindowEngine } from './use-engine';

interface AttachedEngine extends WindowEngine {
  /**
   * Called when the window has its station again. The operations become new ones, so every screen that has asked or told
   * the station something does it anew: what it did meanwhile has failed, and a station that was started again knows
   * nothing of its windows.
   */
  renew(): void;
}

/** Of a window that shares a runtime with its station. */
export const ATTACHED: Snapshot<StationLink> = new Published<StationLink>({ kind: 'attached' });

/** Makes of the station's services what screens hold. The operations are made once and keep their identity. */
export function windowEngine(services: EngineServices, link = ATTACHED): AttachedEngine {
  const { engine: service } = services;
  const { threads, stations, packets, linkStatus, blocked, deviceDatabase, patchConfig, ...distant } = service;
  const state = withLastConfig(service.state);

  const window: WindowOperations = {
    async updateConfig(change: ConfigChange) {
      // A patch says what shall hold, and that can wait. A function mostly comes from a press that people repeat when they
      // see nothing happen, or that leads to another page: hours later, nobody expects it.
      if (typeof change !== 'function' && link.get().kind === 'lost') {
        await new Promise<void>((attached) => onceAttached(link, attached));
      }
      let done = false;
      while (!done) {
        const { config, configVersion } = state.get();
        const patch = patchOf(change, config);
        if (!patch) return;
        done = await patchConfig(patch, typeof change === 'function' ? configVersion : null);
      }
    },
    canCarry: (to, text) => canCarry(engine.get(), linkStatus.get(), { to, text }),
    lookupDevice: (tocall) => lookupDevice(deviceDatabase.get(), tocall),
    lookupMicEDevice: (comment) => lookupMicE(deviceDatabase.get(), comment),
    worldCache: () => (state.get().ready ? services.worldCache : null),
    statistics: () => (state.get().ready ? services.statistics : null),
  };

  const registryOf = remembered((userServices: EngineState['userServices']) => takeUpDirectory(userServices));
  const identityOf = remembered((callsign: string) => stationIdentity({ callsign }));
  const packetOf = remembered((terminal: EngineState['packetTerminal']) => ({
    ...terminal,
    ...services.packetTerminal,
  }));
  const derived = ({ config, lease, userServices, packetTerminal }: EngineState): DerivedState => ({
    identity: identityOf(config.callsign),
    configured: isConfigured(config),
    backgroundRunning: config.backgroundRunning,
    leaseHolder: leaseHolderName(lease, t('lease.anotherDevice')),
    registry: registryOf(userServices),
    packet: packetOf(packetTerminal),
  });
  const operations = new Published({ ...distant, ...window });
  const recordOf = remembered(
    (newest: EngineState, current: EngineOperations & WindowOperations): AppEngine => ({
      ...newest,
      ...derived(newest),
      ...current,
    }),
  );

  const engine: Snapshot<AppEngine> = {
    get: () => recordOf(state.get(), operations.get()),
    subscribe(changed) {
      const ends = [state.subscribe(changed), operations.subscribe(changed)];
      return () => {
        for (const end of ends) end();
      };
    },
  };
  const renew = () => operations.set(withNewIdentity({ ...distant, ...window }));
  return { engine, threads, stations, packets, linkStatus, blocked, link, renew };
}

/**
 * A station that was started again has yet to read its configuration. Until then the last one holds: fields forget what
 * is being typed when their setting changes, and pages close whose channel is gone.
 */
function withLastConfig(state: Snapshot<EngineState>): Snapshot<EngineState> {
  let { config } = state.get();
  const completed = remembered((newest: EngineState) => {
    if (newest.configVersion === 0) return { ...newest, config };
    config = newest.config;
    return newest;
  });
  return { get: () => completed(state.get()), subscribe: state.subscribe };
}

function withNewIdentity<Operations extends object>(operations: Operations): Operations {
  const renewed = Object.entries(operations).map(([name, call]) => [name, (...args: unknown[]) => call(...args)]);
  return Object.fromEntries(renewed);
}

/** Answers the same result for the same arguments as last time. */
function remembered<Args extends readonly unknown[], Result>(
  work: (...args: Args) => Result,
): (...args: Args) => Result {
  let last: { readonly args: Args; readonly result: Result } | null = null;
  return (...args) => {
    if (!last?.args.every((arg, i) => Object.is(arg, args[i]))) last = { args, result: work(...args) };
    return last.result;
  };
}

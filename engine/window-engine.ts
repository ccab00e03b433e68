import { type ConfigChange, isConfigured, patchOf } from '../config/app-config';
import { t } from '../foundation/language';
import type { Snapshot } from '../seam/service';
import type { AppEngine, DerivedState, EngineState, WindowOperations } from './app-engine';
import { canCarry } from './can-carry';
import type { EngineServices } from './engine-service';
import type { EngineFeatures } from './features';
import type { LeaseStatus } from './features/cloud';
import { stationIdentity } from './station-identity';
import type { WindowEngine } from './use-engine';

/** What a window works out by itself. */
export type WindowFeatures = Pick<EngineFeatures, 'services' | 'deviceIds'>;

interface AttachedEngine extends WindowEngine {
  /** Tells the station again which threads this window shows. */
  sayActiveThread(): void;
}

/** Makes of the station's services what screens hold. The operations are made once and keep their identity. */
export function windowEngine(services: EngineServices, features: WindowFeatures): AttachedEngine {
  const { engine: service } = services;
  const { state, threads, stations, packets, linkStatus, blocked, deviceDatabase, patchConfig, ...operations } =
    service;

  let activeThread: Parameters<typeof service.setActiveThread>[0] = null;
  const window: WindowOperations & Pick<AppEngine, 'setActiveThread'> = {
    setActiveThread(threads) {
      activeThread = threads;
      return service.setActiveThread(threads);
    },
    async updateConfig(change: ConfigChange) {
      let done = false;
      while (!done) {
        const { config, configVersion } = state.get();
        const patch = patchOf(change, config);
        if (!patch) return;
        done = await patchConfig(patch, typeof change === 'function' ? configVersion : null);
      }
    },
    canCarry: (to, text) => canCarry(engine.get(), linkStatus.get(), features.services, { to, text }),
    lookupDevice: (tocall) => features.deviceIds.lookup(deviceDatabase.get(), tocall),
    lookupMicEDevice: (comment) => features.deviceIds.lookupMicE(deviceDatabase.get(), comment),
    worldCache: () => (state.get().ready ? services.worldCache : null),
    statistics: () => (state.get().ready ? services.statistics : null),
  };

  const registryOf = remembered(features.services.registryOf);
  const identityOf = remembered((callsign: string) => stationIdentity({ callsign }));
  const packetOf = remembered((terminal: EngineState['packetTerminal']) => ({
    ...terminal,
    ...services.packetTerminal,
  }));
  const derived = ({ config, lease, userServices, packetTerminal }: EngineState): DerivedState => ({
    identity: identityOf(config.callsign),
    configured: isConfigured(config),
    backgroundRunning: config.backgroundRunning,
    leaseHolder: leaseHolderOf(lease),
    registry: registryOf(userServices),
    packet: packetOf(packetTerminal),
  });
  const recordOf = remembered(
    (newest: EngineState): AppEngine => ({ ...newest, ...derived(newest), ...operations, ...window }),
  );

  const engine: Snapshot<AppEngine> = { get: () => recordOf(state.get()), subscribe: state.subscribe };
  const sayActiveThread = () => void service.setActiveThread(activeThread);
  return { engine, threads, stations, packets, linkStatus, blocked, sayActiveThread };
}

/** The name of the device that is on the air as the station, when that is another one of the user's. */
export function leaseHolderOf(lease: LeaseStatus): string | null {
  return lease.kind === 'elsewhere' ? lease.holderName || t('lease.anotherDevice') : null;
}

/** Answers the same result for the same argument as last time. */
function remembered<Argument, Result>(work: (argument: Argument) => Result): (argument: Argument) => Result {
  let last: { readonly argument: Argument; readonly result: Result } | null = null;
  return (argument) => {
    if (last === null || !Object.is(last.argument, argument)) last = { argument, result: work(argument) };
    return last.result;
  };
}

import type { ConfigPatch } from '../config/app-config';
import type { DeviceIdDatabase } from '../core';
import type { Snapshot } from '../seam/service';
import type {
  BlockedView,
  EngineOperations,
  EngineState,
  LinkStatusView,
  PacketsView,
  PacketTerminalOperations,
  StationsView,
  StatisticsApi,
  ThreadsView,
  WorldCacheApi,
} from './app-engine';

/** The engine as it crosses between the station and its windows. Screens hold it as `AppEngine`. */
interface EngineService extends EngineOperations {
  readonly state: Snapshot<EngineState>;
  readonly threads: Snapshot<ThreadsView>;
  readonly stations: Snapshot<StationsView>;
  readonly packets: Snapshot<PacketsView>;
  readonly linkStatus: Snapshot<LinkStatusView>;
  readonly blocked: Snapshot<BlockedView>;
  /** Lets windows name a device at once. */
  readonly deviceDatabase: Snapshot<DeviceIdDatabase | null>;
  /** Changes nothing and answers false when the patch was made from a configuration that no longer holds. */
  patchConfig(patch: ConfigPatch, madeFrom: number | null): Promise<boolean>;
}

/** The services of the engine. The last three are what the engine hands out as objects. */
export interface EngineServices {
  readonly engine: EngineService;
  readonly packetTerminal: PacketTerminalOperations;
  readonly worldCache: WorldCacheApi;
  readonly statistics: StatisticsApi;
}

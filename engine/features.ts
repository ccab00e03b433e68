import type { BeaconControllerDeps, Beacons } from '../features/beacon/beacon-controller';
import type { TrafficMeter } from '../features/dashboard/traffic-meter';
import type { DigipeaterDeps, DigipeaterRuntime } from '../features/digipeater/digipeater';
import type { IgateDeps, IgateRuntime } from '../features/igate/igate';
import type { IssTleState } from '../features/iss/orbit-service';
import type { IssOrbitStore } from '../features/iss/orbit-store';
import type { KissServerDeps, KissServerRuntime } from '../features/kiss-server/kiss-server';
import type { cachedNets, refreshNets } from '../features/nets/nets-client';
import type { PacketTerminal, PacketTerminalDeps } from '../features/packet-sessions/packet-terminal-runtime';
import type { MobileAlertFeature } from '../features/stations/mobiles/mobile-watch';
import type { Snapshot } from '../seam/service';
import type { CloudFeature } from './features/cloud';
import type { LinkListsFeature } from './features/link-lists';
import type { AudioListening } from './features/listening';
import type { LocationFeature } from './features/location';
import type { RadioFilesFeature } from './features/radio-files';
import type { ReportsFeature } from './features/reports';
import type { UpdatesFeature } from './features/updates';

/**
 * What the engine runs and asks, but doesn't hold itself. Whatever reaches outside the station is described in
 * `engine/features/`; the rest is the features themselves.
 */
export interface EngineFeatures {
  readonly location: LocationFeature;
  readonly beacons: (deps: BeaconControllerDeps) => Beacons;
  /** Null where the platform or the build has none. */
  readonly gateways: {
    readonly igate: ((deps: IgateDeps) => IgateRuntime) | null;
    readonly digipeater: ((deps: DigipeaterDeps) => DigipeaterRuntime) | null;
    readonly kissServer: ((deps: KissServerDeps) => KissServerRuntime) | null;
  };
  readonly packetTerminal: (deps: PacketTerminalDeps) => PacketTerminal;
  /** Null while the build has none. */
  readonly radioFiles: RadioFilesFeature | null;
  readonly listening: AudioListening;
  /** Null for a station without a back-end. */
  readonly cloud: CloudFeature | null;
  readonly nets: {
    readonly cachedNets: typeof cachedNets;
    readonly refreshNets: typeof refreshNets;
  };
  readonly iss: {
    readonly orbit: Snapshot<Pick<IssTleState, 'tle'>>;
    readonly ensureIssTle: IssOrbitStore['ensureIssTle'];
  };
  /** Null while the build doesn't watch for them. */
  readonly mobileAlerts: MobileAlertFeature | null;
  readonly linkLists: LinkListsFeature;
  readonly meter: Pick<TrafficMeter, keyof TrafficMeter>;
  readonly updates: UpdatesFeature;
  readonly reports: ReportsFeature;
}

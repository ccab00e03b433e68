import type { MobileAlertFeature } from '../features/stations/mobile-watch';
import { type BeaconFeature, noBeacons } from './features/beaconing';
import type { CloudFeature } from './features/cloud';
import { type ComposedPacketsFeature, noComposedPackets } from './features/composed-packets';
import { type GatewaysFeature, NO_GATEWAYS } from './features/gateways';
import { type IssFeature, NO_ISS } from './features/iss';
import { FIXED_LINK_LISTS, type LinkListsFeature } from './features/link-lists';
import { fixedLocation, type LocationFeature } from './features/location';
import { type NetsFeature, NO_NETS } from './features/nets';
import { NO_PACKET_TERMINAL, type PacketTerminalFeature } from './features/packet-terminal';
import type { RadioFilesFeature } from './features/radio-files';
import { NO_REPORTS, type ReportsFeature } from './features/reports';
import {
  type AudioListening,
  NO_METER,
  NO_UPDATES,
  NOT_LISTENING,
  type TrafficMeter,
  type UpdatesFeature,
} from './features/small-features';

/** What the engine runs and asks, but doesn't hold itself. */
export interface EngineFeatures {
  readonly location: LocationFeature;
  readonly beacons: BeaconFeature;
  readonly composedPackets: ComposedPacketsFeature;
  readonly gateways: GatewaysFeature;
  readonly packetTerminal: PacketTerminalFeature;
  /** Null while the build has none. */
  readonly radioFiles: RadioFilesFeature | null;
  readonly listening: AudioListening;
  /** Null for a station without a back-end. */
  readonly cloud: CloudFeature | null;
  readonly nets: NetsFeature;
  readonly iss: IssFeature;
  /** Null while the build doesn't watch for them. */
  readonly mobileAlerts: MobileAlertFeature | null;
  readonly linkLists: LinkListsFeature;
  readonly meter: TrafficMeter;
  readonly updates: UpdatesFeature;
  readonly reports: ReportsFeature;
}

/** For an engine that runs alone: what stands in each place does nothing and says so. */
export const NO_FEATURES: EngineFeatures = {
  location: fixedLocation(),
  beacons: noBeacons,
  composedPackets: noComposedPackets,
  gateways: NO_GATEWAYS,
  packetTerminal: NO_PACKET_TERMINAL,
  radioFiles: null,
  listening: NOT_LISTENING,
  cloud: null,
  nets: NO_NETS,
  iss: NO_ISS,
  mobileAlerts: null,
  linkLists: FIXED_LINK_LISTS,
  meter: NO_METER,
  updates: NO_UPDATES,
  reports: NO_REPORTS,
};

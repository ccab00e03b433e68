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
import { NO_SERVICES_FEATURE, type ServicesFeature } from './features/services';
import {
  type AudioListening,
  type MapFeature,
  NO_MAP,
  NO_METER,
  NO_ON_THE_AIR,
  NO_UPDATES,
  NOT_LISTENING,
  type OnTheAirFeature,
  type TrafficMeter,
  type UpdatesFeature,
} from './features/small-features';
import { type DeviceIdFeature, type MobileAlertFeature, NO_DEVICE_ID_FEATURE } from './features/stations';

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
  readonly services: ServicesFeature;
  /** Null for a station without a back-end. */
  readonly cloud: CloudFeature | null;
  readonly nets: NetsFeature;
  readonly iss: IssFeature;
  readonly deviceIds: DeviceIdFeature;
  readonly mobileAlerts: MobileAlertFeature;
  readonly linkLists: LinkListsFeature;
  readonly map: MapFeature;
  readonly meter: TrafficMeter;
  readonly onTheAir: OnTheAirFeature;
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
  services: NO_SERVICES_FEATURE,
  cloud: null,
  nets: NO_NETS,
  iss: NO_ISS,
  deviceIds: NO_DEVICE_ID_FEATURE,
  mobileAlerts: null,
  linkLists: FIXED_LINK_LISTS,
  map: NO_MAP,
  meter: NO_METER,
  onTheAir: NO_ON_THE_AIR,
  updates: NO_UPDATES,
  reports: NO_REPORTS,
};

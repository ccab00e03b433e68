import { beaconsAt } from '../features/beacon/beacon-controller';
import { CLOUD } from '../features/cloud/cloud-feature';
import { endMorse, isCwListening, isCwSending } from '../features/cw/station-cw';
import { trafficMeter } from '../features/dashboard/traffic-meter';
import { Digipeater } from '../features/digipeater/digipeater';
import { Igate } from '../features/igate/igate';
import { issOrbit } from '../features/iss/orbit-store';
import { KissServer } from '../features/kiss-server/kiss-server';
import { stationLocation } from '../features/location/station-location';
import { cachedNets, refreshNets } from '../features/nets/nets-client';
import { PacketTerminalRuntime } from '../features/packet-sessions/packet-terminal-runtime';
import { radioFilesFeature } from '../features/radio-files/transfers/station-radio-files';
import { endPicture, isSstvListening, isSstvSending } from '../features/sstv/station-sstv';
import { mobileAlertsAt } from '../features/stations/mobiles/mobile-watch';
import { LINK_LISTS } from '../features/support/link-lists';
import { updatesFeature } from '../features/updates/station-updates';
import { HAS_BACK_END } from '../foundation/build-settings';
import { systemTiming } from '../foundation/time/timing';
import { isTcpServerAvailable, listenTcp } from '../links/streams/tcp-server';
import type { EngineFeatures } from './features';
import { REPORTS } from './reports';

/** What this station runs besides its engine. A feature joins by its line here. */
export const STATION_FEATURES: EngineFeatures = {
  reports: REPORTS,
  location: stationLocation.feature,
  beacons: beaconsAt(stationLocation.forBeacons),
  gateways: {
    igate: (deps) => new Igate(deps),
    digipeater: (deps) => new Digipeater(deps),
    kissServer: isTcpServerAvailable() ? (deps) => new KissServer(deps, listenTcp) : null,
  },
  packetTerminal: (deps) => new PacketTerminalRuntime(deps),
  radioFiles: radioFilesFeature,
  cloud: HAS_BACK_END ? CLOUD : null,
  iss: issOrbit,
  nets: { cachedNets, refreshNets },
  mobileAlerts: mobileAlertsAt(
    {
      subscribePosition: stationLocation.feature.subscribePosition,
      standsAt: stationLocation.forBeacons.standsAt,
    },
    systemTiming,
  ),
  linkLists: LINK_LISTS,
  listening: {
    sstvListening: isSstvListening,
    sstvSending: isSstvSending,
    cwListening: isCwListening,
    cwSending: isCwSending,
    giveWayToEmergency() {
      endPicture('for an emergency');
      endMorse('for an emergency');
    },
  },
  meter: trafficMeter,
  updates: updatesFeature,
};

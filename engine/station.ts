import { type MapRegions, mapRegions } from '../features/basemap/region-store';
import type { CwService } from '../features/cw/cw-service';
import { cwServices } from '../features/cw/station-cw';
import { type DashboardService, dashboardService } from '../features/dashboard/numbers-arrived';
import type { IssService } from '../features/iss/orbit-service';
import { issService } from '../features/iss/orbit-store';
import { type GpsService, gpsService } from '../features/location/gps/station-gps';
import type { LocationService } from '../features/location/location-service';
import { stationLocation } from '../features/location/station-location';
import { type OpPlacesService, opPlacesService } from '../features/ota/people/op-places';
import type { OtaSiteService } from '../features/ota/site/site-service';
import { otaSiteService } from '../features/ota/site/station-ota';
import { type RadioControl, radioControl } from '../features/radio/radio-control';
import type { RadioFilesService } from '../features/radio-files/transfers/radio-files-service';
import { radioFilesService } from '../features/radio-files/transfers/station-radio-files';
import type { SstvService } from '../features/sstv/sstv-service';
import { sstvServices } from '../features/sstv/station-sstv';
import { type SupportFiles, supportFiles } from '../features/support/support-service';
import { type UpdatesService, updatesService } from '../features/updates/station-updates';
import { type NewPlacesService, newPlacesService } from '../features/whats-new/new-places';
import { type WhatsNewService, whatsNewService } from '../features/whats-new/seen-entries';
import { winlinkService } from '../features/winlink/winlink-runner';
import type { WinlinkService } from '../features/winlink/winlink-service';
import { startFeatureFlagChecks } from '../foundation/remote/feature-flags';
import { beginReporting, startReporting } from '../foundation/reports/reporting';
import { systemTiming } from '../foundation/time/timing';
import { buildLink } from '../links/link-kinds';
import { loadMailImage } from '../messaging/mail-images';
import { appFront } from '../native/app-front';
import { backgroundLink } from './background/background-link';
import { Engine } from './engine';
import { type EngineServices, engineServices } from './engine-services';
import type { EngineSurroundings, Holdings } from './holdings';
import { type LinkDevices, linkDevices } from './links/link-devices';
import { type SoundModem, soundModem } from './links/sound-modem';
import type { Notifications } from './notifications/api';
import { createNotifications } from './notifications/notifications';
import { loadNotifications } from './notifications/platform';
import { type NotificationTaps, notificationTaps } from './notifications/taps';
import { type SharedServices, sharedServices } from './shared-services';
import { LastingEngine } from './start/lasting-engine';
import { type StationFactsService, stationFacts } from './station-facts';
import { STATION_FEATURES } from './station-features';

/** The station's services, as its screens hold them. A new service is a line here and one in `startStation`. */
export interface StationServices extends EngineServices, SharedServices {
  readonly facts: StationFactsService;
  readonly notificationTaps: NotificationTaps;
  readonly linkDevices: LinkDevices;
  readonly soundModem: SoundModem;
  readonly radioControl: RadioControl;
  readonly supportFiles: SupportFiles;
  readonly location: LocationService;
  readonly gps: GpsService;
  readonly dashboard: DashboardService;
  readonly iss: IssService;
  readonly ota: OtaSiteService;
  readonly opPlaces: OpPlacesService;
  readonly whatsNew: WhatsNewService;
  readonly newPlaces: NewPlacesService;
  readonly updates: UpdatesService;
  readonly mapRegions: MapRegions;
  readonly winlink: WinlinkService;
  readonly radioFiles: RadioFilesService;
  readonly sstv: SstvService;
  readonly cw: CwService;
  readonly mailImages: {
    /** Answers the address of a picture that came with app mail, fetched if need be. */
    load(blob: string): Promise<string>;
  };
}

/** The one station of a runtime: the desktop host's process, a page alone, or a phone's script. */
export interface Station {
  /** The services for one window; the signal tells when it has gone. */
  servicesFor(gone: AbortSignal): StationServices;
  /** Raised when it stops, also because another station of this runtime has taken its place. */
  readonly stopped: AbortSignal;
  stop(): Promise<void>;
  /** For when its database was closed for a reload that didn't come. Windows stay attached. */
  startAgain(): Promise<void>;
}

interface StationOptions {
  /** What the machine is called, where the system tells. */
  readonly machine: string | null;
  /** A phone's service started it, and nobody sees it. */
  readonly windowless?: boolean;
}

export async function startStation({ machine, windowless = false }: StationOptions): Promise<Station> {
  beginReporting();
  const startAgain = (): Promise<void> => engine.startAgain();
  const engine = new LastingEngine(() => new Engine(surroundings({ windowless, startAgain })), servicesOf);
  const facts = stationFacts(machine);
  const { taps } = lastingNotifications();
  return {
    servicesFor: (gone) => ({
      ...engine.servicesFor(gone),
      ...sharedServices(gone),
      facts,
      notificationTaps: taps,
      linkDevices: linkDevices(gone),
      soundModem,
      location: stationLocation.serviceFor(gone),
      gps: gpsService,
      dashboard: dashboardService,
      iss: issService,
      ota: otaSiteService,
      whatsNew: whatsNewService,
      newPlaces: newPlacesService,
      updates: updatesService,
      radioFiles: radioFilesService,
      mapRegions,
      mailImages: { load: loadMailImage },
    }),
    stopped: engine.stopped,
    stop: () => engine.stop(),
    startAgain,
  };
}

/** What works with the engine and ends with it. */
function servicesOf(engine: Holdings) {
  for (const end of [startReporting(), startFeatureFlagChecks()]) engine.whileRunning(end);
  const common = {
    radioControl: radioControl(engine),
    supportFiles: supportFiles(engine),
    opPlaces: opPlacesService(() => engine.modules.preferences),
    winlink: winlinkService(engine),
  };
  const sstvFor = sstvServices(engine);
  const cwFor = cwServices(engine);
  return (gone: AbortSignal) => ({ ...engineServices(engine, gone), ...common, sstv: sstvFor(gone), cw: cwFor(gone) });
}

let lasting: { readonly notifications: Notifications; readonly taps: NotificationTaps } | null = null;

/** They outlive a station: on a phone, the click that opens the window also ends the station that ran without one. */
function lastingNotifications() {
  if (!lasting) {
    const notifications = createNotifications(loadNotifications());
    lasting = { notifications, taps: notificationTaps(notifications, appFront) };
  }
  return lasting;
}

function surroundings(options: Pick<EngineSurroundings, 'windowless' | 'startAgain'>): EngineSurroundings {
  return {
    timing: systemTiming,
    random: Math.random,
    features: STATION_FEATURES,
    notifications: lastingNotifications().notifications,
    background: backgroundLink,
    front: appFront,
    buildLink,
    ...options,
  };
}

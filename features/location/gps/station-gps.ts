import { isDesktop } from '../../../foundation/desktop';
import { noteApp } from '../../../foundation/logs/app-log';
import { loadState, saveState } from '../../../foundation/state/state-file';
import { systemTiming } from '../../../foundation/time/timing';
import { listDesktopSerial, openDesktopSerial } from '../../../links/streams/desktop-serial';
import { openDesktopTcp } from '../../../links/streams/desktop-tcp';
import { browserSerialPorts } from '../../../links/streams/serial-port';
import { whenTabLockHeld } from '../../../native/tab-lock';
import { Published, type Snapshot } from '../../../seam/service';
import { DesktopGpsReceiver } from './desktop-gps';
import { isGarminPort, listGarminUsb, openGarminUsb } from './garmin-usb';
import type { GpsLinks, GpsPortChoice } from './gps-links';
import {
  type DesktopGpsSetting,
  type GpsReceiverSnapshot,
  NO_DESKTOP_GPS,
  parseDesktopGpsSetting,
} from './gps-setting';
import { listWebSerialGps, onWebSerialConnect, openWebSerialGps } from './web-serial-gps';

/** The GPS receiver of the computer, as screens see it. */
export interface GpsService {
  /** Null where the station can't have one, as on a phone. */
  readonly receiver: Snapshot<GpsReceiverSnapshot | null>;
  /** Takes effect at once, and when the station starts again. */
  choose(setting: DesktopGpsSetting): Promise<void>;
  listPorts(): Promise<readonly GpsPortChoice[]>;
}

export const DESKTOP_GPS_LINKS: GpsLinks = {
  async list() {
    const [serial, garmin] = await Promise.all([listDesktopSerial(), listGarminUsb()]);
    return [...serial.filter(canBeFoundAgain), ...garmin];
  },
  open: (port, baud, handlers) =>
    isGarminPort(port) ? openGarminUsb(port, handlers) : openDesktopSerial(port, baud, handlers),
  connect: ({ host, port }, handlers) => openDesktopTcp(host, port, handlers),
};

const BROWSER_GPS_LINKS: GpsLinks = { list: listWebSerialGps, open: openWebSerialGps, connect: null };

function canBeFoundAgain({ kind, btAddress }: GpsPortChoice): boolean {
  return kind !== 'bluetooth' || Boolean(btAddress);
}

/** Listens to the receiver that the user has chosen, while a station runs. */
export class StationGps {
  readonly receiver: DesktopGpsReceiver;
  readonly service: GpsService;
  private readonly settingFile: string;

  constructor(links: GpsLinks, settingFile: string) {
    const receiver = new DesktopGpsReceiver({ timing: systemTiming, links, note: (line) => noteApp('gps', line) });
    this.receiver = receiver;
    this.settingFile = settingFile;
    this.service = {
      receiver: receiver.snapshot,
      async choose(setting) {
        receiver.configure(setting);
        saveState(settingFile, setting);
      },
      listPorts: () => links.list(),
    };
  }

  run(stopped: AbortSignal): void {
    // Only one tab of a browser runs the station, and only one can open the port.
    whenTabLockHeld(() => {
      if (stopped.aborted) return;
      this.receiver.configure(loadState(this.settingFile, parseDesktopGpsSetting) ?? NO_DESKTOP_GPS);
      const endPlugs = onWebSerialConnect(() => this.receiver.reconnectNow());
      stopped.addEventListener('abort', () => {
        endPlugs();
        this.receiver.stop();
      });
    });
  }
}

/** Null on a phone, which has a GPS of its own, and in a browser that can't open a port. */
export const stationGps: StationGps | null = isDesktop()
  ? new StationGps(DESKTOP_GPS_LINKS, 'desktop-gps.json')
  : browserSerialPorts() && new StationGps(BROWSER_GPS_LINKS, 'browser-gps.json');

export const gpsService: GpsService = stationGps?.service ?? {
  receiver: new Published(null),
  async choose() {},
  listPorts: async () => [],
};

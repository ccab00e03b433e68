import { dequal } from 'dequal';
import type { StationServices } from '../engine/station';
import { lendLocation } from '../features/location/lend-location';
import { renewPage, startPageUpdates } from '../features/updates/page-updates';
import { desktopInfo, type HostBridge, isDesktop, WINDOW_KEY_ITEM, WINDOW_SOCKET_PATH } from '../foundation/desktop';
import { detached } from '../foundation/detached';
import { followStationImages } from '../messaging/mail-images';
import {
  type Attachment,
  attachToStation,
  connectWebSocket,
  type EarlySocket,
  type StationLink,
  takeUpSocket,
} from '../seam/attach';
import { Published } from '../seam/service';
import { ConnectionLost } from '../seam/socket-end';
import { followClock } from './follow-clock';
import { followStation } from './follow-station';

interface WindowServices extends StationServices {
  /** The host's own commands and events. */
  readonly bridge: HostBridge;
}

declare global {
  /** Opened by the document that the host serves. */
  var __APRS_SOCKET__: EarlySocket | undefined;
}

const NEVER = new AbortController().signal;

/** Whether the station runs and turns this window away, because its browser has lost the key. */
export const turnedAway = new Published(false);

let host: Promise<Attachment<WindowServices>> | null = null;
let station: Promise<Attachment<StationServices>> | null = null;

/** The station that this runtime's screens belong to: the desktop host's, or one of their own. */
export function reachStation(): Promise<Attachment<StationServices>> {
  station ??= isDesktop() ? reachHost() : startOwnStation();
  return station;
}

export function reachHost(): Promise<Attachment<WindowServices>> {
  host ??= attachWindow();
  return host;
}

async function attachWindow(): Promise<Attachment<WindowServices>> {
  const connect = async () => {
    const early = globalThis.__APRS_SOCKET__;
    globalThis.__APRS_SOCKET__ = undefined;
    if (early && early.socket.readyState <= WebSocket.OPEN) return takeUpSocket(early);
    // Read anew each time: "npm start" brings the key back to a browser that has lost it, while this window waits.
    const key = localStorage.getItem(WINDOW_KEY_ITEM) ?? '';
    await hostLetsIn(key);
    return connectWebSocket(`ws://${location.host}${WINDOW_SOCKET_PATH}?key=${key}`);
  };
  const attached = await attachToStation<WindowServices>(connect, NEVER);
  await followClock(attached);
  followStation(attached);
  followStationImages(attached.services.mailImages.load);
  lendLocation(attached);
  followPage(attached);
  return attached;
}

/**
 * Fails while the host is away, is still starting, or turns this window away. Firefox has every socket that fails delay the
 * next one, in the end by a minute and in all windows, also in those that are opened later. Other requests it sends at once.
 */
async function hostLetsIn(key: string): Promise<void> {
  const answer = await fetch(`/?key=${key}`, { method: 'HEAD', headers: { Accept: 'text/html' } }).catch(() => null);
  turnedAway.set(answer?.status === 403);
  if (!answer?.ok) throw new ConnectionLost();
}

/** The station goes on without this window, so nothing of it holds a reload back. */
function followPage({ services, link }: Attachment<StationServices>): void {
  startPageUpdates({ radioConnected: () => false, busy: () => false }, async () => {});
  link.subscribe(() => {
    if (link.get().kind === 'lost') return;
    const isOtherHost = !dequal(services.facts.state.get().host, desktopInfo());
    detached('window.renewPage', renewPage(isOtherHost));
  });
}

async function startOwnStation(): Promise<Attachment<StationServices>> {
  // A window of the desktop host never loads the engine.
  const { startStation } = await import('../engine/station');
  const own = await startStation({ machine: null });
  // A phone's service has started another one since the last window went; the next window needs its own again.
  own.stopped.addEventListener('abort', () => {
    station = null;
  });
  return { services: own.servicesFor(NEVER), link: new Published<StationLink>({ kind: 'attached' }) };
}

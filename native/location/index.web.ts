import type {
  AprsLocationModule,
  Heading,
  LocationFix,
  LocationOptions,
  LocationPermission,
  PlatformLocation,
} from './api';

const PRECISE: readonly unknown[] = ['high', 'highest', 'bestForNavigation'] satisfies LocationOptions['accuracy'][];
const PERMISSION_DENIED = 1;
/** Whatever the browser knows already. */
const ANY_POSITION: PositionOptions = { maximumAge: Number.POSITIVE_INFINITY, timeout: 0 };
const LOCATE_MS = 30_000;

/** What the user last answered, for browsers that don't tell. */
let answered: PermissionState = 'prompt';

const watches = new Set<number>();
/** The newest fix of the open watches; null when the last thing they told was that there is none. */
let watched: LocationFix | null = null;
/** Whether the page was hidden since then. Browsers tell such a page nothing, and whoever comes back may have moved. */
let wasHidden = false;

export const platformLocation: PlatformLocation | null = {
  getForegroundPermissions: async () => permission(await permissionState()),
  async requestForegroundPermissions() {
    if ((await permissionState()) === 'prompt') await askUser();
    return permission(await permissionState());
  },
  // Nothing holds a position for a page that is closed.
  getBackgroundPermissions: async () => permission('denied'),
  requestBackgroundPermissions: async () => permission('denied'),
  hasServicesEnabled: async () => 'geolocation' in navigator,
  getProviderStatus: async () => ({ locationServicesEnabled: 'geolocation' in navigator }),
  async getLastKnownPosition() {
    if ((await permissionState()) !== 'granted') return null;
    return locate({}, ANY_POSITION).catch(() => null);
  },
  getCurrentPosition: async (options) => fixAtRest() ?? locate(options),
  async watchPosition({ accuracy, timeInterval = 0 }, onFix) {
    let toldAt = Number.NEGATIVE_INFINITY;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tell = (fix: LocationFix) => {
      clearTimeout(timer);
      const wait = toldAt + timeInterval - performance.now();
      // A fix that comes too soon may be the last one for hours, and the best.
      if (wait > 0) timer = setTimeout(() => tell(fix), wait);
      else {
        toldAt = performance.now();
        onFix(fix);
      }
    };
    document.addEventListener('visibilitychange', noteHidden);
    const known = fixAtRest();
    if (known) tell(known);
    const id = navigator.geolocation.watchPosition(
      (position) => {
        watched = asFix(position);
        wasHidden = false;
        tell(watched);
      },
      (error) => {
        watched = null;
        noteAnswer(error);
      },
      { enableHighAccuracy: PRECISE.includes(accuracy) },
    );
    watches.add(id);
    return {
      remove() {
        clearTimeout(timer);
        navigator.geolocation.clearWatch(id);
        watches.delete(id);
        if (watches.size === 0) watched = null;
      },
    };
  },
  async watchHeading(onHeading) {
    const tell = (event: Event) => {
      const heading = headingOf(event as CompassEvent);
      if (heading) onHeading(heading);
    };
    const kind = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation';
    window.addEventListener(kind, tell);
    return { remove: () => window.removeEventListener(kind, tell) };
  },
};

export const aprsLocation: AprsLocationModule | null = null;

/**
 * While a watch is open, browsers tell nobody anything before the position changes, also whoever asks for it anew. So a
 * device that didn't move is where it was.
 */
function fixAtRest(): LocationFix | null {
  if (!watched || (watched.coords.speed ?? 0) > 0) return null;
  if (wasHidden) return document.hidden ? watched : null;
  return { ...watched, timestamp: Date.now() };
}

function noteHidden(): void {
  wasHidden ||= document.hidden;
}

/** The browser asks when somebody wants to know where they are. The user has time to answer, the position none. */
async function askUser(): Promise<void> {
  await locate({}, ANY_POSITION).catch(() => undefined);
  // In Chromium the time runs out while the question is still open.
  if (answered === 'denied' || (await permissionState()) !== 'prompt') return;
  const status = await navigator.permissions.query({ name: 'geolocation' });
  const answer = new Promise((resolve) => status.addEventListener('change', resolve, { once: true }));
  await Promise.race([answer, locate({}, { maximumAge: Number.POSITIVE_INFINITY }).catch(() => undefined)]);
}

function locate({ accuracy }: LocationOptions, options: PositionOptions = {}): Promise<LocationFix> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      (position) => {
        answered = 'granted';
        resolve(asFix(position));
      },
      (error) => {
        noteAnswer(error);
        reject(new Error(error.message));
      },
      { enableHighAccuracy: PRECISE.includes(accuracy), timeout: LOCATE_MS, ...options },
    );
  });
}

/** Without the user's leave, a browser doesn't even try. */
function noteAnswer({ code }: GeolocationPositionError): void {
  answered = code === PERMISSION_DENIED ? 'denied' : 'granted';
}

async function permissionState(): Promise<PermissionState> {
  if (!('geolocation' in navigator)) return 'denied';
  try {
    return (await navigator.permissions.query({ name: 'geolocation' })).state;
  } catch {
    return answered;
  }
}

function permission(state: PermissionState): LocationPermission {
  const status = state === 'prompt' ? 'undetermined' : state;
  return { status, granted: state === 'granted', canAskAgain: state === 'prompt', expires: 'never' };
}

/** What the browser gives can't be copied or sent on: its members belong to its class. */
function asFix({ coords, timestamp }: GeolocationPosition): LocationFix {
  const { latitude, longitude, altitude, accuracy, altitudeAccuracy, heading, speed } = coords;
  // A station that stands still has the heading NaN.
  const known = heading !== null && Number.isFinite(heading) ? heading : null;
  return { coords: { latitude, longitude, altitude, accuracy, altitudeAccuracy, heading: known, speed }, timestamp };
}

interface CompassEvent extends DeviceOrientationEvent {
  /** Safari's own; elsewhere `alpha` turns the other way round. */
  readonly webkitCompassHeading?: number;
}

function headingOf({ webkitCompassHeading, absolute, alpha }: CompassEvent): Heading | null {
  if (webkitCompassHeading !== undefined) return { trueHeading: -1, magHeading: webkitCompassHeading };
  return absolute && alpha !== null ? { trueHeading: -1, magHeading: 360 - alpha } : null;
}

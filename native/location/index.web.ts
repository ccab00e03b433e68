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

/** What the user last answered, for browsers that don't tell. */
let answered: PermissionState = 'prompt';

export const platformLocation: PlatformLocation | null = {
  getForegroundPermissions: async () => permission(await permissionState()),
  async requestForegroundPermissions() {
    // The browser asks when somebody wants to know where they are.
    if ((await permissionState()) === 'prompt') await locate({}).catch(() => undefined);
    return permission(await permissionState());
  },
  // Nothing holds a position for a page that is closed.
  getBackgroundPermissions: async () => permission('denied'),
  requestBackgroundPermissions: async () => permission('denied'),
  hasServicesEnabled: async () => 'geolocation' in navigator,
  getProviderStatus: async () => ({ locationServicesEnabled: 'geolocation' in navigator }),
  async getLastKnownPosition() {
    if ((await permissionState()) !== 'granted') return null;
    return locate({}, { maximumAge: Number.POSITIVE_INFINITY, timeout: 0 }).catch(() => null);
  },
  getCurrentPosition: (options) => locate(options),
  async watchPosition(options, onFix) {
    let passedAt = Number.NEGATIVE_INFINITY;
    const id = navigator.geolocation.watchPosition(
      (position) => {
        const fix = asFix(position);
        // Browsers tell of every fix of the receiver, which is one a second.
        if (Math.abs(fix.timestamp - passedAt) < (options.timeInterval ?? 0)) return;
        passedAt = fix.timestamp;
        onFix(fix);
      },
      // The browser goes on trying by itself.
      noteRefusal,
      { enableHighAccuracy: PRECISE.includes(options.accuracy) },
    );
    return { remove: () => navigator.geolocation.clearWatch(id) };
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

function locate({ accuracy }: LocationOptions, options: PositionOptions = {}): Promise<LocationFix> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      (position) => {
        answered = 'granted';
        resolve(asFix(position));
      },
      (error) => {
        noteRefusal(error);
        reject(new Error(error.message));
      },
      { enableHighAccuracy: PRECISE.includes(accuracy), ...options },
    );
  });
}

function noteRefusal({ code }: GeolocationPositionError): void {
  if (code === PERMISSION_DENIED) answered = 'denied';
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

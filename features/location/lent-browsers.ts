import { timeOfDay } from '../../foundation/time/timing';
import type {
  LocationFix,
  LocationOptions,
  LocationPermission,
  LocationWatch,
  PlatformLocation,
} from '../../native/location/api';
import type { LentBrowser } from './location-service';

/** The browser asks by itself, and a beacon from a fixed position needs no answer. */
const GRANTED: LocationPermission = { status: 'granted', granted: true, canAskAgain: true, expires: 'never' };

/** A window that is halted, by a dialog or to save power, keeps its socket and answers nothing. */
const HALTED_AFTER_MS = 5000;

interface LendingWindow {
  readonly browser: LentBrowser;
  readonly gone: AbortSignal;
}

/**
 * The location service of the desktop host. While no window is open, or none of the browsers may tell, there are no
 * fixes, and whoever waits for one goes on waiting.
 */
export class LentBrowsers implements PlatformLocation {
  /** Those in front first: browsers don't tell a hidden page where it is, and nobody sees what it asks. */
  private windows: readonly LendingWindow[] = [];
  private readonly watches = new Set<BrowserWatch>();
  private asking: Promise<unknown> | null = null;

  /** Called again when the window comes to the front, or leaves it. */
  lend(browser: LentBrowser, inFront: boolean, gone: AbortSignal): void {
    if (gone.aborted) return;
    const known = this.windows.find((window) => window.gone === gone);
    const others = this.windows.filter((window) => window !== known);
    const window = known ?? { browser, gone };
    this.windows = inFront ? [window, ...others] : [...others, window];
    if (!known) {
      gone.addEventListener('abort', () => {
        this.windows = this.windows.filter((other) => other !== window);
        this.moveWatches();
      });
    }
    this.moveWatches();
  }

  async getForegroundPermissions(): Promise<LocationPermission> {
    return GRANTED;
  }

  /** Doesn't wait for the user: beacons from a fixed position mustn't. */
  async requestForegroundPermissions(): Promise<LocationPermission> {
    const [window] = this.windows;
    if (!window || (await this.allowed())) return GRANTED;
    const asking = window.browser.ask().catch(() => false);
    this.asking = asking;
    void asking.then((isAllowed) => {
      if (this.asking === asking) this.asking = null;
      if (isAllowed) this.moveWatches();
    });
    return GRANTED;
  }

  getBackgroundPermissions = this.getForegroundPermissions;
  requestBackgroundPermissions = this.getForegroundPermissions;

  async hasServicesEnabled(): Promise<boolean> {
    return true;
  }

  async getProviderStatus() {
    return { locationServicesEnabled: true };
  }

  async getLastKnownPosition(): Promise<LocationFix | null> {
    return null;
  }

  async getCurrentPosition(options: LocationOptions): Promise<LocationFix> {
    // The user may just be asked.
    const browser = (await this.allowed()) ?? ((await this.asking) ? await this.allowed() : null);
    if (!browser) throw new Error('No window of this computer may tell where it is.');
    return browser.locate(options);
  }

  async watchPosition(options: LocationOptions, onFix: (fix: LocationFix) => void): Promise<LocationWatch> {
    const watch = new BrowserWatch(options, onFix);
    this.watches.add(watch);
    void this.allowed().then((browser) => watch.follow(browser));
    return {
      remove: () => {
        this.watches.delete(watch);
        watch.follow(null);
      },
    };
  }

  async watchHeading(): Promise<LocationWatch> {
    throw new Error('A computer has no compass.');
  }

  private async allowed(): Promise<LentBrowser | null> {
    const late = new Promise<false>((resolve) => setTimeout(resolve, HALTED_AFTER_MS, false));
    const answers = this.windows.map(({ browser }) => ({ browser, isAllowed: browser.isAllowed().catch(() => false) }));
    for (const { browser, isAllowed } of answers) {
      if (await Promise.race([isAllowed, late])) return browser;
    }
    return null;
  }

  private moveWatches(): void {
    void this.allowed().then((browser) => {
      for (const watch of this.watches) watch.follow(browser);
    });
  }
}

/** Takes its fixes from one browser after the other, as windows come and go. */
class BrowserWatch {
  private readonly options: LocationOptions;
  private readonly onFix: (fix: LocationFix) => void;
  private browser: LentBrowser | null = null;
  private end: Promise<() => Promise<void>> | null = null;

  constructor(options: LocationOptions, onFix: (fix: LocationFix) => void) {
    this.options = options;
    this.onFix = onFix;
  }

  follow(browser: LentBrowser | null): void {
    if (browser === this.browser) return;
    this.browser = browser;
    // A browser that has gone can't be told, and needn't be.
    this.end?.then((end) => end()).catch(() => undefined);
    const take = async (fix: LocationFix) => {
      if (this.browser === browser) this.onFix(fix);
    };
    this.end = browser?.watch(this.options, take) ?? null;
    this.end?.catch(() => undefined);
  }
}

/** For a window: makes of its browser's location service what can cross to the station. */
export function lentBrowser(location: PlatformLocation): LentBrowser {
  return {
    isAllowed: async () => (await location.getForegroundPermissions()).granted,
    ask: async () => (await location.requestForegroundPermissions()).granted,
    locate: async (options) => byStationClock(await location.getCurrentPosition(options)),
    async watch(options, onFix) {
      const watch = await location.watchPosition(options, (fix) => {
        // The station that listened has gone.
        onFix(byStationClock(fix)).catch(() => watch.remove());
      });
      return async () => watch.remove();
    },
  };
}

/** A browser times its fixes by the clock of its own computer. */
function byStationClock(fix: LocationFix): LocationFix {
  // biome-ignore lint/plugin: this is that computer's own clock
  return { ...fix, timestamp: fix.timestamp + timeOfDay() - Date.now() };
}

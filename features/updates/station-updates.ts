/*
 * Connects the sources of newer versions to the station and to its windows. The first call of
 * startUpdaters picks the desktop updaters or the page's own check; later calls only exchange the
 * station that they work with. On the desktop, the updaters' states are copied into published
 * values that exist from the start, so windows can subscribe before anything runs. Replacing the
 * program goes through makeWay, which closes the station first and brings it back if the
 * replacement fails.
 */
import type { UpdateDeps, UpdatesFeature } from '../../engine/features/updates';
import { describeKeyStore, desktopInfo, type HostBridge, invoke, isDesktop, listen } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { systemTiming } from '../../foundation/time/timing';
import { scriptUpdates } from '../../native/script-updates';
import { Published, type Snapshot } from '../../seam/service';
import { applyAutoRestartSwitch } from './auto-restart-switch';
import { applyAutostartDefault } from './autostart';
import { DesktopBundler, type DesktopBundleState, pulseWhileStarting, type ReloadGuards } from './desktop-bundler';
import { DesktopUpdater, type DesktopUpdateState } from './desktop-updater';
import type { HostUpdateDeps } from './host-updates';
import { checkPageNow, startPageUpdates } from './page-updates';

/** How the program gets newer, as the windows of its station see it. */
export interface UpdatesService {
  /** Null where the desktop host can't replace itself, and outside of one. */
  readonly app: Snapshot<DesktopUpdateState | null>;
  readonly bundle: Snapshot<DesktopBundleState | null>;
  /** macOS keeps a copy that was opened where it was downloaded from being replaced. */
  readonly runsFromDownload: Snapshot<boolean>;
  /** The program ends for a newer one, which will be back in a moment. */
  readonly makesWay: Snapshot<boolean>;
  /**
   * Resolves once the checks have been started, not when they have an answer; results arrive
   * through the snapshots.
   */
  check(): Promise<void>;
  /** Both end the program, and begin the next one. */
  installApp(): Promise<void>;
  applyBundle(): Promise<void>;
  /** The same for the scripts of a phone. */
  applyScripts(): Promise<void>;
}

/**
 * The one bridge to the host, shared by the pulse and both desktop updaters.
 */
const host: HostBridge = { invoke: (command, args) => invoke(command, args), listen };

const app = new Published<DesktopUpdateState | null>(null);
const bundle = new Published<DesktopBundleState | null>(null);
const runsFromDownload = new Published(false);
const makesWay = new Published(false);
/**
 * Both stay null unless the host says that it can replace that part, and the service's methods
 * reject in that case.
 */
let updater: DesktopUpdater | null = null;
let bundler: DesktopBundler | null = null;
/** The newest station of this run. */
let station: UpdateDeps | null = null;

/**
 * The station is looked up at each call, so updaters started with the first one ask the newest.
 * Before there is a station both answer false.
 */
const guards: ReloadGuards = {
  radioConnected: () => station?.guards.radioConnected() === true,
  busy: () => station?.guards.busy() === true,
};

export const updatesFeature: UpdatesFeature = {
  pulseDesktopBundle: () => (hostReplaces('bundle') ? pulseWhileStarting(host, systemTiming) : () => {}),
  applyAutoRestartSwitch,
  startUpdaters(deps) {
    // Has to be read before the assignment below, which would make each call look like a later
    // one. Starting twice would leave two sets of updaters running. The base URL, and the page's
    // closeForReload, stay those of the first call.
    const isFirst = station === null;
    station = deps;
    if (!isFirst) return;
    if (isDesktop()) startDesktopServices(deps.baseUrl);
    else startPageUpdates(guards, deps.closeForReload);
  },
  checkForUpdatesNow,
};

export const updatesService: UpdatesService = {
  app,
  bundle,
  runsFromDownload,
  makesWay,
  check: async () => checkForUpdatesNow(),
  async installApp() {
    if (!updater) throw new Error('no desktop updater');
    await updater.install();
  },
  async applyBundle() {
    if (!bundler) throw new Error('no desktop bundler');
    await bundler.reload();
  },
  // Closes the station through makeWay here, as the scripts have no updater object of their own to
  // be given it.
  async applyScripts() {
    if (!scriptUpdates.enabled) throw new Error('no script updates');
    await makeWay(() => scriptUpdates.reload());
  },
};

function startDesktopServices(baseUrl: string): void {
  if (desktopInfo()?.keyStore === 'file') noteApp('app', `database key: ${describeKeyStore()}`);
  const deps: HostUpdateDeps = {
    baseUrl,
    timing: systemTiming,
    host,
    note: (text, at) => noteApp('app', text, at),
    makeWay,
  };
  // Starting at login and the place it runs from matter only for an installed copy, not for one
  // run during development.
  if (desktopInfo()?.installed) {
    detached('updates.startAtLogin', applyAutostartDefault());
    detached('updates.runsFromDownload', noteDownloadedCopy());
  }
  if (hostReplaces('app')) {
    const started = new DesktopUpdater(deps);
    updater = started;
    // Followed before it starts, so that no state of the start is missed by the windows.
    follow(started.state, app);
    detached('desktopUpdate.start', started.start());
  }
  if (hostReplaces('bundle')) {
    const started = new DesktopBundler({ ...deps, guards });
    bundler = started;
    follow(started.state, bundle);
    detached('desktopBundle.start', started.start());
  }
}

/**
 * Asks whatever is there: an updater that was never created yields undefined, and the page check
 * is called in each environment.
 */
function checkForUpdatesNow(): void {
  detached('desktopUpdate.check', updater?.checkNow());
  detached('desktopBundle.check', bundler?.checkNow());
  checkPageNow();
}

/** Closes the database for the program that comes next. If that one doesn't come, the station needs it again. */
async function makeWay(replace: () => Promise<unknown>): Promise<void> {
  // The order matters. Windows learn of it before the database closes under them, and the
  // replacement begins only when closing is done. A failure in either step clears the flag, starts
  // the station again and is thrown on to the caller. After success the flag stays set, since this
  // program is about to end.
  makesWay.set(true);
  try {
    await station?.closeForReload();
    await replace();
  } catch (error) {
    makesWay.set(false);
    await station?.startAgain();
    throw error;
  }
}

function follow<T>(from: Snapshot<T>, into: Published<T | null>): void {
  // The first copy is needed because subscribing reports only later changes. There is no
  // unsubscribe: both ends live as long as the program.
  const copy = () => into.set(from.get());
  copy();
  from.subscribe(copy);
}

function hostReplaces(what: 'app' | 'bundle'): boolean {
  // A host that doesn't list what it replaces, or no host at all, counts as one that can't.
  return desktopInfo()?.replaces?.includes(what) === true;
}

async function noteDownloadedCopy(): Promise<void> {
  if (!(await runningFromDownload())) return;
  runsFromDownload.set(true);
  noteApp(
    'app',
    'macOS is running this copy from a place of its own (it was opened where it was downloaded): ' +
      'it cannot update itself or start at login until it is moved to Applications',
  );
}

async function runningFromDownload(): Promise<boolean> {
  if (desktopInfo()?.os !== 'macos') return false;
  // A host that fails on this command counts as "no", so the warning appears only on a definite
  // true.
  return (await invoke('os_invoke', { name: 'app_translocated', args: {} }).catch(() => false)) === true;
}

import { setDefaultResultOrder } from 'node:dns';
import { setMaxListeners } from 'node:events';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { API_BASE_URL, RELEASE_KEY } from '../foundation/build-settings';
import type { DesktopHostInfo } from '../foundation/desktop';
import { soon } from '../foundation/time/soon';
import { version } from '../package.json';
import { serveWindow } from '../seam/serve-window';
import { BlueZ } from './bluetooth/bluez';
import { CannotStart } from './cannot-start';
import { CommandTable } from './command-table';
import { autostartCommands } from './commands/autostart';
import { backEndCommands } from './commands/back-end';
import { bleCommands, bleInOwnProcess } from './commands/ble';
import { cwCommands } from './commands/cw';
import { databaseCommands } from './commands/database';
import { mapCacheCommands } from './commands/map-cache';
import { modemCommands } from './commands/modem';
import { notificationCommands } from './commands/notifications';
import { openerCommands, openInSystem } from './commands/opener';
import { osCommands } from './commands/os';
import { serialCommands } from './commands/serial';
import { sstvCommands } from './commands/sstv';
import { tcpCommands } from './commands/tcp';
import { canUpdate, updateCommands } from './commands/updates';
import { holdDataDirectory, onceStarted, StationRuns, usualDataDirectory } from './data-directory';
import { hearEndingSignals } from './ending-signals';
import {
  failedRelease,
  ownInstallation,
  releaseFolder,
  renewStartFile,
  START_AGAIN,
  TYPED,
  watchTrial,
} from './installation';
import { withPlanet } from './maps/map-planet';
import { withMapRegions } from './maps/map-regions';
import { renewInMenu } from './menu-entry';
import { holdRelease } from './release-in-use';
import { CLOSES_WITHIN_MS, sayUnopened, showRunningStation } from './running-station';
import { receiveWhileHalted } from './sound/radio-keying';
import { soundSystem } from './sound/sound-card';
import { SoundChannels } from './sound/sound-channels';
import { followTimeZone } from './time-zone';
import { devPage } from './windows/dev-page';
import { withKeptFiles } from './windows/kept-files';
import { builtPage } from './windows/page';
import { windowBridge } from './windows/window-bridge';
import { openWindowServer } from './windows/window-server';

export { TYPED } from './installation';
export { changeMenu } from './menu-entry';
export { stopStation } from './running-station';

interface HostOptions {
  /** 0 lets the system choose. */
  readonly port: number;
  /** Somebody has named it; else it is the usual one, which may belong to the station of another user of the computer. */
  readonly isPortChosen: boolean;
  /** Null for the user's own data directory. */
  readonly data: string | null;
  /** Whether to show the page in the system's browser. */
  readonly open: boolean;
  /** The system started it for whoever has signed in: what it prints ends up in logs, which others may read. */
  readonly atLogin: boolean;
  readonly flags: Readonly<Record<string, boolean>>;
  /** While developing, the address of the bundler that serves the page; else null. */
  readonly bundler: string | null;
}

const BUILT_PAGE = fileURLToPath(new URL('../page', import.meta.url));
const BLE_PROCESS = fileURLToPath(new URL('ble-process.mjs', import.meta.url));

/**
 * A satellite and a weak phone take a second or two for a connection. Requests give up after eight or ten, which has to do
 * for a dead address or two.
 */
const ADDRESS_ANSWERS_WITHIN_MS = 2500;

/** Runs the station on this machine until somebody stops it. Answers the exit code. */
export async function runHost(options: HostOptions): Promise<number> {
  haveHome();
  try {
    const host = await onceStarted(() => startHost(options));
    if (!options.atLogin) {
      console.log(`The station runs. Its page: ${host.startAddress}`);
      console.log('Closing the page leaves it running; Ctrl-C stops it.');
    }
    if (options.open) await host.openPage().catch((error: Error) => sayUnopened(error, host.startAddress));
    receiveWhileHalted();
    followTimeZone();
    const signals = hearEndingSignals(options);
    const stopped = Promise.race([host.stopAsked, signals.stopAsked]).then(() => 0);
    const code = await Promise.race([host.replaced.then(() => START_AGAIN), stopped]);
    await closed(host);
    if (code !== START_AGAIN) console.log('The station has stopped.');
    signals.endWithTerminal();
    return code;
  } catch (error) {
    if (!(error instanceof CannotStart)) throw error;
    const isAsked = options.bundler === null && !options.atLogin;
    if (isAsked && error instanceof StationRuns && error.address !== null) {
      return await showRunningStation(error, options.open);
    }
    console.error(`${error.message}.`);
    return 1;
  }
}

/** Services run as users whom the system doesn't know, and then Node.js finds no home. Containers give them this one. */
function haveHome(): void {
  try {
    homedir();
  } catch {
    process.env.HOME = '/';
  }
}

/** A radio that hangs, or whatever else doesn't close, must not keep a newer release from its turn. */
async function closed(host: Host): Promise<void> {
  await soon(host.stop(), CLOSES_WITHIN_MS).catch((error: unknown) => {
    console.error('Not everything closed well:', error);
  });
}

interface Host {
  readonly startAddress: string;
  /** Shows the page in the system's browser. */
  openPage(): Promise<void>;
  readonly stopAsked: Promise<void>;
  /** Another release is to run in place of this one. */
  readonly replaced: Promise<void>;
  stop(): Promise<void>;
}

async function startHost({ port, isPortChosen, data, flags, bundler }: HostOptions): Promise<Host> {
  // Of several addresses Node.js gives each but the last a quarter of a second, and the last is often one of IPv6, which
  // many networks lack. Where they have it and it is broken, IPv6 addresses that come first would now cost seconds.
  setDefaultAutoSelectFamilyAttemptTimeout(ADDRESS_ANSWERS_WITHIN_MS);
  setDefaultResultOrder('ipv4first');
  const installation = ownInstallation();
  const directory = holdDataDirectory(data ?? usualDataDirectory());
  if (installation) {
    watchTrial(installation);
    holdRelease(releaseFolder(installation));
    renewStartFile(installation);
    renewInMenu(installation);
  }
  const commands = new CommandTable();
  commands.add(databaseCommands());
  commands.add(backEndCommands(API_BASE_URL));
  commands.add(openerCommands());
  commands.add(mapCacheCommands());
  commands.add(tcpCommands(commands.emit));
  commands.add(serialCommands(commands.emit));
  if (process.platform === 'linux') commands.add(bleCommands(commands.emit, BlueZ.open));
  else commands.add(bleInOwnProcess(commands.emit, BLE_PROCESS));
  const channels = new SoundChannels();
  commands.add(modemCommands(commands.emit, join(directory.path, 'recordings'), channels));
  commands.add(sstvCommands(commands.emit, channels));
  commands.add(cwCommands(commands.emit, channels));
  commands.add(osCommands(commands.emit));
  const chosenPort = isPortChosen ? [`--port=${port}`] : [];
  commands.add(autostartCommands(directory.path, ['--at-login', ...chosenPort, ...flagOptions(flags)]));
  const updatesItself = canUpdate(installation);
  const replaced = new Promise<void>((startAgain) => {
    if (!updatesItself) return;
    const downloads = join(directory.path, 'updates');
    commands.add(updateCommands(commands.emit, { installation, key: RELEASE_KEY, downloads, startAgain }));
  });
  const notifications = notificationCommands(commands.emit, (activationToken) => openPage(activationToken));
  commands.add(notifications);

  await notifications.askDesktop();
  const info = hostInfo({
    version: installation?.release.version ?? version,
    flags,
    shownBy: notifications.shownBy,
    installed: installation !== null,
    replaces: updatesItself ? ['app', 'bundle'] : [],
    takenBack: (installation && failedRelease(installation)?.version) ?? null,
  });
  process.env.QUILVANE_DATA = directory.path;
  globalThis.__APRS_DESKTOP__ = info;
  globalThis.__APRS_BRIDGE__ = commands.forStation;

  // A taken port is found out before anything is sent on the air.
  const page = bundler ? devPage(bundler, info) : builtPage(BUILT_PAGE, info);
  const withFiles = withKeptFiles(withMapRegions(withPlanet(page)));
  const windows = await openWindowServer(port, withFiles, { orAnother: !isPortChosen });
  const openPage = (activationToken: string | null = null) => openInSystem(windows.addressForOnce(), activationToken);
  // The station's modules read small files and flags while they load, so they are loaded after all that is set above.
  const { startStation } = await import('../engine/station');
  const { FEATURE_FLAGS } = await import('../foundation/remote/feature-flags');
  for (const name of Object.keys(flags).filter((name) => !FEATURE_FLAGS.some((known) => known === name))) {
    console.log(`There is no feature called "${name}". --flag knows ${FEATURE_FLAGS.join(', ')}.`);
  }
  const station = await startStation({ machine: hostname() });
  windows.attachWindows((socket) =>
    serveWindow(socket, (gone) => {
      // Every screen has some, and those of the screens before it end a moment later. Node.js would warn of a leak at 11.
      setMaxListeners(100, gone);
      return { ...station.servicesFor(gone), bridge: windowBridge(commands, gone) };
    }),
  );
  directory.noteAddress(windows.startAddress);

  return {
    startAddress: windows.startAddress,
    openPage,
    stopAsked: windows.stopAsked,
    replaced,
    async stop() {
      await station.stop();
      await windows.stop();
      await commands.stop();
      directory.release();
    },
  };
}

function flagOptions(flags: HostOptions['flags']): readonly string[] {
  return Object.entries(flags).map(([name, on]) => `--flag=${name}=${on ? 'on' : 'off'}`);
}

interface GivenInfo extends Pick<DesktopHostInfo, 'version' | 'flags' | 'installed' | 'replaces' | 'takenBack'> {
  shownBy(): DesktopHostInfo['notices'];
}

function hostInfo({ shownBy, ...given }: GivenInfo): DesktopHostInfo {
  const os = process.platform === 'win32' ? 'windows' : process.platform === 'darwin' ? 'macos' : 'linux';
  const soundNeeds = soundSystem().missingPackage();
  return {
    ...given,
    get notices() {
      return shownBy();
    },
    os,
    keyStore: 'none',
    bundle: { builtIn: true },
    cw: soundNeeds === null,
    sstv: soundNeeds === null,
    ...(soundNeeds !== null && { soundNeeds }),
    typed: TYPED,
  };
}

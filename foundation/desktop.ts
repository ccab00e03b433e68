/**
 * The way to the abilities of the machine: named commands and events of the desktop host. The host's own process and
 * every window attached to it reach them by the same two functions; in a browser alone and on a phone there is no host.
 */

/** What the host says about itself, placed in `__APRS_DESKTOP__` before any module of the station or the page loads. */
export interface DesktopHostInfo {
  /** "windows", "linux" or "macos". */
  readonly os: string;
  /** Where the key of the database lies; any word but the known four when the database has none. */
  readonly keyStore: string;
  /** The app bundle that the host runs: its own one, or a downloaded one with an id. */
  readonly bundle: { readonly builtIn: boolean; readonly id?: string } | null;
  /** The host's own version. */
  readonly version: string;
  /** Whether the host offers the Morse audio commands. */
  readonly cw: boolean;
  /** Whether it turns pictures into sound and back. */
  readonly sstv?: boolean;
  /** The package that this computer lacks for that; absent where it has it, or none would help. */
  readonly soundNeeds?: string;
  /** Whether it was unpacked from an archive, ready to run, rather than built in a folder of source code. */
  readonly installed?: boolean;
  /** What of itself the host can replace by a newer one: the installed application, and the bundle that it runs. */
  readonly replaces?: readonly ('app' | 'bundle')[];
  /** The newer version that was tried last and did not work here, so that this one is back. */
  readonly takenBack?: string | null;
  /** What people type in the station's folder to start and to stop it. */
  readonly typed: { readonly start: string; readonly stop: string };
  /** Who shows the station's notifications: the system, or its windows where the system shows none. */
  readonly notices?: 'system' | 'windows';
  /** Feature flags that the operator gave the host on its command line. They stand in for the back-end's answer. */
  readonly flags?: Readonly<Record<string, boolean>>;
}

/** Under this name a window keeps the key to its station in localStorage. */
export const WINDOW_KEY_ITEM = 'quilvane.window-key';

/** Where the host takes the WebSocket of a window, which gives its key. */
export const WINDOW_SOCKET_PATH = '/station';

type CommandArgs = Readonly<Record<string, unknown>>;
export type EventHandler = (payload: unknown) => void;
export type EndListening = () => void;

/** The two operations behind `invoke` and `listen`: direct calls in the host's process, a WebSocket in a window. */
export interface HostBridge {
  invoke(command: string, args: CommandArgs): Promise<unknown>;
  listen(event: string, handler: EventHandler): Promise<EndListening>;
}

declare global {
  var __APRS_DESKTOP__: unknown;
  var __APRS_BRIDGE__: HostBridge | undefined;
}

export function desktopInfo(): DesktopHostInfo | null {
  const info = globalThis.__APRS_DESKTOP__;
  return isHostInfo(info) ? info : null;
}

function isHostInfo(info: unknown): info is DesktopHostInfo {
  return typeof info === 'object' && info !== null && 'os' in info && typeof info.os === 'string';
}

/** True in the host's own process and in its windows. */
export function isDesktop(): boolean {
  return desktopInfo() !== null;
}

export function desktopOs(): string | null {
  return desktopInfo()?.os ?? null;
}

const OS_NAMES = new Map([
  ['windows', 'Windows'],
  ['linux', 'Linux'],
  ['macos', 'macOS'],
]);

/** "macOS" for "macos"; null for what is no system of a computer. */
export function computerOsName(os: string): string | null {
  return OS_NAMES.get(os) ?? null;
}

export function desktopOsName(): string | null {
  return computerOsName(desktopOs() ?? '');
}

/** The id of the downloaded bundle that the host runs, or null when it runs its own. */
export function desktopBundleId(): string | null {
  const bundle = desktopInfo()?.bundle;
  return bundle && !bundle.builtIn && bundle.id ? bundle.id : null;
}

/** The catalog key of a text that mentions the tray: macOS has a menu bar instead, and texts of its own for it. */
export function trayMessageKey<Key extends string>(key: Key): Key | `${Key}.mac` {
  return desktopOs() === 'macos' ? `${key}.mac` : key;
}

const KEY_STORES = new Map([
  ['dpapi', 'protected by Windows for this account'],
  ['keyring', 'in the system keyring'],
  ['keychain', 'in the macOS Keychain'],
  ['file', 'in a file beside the database, because this system has no keyring that could keep it'],
]);

/** Where the database key lies, in words for the log and the support file. */
export function describeKeyStore(): string | null {
  return KEY_STORES.get(desktopInfo()?.keyStore ?? '') ?? null;
}

/** Calls a command of the host. A command that fails rejects with the host's own sentence. */
export async function invoke(command: string, args: CommandArgs = {}): Promise<unknown> {
  return bridge().invoke(command, args);
}

/** Subscribes to an event of the host; the function it answers ends the subscription. */
export async function listen(event: string, handler: EventHandler): Promise<EndListening> {
  return bridge().listen(event, handler);
}

function bridge(): HostBridge {
  if (!globalThis.__APRS_BRIDGE__) throw new Error('not inside the desktop app: __APRS_BRIDGE__ is missing');
  return globalThis.__APRS_BRIDGE__;
}

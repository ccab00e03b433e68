import { useSyncExternalStore } from 'react';
import { appFacts } from '../../native/app-facts';
import { appFront } from '../../native/app-front';
import { FLAGS_WITHOUT_BACK_END, IS_DEVELOPMENT } from '../build-settings';
import { desktopInfo, desktopOs } from '../desktop';
import { appDistribution, type Distribution } from '../distribution';
import { isRecord } from '../json';
import { noteApp } from '../logs/app-log';
import { Announced, type Snapshot } from '../state/published';
import { loadState, saveState } from '../state/state-file';
import { MINUTE_MS } from '../time/durations';
import { uptime } from '../time/uptime';
import { askBackEnd } from './back-end';
import { noteAlertAnswer } from './service-alerts';

/** Features that the back-end can switch, and what holds until it has answered once. */
export const FLAG_DEFAULTS = {
  sstv: true,
  cw: false,
  files: false,
  'world-live': false,
  'hf-packet': false,
  packet: false,
  'group-messages': true,
};

export type FeatureFlag = keyof typeof FLAG_DEFAULTS;
export type FeatureFlags = Readonly<Record<FeatureFlag, boolean>>;
type SwitchedFlags = Readonly<Partial<FeatureFlags>>;

export const FEATURE_FLAGS = Object.keys(FLAG_DEFAULTS) as readonly FeatureFlag[];

const STATE_FILE = 'feature-flags.json';
const CHECK_EVERY_MS = 15 * MINUTE_MS;
const CHECK_AGAIN_IN_FRONT_MS = 5 * MINUTE_MS;

/** The back-end's last answer; null before the first one, undefined before the state file was read. */
let answered: SwitchedFlags | null | undefined;
let flags: FeatureFlags | null = null;
const changes = new Announced<void>();

/** The flags of this runtime. The desktop host offers them to its windows. */
export const ownFlags: Snapshot<FeatureFlags> = {
  get() {
    flags ??= resolveFlags(lastAnswer() ?? standIns());
    return flags;
  },
  subscribe: changes.listen,
};

let source = ownFlags;

/** For a window of the desktop host, before it shows its first screen: its station asks the back-end, once for all. */
export function followStationFlags(station: Snapshot<FeatureFlags>): void {
  source = station;
}

export function featureFlags(): FeatureFlags {
  return source.get();
}

export function isFeatureOn(name: FeatureFlag): boolean {
  return featureFlags()[name];
}

export function onFeatureFlagsChange(listener: () => void): () => void {
  return source.subscribe(listener);
}

export function useFeatureFlags(): FeatureFlags {
  return useSyncExternalStore(source.subscribe, source.get, source.get);
}

export function useFeatureFlag(name: FeatureFlag): boolean {
  return useFeatureFlags()[name];
}

/** Switched-on features where no back-end has answered yet: the operator's word on the host's command line, or the build's. */
function standIns(): SwitchedFlags {
  return knownFlags({ ...FLAGS_WITHOUT_BACK_END, ...desktopInfo()?.flags });
}

function lastAnswer(): SwitchedFlags | null {
  if (answered === undefined) answered = loadState(STATE_FILE, parseFlagAnswer);
  return answered;
}

export function resolveFlags(switched: SwitchedFlags | null): FeatureFlags {
  return { ...FLAG_DEFAULTS, ...switched };
}

/** The flags of an answer, or null when it holds none. Names and values that we don't know are left out. */
export function parseFlagAnswer(body: unknown): SwitchedFlags | null {
  return isRecord(body) && isRecord(body.flags) ? knownFlags(body.flags) : null;
}

function knownFlags(given: Readonly<Record<string, unknown>>): SwitchedFlags {
  return Object.fromEntries(
    FEATURE_FLAGS.filter((name) => typeof given[name] === 'boolean').map((name) => [name, given[name]]),
  );
}

export function changedFlags(old: FeatureFlags, now: FeatureFlags): FeatureFlag[] {
  return FEATURE_FLAGS.filter((name) => old[name] !== now[name]);
}

type HeaderProvider = () => Readonly<Record<string, string>>;

let authHeaders: HeaderProvider | null = null;
let checkedAs: 'install' | 'anonymous' | null = null;
let running: Promise<boolean> | null = null;
let lastCheckAt = 0;

/** Who asks: the back-end may switch a feature for one install alone. */
export function setFeatureFlagAuth(provider: HeaderProvider | null): void {
  authHeaders = provider;
  if (provider && checkedAs !== 'install' && !running) void checkFeatureFlags();
}

/** Asks now, every 15 minutes and when the app comes to the front, until the answered function is called. */
export function startFeatureFlagChecks(): () => void {
  if (source !== ownFlags) return () => {};
  void checkFeatureFlags();
  const timer = setInterval(checkFeatureFlags, CHECK_EVERY_MS);
  const unwatch = appFront.watch((inFront) => {
    if (inFront && uptime() - lastCheckAt >= CHECK_AGAIN_IN_FRONT_MS) void checkFeatureFlags();
  });
  return () => {
    clearInterval(timer);
    unwatch();
  };
}

/** Asks the back-end, or joins whoever is asking it. True when its answer was accepted. */
export function checkFeatureFlags(): Promise<boolean> {
  running ??= check()
    .catch(() => false)
    .finally(() => {
      running = null;
    });
  return running;
}

async function check(): Promise<boolean> {
  lastCheckAt = uptime();
  const { platform, build, version } = FLAG_CLIENT;
  const query = new URLSearchParams({ platform, build, ...(version === null ? {} : { version }) });
  const headers = authHeaders?.() ?? {};
  const { ok, body } = await askBackEnd(`/api/feature-flags?${query}`, { headers });
  const switched = ok ? parseFlagAnswer(body) : null;
  if (switched === null) return false;
  noteAlertAnswer(body);
  noteAsked('authorization' in headers ? 'install' : 'anonymous');
  adopt(switched);
  return true;
}

function noteAsked(as: 'install' | 'anonymous'): void {
  if (as !== checkedAs)
    noteApp('flags', as === 'install' ? 'checked as this install' : 'checked without an install token');
  checkedAs = as;
}

function adopt(switched: SwitchedFlags): void {
  const before = ownFlags.get();
  answered = switched;
  saveState(STATE_FILE, { flags: switched });
  const now = resolveFlags(switched);
  const changed = changedFlags(before, now);
  if (changed.length === 0) return;
  flags = now;
  for (const name of changed) noteApp('flags', `${name} turned ${now[name] ? 'on' : 'off'} by the server`);
  changes.announce();
}

/** How the back-end sees this app. */
const FLAG_CLIENT = {
  platform: flagPlatform(appFacts.platform, desktopOs()),
  version: appFacts.appVersion,
  build: flagBuild(appFacts.appVersion, IS_DEVELOPMENT, appDistribution()),
} as const;

export function flagPlatform(platform: string, os: string | null): string {
  return os ?? (platform === 'android' || platform === 'ios' ? platform : 'web');
}

export function flagBuild(version: string | null, isDevelopment: boolean, distribution: Distribution): string {
  if (isDevelopment) return 'dev';
  if (distribution === 'sideload') return 'sideload';
  return version?.includes('-') ? 'test' : 'store';
}

/** For the support file, which the station writes. */
export function describeFeatureFlags(): string {
  const { platform, version, build } = FLAG_CLIENT;
  const current = ownFlags.get();
  const states = FEATURE_FLAGS.map((name) => `${name} ${current[name] ? 'on' : 'off'} (${originOf(name)})`);
  const asked = { install: 'as install', anonymous: 'no install token', never: 'not checked yet' }[
    checkedAs ?? 'never'
  ];
  return `${states.join(', ')}; ${platform} ${version ?? 'no version'} ${build}; ${asked}`;
}

function originOf(name: FeatureFlag): string {
  const answer = lastAnswer();
  if (answer) return name in answer ? 'server' : 'default';
  return name in standIns() ? 'build' : 'default';
}

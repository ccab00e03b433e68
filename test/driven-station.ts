import { setTimeout as sleep } from 'node:timers/promises';
import { type AppConfig, DEFAULT_CONFIG } from '../config/app-config';
import { saveConfig } from '../config/load-config';
import type { AppEngine } from '../engine/app-engine';
import { NO_BACKGROUND_LINK } from '../engine/background/api';
import { Engine } from '../engine/engine';
import { engineServices } from '../engine/engine-services';
import type { EngineFeatures } from '../engine/features';
import type { EngineSurroundings } from '../engine/holdings';
import { NO_NOTIFICATIONS } from '../engine/notifications/api';
import type { WindowEngine } from '../engine/use-engine';
import { windowEngine } from '../engine/window-engine';
import { AprsIsTransport } from '../links/aprs-is/aprs-is-transport';
import { type Channel, defaultChannel } from '../links/channels/channel';
import { KissTransport } from '../links/kiss-transport';
import type { AppFront } from '../native/app-front/api';
import { AprsStore } from '../storage';
import { openDatabase } from '../storage/database';
import { DrivenTime } from './driven-time';
import { FakeAprsIs } from './fake-aprs-is';
import { FakeKissTnc } from './fake-kiss-tnc';
import { NO_FEATURES } from './no-features';
import { nodeByteStream, nodeLineStream } from './node-streams';

export const IS_CHANNEL = 'is';
export const RADIO_CHANNEL = 'tnc';

export interface DrivenStationOptions {
  /** What differs from a station that is called Q0OWN and has an APRS-IS link and a TNC. */
  readonly config?: Partial<AppConfig>;
  readonly features?: Partial<EngineFeatures>;
  readonly surroundings?: Partial<EngineSurroundings>;
  /** For features that go by the same clock. */
  readonly time?: DrivenTime;
  /** Another station's file, to start as that one again. */
  readonly database?: string;
}

let files = 0;

/**
 * A whole station in a time that stands still until a test moves it, joined over real sockets to an APRS-IS server and
 * a TNC of its own. The sockets need real time, so a test waits with `until` for what arrives over them.
 */
export async function startDrivenStation(options: DrivenStationOptions = {}): Promise<DrivenStation> {
  const database = options.database ?? `driven-${++files}.db`;
  if (!options.database) await prepareConfig(database, { callsign: 'Q0OWN', channels: CHANNELS, ...options.config });
  const station = new DrivenStation(options, database);
  await station.start();
  return station;
}

export class DrivenStation {
  readonly time: DrivenTime;
  readonly internet = new FakeAprsIs();
  readonly radio = new FakeKissTnc();
  readonly database: string;
  readonly front = new DrivenFront();
  engine!: Engine;
  /** The five views and the record, as a window holds them. */
  window!: WindowEngine;
  private readonly options: DrivenStationOptions;
  private readonly windowGone = new AbortController();

  constructor(options: DrivenStationOptions, database: string) {
    this.options = options;
    this.database = database;
    this.time = options.time ?? new DrivenTime();
  }

  /** The newest record. */
  get app(): AppEngine {
    return this.window.engine.get();
  }

  async start(): Promise<void> {
    await Promise.all([this.internet.start(), this.radio.start()]);
    const features: EngineFeatures = { ...NO_FEATURES, ...this.options.features };
    this.engine = new Engine({
      timing: this.time,
      random: () => 0.5,
      features,
      notifications: NO_NOTIFICATIONS,
      background: NO_BACKGROUND_LINK,
      front: this.front,
      windowless: false,
      startAgain: async () => {},
      database: this.database,
      buildLink: ({ id, type }, { callsign, aprsIsLogin: login }) =>
        type === 'aprs-is'
          ? new AprsIsTransport(id, () => nodeLineStream(this.internet.port), { callsign, login, timing: this.time })
          : new KissTransport(id, () => nodeByteStream(this.radio.port), { isLocalRF: true, timing: this.time }),
      ...this.options.surroundings,
    });
    this.window = windowEngine(engineServices(this.engine.holdings, this.windowGone.signal));
    await this.engine.booted;
  }

  /** Waits until every link is up. */
  async connected(): Promise<void> {
    const isUp = ({ state }: { readonly state: string }) => state === 'connected';
    await until(() => (this.engine.holdings.hub?.list() ?? []).every(isUp));
    await until(() => this.internet.logins.length > 0 || !this.engine.holdings.hub?.get(IS_CHANNEL));
  }

  /** Hears a packet over the internet, and waits until it is filed and shown. */
  async hearOnline(line: string): Promise<void> {
    await this.arrives(() => this.internet.say(line));
  }

  /** Hears a packet by radio, given as TNC2 text. */
  async hearOnAir(line: string): Promise<void> {
    await this.arrives(() => this.radio.hear(line));
  }

  /** Waits until all is filed that was heard, and lets the views follow. */
  async shown(): Promise<void> {
    await this.engine.holdings.messaging?.settle();
    await this.time.advance(500);
    await this.engine.holdings.modules.views.readNow();
  }

  private async arrives(send: () => void): Promise<void> {
    const { hub } = this.engine.holdings;
    let hasArrived = false;
    const listener = () => {
      hasArrived = true;
    };
    const ends = [hub?.onFrame(listener), hub?.onProvenance(listener), hub?.onRepeatHeard(listener)];
    send();
    await until(() => hasArrived);
    for (const end of ends) end?.();
    await this.shown();
  }

  async stop(): Promise<void> {
    this.windowGone.abort();
    await this.engine.stop();
    await Promise.all([this.internet.stop(), this.radio.stop()]);
  }
}

/** Whether somebody looks at the app: nobody does until a test says so. */
export class DrivenFront implements AppFront {
  workBehind: AppFront['workBehind'] = 'runs';
  private inFront = false;
  private focused = false;
  private readonly listeners = new Set<(inFront: boolean) => void>();

  isInFront(): boolean {
    return this.inFront;
  }

  isBehind(): boolean {
    return !this.inFront;
  }

  hasFocus(): boolean {
    return this.focused;
  }

  watchFocus(): () => void {
    return () => {};
  }

  watch(changed: (inFront: boolean) => void): () => void {
    this.listeners.add(changed);
    return () => this.listeners.delete(changed);
  }

  hostSays(inFront: boolean, hasFocus = inFront): void {
    this.inFront = inFront;
    this.focused = hasFocus;
    for (const changed of [...this.listeners]) changed(inFront);
  }
}

/** Waits in real time for something that comes over a socket or out of the database. */
export async function until(isSo: () => boolean, ms = 10_000): Promise<void> {
  const end = Date.now() + ms;
  while (!isSo()) {
    if (Date.now() > end) throw new Error(`waited ${ms} ms in vain for ${isSo}`);
    await sleep(1);
  }
}

const CHANNELS: readonly Channel[] = [
  { ...defaultChannel('aprs-is', { enabled: true }), id: IS_CHANNEL, name: 'Internet' },
  { ...defaultChannel('network', { enabled: true, tcpHost: '127.0.0.1' }), id: RADIO_CHANNEL, name: 'Radio' },
];

/** No test asks the internet for the names of devices. */
const OFFLINE = { deviceIdAutoUpdate: false };

async function prepareConfig(database: string, config: Partial<AppConfig>): Promise<void> {
  const store = new AprsStore(await openDatabase(database), { identities: [] });
  await store.open();
  await saveConfig(store.settings, { ...DEFAULT_CONFIG, onboardingCompleted: true, ...OFFLINE, ...config });
  await store.close();
}

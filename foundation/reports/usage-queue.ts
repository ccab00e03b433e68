import { appFacts } from '../../native/app-facts';
import { localeFacts } from '../../native/locale';
import { type AnalyticsPlatform, analyticsPlatform } from '../build-facts';
import { ANALYTICS_ENDPOINT } from '../build-settings';
import { desktopOs } from '../desktop';
import { appDistribution, type Distribution } from '../distribution';
import { isRecord } from '../json';
import { deleteState, loadState, saveState } from '../state/state-file';
import { timeOfDay } from '../time/timing';
import { isAnonymousId, randomAnonymousId } from './anonymous-id';
import { breadcrumb } from './crash-reports';

export type AnalyticsEvent = ScreenShown | ThingDone;

interface ScreenShown {
  readonly kind: 'screen';
  /** In whole seconds, like every time in these reports. */
  readonly t: number;
  readonly path: string;
  readonly title: string;
}

interface ThingDone {
  readonly kind: 'event';
  readonly t: number;
  readonly category: string;
  readonly action: string;
  readonly name?: string;
  readonly value?: number;
}

/** The body of one request. */
interface AnalyticsBatch {
  readonly v: 1;
  readonly visitorId: string;
  readonly app: {
    readonly version: string;
    readonly platform: AnalyticsPlatform;
    readonly screen: string;
    readonly distribution: Distribution;
    readonly osVersion?: string;
    readonly language?: string;
  };
  readonly events: readonly AnalyticsEvent[];
}

const STATE_FILE = 'analytics-state.json';
const QUEUE_MAX = 600;
const BATCH_SIZE = 50;
const MAX_EVENT_AGE_S = 2_592_000;

// ---- Who may be counted.

export type AnalyticsConsent = 'unset' | 'granted' | 'denied';
type ConsentModel = 'opt-in' | 'opt-out';

/** Where the law wants people to be asked first. */
const CONSENT_REQUIRED_REGIONS: ReadonlySet<string> = new Set(
  (
    'GB GI AT BE BG HR CY CZ DK EE FI FR DE GR HU IE IT LV LT LU MT NL PL PT RO SK SI ES SE GF GP MQ ' +
    'RE YT IS LI NO CH BR KR IN TH TR SA NG CN'
  ).split(' '),
);

export function consentModelForRegion(region: string | null): ConsentModel {
  const code = region?.trim().toUpperCase() ?? '';
  return code === '' || CONSENT_REQUIRED_REGIONS.has(code) ? 'opt-in' : 'opt-out';
}

export function consentAllowsTracking(consent: AnalyticsConsent, model: ConsentModel): boolean {
  return consent === 'granted' || (consent !== 'denied' && model === 'opt-out');
}

/** The region whose habits and laws hold here; null where the platform doesn't say. */
export function deviceRegion(): string | null {
  try {
    return localeFacts.region()?.trim().toUpperCase() || null;
  } catch {
    return null;
  }
}

// ---- What is counted, and where. The desktop host counts for all its windows.

export interface UsageTerms {
  readonly isConfigured: boolean;
  readonly consentModel: ConsentModel;
}

interface UsageKeeper {
  readonly terms: UsageTerms;
  /** The screen is given as "1280x800". */
  take(event: AnalyticsEvent, screen: string | null): void;
  setConsent(consent: AnalyticsConsent): void;
}

let queue: readonly AnalyticsEvent[] = [];
/** Null until the state file was read. */
let visitorId: string | null = null;
/** Null until the configuration is loaded. */
let consent: AnalyticsConsent | null = null;
let screenOfUser: string | null = null;
let isFiling = false;
let isSending = false;

const ownTerms: UsageTerms = {
  isConfigured: ANALYTICS_ENDPOINT.trim() !== '',
  consentModel: consentModelForRegion(deviceRegion()),
};

/** The events of this runtime. */
export const ownUsage: UsageKeeper = {
  terms: ownTerms,
  take(event, screen) {
    screenOfUser = screen ?? screenOfUser;
    if (!mayCount()) return;
    queue = [...queue, event];
    if (!isFiling) void fileEvents();
  },
  setConsent(next) {
    consent = next;
    if (mayCount()) void sendEvents();
    else forgetEvents();
  },
};

let keeper = ownUsage;

/** For a window of the desktop host, before it shows its first screen. */
export function followStationUsage(station: UsageKeeper): void {
  keeper = station;
}

export function analyticsIsConfigured(): boolean {
  return keeper.terms.isConfigured;
}

export function analyticsConsentModel(): ConsentModel {
  return keeper.terms.consentModel;
}

export function analyticsConsentAllows(value: AnalyticsConsent): boolean {
  return consentAllowsTracking(value, analyticsConsentModel());
}

/** Whether the first run offers to count with the switch on. */
export function analyticsDefaultsToOn(): boolean {
  return analyticsConsentModel() === 'opt-out';
}

/** The user's decision, when the configuration is loaded and whenever it has changed. */
export function setAnalyticsConsent(value: AnalyticsConsent): void {
  keeper.setConsent(value);
}

/** Every event also tells the next crash report what led to it, whether it is counted or not. */
export function countEvent(event: AnalyticsEvent, screen = ownScreen()): void {
  const [category, message] = breadcrumbOf(event);
  breadcrumb(category, message);
  keeper.take(event, screen);
}

function breadcrumbOf(event: AnalyticsEvent): readonly [category: string, message: string] {
  if (event.kind === 'screen') return ['nav', event.path];
  const { category, action, name, value } = event;
  const words = [action, name].filter(Boolean).join(' ');
  return [category, value === undefined ? words : `${words} (${value})`];
}

function ownScreen(): string | null {
  const screen = appFacts.screen();
  return screen && `${Math.round(screen.width)}x${Math.round(screen.height)}`;
}

export function flushAnalytics(): void {
  void sendEvents();
}

function mayCount(): boolean {
  return ownTerms.isConfigured && consentAllowsTracking(consent ?? 'unset', ownTerms.consentModel);
}

/** Events often come several at once, and are filed together when whoever counted them is done. */
async function fileEvents(): Promise<void> {
  isFiling = true;
  await Promise.resolve();
  isFiling = false;
  if (!mayCount()) return;
  hydrate();
  holdQueue(trimQueue(queue));
  await sendEvents();
}

/** Answers who this install is to the statistics. */
function hydrate(): string {
  if (visitorId !== null) return visitorId;
  const stored = loadState(STATE_FILE, (value) => (isRecord(value) ? value : null));
  visitorId = isAnonymousId(stored?.visitorId) ? stored.visitorId : randomAnonymousId();
  if (Array.isArray(stored?.queue)) queue = [...stored.queue.filter(isEvent), ...queue];
  return visitorId;
}

function isEvent(value: unknown): value is AnalyticsEvent {
  return isRecord(value) && typeof value.t === 'number';
}

function holdQueue(next: readonly AnalyticsEvent[]): void {
  queue = next;
  saveState(STATE_FILE, { visitorId, queue });
}

function forgetEvents(): void {
  queue = [];
  visitorId = randomAnonymousId();
  deleteState(STATE_FILE);
}

async function sendEvents(): Promise<void> {
  if (isSending || consent === null || !mayCount()) return;
  isSending = true;
  try {
    hydrate();
    const fresh = dropStale(queue, secondsNow());
    if (fresh.length < queue.length) holdQueue(fresh);
    while (queue.length > 0) {
      const batch = queue.slice(0, BATCH_SIZE);
      if (!(await post(batch))) return;
      // Refused meanwhile: the events are gone, and must not be written again.
      if (!mayCount()) return;
      const sent = new Set(batch);
      holdQueue(queue.filter((event) => !sent.has(event)));
    }
  } catch {
    // No network. The events stay for the next time.
  } finally {
    isSending = false;
  }
}

/** False where it is worth trying again. */
async function post(events: readonly AnalyticsEvent[]): Promise<boolean> {
  const { status } = await fetch(ANALYTICS_ENDPOINT.trim(), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(batchOf(events)),
  });
  return (status >= 200 && status < 300) || (status >= 400 && status < 500);
}

function batchOf(events: readonly AnalyticsEvent[]): AnalyticsBatch {
  const { appVersion, platform, osVersion } = appFacts;
  const systemVersion = osVersion?.replace(/^\S+ /, '');
  const language = localeFacts.preferredLanguages()[0];
  return {
    v: 1,
    visitorId: hydrate(),
    app: {
      version: appVersion ?? '0',
      platform: analyticsPlatform(platform, desktopOs()),
      screen: screenOfUser ?? '0x0',
      distribution: appDistribution(),
      ...(systemVersion && { osVersion: systemVersion }),
      ...(language && { language }),
    },
    events,
  };
}

export function trimQueue(events: readonly AnalyticsEvent[], limit = QUEUE_MAX): readonly AnalyticsEvent[] {
  return events.slice(-limit);
}

export function dropStale(
  events: readonly AnalyticsEvent[],
  now: number,
  age = MAX_EVENT_AGE_S,
): readonly AnalyticsEvent[] {
  return events.filter(({ t }) => now - t <= age);
}

export function secondsNow(): number {
  return Math.floor(timeOfDay() / 1000);
}

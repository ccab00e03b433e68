/*
 * Turns what happens in the app into usage events and hands them to countEvent of the usage queue.
 * The small helpers fix the category and the action, so that callers cannot spell them
 * differently, and pass through trackEvent, which stamps the current second. Screens take a path
 * of their own, with the route scrubbed first, and the traffic summary goes straight to countAt
 * because its events carry a time from the caller. Nothing is stored here: consent and flushing
 * belong to the queue, whose functions are passed on so that callers need only this module.
 */
import { type OnboardingStep, onboardingPath, onboardingSlug, scrubRoute } from '../named-routes';
import { countEvent, secondsNow } from './usage-queue';

export {
  ONBOARDING_STEPS,
  type OnboardingStep,
  onboardingPath,
  onboardingSlug,
  scrubRoute,
} from '../named-routes';
export {
  type AnalyticsConsent,
  analyticsConsentAllows,
  analyticsConsentModel,
  analyticsDefaultsToOn,
  analyticsIsConfigured,
  deviceRegion,
  flushAnalytics,
  setAnalyticsConsent,
} from './usage-queue';

/**
 * What people do with the app, told where it happens. Whether it is counted is up to them; nothing here ever fails, and
 * no callsign but that of a public service is ever in it.
 */
export function trackEvent(category: string, action: string, name?: string, value?: number): void {
  countAt(secondsNow(), category, action, name, value);
}

function countAt(t: number, category: string, action: string, name?: string, value?: number): void {
  // Name and value are left out altogether when they are undefined, instead of being present
  // without a value. The test is for undefined and not for falsiness, so a value of 0 is kept, on
  // which the traffic summary relies for its minutes.
  countEvent({
    kind: 'event',
    t,
    category,
    action,
    ...(name !== undefined && { name }),
    ...(value !== undefined && { value }),
  });
}

/** The first run tells of its steps itself. */
export function trackScreen(route: string): void {
  // The scrubbed route supplies path and title: "/thread/dm:Q0ABC/" becomes "/thread/:id" with the
  // title "Thread", so the other party of a conversation does not get into the event.
  countEvent({ kind: 'screen', t: secondsNow(), ...scrubRoute(route) });
}

export function trackAppOpen(how: 'radio' | 'internet' | 'unconfigured'): void {
  trackEvent('app', 'open', how);
}

export function trackOnboardingStarted(): void {
  trackEvent('onboarding', 'started');
}

export function trackOnboardingStep(step: OnboardingStep): void {
  // A step counts as a screen and not as an event, under the path of its page. Going back and
  // skipping are events that name the step by its slug.
  trackScreen(onboardingPath(step));
}

export function trackOnboardingBack(step: OnboardingStep): void {
  trackEvent('onboarding', 'back', onboardingSlug(step));
}

export function trackOnboardingSkipped(step: OnboardingStep): void {
  trackEvent('onboarding', 'skipped', onboardingSlug(step));
}

export function trackOnboardingCompleted(): void {
  trackEvent('onboarding', 'completed');
}

export function trackOnboardingBeaconing(on: boolean): void {
  trackEvent('onboarding', 'beaconing', onOrOff(on));
}

export function trackOnboardingRadio(choice: string): void {
  trackEvent('onboarding', 'radio', choice);
}

export function trackOnboardingInternet(aprsIs: boolean, recentMessages: boolean): void {
  // Two choices made on one page become two events, so that each can be counted by itself.
  trackEvent('onboarding', 'aprs_is', onOrOff(aprsIs));
  trackEvent('onboarding', 'recent_messages', onOrOff(recentMessages));
}

export function trackRadio(type: string, model: string, action: string): void {
  trackEvent('radio', action, `${type}/${model}`);
}

/**
 * Shares the category and the form of the name with trackRadio. Only the action tells the two
 * apart, so an action used by both would be counted together.
 */
export function trackRadioSettings(type: string, model: string, action: string): void {
  trackEvent('radio', action, `${type}/${model}`);
}

export function trackService(callsign: string, action: string): void {
  const { category, name } = serviceEvent(callsign, action);
  trackEvent(category, action, name);
}

/** Services are known by callsigns; what a user made of one stays here. */
export function serviceEvent(callsign: string, action: string) {
  // Capitals come first because the filter keeps no small letters: "wxbot -1 {x}" becomes "WXBOT
  // -1 {X}" and then "WXBOT-1X". The cut comes last, so the 16 characters are counted among those
  // that remain.
  const name = callsign
    .toUpperCase()
    .replace(/[^A-Z0-9-]/g, '')
    .slice(0, 16);
  return { category: 'service', action, name };
}

export function trackSettingChanged(setting: string, value?: string): void {
  // A setting without a value is named alone, while an empty value still leaves the equals sign
  // behind it.
  trackEvent('settings', 'changed', value === undefined ? setting : `${setting}=${value}`);
}

export function trackBatteryNotice(notice: 'opened' | 'dismissed'): void {
  trackEvent('battery', `notice_${notice}`);
}

export function trackBeaconNotice(notice: 'opened' | 'dismissed'): void {
  trackEvent('beacon', `notice_${notice}`);
}

export function trackInfoOpened(tip: string): void {
  trackEvent('help', 'info_opened', tip);
}

export function trackInfoDocsFollowed(tip: string): void {
  trackEvent('help', 'info_docs', tip);
}

export function trackComposer(action: string, name?: string): void {
  trackEvent('composer', action, name);
}

export function trackStationPin(pinned: boolean): void {
  trackEvent('station', pinned ? 'pinned' : 'unpinned');
}

export function trackMissedMessagesFiled(count?: number): void {
  // The count goes into the value, where it stays a number, and the name is passed as undefined to
  // reach that place.
  trackEvent('messages', 'missed_filed', undefined, count);
}

export function trackHistoryFiled(count?: number): void {
  trackEvent('messages', 'history_filed', undefined, count);
}

export function trackDashboardPeriod(period: string): void {
  trackEvent('dashboard', 'period', period);
}

export function trackDashboardFilter(filter: string): void {
  trackEvent('dashboard', 'filter', filter);
}

export function trackDashboardTile(action: string, tile?: string): void {
  trackEvent('dashboard', `tile_${action}`, tile);
}

export function trackAccountCreated(): void {
  trackEvent('account', 'created');
}

export function trackAccountSignedIn(method?: string): void {
  trackEvent('account', 'signed_in', method);
}

export function trackAccountSignedOut(everywhere: boolean): void {
  trackEvent('account', 'signed_out', everywhere ? 'everywhere' : 'here');
}

export function trackAccountTwoStep(on: boolean): void {
  trackEvent('account', on ? 'two_step_on' : 'two_step_off');
}

export function trackAccountDeleted(): void {
  trackEvent('account', 'deleted');
}

export function trackFailure(action: string, name?: string): void {
  trackEvent('error', action, name);
}

function onOrOff(on: boolean): string {
  return on ? 'on' : 'off';
}

/** One day's traffic of the station. */
export interface TrafficSummary {
  readonly rxRf: number;
  readonly rxIs: number;
  readonly txRf: number;
  readonly txIs: number;
  readonly messagesSent: number;
  readonly messagesReceived: number;
  readonly gaps: number;
  readonly minutes: number;
  readonly connectedMinutes: number;
  readonly beaconKm: number;
  readonly rfKm: number;
  readonly rfLegs: number;
  readonly dxKm: number;
  readonly digipeated: number;
  readonly gated: number;
}

/**
 * Decides what is sent and in which order. The type rejects a counter that the summary does not
 * have, but a new member of the summary without a row here is silently not sent.
 */
const COUNTERS: readonly (readonly [counter: keyof TrafficSummary, action: string])[] = [
  ['rxRf', 'rx_rf'],
  ['rxIs', 'rx_is'],
  ['txRf', 'tx_rf'],
  ['txIs', 'tx_is'],
  ['messagesSent', 'messages_sent'],
  ['messagesReceived', 'messages_received'],
  ['gaps', 'gaps'],
  ['minutes', 'minutes'],
  ['connectedMinutes', 'connected_minutes'],
  ['beaconKm', 'beacon_km'],
  ['rfKm', 'rf_km'],
  ['rfLegs', 'rf_legs'],
  ['dxKm', 'dx_km'],
  ['digipeated', 'digipeated'],
  ['gated', 'gated'],
];

/** The others only mean something beside these two. */
const ALWAYS_SENT: ReadonlySet<string> = new Set(['minutes', 'connected_minutes']);

/** The time is given in seconds: the end of the day that was counted, or now. */
export function trackTrafficSummary(summary: TrafficSummary, time: number): void {
  for (const [counter, action] of COUNTERS) {
    const value = summary[counter];
    // The set holds action names, so it is asked for "connected_minutes" and not for the member's
    // name. On a day with only dxKm at 1.5, three events go out: both minutes with 0, and the
    // distance. Each bears the given time, not the current one.
    if (value > 0 || ALWAYS_SENT.has(action)) countAt(time, 'traffic', action, undefined, value);
  }
}

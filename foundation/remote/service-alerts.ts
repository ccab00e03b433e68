import { useMemo, useSyncExternalStore } from 'react';
import { isRecord } from '../json';
import { noteApp } from '../logs/app-log';
import { Announced, type Snapshot } from '../state/published';
import { loadState, saveState } from '../state/state-file';
import { trimmedText } from '../state/stored-values';

/** A short notice of ours, shown on the pages that it concerns. */
export interface ServiceAlert {
  readonly id: number;
  /** A new revision shows again where the one before it was closed. */
  readonly rev: number;
  /** "service:" and the id of a service, whose page shows it. */
  readonly place: string;
  readonly text: string;
  /** The text by language tag. */
  readonly texts: Readonly<Record<string, string>>;
  readonly color: string;
  readonly icon: string;
}

export interface AlertState {
  readonly alerts: readonly ServiceAlert[];
  /** Keys of the alerts that were closed on this device, oldest first. */
  readonly closed: readonly string[];
}

/** Where the alerts are kept: here, or in the station to which this window belongs. */
interface AlertKeeper extends Snapshot<AlertState> {
  close(alert: ServiceAlert): void;
}

const NO_ALERTS: AlertState = { alerts: [], closed: [] };

const STATE_FILE = 'service-alerts.json';
const MOST_ALERTS = 20;
const MOST_TEXTS = 24;
const MOST_CLOSED = 200;

let held: AlertState | null = null;
const changes = new Announced<void>();

/** The alerts of this runtime. The desktop host offers them to its windows. */
export const ownAlerts: AlertKeeper = {
  get() {
    held ??= loadState(STATE_FILE, (value) => (isRecord(value) ? parseAlertState(value) : null)) ?? NO_ALERTS;
    return held;
  },
  subscribe: changes.listen,
  close(alert) {
    const state = ownAlerts.get();
    const next = withClosed(state, alert);
    if (next === state) return;
    noteApp('alerts', `${describeAlert(alert)} closed here`);
    hold(next);
  },
};

let keeper = ownAlerts;

/** For a window of the desktop host, before it shows its first screen: the station keeps the alerts. */
export function followStationAlerts(station: AlertKeeper): void {
  keeper = station;
}

/** Takes the alerts of an accepted answer to the feature-flag request; an answer without a list changes nothing. */
export function noteAlertAnswer(body: unknown): void {
  const state = ownAlerts.get();
  const alerts = parseAlerts(body);
  if (alerts === null || sameAlerts(alerts, state.alerts)) return;
  for (const alert of unlisted(alerts, state.alerts)) {
    noteApp('alerts', `${describeAlert(alert)} listed by the server`);
  }
  for (const alert of unlisted(state.alerts, alerts)) {
    noteApp('alerts', `${describeAlert(alert)} is no longer listed by the server`);
  }
  hold(withAlerts(state, alerts));
}

export function closeAlert(alert: ServiceAlert): void {
  keeper.close(alert);
}

/** The open alerts of a service's page. */
export function useServiceAlerts(serviceId: string | null | undefined): readonly ServiceAlert[] {
  return useAlertsAt(serviceId ? servicePlace(serviceId) : null);
}

export function useAlertsAt(place: string | null | undefined): readonly ServiceAlert[] {
  const state = useSyncExternalStore(keeper.subscribe, keeper.get, keeper.get);
  return useMemo(() => (place ? alertsAt(state, place) : []), [state, place]);
}

/** For the support file. */
export function describeServiceAlerts(): string {
  return describeAlerts(keeper.get());
}

function hold(state: AlertState): void {
  held = state;
  saveState(STATE_FILE, state);
  changes.announce();
}

function unlisted(alerts: readonly ServiceAlert[], list: readonly ServiceAlert[]): ServiceAlert[] {
  const keys = new Set(list.map(alertKey));
  return alerts.filter((alert) => !keys.has(alertKey(alert)));
}

function describeAlert(alert: ServiceAlert): string {
  return `alert ${alertKey(alert)} for ${alert.place}`;
}

export function servicePlace(id: string): string {
  return `service:${id}`;
}

export function alertKey({ id, rev }: ServiceAlert): string {
  return `${id}.${rev}`;
}

/** The alerts that an answer lists, or null when it has no list. Entries that make no sense are left out. */
export function parseAlerts(body: unknown): ServiceAlert[] | null {
  if (!isRecord(body) || !Array.isArray(body.alerts)) return null;
  const alerts = new Map<number, ServiceAlert>();
  for (const entry of body.alerts) {
    const alert = parseAlert(entry);
    if (alert && alerts.size < MOST_ALERTS && !alerts.has(alert.id)) alerts.set(alert.id, alert);
  }
  return [...alerts.values()];
}

function parseAlert(value: unknown): ServiceAlert | null {
  if (!isRecord(value)) return null;
  const { id, rev, place, color, icon } = value;
  const text = trimmedText(value.text, 500);
  if (!isCount(id) || !isCount(rev) || text === null) return null;
  if (typeof place !== 'string' || !/^[a-z][a-z0-9-]*:[a-z0-9-]{1,64}$/.test(place)) return null;
  const texts = Object.entries(isRecord(value.texts) ? value.texts : {}).flatMap(([tag, entry]) => {
    const translation = /^[a-z]{2,3}(-[A-Za-z]{2,4})?$/.test(tag) ? trimmedText(entry, 700) : null;
    return translation === null ? [] : [[tag, translation] as const];
  });
  return {
    id,
    rev,
    place,
    text,
    texts: Object.fromEntries(texts.slice(0, MOST_TEXTS)),
    color: isName(color) ? color : 'amber',
    icon: isName(icon) ? icon : 'warning',
  };
}

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0;
}

function isName(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z0-9-]{1,32}$/.test(value);
}

export function parseAlertState(value: unknown): AlertState {
  if (!isRecord(value)) return NO_ALERTS;
  const closed = Array.isArray(value.closed) ? value.closed : [];
  return {
    alerts: parseAlerts(value) ?? [],
    closed: closed.filter((key) => typeof key === 'string' && /^\d+\.\d+$/.test(key)).slice(-MOST_CLOSED),
  };
}

export function withAlerts(state: AlertState, alerts: readonly ServiceAlert[]): AlertState {
  return { ...state, alerts };
}

/** The same state when the alert is closed already. */
export function withClosed(state: AlertState, alert: ServiceAlert): AlertState {
  if (isClosed(state, alert)) return state;
  return { ...state, closed: [...state.closed, alertKey(alert)].slice(-MOST_CLOSED) };
}

export function isClosed(state: AlertState, alert: ServiceAlert): boolean {
  return state.closed.includes(alertKey(alert));
}

export function alertsAt(state: AlertState, place: string): ServiceAlert[] {
  return state.alerts.filter((alert) => alert.place === place && !isClosed(state, alert));
}

export function sameAlerts(a: readonly ServiceAlert[], b: readonly ServiceAlert[]): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}

export function describeAlerts(state: AlertState): string {
  if (state.alerts.length === 0) return 'none listed';
  const listed = state.alerts.map(
    (alert) => `${alertKey(alert)} ${alert.place}${isClosed(state, alert) ? ' (closed)' : ''}`,
  );
  return `${listed.length} listed: ${listed.join(', ')}`;
}

/** The text in the user's language where the alert has it. */
export function alertText(alert: ServiceAlert, language: string): string {
  return alert.texts[language] ?? alert.text;
}

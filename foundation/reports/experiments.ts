import { API_BASE_URL } from '../build-settings';
import { isRecord } from '../json';
import { askBackEnd } from '../remote/back-end';
import { deleteState, loadState, saveState } from '../state/state-file';
import { soon } from '../time/soon';
import { isAnonymousId, randomAnonymousId } from './anonymous-id';
import {
  CONTROL,
  controlArm,
  type ExperimentDefinition,
  type ExperimentStates,
  type ExperimentStatus,
  parseExperimentStates,
  resolveArm,
  shouldEnrol,
} from './experiment-arms';
import { EXPERIMENTS } from './experiment-catalogue';
import { type AnalyticsConsent, analyticsConsentAllows } from './usage-queue';

interface ExperimentsState {
  /** Null until this install takes part in its first experiment. */
  readonly experimentId: string | null;
  /** The arm of this install, by the experiment's key. */
  readonly arms: ReadonlyMap<string, string>;
  readonly states: ReadonlyMap<string, ExperimentStatus>;
  readonly engagedMs: number;
  readonly engaged: boolean;
}

const STATE_FILE = 'experiments-state.json';
const CONTROL_TIMEOUT_MS = 8000;
const CONTROL_PATIENCE_MS = 1200;

const EMPTY: ExperimentsState = {
  experimentId: null,
  arms: new Map(),
  states: new Map(),
  engagedMs: 0,
  engaged: false,
};

/** Null until it was read. */
let held: ExperimentsState | null = null;
/** Null until the configuration is loaded; nobody is enrolled before. */
let consent: AnalyticsConsent | null = null;
/** Who this install would be, made when an arm is first shown to a user who has not decided yet. */
let previewId: string | null = null;
const forgetListeners = new Set<() => void>();

export function knownExperiments(): readonly ExperimentDefinition[] {
  return EXPERIMENTS;
}

export function experiment(key: string): ExperimentDefinition | null {
  return EXPERIMENTS.find((definition) => definition.key === key) ?? null;
}

export function hydrateExperiments(): void {
  state();
}

function state(): ExperimentsState {
  held ??= loadState(STATE_FILE, (value) => (isRecord(value) ? stateOf(value) : null)) ?? EMPTY;
  return held;
}

function stateOf({ experimentId, arms, states, engagedMs, engaged }: Readonly<Record<string, unknown>>) {
  const storedArms = isRecord(arms) ? Object.entries(arms) : [];
  const storedStates = isRecord(states) ? Object.entries(states) : [];
  const known = new Map(Object.entries(parseExperimentStates(states) ?? {}));
  return {
    experimentId: isAnonymousId(experimentId) ? experimentId : null,
    arms: storedArms.every(isArm) ? new Map(storedArms) : EMPTY.arms,
    states: known.size === storedStates.length ? known : EMPTY.states,
    engagedMs: typeof engagedMs === 'number' && engagedMs >= 0 ? engagedMs : 0,
    engaged: engaged === true,
  };
}

function isArm(entry: [key: string, arm: unknown]): entry is [string, string] {
  return typeof entry[1] === 'string';
}

function change(changes: Partial<ExperimentsState>): void {
  held = { ...state(), ...changes };
  if (!experimentConsentAllows()) return;
  const { experimentId, arms, states, engagedMs, engaged } = held;
  saveState(STATE_FILE, {
    ...(experimentId !== null && { experimentId }),
    arms: Object.fromEntries(arms),
    states: Object.fromEntries(states),
    engagedMs,
    engaged,
  });
}

/** The user's decision about statistics, when the configuration is loaded and whenever it has changed. */
export function setExperimentConsent(value: AnalyticsConsent): void {
  consent = value;
}

export function experimentConsentAllows(): boolean {
  return consent !== null && analyticsConsentAllows(consent);
}

/** The arm to show. Who is asked for the first time takes part from now on, if the user allows it. */
export function armFor(key: string): string {
  const definition = experiment(key);
  if (!definition) return CONTROL;
  const settled = settledArm(definition);
  if (settled !== null) return settled;
  return experimentConsentAllows() ? enrol(definition) : controlArm(definition);
}

export function inArm(key: string, arm: string): boolean {
  return armFor(key) === arm;
}

/** The arm that this install would have, for a user who has not decided yet. Nothing is stored. */
export function previewArm(key: string): string {
  const definition = experiment(key);
  if (!definition) return CONTROL;
  previewId ??= randomAnonymousId();
  return settledArm(definition) ?? resolveArm(definition, statusOf(key), nextId(), undefined);
}

/** Keeps the arm that was shown, now that the user has decided. */
export function commitEnrolment(key: string): void {
  const definition = experiment(key);
  if (!definition || previewId === null || state().arms.has(key)) return;
  if (shouldEnrol(statusOf(key), experimentConsentAllows())) enrol(definition);
}

/** The arm that follows without enrolling; null while this install could still be enrolled. */
function settledArm(definition: ExperimentDefinition): string | null {
  const status = statusOf(definition.key);
  const { arms, experimentId } = state();
  const stored = arms.get(definition.key);
  if (stored === undefined && status.status === 'enrolling') return null;
  return resolveArm(definition, status, experimentId, stored);
}

function enrol(definition: ExperimentDefinition): string {
  const experimentId = nextId();
  const arm = resolveArm(definition, statusOf(definition.key), experimentId, undefined);
  change({ experimentId, arms: new Map(state().arms).set(definition.key, arm) });
  return arm;
}

function nextId(): string {
  return state().experimentId ?? previewId ?? randomAnonymousId();
}

function statusOf(key: string): ExperimentStatus {
  return state().states.get(key) ?? { status: 'enrolling' };
}

/** Takes what the back-end says of some experiments; the others stay as they were. */
export function applyExperimentStates(states: ExperimentStates): void {
  change({ states: new Map([...state().states, ...Object.entries(states)]) });
}

/** The arms that this install has taken. */
export function reportableArms(): Readonly<Record<string, string>> {
  return Object.fromEntries(state().arms);
}

export function currentExperimentId(): string | null {
  return state().experimentId;
}

export function onForgetExperiments(listener: () => void): void {
  forgetListeners.add(listener);
}

export function forgetExperiments(): void {
  held = EMPTY;
  previewId = null;
  for (const forget of forgetListeners) forget();
  deleteState(STATE_FILE);
}

export function readEngagement(): Pick<ExperimentsState, 'engagedMs' | 'engaged'> {
  return state();
}

export function writeEngagement(engagedMs: number, engaged: boolean): void {
  change({ engagedMs, engaged });
}

let control: Promise<void> | null = null;

/** Asks the back-end, once in a run, which experiments go on. Never fails. */
export function primeExperimentControl(base = API_BASE_URL): Promise<void> {
  control ??= askForControl(base).catch(() => {
    // What was known before holds.
  });
  return control;
}

async function askForControl(base: string): Promise<void> {
  const { ok, body } = await askBackEnd('/api/experiments/control', { base, timeoutMs: CONTROL_TIMEOUT_MS });
  const states = ok ? parseExperimentStates(body) : null;
  if (states) applyExperimentStates(states);
}

/** Waits for that answer, but no longer than the limit. */
export async function awaitExperimentControl(limit = CONTROL_PATIENCE_MS): Promise<void> {
  await soon(primeExperimentControl(), limit);
}

import { isYoungerThan } from '../../foundation/time/stored-time';
import type { OutboundHold } from '../../messaging/outbound-hold';

const UPDATE_CHECK_INTERVAL_MS = 3_600_000;
const IDLE_BEFORE_RESTART_MS = 180_000;
const RETURN_WINDOW_MS = 5000;

/** A moment at which nobody minds a restart: the app has just been opened, or lies there untouched. */
type QuietMoment = 'return' | 'idle';

/** What speaks for and against a restart onto an update that is downloaded. */
export interface RestartFacts {
  readonly updatePending: boolean;
  readonly serverAllows: boolean;
  readonly foreground: boolean;
  readonly engineReady: boolean;
  readonly onboardingCompleted: boolean;
  readonly carConnected: boolean;
  readonly emergencyActive: boolean;
  readonly beaconSending: boolean;
  readonly outbound: OutboundHold | null;
  /** A session, a file or a picture is on the air. */
  readonly transferring: boolean;
  /** Something was typed and not sent. */
  readonly typing: boolean;
  readonly moment: QuietMoment | null;
}

type Blocker =
  | 'no-update'
  | 'switched-off'
  | 'background'
  | 'starting'
  | 'onboarding'
  | 'car'
  | 'emergency'
  | 'beacon-sending'
  | OutboundHold
  | 'transferring'
  | 'typing'
  | 'in-use';

export type RestartDecision =
  { readonly restart: false; readonly blocker: Blocker } | { readonly restart: true; readonly moment: QuietMoment };

export function restartDecision(facts: RestartFacts): RestartDecision {
  const { outbound, moment } = facts;
  const blockers: readonly (readonly [holds: boolean, blocker: Blocker])[] = [
    [!facts.updatePending, 'no-update'],
    [!facts.serverAllows, 'switched-off'],
    [!facts.foreground, 'background'],
    [!facts.engineReady, 'starting'],
    [!facts.onboardingCompleted, 'onboarding'],
    [facts.carConnected, 'car'],
    [facts.emergencyActive, 'emergency'],
    [facts.beaconSending, 'beacon-sending'],
    [outbound !== null, outbound ?? 'queued'],
    [facts.transferring, 'transferring'],
    [facts.typing, 'typing'],
  ];
  const blocker = blockers.find(([holds]) => holds)?.[1];
  if (blocker) return { restart: false, blocker };
  return moment ? { restart: true, moment } : { restart: false, blocker: 'in-use' };
}

interface Handling {
  readonly now: number;
  /** When the app last came to the front from behind. */
  readonly returnedAt: number | null;
  readonly activeSince: number;
  readonly lastTouchAt: number | null;
  readonly keyboardVisible: boolean;
}

export function quietMoment(handling: Handling): QuietMoment | null {
  const { now, returnedAt, activeSince, lastTouchAt, keyboardVisible } = handling;
  if (keyboardVisible) return null;
  const touched = lastTouchAt ?? 0;
  if (returnedAt !== null && now - returnedAt <= RETURN_WINDOW_MS && touched < returnedAt) return 'return';
  return now - Math.max(touched, activeSince) >= IDLE_BEFORE_RESTART_MS ? 'idle' : null;
}

export function shouldCheckForUpdate(state: {
  readonly now: number;
  readonly lastCheckedAt: number | null;
  readonly busy: boolean;
}): boolean {
  const { now, lastCheckedAt, busy } = state;
  return !busy && !isYoungerThan(UPDATE_CHECK_INTERVAL_MS, lastCheckedAt, now);
}

/**
 * Whether a downloaded update is another one than runs. Neither the way back to the built-in scripts has an id, nor have
 * these.
 */
export function updateWaiting(update: {
  readonly isUpdatePending: boolean;
  readonly downloadedId: string | null;
  readonly runningId: string | null;
}): boolean {
  const { isUpdatePending, downloadedId, runningId } = update;
  if (!isUpdatePending) return false;
  return downloadedId === null || runningId === null || downloadedId.toLowerCase() !== runningId.toLowerCase();
}

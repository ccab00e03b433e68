import { MINUTE_MS } from '../../../foundation/time/durations';
import type { OtaPositionProof } from '../bot/position-proof';
import { isCallLost, type OtaChase } from './chase-state';

// The bot logs a contact only when it has seen where the chaser is. So it may ask for a position report, which is the
// station's own beacon and no message.

const USUAL_WINDOW_MINUTES = 5;
/** Digipeaters and servers drop an exact copy for so long. */
const REPEAT_MS = 30_000;

interface PositionFacts {
  readonly chase: OtaChase;
  readonly now: number;
  readonly proof: OtaPositionProof | null;
  /** When the position last went out: by a press on this screen, by the device that holds the station, by itself. */
  readonly pressedAt: number | null;
  readonly holderAt: number | null;
  readonly beaconedAt: number | null;
}

export interface ChasePosition {
  /** Null where the bot has asked for nothing. */
  readonly askedAt: number | null;
  readonly isDone: boolean;
  /** Of the time that the bot gives. */
  readonly leftMs: number;
  /** Until a report from the same place would get through. */
  readonly repeatMs: number;
  readonly sentAt: number | null;
  readonly proof: OtaPositionProof | null;
  /** Something on screen counts seconds. */
  readonly isUrgent: boolean;
}

export function chasePosition(facts: PositionFacts): ChasePosition {
  const { chase, now, proof, pressedAt, holderAt, beaconedAt } = facts;
  const { status, positionRequestedAt: askedAt, chasingConfirmedAt } = chase;
  const sentAt = pressedAt ?? holderAt ?? beaconedAt;
  const lastAt = Math.max(pressedAt ?? 0, holderAt ?? 0, beaconedAt ?? 0);
  const isDone = askedAt !== null && (chasingConfirmedAt !== null || lastAt >= askedAt || proof !== null);
  const window = (chase.positionWithinMinutes ?? USUAL_WINDOW_MINUTES) * MINUTE_MS;
  const leftMs = askedAt === null ? 0 : Math.max(0, askedAt + window - now);
  const repeatMs = Math.max(0, lastAt + REPEAT_MS - now);
  const isRegistering = askedAt !== null && chasingConfirmedAt === null && status !== 'worked' && !hasEnded(chase);
  const isUrgent = (askedAt !== null && !isDone && leftMs > 0) || (isRegistering && repeatMs > 0);
  return { askedAt, isDone, leftMs, repeatMs, sentAt, proof, isUrgent };
}

export function hasEnded({ status }: OtaChase): boolean {
  return status === 'refused' || status === 'lapsed';
}

export interface ChaseStep {
  readonly key: 'called' | 'position' | 'registered' | 'qsl';
  readonly at: number | null;
  readonly state: 'idle' | 'pending' | 'done' | 'failed';
}

/** The way from the call to the host's QSL. */
export function chaseSteps(chase: OtaChase, { askedAt, isDone, sentAt }: ChasePosition): readonly ChaseStep[] {
  const done = (at: number | null) => ({ at, state: at === null ? 'idle' : 'done' }) as const;
  const position = (): Pick<ChaseStep, 'at' | 'state'> => {
    if (hasEnded(chase)) return { at: null, state: askedAt === null ? 'idle' : 'failed' };
    if (isDone) return { at: sentAt, state: 'done' };
    return { at: askedAt, state: askedAt === null ? 'idle' : 'pending' };
  };
  const steps: readonly ChaseStep[] = [
    { key: 'called', ...done(chase.call?.createdAt ?? null) },
    { key: 'position', ...position() },
    { key: 'registered', ...done(chase.chasingConfirmedAt) },
    { key: 'qsl', ...done(chase.qslAt) },
  ];
  const goesOn = !hasEnded(chase) && !isCallLost(chase) && chase.status !== 'worked';
  const isOpen = goesOn && steps.every(({ state }) => state !== 'pending');
  const next = isOpen ? steps.findIndex(({ state }) => state === 'idle') : 0;
  return steps.map((step, index) => (index > 0 && index === next ? { ...step, state: 'pending' } : step));
}

import { machineUptime } from '../../native/machine-uptime';

/** More than clocks drift apart between two readings. The machine tells its uptime in whole seconds on some systems. */
const JUMP_MS = 2000;

export interface UptimeClocks {
  /** The time of day. */
  readonly now: () => number;
  /** Nobody can set it, but on many systems it stands still while they sleep. */
  readonly awake: () => number;
  readonly machine: (() => number) | null;
}

/**
 * A clock that counts on evenly whatever happens to the time of day, also while the computer sleeps. Where the machine
 * doesn't tell how long it slept, a time of day that leaps ahead counts as sleep: phones sleep a lot and are seldom
 * wrong about the time.
 */
export function createUptime({ now, awake, machine }: UptimeClocks): () => number {
  const startedAt = machine && machine() - awake();
  let asleep = 0;
  let ahead = now() - awake();
  return () => {
    const counted = awake();
    const leap = now() - counted - ahead;
    ahead += leap;
    if (Math.abs(leap) > JUMP_MS) {
      const slept = machine && startedAt !== null ? machine() - startedAt - counted : asleep + leap;
      if (slept - asleep > JUMP_MS) asleep = slept;
    }
    return Math.floor(counted + asleep);
  };
}

export const uptime = createUptime({
  now: () => Date.now(),
  awake: () => performance.now(),
  machine: machineUptime,
});

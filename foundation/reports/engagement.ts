import { appFront } from '../../native/app-front';
import { uptime } from '../time/uptime';
import { experimentConsentAllows, onForgetExperiments, readEngagement, writeEngagement } from './experiments';

/** Whoever has looked at the app for so long after the first run has taken to it. */
const ENGAGED_MS = 180_000;
/** A longer gap between two ticks was sleep. */
const MAX_STEP_MS = 120_000;
const SAVE_EVERY_MS = 30_000;

interface Counted {
  readonly ms: number;
  readonly engaged: boolean;
  readonly tickedAt: number | null;
  readonly savedAt: number;
}

/** Null until it was read from the state. */
let counted: Counted | null = null;

onForgetExperiments(() => {
  counted = null;
});

/** Called every few seconds. */
export function engagementTick(setupDone: boolean): void {
  if (counted?.engaged) return;
  if (!experimentConsentAllows()) {
    if (counted) counted = { ...counted, tickedAt: null };
    return;
  }
  const before = readCounted();
  if (before.engaged) return;
  const now = uptime();
  if (!setupDone || !appFront.isInFront()) {
    counted = { ...before, tickedAt: now };
    return;
  }
  const step = before.tickedAt === null ? 0 : now - before.tickedAt;
  const ms = before.ms + (step > 0 && step < MAX_STEP_MS ? step : 0);
  const engaged = ms >= ENGAGED_MS;
  const isDue = engaged || now - before.savedAt >= SAVE_EVERY_MS;
  if (isDue) writeEngagement(ms, engaged);
  counted = { ms, engaged, tickedAt: now, savedAt: isDue ? now : before.savedAt };
}

export function engagedAfterSetup(): boolean {
  return readCounted().engaged;
}

function readCounted(): Counted {
  if (counted === null) {
    const { engagedMs, engaged } = readEngagement();
    counted = { ms: engagedMs, engaged, tickedAt: null, savedAt: 0 };
  }
  return counted;
}

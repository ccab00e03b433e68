import { uptime } from '../../foundation/time/uptime';
import type { TransportState } from '../transport';

/** A radio that is connected and heard nothing for this long isn't set up as it should be. */
const QUIET_AFTER_MS = 600_000;

type RadioOutcome = 'connected' | 'failed' | 'dropped' | 'quiet';

interface RadioRecord {
  connectedAt: number | null;
  /** A failure was told since the last connection. */
  counted: boolean;
  /** Frames heard on this connection. */
  rx: number;
  /** This connection was told to be quiet. */
  quiet: boolean;
}

const radios = new Map<string, RadioRecord>();

/** What there is to report now that a radio's link changed. A link that keeps failing is reported once. */
export function noteRadioState(transportId: string, state: TransportState, now = uptime()): readonly RadioOutcome[] {
  const radio = recordOf(transportId);
  const quiet = (): readonly RadioOutcome[] => (hasGoneQuiet(radio, now) ? ['quiet'] : []);
  const isConnected = radio.connectedAt !== null;
  switch (state) {
    case 'connected':
      if (isConnected) return [];
      radios.set(transportId, { connectedAt: now, counted: false, rx: 0, quiet: false });
      return ['connected'];
    case 'error': {
      const outcomes: readonly RadioOutcome[] = isConnected ? [...quiet(), 'dropped'] : radio.counted ? [] : ['failed'];
      radio.connectedAt = null;
      radio.counted = true;
      return outcomes;
    }
    case 'closed':
      forgetRadio(transportId);
      return quiet();
    default:
      return [];
  }
}

export function noteRadioFrame(transportId: string): void {
  recordOf(transportId).rx++;
}

/** The radios that have gone quiet since the last look. */
export function sweepQuietRadios(now = uptime()): readonly string[] {
  return [...radios].filter(([, radio]) => hasGoneQuiet(radio, now)).map(([transportId]) => transportId);
}

export function forgetRadio(transportId: string): void {
  radios.delete(transportId);
}

export function clearRadioStats(): void {
  radios.clear();
}

function recordOf(transportId: string): RadioRecord {
  const radio = radios.get(transportId) ?? { connectedAt: null, counted: false, rx: 0, quiet: false };
  radios.set(transportId, radio);
  return radio;
}

/** True once for each connection. */
function hasGoneQuiet(radio: RadioRecord, now: number): boolean {
  const { connectedAt, rx, quiet } = radio;
  if (quiet || rx > 0 || connectedAt === null || now - connectedAt < QUIET_AFTER_MS) return false;
  radio.quiet = true;
  return true;
}

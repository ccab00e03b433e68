import { isRecord } from '../../foundation/json';
import { deleteState, loadState, saveState, stateFile } from '../../foundation/state/state-file';
import { DAY_MS } from '../../foundation/time/durations';
import type { PacketLine, PacketSession, PacketTranscript } from './packet-session';

/** How many sessions are kept at most. */
export const MAX_KEPT = 100;
const KEEP_DAYS = 30;

const KEEP_MS = KEEP_DAYS * DAY_MS;
const LATEST_DATE = 8.64e15;
const STATE_FILE = 'packet-transcripts.json';

/** A session as it is kept. What the other station hasn't ended with a line end is its last line. */
export function transcriptOf(session: PacketSession, radio: string, at: number): PacketTranscript {
  const { local, remote, path, channelId, since, lines, pending } = session;
  return {
    id: `pt:${since.toString(36)}:${remote}`,
    local,
    remote,
    path,
    radio,
    channelId,
    startedAt: since,
    endedAt: at,
    lines: pending === '' ? lines : [...lines, { at, from: 'them', text: pending }],
  };
}

/** Calls that led to nothing are forgotten. */
export function worthKeeping(lines: readonly PacketLine[]): boolean {
  return lines.some(({ from }) => from !== 'note');
}

/** The transcripts in a file's content that are whole and recent, the newest first. */
export function pruneTranscripts(stored: unknown, now: number): readonly PacketTranscript[] {
  if (!Array.isArray(stored)) return [];
  return stored
    .filter(isTranscript)
    .filter(({ endedAt }) => now - endedAt < KEEP_MS)
    .sort((one, other) => other.endedAt - one.endedAt)
    .slice(0, MAX_KEPT);
}

export async function loadPacketTranscripts(
  now: number,
): Promise<{ readonly kept: readonly PacketTranscript[]; readonly dropped: number }> {
  const stored = loadState(STATE_FILE, (value) => ({ count: Array.isArray(value) ? value.length : 0, value }));
  if (!stored) return { kept: [], dropped: 0 };
  const kept = pruneTranscripts(stored.value, now);
  const dropped = stored.count - kept.length;
  if (dropped > 0) await savePacketTranscripts(kept);
  return { kept, dropped };
}

/** False when the file could not be written. */
export async function savePacketTranscripts(transcripts: readonly PacketTranscript[]): Promise<boolean> {
  if (transcripts.length > 0) return saveState(STATE_FILE, transcripts);
  deleteState(STATE_FILE);
  return !stateFile(STATE_FILE).exists();
}

function isTranscript(value: unknown): value is PacketTranscript {
  return (
    isRecord(value) &&
    [value.id, value.local, value.remote, value.radio].every((text) => typeof text === 'string') &&
    isTime(value.startedAt) &&
    isTime(value.endedAt) &&
    Array.isArray(value.path) &&
    Array.isArray(value.lines) &&
    value.lines.every(isLine)
  );
}

function isLine(value: unknown): value is PacketLine {
  if (!isRecord(value) || !isTime(value.at)) return false;
  if (value.from === 'note') return typeof value.note === 'string';
  return (value.from === 'them' || value.from === 'me') && typeof value.text === 'string';
}

/** A number alone may lie beyond all dates, and no clock could show it. */
function isTime(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) <= LATEST_DATE;
}

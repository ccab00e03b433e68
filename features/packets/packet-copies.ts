import { t } from '../../foundation/locale/language';
import type { PacketCopy, StoredPacket } from '../../storage';

/** How often a packet was heard; 0 while nothing repeated it. Of its own packets the station hears only the echoes. */
export function heardCount({ copies = 0, sentByUs }: Pick<StoredPacket, 'copies' | 'sentByUs'>): number {
  return copies === 0 || sentByUs ? copies : copies + 1;
}

/** How long after the packet a copy of it came: "+1.2s". */
export function copyOffsetLabel(ms: number): string {
  const seconds = Math.max(0, ms / 1000);
  if (seconds >= 120) return t('time.offsetMinutes', { count: Math.round(seconds / 60) });
  return t('time.offsetSeconds', { count: seconds < 10 ? seconds.toFixed(1) : Math.round(seconds) });
}

interface SentLine {
  /** In wire text. */
  readonly line: string;
  readonly path: string;
  readonly links: readonly string[];
}

/** What a packet went out as: one line, and one more for each link that gave it another path. */
export function sentLines(packet: StoredPacket): readonly SentLine[] {
  const { raw, path, transportId, sentVia = [transportId], otherPaths = [] } = packet;
  const links = sentVia.filter((id) => !otherPaths.some((other) => other.transportId === id));
  const others = otherPaths.map((other) => ({
    line: copyLine(packet, { path: other.path, qConstruct: null, igate: null }),
    path: other.path,
    links: [other.transportId],
  }));
  return [{ line: raw, path, links }, ...others];
}

/** A copy as the line that it came as, in wire text: the packet's words behind the copy's own path. */
export function copyLine(
  { raw, source, destination }: Pick<StoredPacket, 'raw' | 'source' | 'destination'>,
  { path, qConstruct, igate }: Pick<PacketCopy, 'path' | 'qConstruct' | 'igate'>,
): string {
  const colon = raw.indexOf(':');
  const via = [destination, path, qConstruct, igate].filter(Boolean).join(',');
  return `${source}>${via}:${colon < 0 ? '' : raw.slice(colon + 1)}`;
}

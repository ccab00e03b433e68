import type { CaptureImport } from '../../../engine/app-engine';
import { dateShort, spanLabel } from '../../../foundation/locale/format-time';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import type { PacketLogEntry } from '../../../storage';

/** How many packets there are, and how long they took. */
export function packetsLine(count: number, spanMs: number | null, t: Translate): string {
  const span = spanMs === null ? '' : ` · ${spanLabel(spanMs)}`;
  return t('packetLog.packets', { count: count.toLocaleString(), span });
}

/** From the first packet of a capture to the last; null where there is only one. */
export function captureSpan(entries: readonly PacketLogEntry[]): number | null {
  const [first, last] = [entries[0], entries.at(-1)];
  return first && last && entries.length > 1 ? last.at - first.at : null;
}

/** "Mar 14 09:05 – 11:30", or null when the capture doesn't say when it was heard. */
export function captureTimes(entries: readonly PacketLogEntry[], clock: (time: number) => string): string | null {
  const [from = 0, to = 0] = [entries[0]?.at, entries.at(-1)?.at];
  if (from <= 0 || to <= 0) return null;
  const [fromDate, toDate] = [dateShort(from), dateShort(to)];
  return `${fromDate} ${clock(from)} – ${fromDate === toDate ? '' : `${toDate} `}${clock(to)}`;
}

/** What has become of a capture that was imported, as far as it was. */
export function importOutcome({ unusable, stopped }: CaptureImport, times: string | null, t: Translate): string {
  return [
    times !== null && t('packetLog.filedUnder', { when: times }),
    t('packetLog.hiddenUntilAll'),
    unusable > 0 && t('packetLog.unusable', { count: unusable }),
    stopped && t('packetLog.whatLandedStays'),
  ]
    .filter(Boolean)
    .join('');
}

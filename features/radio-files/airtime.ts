import type { t as translate } from '../../foundation/locale/language';
import type { ChannelLink } from './transfers/channel-transfer';

/** The app's language where the station speaks, or a screen's own. */
export type Translator = typeof translate;

/** The share of a link's speed that is left for the file. The rest goes into headers, pauses and repeats. */
const GOODPUT_MEASURED = 0.65;
const GOODPUT_ASSUMED = 0.5;

/** Until an offer is answered and the last report has come. */
const AROUND_A_TRANSFER_S = 30;

export function goodput(measured: boolean): number {
  return measured ? GOODPUT_MEASURED : GOODPUT_ASSUMED;
}

export function fileBytesPerSecond(bps: number, measured: boolean): number {
  return (bps / 8) * goodput(measured);
}

/** How long so many bytes take on the air. */
export function airTime(t: Translator, bytes: number, bps: number, measured: boolean): string {
  return duration(t, airSeconds(bytes, bps, measured));
}

/** The same, but never less than a minute. */
export function aboutAirTime(t: Translator, bytes: number, bps: number, measured: boolean): string {
  return aboutDuration(t, airSeconds(bytes, bps, measured));
}

export function duration(t: Translator, seconds: number): string {
  return seconds < 60 ? t('files.time.underMinute') : aboutDuration(t, seconds);
}

export function aboutDuration(t: Translator, seconds: number): string {
  const minutes = Math.max(1, Math.round(seconds / 60));
  if (minutes < 60) return t('files.time.minutes', { count: minutes });
  return t('files.time.hours', { hours: Math.floor(minutes / 60), minutes: minutes % 60 });
}

export function linkLine(t: Translator, { bps, measured }: ChannelLink): string {
  return t(measured ? 'files.linkMeasured' : 'files.linkAssumed', { baud: Math.round(bps) });
}

function airSeconds(bytes: number, bps: number, measured: boolean): number {
  return Math.ceil(bytes / fileBytesPerSecond(bps, measured)) + AROUND_A_TRANSFER_S;
}

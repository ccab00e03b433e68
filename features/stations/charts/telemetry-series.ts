import { ANALOG_CHANNELS, applyEquation, parseLine, type TelemetryReport } from '../../../core';
import { t } from '../../../foundation/locale/language';
import type { StoredPacket, TelemetryDefinitionSet } from '../../../storage';
import type { SeriesPoint } from './chart-geometry';

/** What a station says about its readings; null when it never said anything. */
type Definitions = TelemetryDefinitionSet | null;

export interface TelemetrySample {
  readonly at: number;
  readonly telemetry: TelemetryReport;
}

/** The telemetry reports among the packets, the oldest first. */
export function telemetrySamples(packets: readonly StoredPacket[]): readonly TelemetrySample[] {
  return packets
    .flatMap(({ raw, receivedAt }) => {
      const telemetry = parseLine(raw)?.telemetry;
      return telemetry ? [{ at: receivedAt, telemetry }] : [];
    })
    .sort((a, b) => a.at - b.at);
}

/** The readings of a channel, scaled as the station says. */
export function analogSeries(
  samples: readonly TelemetrySample[],
  channel: number,
  definitions: Definitions,
): readonly SeriesPoint[] {
  return samples.flatMap(({ at, telemetry }) => {
    const raw = telemetry.analog[channel] ?? null;
    const value = raw === null ? null : applyEquation(raw, definitions?.equations[channel]);
    return value === null ? [] : [{ at, value }];
  });
}

export function analogLabel(channel: number, definitions: Definitions): string {
  return definitions?.names[channel] || t('telemetry.channelFallback', { n: channel + 1 });
}

export function analogUnit(channel: number, definitions: Definitions): string {
  return definitions?.units[channel] ?? '';
}

export function bitLabel(bit: number, definitions: Definitions): string {
  return definitions?.names[ANALOG_CHANNELS + bit] || t('telemetry.bitFallback', { n: bit + 1 });
}

/** Every report has five channels. Those that a station doesn't use are without a name and 0. */
export function channelIsPadding(points: readonly SeriesPoint[], channel: number, definitions: Definitions): boolean {
  return points.length === 0 || (!definitions?.names[channel] && points.every(({ value }) => value === 0));
}

/** As many decimals as a value of its size needs. */
export function telemetryValue(value: number): string {
  const size = Math.abs(value);
  if (size >= 1000) return value.toFixed(0);
  return size >= 100 ? value.toFixed(1) : String(Number(value.toFixed(2)));
}

/** A stretch of time in which a bit was reported again and again with the same value. */
export interface BitSpan {
  readonly from: number;
  readonly to: number;
  readonly on: boolean;
}

const BIT_GAP_MS = 2_700_000;

export function bitReported(samples: readonly TelemetrySample[], bit: number): boolean {
  return samples.some(({ telemetry }) => telemetry.digital[bit] !== undefined);
}

export function bitSpans(samples: readonly TelemetrySample[], bit: number): readonly BitSpan[] {
  const spans: BitSpan[] = [];
  for (const { at, telemetry } of samples) {
    const on = telemetry.digital[bit];
    if (on === undefined) continue;
    const open = spans.at(-1);
    if (open?.on === on && at - open.to <= BIT_GAP_MS) spans[spans.length - 1] = { ...open, to: at };
    else spans.push({ from: at, to: at, on });
  }
  return spans;
}

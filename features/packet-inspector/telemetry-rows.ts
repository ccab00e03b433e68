/*
 * Turns telemetry into text for display, in two separate ways. A report becomes a list of rows,
 * first the analog readings in channel order, then one row for the digital bits; a station's
 * definition becomes a single line instead. Nothing is kept between calls, and the definitions may
 * be null, in which case the raw numbers stand in for scaled ones.
 */
import { ANALOG_CHANNELS, applyEquation, type TelemetryDefinition, type TelemetryReport } from '../../core';
import { t } from '../../foundation/locale/language';
import type { TelemetryDefinitionSet } from '../../storage';
import { analogLabel, analogUnit } from '../stations/charts/telemetry-series';
import type { DecodedRow } from './decoded-rows';

/** A number with at most two decimals, and none that say nothing. */
export function formatReading(value: number): string {
  // toFixed pads with zeros, and the way back through Number drops them: 12.5 becomes "12.50" and
  // then "12.5", and 3 stays "3".
  return String(Number(value.toFixed(2)));
}

/** The readings one by one, as the station's definitions name and scale them. */
export function telemetryRows(report: TelemetryReport, definitions: TelemetryDefinitionSet | null): DecodedRow[] {
  const rows: DecodedRow[] = [];
  // Gaps are skipped inside the loop and not filtered out before it, so n stays the channel number
  // that labels, units and equations are looked up by.
  for (const [n, raw] of report.analog.slice(0, ANALOG_CHANNELS).entries()) {
    if (raw === null) continue;
    const label = analogLabel(n, definitions);
    const unit = analogUnit(n, definitions);
    const scaled = applyEquation(raw, definitions?.equations[n]) ?? raw;
    const meaning = [formatReading(scaled), unit].filter(Boolean).join(' ');
    // The arrow appears when scaling changed the number or there is a unit: raw 100 scaled to 12.5
    // V reads "100 → 12.5 V", while a plain 100 stays "100".
    const value = scaled === raw && unit === '' ? formatReading(raw) : `${formatReading(raw)} → ${meaning}`;
    rows.push({ label, value });
  }
  if (report.digital.length > 0) {
    // The names of the bits follow those of the analog channels in one list, hence the offset.
    // Bits that are off or have no name drop out.
    const names = report.digital.map((on, i) => on && definitions?.names[ANALOG_CHANNELS + i]).filter(Boolean);
    const note = names.length > 0 ? t('packetDetail.note.bitsOn', { names: names.join(', ') }) : undefined;
    rows.push({ label: t('packetDetail.field.bits'), value: bitText(report.digital), note });
  }
  return rows;
}

/** What a station tells about its telemetry, in one line. */
export function telemetryDefinitionValue(definition: TelemetryDefinition): string {
  switch (definition.kind) {
    case 'PARM':
      return `PARM · ${labelText(definition.names)}`;
    case 'UNIT':
      return `UNIT · ${labelText(definition.units)}`;
    case 'EQNS':
      return `EQNS · ${definition.equations.map(({ a, b, c }) => [a, b, c].map(formatReading).join()).join(' / ')}`;
    case 'BITS':
      return ['BITS', bitText(definition.bitSense), definition.projectTitle].filter(Boolean).join(' · ');
  }
}

function labelText(labels: readonly (string | null)[]): string {
  return labels.map((label) => label ?? '—').join(', ');
}

function bitText(bits: readonly boolean[]): string {
  return bits.map((on) => (on ? '1' : '0')).join('');
}

/*
 * Shows one station's readings in two rows of cells, with the lines they were read from below. The
 * readings come in two messages, so either row may have nothing to show; missing values are null,
 * and Cell then draws nothing.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { Callsign, fonts, makeStyles, radius, useTheme } from '../../../ui';
import { BotLines } from './request-result';
import type { WxStation } from './weather-searches';

/** What one station measures. */
export function StationCard({ station }: { readonly station: WxStation }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The parser sets distance with direction, and temperature with its scale, so checking the first
  // of each pair is enough.
  const { callsign, distance, direction, observedAt, temperature, temperatureScale, humidity, pressure } = station;
  const { windDirection, windSpeed, rain1h, rain24h, raw } = station;
  // The speed alone decides whether there is wind to show. "270@5" gives direction "270" and speed
  // "5"; without a speed this is false, and the cell stays away.
  const wind = windSpeed !== null && t('wxnow.windValue', { direction: windDirection ?? '', speed: windSpeed });
  return (
    <View style={styles.station}>
      <View style={styles.top}>
        <Callsign value={callsign} />
        {distance !== null && (
          <Text style={type.caption}>
            {distance} {direction}
          </Text>
        )}
      </View>
      <View style={styles.cells}>
        <Cell label={t('wxnow.cellTemp')} value={temperature !== null && `${temperature}°${temperatureScale}`} />
        <Cell label={t('wxnow.cellHumidity')} value={humidity !== null && `${humidity}%`} />
        <Cell label={t('wxnow.cellPressure')} value={pressure} />
      </View>
      <View style={styles.cells}>
        <Cell label={t('wxnow.cellWind')} value={wind} />
        <Cell label={t('wxnow.cellRain1h')} value={rain1h} />
        <Cell label={t('wxnow.cellRain24h')} value={rain24h} />
      </View>
      {observedAt !== null && <Text style={type.caption}>{t('wxnow.observedUtc', { time: observedAt })}</Text>}
      <Text style={type.caption}>{t('wxnow.unitsNote')}</Text>
      <BotLines lines={raw} />
    </View>
  );
}

function Cell({ label, value }: { readonly label: string; readonly value: string | false | null }) {
  const styles = useStyles();
  const { type } = useTheme();
  // Drops false, null and an empty string. The values are text, so "0.00" of rain and "0%" still
  // count as readings.
  if (!value) return null;
  return (
    <View style={styles.cell}>
      <Text style={type.sectionLabel}>{label}</Text>
      <Text selectable style={styles.value}>
        {value}
      </Text>
    </View>
  );
}

/**
 * Cells share their row evenly, so those that are left widen when one is missing.
 */
const useStyles = makeStyles(({ colors }) => ({
  station: { gap: 8, padding: 12, borderRadius: radius.control, backgroundColor: colors.surface },
  top: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  cells: { flexDirection: 'row', gap: 10 },
  cell: { flex: 1, minWidth: 0, gap: 1 },
  value: { fontFamily: fonts.bodySemi, fontSize: 14, color: colors.text },
}));

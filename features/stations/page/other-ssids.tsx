import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { type Station, stationProvenance } from '../../../storage';
import {
  Callsign,
  Group,
  IconChevron,
  makeStyles,
  SectionHeading,
  SymbolGlyph,
  symbolLabel,
  Touchable,
  useTheme,
} from '../../../ui';

/** The other stations of the same operator. */
export function SsidList({ stations }: { readonly stations: readonly Station[] }) {
  const styles = useStyles();
  const t = useT();
  if (stations.length === 0) return null;
  return (
    <View>
      <SectionHeading label={t('station.otherSsids')} />
      <Text style={styles.note}>{t('station.otherSsids.note')}</Text>
      <Group style={styles.card}>
        {stations.map((station) => (
          <SsidRow key={station.callsign} station={station} />
        ))}
      </Group>
    </View>
  );
}

function SsidRow({ station }: { readonly station: Station }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const { callsign, symbol, lastHeardAt } = station;
  const heard = t('station.heard', { age: relativeAgePhrase(lastHeardAt), range: '' });
  return (
    <Touchable
      role="link"
      aria-label={t('common.openStationPage', { callsign })}
      scaleTo={1}
      onPress={() => router.push(`/station/${encodeURIComponent(callsign)}`)}
      style={styles.row}
    >
      <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={20} />
      <View style={styles.texts}>
        <Callsign value={callsign} size={14} provenance={stationProvenance(station)} />
        <Text numberOfLines={1} style={type.caption}>
          {symbol ? `${heard} · ${symbolLabel(symbol.table, symbol.code)}` : heard}
        </Text>
      </View>
      <IconChevron />
    </Touchable>
  );
}

const useStyles = makeStyles(({ type }) => ({
  note: { ...type.caption, marginHorizontal: 20, marginBottom: 8 },
  card: { marginHorizontal: 14, marginBottom: 14 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 52, paddingVertical: 8 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}));

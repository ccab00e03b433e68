/*
 * Lists the stations that pass the view filter, as rows that can be pressed, under a note on why
 * there is a list here. StationList reads the filter and the stations from the engine, narrows
 * them down and hands them to LongList, which draws a StationRow for each. A press passes the
 * whole station to onSelect; the list itself keeps no selection.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue, useStations } from '../../../engine/use-engine';
import { relativeAge } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { type Station, stationProvenance } from '../../../storage';
import {
  Callsign,
  LongList,
  makeStyles,
  onComputer,
  PanelDivider,
  SymbolGlyph,
  Touchable,
  useNow,
  useShared,
  useTheme,
} from '../../../ui';
import { coordinates } from '../../location/place-texts';
import { stationMatches } from '../../packets/view-filter-matching';

interface StationListProps {
  readonly onSelect: (station: Station) => void;
}

/** Stands in for the map where none can be drawn. */
export function StationList({ onSelect }: StationListProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const filter = useEngineValue(({ viewFilter }) => viewFilter);
  const viaIss = useEngineValue(({ viaIssStations }) => viaIssStations);
  const { stations } = useStations();
  const now = useNow(true);
  // The current time goes into the match, so now is a dependency too: a station can drop out of
  // the list though nothing new was heard. The callsign is put in upper case before it is looked
  // up in viaIss.
  const shown = useMemo(
    () => stations.filter((one) => stationMatches(filter, one, now, (call) => viaIss.has(call.toUpperCase()))),
    [stations, filter, viaIss, now],
  );
  // Keeps the same function for as long as onSelect stays the same; a caller that passes a new
  // onSelect on every render undoes this.
  const renderRow = useMemo(
    () => (station: Station) => <StationRow station={station} onSelect={onSelect} />,
    [onSelect],
  );
  // Part of the translation keys below, so both map.web and map.devBuild need a title and a body.
  const place = onComputer() ? 'web' : 'devBuild';
  return (
    <LongList
      data={shown}
      keyOf={({ callsign }) => callsign}
      renderRow={renderRow}
      rowHeight={62}
      style={shared.list}
      header={
        <View style={styles.note}>
          <Text style={type.bodyStrong}>{t(`map.${place}.title`)}</Text>
          <Text style={type.secondary}>{t(`map.${place}.body`)}</Text>
        </View>
      }
    />
  );
}

interface StationRowProps extends StationListProps {
  readonly station: Station;
}

function StationRow({ station, onSelect }: StationRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { callsign, symbol, latitude, longitude, isWeather, lastHeardAt } = station;
  // Compared with null and not tested for truth, because 0 is a valid latitude and longitude. If
  // either one is missing, the row says that there is no position.
  const place = latitude === null || longitude === null ? t('map.noPosition') : coordinates(latitude, longitude, 4);
  return (
    <View>
      <Touchable role="button" wash onPress={() => onSelect(station)} style={styles.row}>
        <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={22} spoken />
        <View style={styles.words}>
          <Callsign value={callsign} provenance={stationProvenance(station)} />
          <Text style={type.caption} numberOfLines={1}>
            {place + (isWeather ? t('map.weatherSuffix') : '')}
          </Text>
        </View>
        <Text style={type.data}>{relativeAge(lastHeardAt)}</Text>
      </Touchable>
      <PanelDivider inset={50} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  note: { gap: 4, margin: 14, padding: 14, borderRadius: 14, backgroundColor: colors.surface },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 10 },
  words: { flex: 1, minWidth: 0 },
}));

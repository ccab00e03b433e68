/*
 * Shows the sheet of a selected object: a head with its symbol, name and age, and a scrolling list
 * of facts below. The outer component owns the clock and the navigation and hands both down, so
 * the ages in the caption and in the list are counted from the same moment. Facts that can't be
 * told for this object are left out of the list instead of being shown empty.
 */
import { type Href, useRouter } from 'expo-router';
import { ScrollView, Text } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { type AprsObject, stationProvenance } from '../../../storage';
import {
  ActionIcon,
  Callsign,
  IconHeard,
  makeStyles,
  SymbolGlyph,
  symbolLabel,
  useNow,
  useShared,
  useTheme,
  useUnits,
} from '../../../ui';
import { ambiguityWidthLabel } from '../../beacon/ambiguity';
import { mgrsOf } from '../../grid/mgrs';
import { coordinates, movingText } from '../../location/place-texts';
import { Fact, Facts } from '../../stations/facts';
import { useObjectPath } from '../../stations/page/object-path';
import { DetailSheet, type SheetControls } from './sheet-frame';

interface ObjectSheetProps extends SheetControls {
  readonly object: AprsObject;
}

/**
 * The height and the handlers of the sheet are passed through untouched to the frame; only onClose
 * is used here as well.
 */
export function ObjectSheet({ object, ...controls }: ObjectSheetProps) {
  const t = useT();
  const router = useRouter();
  const now = useNow(true);
  const { name, owner, symbol, lastHeardAt, packetCount } = object;

  // Closes the sheet before going to the other screen, so it isn't still open when somebody comes
  // back to the map. Callers encode the name they put in the address: an object called "A/B"
  // becomes "A%2FB" and stays one part of the path.
  function open(href: string) {
    controls.onClose();
    router.push(href as Href);
  }

  return (
    <DetailSheet
      {...controls}
      label={name}
      symbol={<SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={26} spoken />}
      title={<Callsign value={name} size={16} provenance={stationProvenance(object)} />}
      caption={t('map.sheet.objectHeard', { age: relativeAgePhrase(lastHeardAt, now) })}
      actions={
        <ActionIcon
          size={34}
          label={t('map.fullDetails', { name })}
          onPress={() => open(`/object/${encodeURIComponent(name)}`)}
        >
          <IconHeard />
        </ActionIcon>
      }
      peek={t('map.object.peek', { owner, count: packetCount })}
    >
      <ObjectFacts object={object} now={now} openOwner={() => open(`/station/${encodeURIComponent(owner)}`)} />
    </DetailSheet>
  );
}

interface ObjectFactsProps {
  readonly object: AprsObject;
  readonly now: number;
  readonly openOwner: () => void;
}

function ObjectFacts({ object, now, openOwner }: ObjectFactsProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  // The width of the ambiguity is worded from the configured system of units, while the text about
  // movement takes the formatters from useUnits.
  const system = useEngineValue(({ config }) => config.units);
  // Four cases are told apart below: undefined shows an ellipsis, null says that there is no path,
  // an empty string says that it was heard directly, and other text is shown as it is. A plain
  // check for truth would throw the first three together.
  const path = useObjectPath(object);
  const { owner, comment, symbol, latitude, longitude, ambiguity, firstHeardAt, packetCount } = object;
  // This, the width and the movement may each be null, and then their row is missing. The position
  // row needs both coordinates, and it compares them with null because 0 is a valid latitude and
  // longitude.
  const mgrs = mgrsOf(latitude, longitude, ambiguity);
  const width = ambiguityWidthLabel(ambiguity, system);
  const moving = movingText(object, units, t);
  return (
    <ScrollView style={shared.list} contentContainerStyle={styles.content}>
      {comment ? <Text style={[type.body, styles.comment]}>{comment}</Text> : null}
      <Facts>
        <Fact label={t('map.row.placedBy')} value={owner} onPress={openOwner} />
        {symbol && <Fact label={t('map.row.symbol')} value={symbolLabel(symbol.table, symbol.code)} />}
        <Fact
          label={t('map.row.path')}
          value={
            path === undefined
              ? '…'
              : path === null
                ? t('object.row.path.none')
                : path === ''
                  ? t('station.row.path.direct')
                  : path
          }
        />
        {latitude !== null && longitude !== null && (
          <Fact label={t('map.row.position')} value={coordinates(latitude, longitude)} />
        )}
        {mgrs !== null && <Fact label={t('station.row.mgrs')} value={mgrs} />}
        {width !== null && (
          <Fact label={t('map.row.ambiguity')} value={t('map.ambiguityValue', { width, digits: ambiguity ?? 0 })} />
        )}
        {moving !== null && <Fact label={t('map.row.moving')} value={moving} />}
        <Fact label={t('map.row.firstHeard')} value={relativeAgePhrase(firstHeardAt, now)} />
        <Fact label={t('map.row.reports')} value={String(packetCount)} />
      </Facts>
    </ScrollView>
  );
}

const useStyles = makeStyles(() => ({
  content: { paddingVertical: 12 },
  comment: { marginHorizontal: 16, marginBottom: 12, fontStyle: 'italic' },
}));

/*
 * Draws one row of the list of stations, objects and world points, and passes the address of its
 * page to `open` when pressed. `EntryRow` gets the symbol and address from `pageOf` and the second
 * line from `detailOf`, while `TopLine` draws the name and its tags. Age and distance form one
 * block that stands beside the texts or, in a tight window, below them. The `kind` of an entry
 * decides what differs between rows.
 */
import type { Href } from 'expo-router';
import { Text, View } from 'react-native';
import { distanceKm, type LatLon } from '../../../foundation/great-circle';
import { bearingLabel, rangeLabel } from '../../../foundation/locale/format-measure';
import { relativeAge } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { stationProvenance } from '../../../storage';
import {
  Callsign,
  fonts,
  IconStar,
  makeStyles,
  PanelDivider,
  radius,
  SymbolGlyph,
  Touchable,
  useNow,
  useTheme,
  useTightWindow,
  useUnits,
} from '../../../ui';
import { worldName, worldSymbol } from '../../world/world-names';
import type { StationListEntry } from './station-entries';

interface EntryRowProps {
  readonly entry: StationListEntry;
  /** Where distances are measured from. */
  readonly home: LatLon | null;
  /**
   * Sets both the background and `aria-current`, so the open page is also announced and not only
   * coloured.
   */
  readonly selected: boolean;
  readonly open: (href: Href) => void;
}

/**
 * Used for the row's padding and for the divider, whose inset is 14 + 24 + 12 = 50, the place
 * where the texts begin. The 12 is the `gap` of the `row` style, so the two have to change
 * together.
 */
const ROW_EDGE = 14;
const SYMBOL_SIZE = 24;

/** A station or object: what it is, what it says, how long ago, how far away. */
export function EntryRow({ entry, home, selected, open }: EntryRowProps) {
  const styles = useStyles();
  const t = useT();
  const { symbol, href } = pageOf(entry);
  const tight = useTightWindow();
  // Built once and then placed in exactly one of two spots, inside the texts or after them,
  // depending on `tight`.
  const end = (
    <View style={tight ? styles.below : styles.end}>
      <Age heardAt={entry.heardAt} />
      <Text style={styles.range}>
        <Range entry={entry} home={home} />
      </Text>
    </View>
  );
  return (
    <View>
      <Touchable
        role="button"
        aria-current={selected ? 'page' : undefined}
        wash
        scaleTo={1}
        onPress={() => open(href)}
        style={[styles.row, selected && styles.selected]}
      >
        <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={SYMBOL_SIZE} spoken />
        <View style={styles.texts}>
          <TopLine entry={entry} />
          <Text numberOfLines={1} style={styles.detail}>
            {detailOf(entry, t)}
          </Text>
          {tight && end}
        </View>
        {!tight && end}
      </Touchable>
      <PanelDivider inset={ROW_EDGE + SYMBOL_SIZE + 12} />
    </View>
  );
}

/**
 * There is no default case, so with strict type checks a new kind that is left out here shows up
 * as an error where `EntryRow` takes the result apart.
 */
function pageOf(entry: StationListEntry) {
  switch (entry.kind) {
    case 'station':
      // Names are encoded because a slash would otherwise split the path: "A/B" becomes "A%2FB",
      // and "NET 1" becomes "NET%201". The `as const` keeps the address typed as a pattern instead
      // of any string.
      return { symbol: entry.station.symbol, href: `/station/${encodeURIComponent(entry.station.callsign)}` } as const;
    case 'object':
      return { symbol: entry.object.symbol, href: `/object/${encodeURIComponent(entry.object.name)}` } as const;
    case 'world':
      return {
        symbol: worldSymbol(entry.world.symbol),
        href: `/world/${encodeURIComponent(entry.world.id)}`,
      } as const;
  }
}

/**
 * The star and the emergency tag can appear only on stations, since the other kinds are made
 * unpinned and have no Mic-E status. An object that only the back-end heard carries the world tag,
 * not the object tag.
 */
function TopLine({ entry }: { readonly entry: StationListEntry }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  // With the label "145.500 MHz" and the tone "T088" the tag reads "145.500 MHz T088", and without
  // a tone just the label.
  const { frequency } = entry;
  return (
    <View style={styles.topLine}>
      {entry.pinned && (
        <View role="img" aria-label={t('stations.pinned')}>
          <IconStar filled size={12} color={colors.brand600} />
        </View>
      )}
      {entry.kind === 'station' ? (
        <Callsign value={entry.station.callsign} size={14} provenance={stationProvenance(entry.station)} />
      ) : (
        <>
          <Text numberOfLines={1} style={styles.name}>
            {entry.kind === 'object' ? entry.object.name : worldName(entry.world.id)}
          </Text>
          <Tag text={t(entry.kind === 'object' ? 'stations.tag.object' : 'stations.world.tag')} />
        </>
      )}
      {entry.kind === 'station' && entry.station.micEStatus === 'Emergency' && (
        <Tag text={t('stations.tag.emergency')} alert />
      )}
      {frequency && <Tag text={frequency.tone === null ? frequency.label : `${frequency.label} ${frequency.tone}`} />}
    </View>
  );
}

/**
 * An ordinary tag may shrink and is cut to one line. An alert doesn't shrink, so an emergency
 * stays readable when the line is short of room.
 */
function Tag({ text, alert = false }: { readonly text: string; readonly alert?: boolean }) {
  const styles = useStyles();
  return (
    <Text numberOfLines={1} style={[styles.tag, alert && styles.alert]}>
      {text}
    </Text>
  );
}

function detailOf(entry: StationListEntry, t: Translate): string {
  if (entry.kind === 'object') return t('stations.byOwner', { owner: entry.object.owner });
  if (entry.kind === 'world') return t(entry.world.object ? 'stations.world.objectDetail' : 'stations.world.detail');
  // The station's own words come before its device. `??` is enough here because `stationSaid` and
  // `deviceLabel` give null, not an empty text, when they have nothing.
  const told = entry.said ?? entry.device ?? t('stations.unknownDevice');
  return entry.station.isWeather ? told + t('stations.weatherSuffix') : told;
}

/**
 * A component of its own, so a new time from `useNow` redraws this text and not the whole row.
 */
function Age({ heardAt }: { readonly heardAt: number }) {
  const { type } = useTheme();
  return <Text style={type.dataStrong}>{relativeAge(heardAt, useNow(true))}</Text>;
}

/**
 * The position is checked first, so an entry without one says so even when there is no home. With
 * a position but no home there is nothing to measure from, and a dash is shown. The bearing runs
 * from home to the entry.
 */
function Range({ entry: { position }, home }: Pick<EntryRowProps, 'entry' | 'home'>) {
  const t = useT();
  const { distance } = useUnits();
  if (!position) return t('stations.noPosition');
  return home ? rangeLabel(distance(distanceKm(home, position)), bearingLabel(home, position)) : '—';
}

/**
 * `minWidth: 0` on the texts lets them become narrower than their content. Without it a long
 * comment could push the age and distance out of the row instead of being cut.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 54,
    paddingHorizontal: ROW_EDGE,
    paddingVertical: 8,
  },
  selected: { backgroundColor: colors.brand100 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  topLine: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { ...type.callsign, fontSize: 14, flexShrink: 1 },
  detail: type.secondary,
  tag: {
    flexShrink: 1,
    paddingHorizontal: 5,
    borderRadius: radius.chip,
    fontFamily: fonts.monoSemi,
    fontSize: 9.5,
    lineHeight: 15,
    color: colors.neutral700,
    backgroundColor: colors.surfaceSunken,
  },
  alert: { flexShrink: 0, color: stateColors.failed, backgroundColor: stateColors.failedSubtle },
  end: { alignItems: 'flex-end', gap: 4 },
  below: { flexDirection: 'row', gap: 8 },
  range: type.data,
}));

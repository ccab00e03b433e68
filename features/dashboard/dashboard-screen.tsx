/*
 * Puts the dashboard together: the choice of period, filter and scope at the top, the board of
 * tiles in a scrolling page, and the sheet that adds tiles. The stored board comes from the
 * engine's config and is narrowed to the tiles that can be shown; from there it goes both to the
 * hook that loads the numbers and to the one that arranges the tiles. The board on screen is the
 * arranging object's, which may be ahead of the stored one. While a tile is dragged or resized,
 * scrolling is off.
 */
import { router } from 'expo-router';
import { useMemo, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { dateShort } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackDashboardFilter, trackDashboardPeriod, trackDashboardTile } from '../../foundation/reports/analytics';
import { useSnapshot } from '../../seam/use-snapshot';
import { dayStart } from '../../storage/statistics/local-days';
import {
  IconPlus,
  makeStyles,
  Segmented,
  SHORT_HEADER,
  space,
  TabTitle,
  Touchable,
  useFullBleed,
  useLowWindow,
  useScreenFocused,
  useShortWindow,
  useSplitLayout,
  useTheme,
} from '../../ui';
import { issListFloor } from '../iss/passes/pass-search';
import { AddSheet } from './add-sheet';
import { Board } from './board';
import { GAP } from './board-layout';
import { DASHBOARD_PERIODS, type DashboardPeriod } from './periods';
import { dashboardTiles, missingTiles } from './placement';
import { isShownTile } from './shown-tiles';
import { DASHBOARD_FILTERS, type DashboardFilter, isIssTile, type TileId } from './tile-specs';
import { useBoardArranging } from './use-board-arranging';
import { type DashboardScope, useDashboardNumbers } from './use-dashboard-numbers';
import { useIssPassTile } from './use-iss-pass-tile';

/** After the new tile has been drawn. */
const SCROLL_AFTER_MS = 50;

/** The station's numbers, on tiles that the operator arranges. */
export function DashboardScreen() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const insets = useSafeAreaInsets();
  const low = useLowWindow();
  useFullBleed();

  const [period, setPeriod] = useState<DashboardPeriod>('month');
  const [filter, setFilter] = useState<DashboardFilter>('all');
  // Shared by the tiles, so that a day picked on one is known to all of them.
  const [selectedDay, setSelectedDay] = useState<string | null>(null);
  // Null for a board that hasn't been changed or has been reset; only otherwise does the sheet
  // offer a reset.
  const stored = useEngineValue(({ config }) => config.dashboard);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Memoised so that the hooks below get a new array only when the stored board changes, not with
  // each render.
  const tiles = useMemo(() => dashboardTiles(stored).filter(({ id }) => isShownTile(id)), [stored]);
  // `loadedFor` has a period of its own. The tiles and the note go by that one and not by the
  // period just chosen, so that their words fit the numbers they stand beside.
  const { numbers, isOffered, scope, setScope, ...loadedFor } = useDashboardNumbers(tiles, { period, filter });
  const arranging = useBoardArranging(tiles);
  const { board, drag, isResizing, active } = useSnapshot(arranging.state);

  const hasIssTile = tiles.some(({ id }) => isIssTile(id));
  const passFloor = useEngineValue(({ config }) => issListFloor(config.issPassLineElevation));
  // The first argument is true only while this screen has the focus and the stored board has an
  // ISS tile.
  const iss = useIssPassTile(useScreenFocused() && hasIssTile, passFloor);

  const isHeld = drag !== null || isResizing;

  const [adding, setAdding] = useState(false);
  const scroll = useRef<ScrollView>(null);
  // Refs and not state, because measuring alone needs no new render. They are read when a tile is
  // picked up, which causes one anyway.
  const heights = useRef({ window: 0, content: 0 });
  // Where the board begins within the page. It shifts when the note appears or the header scrolls
  // along, and `add` needs it to find a tile.
  const gridTop = useRef(0);

  // Pressing the current period again changes and tracks nothing. A real change drops the chosen
  // day, which the new period may not contain; `chooseFilter` keeps it.
  function choosePeriod(chosen: DashboardPeriod) {
    if (chosen === period) return;
    setPeriod(chosen);
    setSelectedDay(null);
    trackDashboardPeriod(chosen);
  }

  function chooseFilter(chosen: DashboardFilter) {
    if (chosen === filter) return;
    setFilter(chosen);
    trackDashboardFilter(chosen);
  }

  // Ends both things that a press elsewhere can end: the active tile with its corner controls, and
  // the chosen day.
  function letGo() {
    arranging.letGo();
    setSelectedDay(null);
  }

  /** The ISS tile leads further, but a press that only ends something else leads nowhere. */
  function tap(id: TileId) {
    // With a tile active or a day chosen, the first tap on the ISS tile only clears that, and the
    // second opens the page. Other tiles never lead anywhere.
    if (!isIssTile(id) || active !== null || selectedDay !== null) return letGo();
    trackDashboardTile('opened', id);
    router.push('/iss');
  }

  function add(id: TileId) {
    const place = arranging.add(id);
    setAdding(false);
    // No place is known as long as the board hasn't been measured. The tile is added all the same,
    // just without scrolling to it.
    if (!place) return;
    // Leaves one gap above the tile: a board that starts at 30 and a tile at 216 give 30 + 216 - 8
    // = 238. A tile in the first row could come out below 0, hence the limit.
    const y = Math.max(0, gridTop.current + place.top - GAP);
    // Right away the page would still have its old height, and a tile in a new last row couldn't
    // be reached. The ref may be empty by then if the screen has been left.
    setTimeout(() => scroll.current?.scrollTo({ y, animated: true }), SCROLL_AFTER_MS);
  }

  // Stores null instead of a copy of the usual tiles. With that `stored` becomes null too, and the
  // sheet stops offering the reset.
  function reset() {
    detached(
      'dashboard.reset',
      updateConfig(() => ({ dashboard: null })),
    );
    trackDashboardTile('reset');
    setAdding(false);
  }

  // It would push the board away from under the finger.
  const note =
    active && !drag
      ? t('dashboard.hint.lifted')
      : numbers?.firstDay === null
        ? t('dashboard.empty')
        : numbers && loadedFor.period === 'all'
          ? t('dashboard.since', { date: dateShort(dayStart(numbers.firstDay)) })
          : null;
  // Drawn in one of two places: above the scrolling page, or inside it when the window is low,
  // where it scrolls away and leaves the height to the tiles.
  const head = (
    <Header
      period={period}
      onPeriod={choosePeriod}
      filter={filter}
      onFilter={chooseFilter}
      scope={isOffered ? { scope, setScope } : null}
    />
  );
  // The `Pressable` comes first in the page and so lies beneath the rest. The views over it use
  // `box-none`, and the notes take no touches, so a press between the tiles reaches it and lets
  // go. Right after a drag it ignores the press, because the browser's click on release would
  // otherwise take the controls from the tile just dropped.
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      {!low && head}
      <ScrollView
        ref={scroll}
        scrollEnabled={!isHeld}
        // Tiles stay where they are when the scroll bar goes.
        style={[styles.scroll, isHeld && heights.current.content > heights.current.window && styles.keepsBar]}
        onLayout={({ nativeEvent }) => {
          heights.current.window = nativeEvent.layout.height;
        }}
        onContentSizeChange={(_, height) => {
          // Content higher than the window means that there is a scroll bar. Only then is its room
          // kept while scrolling is off; otherwise the page would become narrower on being held.
          heights.current.content = height;
        }}
        contentContainerStyle={styles.content}
      >
        <View>
          <Pressable
            accessible={false}
            tabIndex={-1}
            aria-hidden
            style={styles.behind}
            onPress={() => !arranging.hasJustReleased && letGo()}
          />
          {low && head}
          {note !== null && (
            <Text pointerEvents="none" style={[type.caption, styles.note]}>
              {note}
            </Text>
          )}
          <View
            pointerEvents="box-none"
            onLayout={({ nativeEvent }) => {
              // Counted from the top of the wrapping view, which also holds the note and, in a low
              // window, the header.
              gridTop.current = nativeEvent.layout.y;
            }}
          >
            <Board
              arranging={arranging}
              shown={{ ...loadedFor, numbers, selectedDay, iss }}
              onSelectDay={setSelectedDay}
              onTap={tap}
            />
          </View>
          {board.length === 0 && (
            <Text pointerEvents="none" style={[type.caption, styles.note]}>
              {t('dashboard.noTiles')}
            </Text>
          )}
        </View>
        <AddButton onPress={() => setAdding(true)} />
      </ScrollView>
      <AddSheet
        visible={adding}
        onClose={() => setAdding(false)}
        missing={missingTiles(tiles).filter(isShownTile)}
        onAdd={add}
        onReset={stored === null ? undefined : reset}
      />
    </View>
  );
}

interface HeaderProps {
  readonly period: DashboardPeriod;
  readonly onPeriod: (period: DashboardPeriod) => void;
  readonly filter: DashboardFilter;
  readonly onFilter: (filter: DashboardFilter) => void;
  /** Null while there is nothing to choose. */
  readonly scope: Pick<DashboardScope, 'scope' | 'setScope'> | null;
}

/**
 * Holds no choice of its own: each control shows the value it is given and reports a press.
 */
function Header({ period, onPeriod, filter, onFilter, scope }: HeaderProps) {
  const styles = useStyles();
  const t = useT();
  const short = useShortWindow();
  // A wide window has room for the periods beside the title, and a short one can't spare the
  // height for a second row. Elsewhere they get a row below.
  const oneRow = useSplitLayout() || short;
  // Each filter has a separate text for screen readers, besides the label that is seen.
  const filters = (
    <Segmented
      label={t('dashboard.filter.label')}
      value={filter}
      options={DASHBOARD_FILTERS.map((value) => ({
        value,
        label: t(`dashboard.filter.${value}`),
        a11y: t(`dashboard.filter.${value}.spoken`),
      }))}
      onChange={onFilter}
    />
  );
  const periods = (
    <Segmented
      fill
      label={t('dashboard.title')}
      value={period}
      options={DASHBOARD_PERIODS.map((value) => ({ value, label: t(`dashboard.period.${value}`) }))}
      onChange={onPeriod}
    />
  );
  // Null when there is no scope to choose, and then its row is left out as well.
  const scopes = scope && (
    <Segmented
      fill
      label={t('dashboard.scope.label')}
      value={scope.scope}
      options={(['device', 'all'] as const).map((value) => ({ value, label: t(`dashboard.scope.${value}`) }))}
      onChange={scope.setScope}
    />
  );
  return (
    <View style={[styles.header, short && SHORT_HEADER]}>
      <View style={styles.row}>
        <TabTitle title={t('dashboard.title')} />
        {oneRow && periods}
        {filters}
      </View>
      {!oneRow && <View style={styles.choice}>{periods}</View>}
      {scopes && <View style={styles.choice}>{scopes}</View>}
    </View>
  );
}

function AddButton({ onPress }: { readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  return (
    <Touchable role="button" onPress={onPress} style={styles.add}>
      <IconPlus size={18} color={colors.neutral700} />
      <Text style={[type.bodyStrong, { color: colors.neutral700 }]}>{t('dashboard.add')}</Text>
    </Touchable>
  );
}

/**
 * Properties such as `scrollbarGutter` are meant for browsers. Spread as `object`, they aren't
 * checked against the style types, so a misspelt one goes unnoticed.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { paddingHorizontal: 18, paddingTop: 12, paddingBottom: 10, gap: 10 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  choice: { maxWidth: 480 },
  scroll: { flex: 1 },
  keepsBar: { ...({ scrollbarGutter: 'stable' } as object) },
  content: {
    paddingHorizontal: 14,
    paddingTop: 4,
    paddingBottom: space[6],
    gap: 12,
    ...({ userSelect: 'none' } as object),
  },
  behind: { ...StyleSheet.absoluteFill, ...({ cursor: 'default' } as object) },
  note: { paddingHorizontal: 4, paddingBottom: 10 },
  add: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    minHeight: 48,
    borderRadius: 16,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: colors.border,
  },
}));

/*
 * Draws the list of heard stations and objects, either as a tab of its own or as a pane beside an
 * open page. Both ways end in StationList, which holds what is asked for, whether the list is at
 * its top, and whether world stations are wanted. It calls useWorldEntries before useStationList,
 * because the recent world rows are merged, filtered and sorted together with those heard. Chips
 * and search box change that local state, while the sort button writes the engine's config, from
 * which the new order comes back. What the back-end finds for a search stays outside the sorted
 * rows, in the footer.
 */
import { type Href, useGlobalSearchParams, usePathname } from 'expo-router';
import { Fragment, type ReactNode, useCallback, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { LatLon } from '../../../foundation/great-circle';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import {
  Chip,
  EngineGate,
  LongList,
  type LongListHandle,
  makeStyles,
  NothingSelected,
  Panel,
  pushRow,
  routeParam,
  type ScrollPosition,
  SearchBox,
  SectionHeading,
  SmallButton,
  TabHeader,
  UnderHead,
  useRowOpener,
  useScreenFocused,
  useShortWindow,
  useSplitLayout,
} from '../../../ui';
import { NothingHeard } from '../../location/nothing-heard';
import { HeaderTools } from '../../packets/header-tools';
import { isWorldObject, worldName } from '../../world/world-names';
import { EntryRow } from './entry-row';
import { type Asked, ENTRY_KINDS, type StationListEntry, subjectOf } from './station-entries';
import { useHome, useStationList } from './use-station-list';
import { useWorldEntries } from './use-world-entries';

/** The tab with everybody and everything that the station heard. */
export function StationsScreen() {
  // On a single column no page stands open beside the list, so no row is marked and a tap pushes
  // the page.
  return useSplitLayout() ? <NothingSelected section="stations" /> : <StationList selected={null} open={pushRow} />;
}

/** The same beside the open station. */
export function StationListPane() {
  // The open page is another route than the pane, so its parameters have to be the global ones.
  const selected = selectedKey(usePathname(), useGlobalSearchParams());
  return <StationList pane selected={selected} open={useRowOpener('stations')} />;
}

/** The row whose page is open. */
function selectedKey(path: string, params: Readonly<Record<string, unknown>>): string | null {
  // '/station/Q0CAR' splits into '', 'station' and 'Q0CAR', so the second part names the page.
  // Each parameter is read only on the pages it belongs to; on others it counts as empty.
  const [, page] = path.split('/');
  const callsign = page === 'station' || page === 'track' ? routeParam(params.callsign) : '';
  const name = page === 'object' ? routeParam(params.name) : '';
  const id = page === 'world' ? routeParam(params.id) : '';
  // StationList compares this key with subjectOf(entry) by ===, so the prefixes here and there
  // must stay the same. World ids go first and end up as either kind: an object under its world
  // name, a station under the id itself.
  if (id !== '') return isWorldObject(id) ? `obj:${worldName(id)}` : `sta:${id}`;
  if (callsign !== '') return `sta:${callsign}`;
  return name === '' ? null : `obj:${name}`;
}

interface StationListProps {
  /** It stands beside the open station. */
  readonly pane?: boolean;
  /** What the open page is about. */
  readonly selected: string | null;
  /**
   * A dependency of renderRow: a new function on each render would give the list a new row
   * renderer each time.
   */
  readonly open: (href: Href) => void;
}

/** Whoever has scrolled further than this reads, and the rows under their eyes stay where they are. */
const AT_TOP = 40;

function StationList({ pane = false, selected, open }: StationListProps) {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  const short = useShortWindow();
  const focused = useScreenFocused();
  const ready = useEngineValue((engine) => engine.ready);
  // An error counts only until the engine is ready.
  const error = useEngineValue((engine) => (engine.ready ? null : engine.error));
  const [asked, setAsked] = useState<Asked>({ kind: 'all', onFrequency: false, search: '' });
  const [atTop, setAtTop] = useState(true);
  const home = useHome();
  // Sorting by distance takes both the setting and a place to measure from. Without a home the
  // list falls back to the newest first, whatever the config says.
  const nearest = useEngineValue(({ config }) => config.stationListSort !== 'recent') && home !== null;
  // The pane counts as watched even when its screen isn't the focused one. In the newest-first
  // order a list scrolled to 41 stands still and one at 40 moves on; in the nearest-first order it
  // follows at any scroll position.
  const follows = (focused || pane) && (nearest || atTop);
  const [withWorld, setWithWorld] = useState(false);
  // Losing focus only holds back new requests for recent stations; the rows already fetched stay
  // as long as the world is switched on.
  const world = useWorldEntries({ isWanted: withWorld, looking: focused || pane, search: asked.search });
  // The count of heard stations comes from the newest data even while the rows stand still, so the
  // header can run ahead of the list. A changed filter or search applies to a standing list too.
  const { entries, heard } = useStationList(asked, nearest ? home : null, follows, world.recent);

  // Serves the rows of the list and those in the footer, so both mark the selected one and open
  // alike.
  const renderRow = useCallback(
    (entry: StationListEntry) => (
      <EntryRow entry={entry} home={home} selected={subjectOf(entry) === selected} open={open} />
    ),
    [home, selected, open],
  );
  const list = useRef<LongListHandle>(null);
  // What fits best stands first, also for somebody who had scrolled further.
  const toFirstRow = () => entries.length > 0 && list.current?.scrollToRow(0);

  function ask(change: Partial<Asked>) {
    setAsked({ ...asked, ...change });
    // Tests the row count from before the change, since the new question takes effect only with
    // the next render. An empty list has no first row to scroll to.
    toFirstRow();
  }

  const chips = (
    <Chips asked={asked} onChange={ask}>
      {world.isOffered && (
        <Chip
          role="checkbox"
          label={t('stations.world.chip')}
          chosen={withWorld}
          onPress={() => setWithWorld(!withWorld)}
        />
      )}
    </Chips>
  );
  // Compared by subject, so a station that is already listed isn't repeated below as a find. Only
  // shown rows count: one that the kind or frequency chips hide can still turn up among the finds.
  const listed = useMemo(() => new Set(entries.map(subjectOf)), [entries]);
  const foundElsewhere = world.found.filter((entry) => !listed.has(subjectOf(entry)));
  const search = (
    <>
      <SearchBox
        value={asked.search}
        onChange={(text) => ask({ search: text })}
        label={t('common.search')}
        placeholder={t('stations.searchPlaceholder')}
        autoCapitalize="characters"
      />
      <SortButton home={home} nearest={nearest} onFlip={toFirstRow} />
    </>
  );
  // A short window gets chips and search in one wrapping row to save height; otherwise the search
  // stands above the chips.
  const head = (
    <>
      <TabHeader title={t('stations.title')} meta={t('stations.meta', { shown: entries.length, heard })}>
        <HeaderTools />
      </TabHeader>
      {short ? (
        <View style={[styles.tools, styles.closeUp]}>
          {chips}
          {search}
        </View>
      ) : (
        <>
          <View style={styles.tools}>{search}</View>
          <View style={styles.chips}>{chips}</View>
        </>
      )}
    </>
  );
  // The footer tells two empty lists apart: nothing heard at all, or something heard that the
  // filters hide. The finds follow in either case, so a search can succeed under an empty list.
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <UnderHead head={head}>
        <EngineGate ready={ready} error={error}>
          <Panel style={styles.panel}>
            <LongList
              ref={list}
              data={entries}
              keyOf={entryKey}
              renderRow={renderRow}
              rowHeight={58}
              onScroll={({ fromStart }: ScrollPosition) => setAtTop(fromStart <= AT_TOP)}
              footer={
                <>
                  {entries.length === 0 &&
                    (heard === 0 ? <NothingHeard /> : <Text style={styles.empty}>{t('stations.emptyFiltered')}</Text>)}
                  {foundElsewhere.length > 0 && <SectionHeading label={t('stations.world.found')} />}
                  {foundElsewhere.map((entry) => (
                    <Fragment key={entry.key}>{renderRow(entry)}</Fragment>
                  ))}
                </>
              }
            />
          </Panel>
        </EngineGate>
      </UnderHead>
    </View>
  );
}

function entryKey({ key }: StationListEntry): string {
  return key;
}

interface ChipsProps {
  readonly asked: Asked;
  /**
   * Gets only the fields that change; StationList lays them over the rest.
   */
  readonly onChange: (change: Partial<Asked>) => void;
  readonly children: ReactNode;
}

/**
 * The kinds exclude one another, while the frequency chip and the children switch on their own.
 * Pressing the chosen kind again changes nothing, but still takes the list to its first row.
 */
function Chips({ asked, onChange, children }: ChipsProps) {
  const styles = useStyles();
  const t = useT();
  const { kind, onFrequency } = asked;
  return (
    <View style={styles.chipRow}>
      <View role="radiogroup" aria-label={t('stations.title')} style={styles.kinds}>
        {ENTRY_KINDS.map((one) => (
          <Chip
            key={one}
            label={t(`stations.kind.${one}`)}
            chosen={one === kind}
            onPress={() => onChange({ kind: one })}
          />
        ))}
      </View>
      <Chip
        role="checkbox"
        label={t('stations.filter.onFrequency')}
        chosen={onFrequency}
        onPress={() => onChange({ onFrequency: !onFrequency })}
      />
      {children}
    </View>
  );
}

interface SortButtonProps {
  readonly home: LatLon | null;
  readonly nearest: boolean;
  readonly onFlip: () => void;
}

/** Shows the order that holds. Without a place to measure from there is only one. */
function SortButton({ home, nearest, onFlip }: SortButtonProps) {
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // The button is disabled without a home, so the order shown here is also the stored one, and its
  // opposite is the right one to save. The save isn't awaited before the list scrolls up.
  function flip() {
    const stationListSort = nearest ? 'recent' : 'distance';
    trackSettingChanged('station_list_sort', stationListSort);
    detached('stations.listSort', updateConfig({ stationListSort }));
    onFlip();
  }

  return (
    <SmallButton
      label={t(nearest ? 'stations.sort.nearest' : 'stations.sort.newest')}
      disabled={home === null}
      onPress={flip}
    />
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  tools: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    paddingTop: 12,
  },
  closeUp: { paddingVertical: 6 },
  chips: { paddingHorizontal: 14, paddingVertical: 10 },
  chipRow: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 14, rowGap: 6 },
  kinds: { maxWidth: '100%', flexDirection: 'row', flexWrap: 'wrap', gap: 5 },
  panel: { marginBottom: 14 },
  empty: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
}));

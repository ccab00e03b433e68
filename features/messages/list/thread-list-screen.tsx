/*
 * Shows the inbox as one scrolling list: conversations first, then stored messages that hold the
 * typed words. `ThreadList` owns the filter text and draws the head, while `Threads` joins the
 * rows from `useRows` with the lines from `useResultLines`. Kinds, flags, stations and
 * configuration are read from the engine through hooks, and `listThreads` makes the rows from
 * them. Older conversations are read in through `readOn` as the end of the list comes near.
 */
import { type Href, useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { type ReactNode, useCallback, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue, useStationsValue, useThreadsValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import type { Thread, ThreadKind } from '../../../storage';
import {
  EngineGate,
  IconArchive,
  IconChevron,
  IconClock,
  IconPlus,
  LongList,
  makeStyles,
  NothingSelected,
  Panel,
  pushRow,
  type RowSelection,
  radius,
  rowSelection,
  SearchBox,
  SHORT_HEADER,
  TabHeader,
  TabTitle,
  Touchable,
  UnderHead,
  useMotion,
  useNow,
  useRowOpener,
  useShortWindow,
  useSplitLayout,
} from '../../../ui';
import { ConnectionStatus } from '../../radio/connection-status';
import { BatteryNotice, BeaconNotice, NoLinkNotice } from '../../radio/notices';
import { EmptyState } from './empty-thread-list';
import { useLeftNets } from './left-nets';
import { enabledGroups, type ListedThread, listThreads, provenanceByPeer } from './listed-threads';
import { keyOfLine, type ResultLine, ResultLineRow, SHORTEST_QUERY, useFound, useResultLines } from './search-results';
import { ThreadFilterBar } from './thread-filter-bar';
import { deriveThreadKindOptions } from './thread-kinds';
import { ThreadMenu } from './thread-menu';
import { ThreadRow } from './thread-row';
import { useInbox } from './use-inbox';
import { useThreadsWithFiles } from './use-threads-with-files';

/** The first tab: every conversation, the latest first. */
export function ThreadListScreen() {
  // In the split layout the list already stands in the pane, so the tab's own page only says that
  // nothing is selected.
  return useSplitLayout() ? <NothingSelected section="messages" /> : <ThreadList />;
}

/** The same beside the open conversation. */
export function ThreadListPane() {
  // The pane lies outside the page that is open, so it takes the path and the global parameters to
  // learn which row to mark.
  const selection = rowSelection(usePathname(), useGlobalSearchParams());
  return <ThreadList selection={selection} openRow={useRowOpener('messages')} />;
}

type Selection = Pick<RowSelection, 'threadId' | 'net'>;

/** More than a quick finger scrolls while older conversations are read. */
const NEAR_END = 2000;
/**
 * For the list without a page beside it: no id or net equals null, so no row is marked as
 * selected.
 */
const NOTHING_OPEN: Selection = { threadId: null, net: null };

interface ThreadListProps {
  readonly selection?: Selection;
  readonly openRow?: (href: Href) => void;
}

function ThreadList({ selection = NOTHING_OPEN, openRow = pushRow }: ThreadListProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const insets = useSafeAreaInsets();
  const short = useShortWindow();
  // Until the view has been filled for the first time `changedAt` is null, and the gate holds the
  // list back. Otherwise an inbox not yet read would look like an empty one.
  const listed = useThreadsValue((view) => view.changedAt !== null);
  // An error counts only while the engine isn't ready; one left over from an earlier attempt must
  // not cover a working list.
  const error = useEngineValue((engine) => (engine.ready ? null : engine.error));
  const setThreadKinds = useEngineValue((engine) => engine.setThreadKinds);
  // Kept here rather than in `Threads`, because the box stands in the head and the rows below it.
  // It also outlives a change between the short and the tall head.
  const [filter, setFilter] = useState('');
  const { kinds, options } = useKinds();

  // Made once and placed in either head, so that both layouts work on the same text and the same
  // kinds.
  const filterBox = <FilterBox value={filter} onChange={setFilter} />;
  const filterBar = <ThreadFilterBar options={options} kinds={kinds} onChange={setThreadKinds} />;
  // In a short window title, filter and connection status share one wrapping line, which leaves
  // more height for the conversations. The notices follow in both layouts.
  const head = (
    <>
      {short ? (
        <View style={styles.shortHeader}>
          <View style={styles.shortTitle}>
            <TabTitle title={t('messages.screenTitle')} />
          </View>
          <View style={styles.shortFilter}>{filterBox}</View>
          {filterBar}
          <ConnectionStatus />
        </View>
      ) : (
        <>
          <TabHeader title={t('messages.screenTitle')}>
            <ConnectionStatus />
          </TabHeader>
          <View style={styles.filters}>
            {filterBox}
            {filterBar}
          </View>
        </>
      )}
      <NoLinkNotice />
      <BeaconNotice />
      <BatteryNotice />
    </>
  );
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <UnderHead head={head}>
        <EngineGate ready={listed} error={error}>
          <Panel>
            <Threads filter={filter} selection={selection} openRow={openRow} />
          </Panel>
        </EngineGate>
      </UnderHead>
      <Touchable
        role="button"
        aria-label={t('compose.title')}
        scaleTo={0.9}
        onPress={() => router.push('/compose')}
        style={styles.compose}
      >
        <IconPlus />
      </Touchable>
    </View>
  );
}

/**
 * The kinds chosen and those offered, as far as the feature flags allow. Packet has to go from
 * both: with direct and packet chosen and the flag off, a leftover packet would make the sizes
 * that the filter bar compares misleading. The counts cover the conversations of the engine's
 * view, without older ones that were read in later. Memoizing keeps the same set from render to
 * render while nothing changes.
 */
function useKinds() {
  const chosen = useEngineValue((engine) => engine.threadKinds);
  const packet = useFeatureFlag('packet');
  const threads = useThreadsValue((view) => view.threads);
  return useMemo(() => {
    const offered = (kind: ThreadKind) => packet || kind !== 'packet';
    return {
      kinds: new Set([...chosen].filter(offered)),
      options: deriveThreadKindOptions(threads).filter(({ kind }) => offered(kind)),
    };
  }, [chosen, packet, threads]);
}

interface ThreadsProps extends Required<ThreadListProps> {
  readonly filter: string;
}

/**
 * The scrolling part. The same filter text narrows the conversations at once and asks for messages
 * after the typing pause, so the rows come first and the result lines join them below.
 */
function Threads({ filter, selection, openRow }: ThreadsProps) {
  const styles = useStyles();
  const t = useT();
  const { kinds, options } = useKinds();
  const { threads, readOn } = useInbox(kinds, filter);
  const rows = useRows(threads, filter, selection);
  const query = filter.trim();
  const found = useFound(filter);
  const lines = useResultLines(found);
  // Memoized so that a render for another reason, such as opening the menu, gives the list the
  // same data.
  const data = useMemo<readonly Line[]>(() => [...rows, ...lines], [rows, lines]);
  // `found` is null for a short text as well, so the length decides: "a" isn't being searched for,
  // "ab" is until its answer comes.
  const isSearching = found === null && query.length >= SHORTEST_QUERY;
  // Closing sets `open` to false and keeps the row, so the menu still has its thread and title
  // while it goes away.
  const [menu, setMenu] = useState<{ readonly row: ListedThread; readonly open: boolean } | null>(null);
  // Needs no dependencies, as it replaces the whole state; the rows thus get the same function
  // each time.
  const openMenu = useCallback((row: ListedThread) => setMenu({ row, open: true }), []);
  // Changes with the query because result lines mark it in their text, and otherwise stays the
  // same so that rows needn't be drawn again.
  const renderRow = useCallback(
    (line: Line, isFirst: boolean) =>
      isThread(line) ? (
        <ThreadRow row={line} first={isFirst} open={openRow} openMenu={openMenu} />
      ) : (
        <ResultLineRow line={line} query={query} open={openRow} />
      ),
    [openRow, openMenu, query],
  );
  // The footer calls the list empty only when there is no line and no search under way, so that
  // message doesn't flash up before an answer. The links to waiting and archived conversations
  // stand outside the data and don't count as lines.
  return (
    <>
      <LongList
        data={data}
        keyOf={keyOf}
        renderRow={renderRow}
        rowHeight={62}
        glides={useMotion()}
        onScroll={({ fromEnd }) => fromEnd < NEAR_END && readOn()}
        contentStyle={styles.list}
        header={<WaitingLink />}
        footer={
          <>
            {isSearching && (
              <Text role="status" style={styles.searching}>
                {t('search.searching')}
              </Text>
            )}
            {data.length === 0 && !isSearching && <EmptyState options={options} kinds={kinds} filter={filter} />}
            <ArchivedLink />
          </>
        }
      />
      {menu && (
        <ThreadMenu
          thread={menu.row.thread}
          title={menu.row.name}
          visible={menu.open}
          onClose={() => setMenu({ ...menu, open: false })}
        />
      )}
    </>
  );
}

/** A conversation, or below them what the messages hold of the words that were typed. */
type Line = ListedThread | ResultLine;

/**
 * The string test has to come first, since `in` throws on a string. What remains is told apart by
 * the `thread` field, which only a conversation's row has.
 */
function isThread(line: Line): line is ListedThread {
  return typeof line !== 'string' && 'thread' in line;
}

function keyOf(line: Line): string {
  return isThread(line) ? line.id : keyOfLine(line);
}

/**
 * Gathers what `listThreads` needs from the engine, the flags and the clock, and returns the rows.
 * The list is built anew on each render, then compared with the one before.
 */
function useRows(inbox: readonly Thread[], filter: string, selection: Selection): readonly ListedThread[] {
  // Names and ages are in the user's language.
  useT();
  // One moment serves all ages of a render, and its ticking makes them grow while the list stays
  // open.
  const now = useNow(true);
  // From here on `threads` are those that the hook returns, not the inbox itself; peers and rows
  // must both be taken from them to fit together.
  const { threads, fileOnly } = useThreadsWithFiles(inbox, now);
  const services = useEngineValue((engine) => engine.registry.all);
  const messageGroups = useEngineValue(({ config }) => config.messageGroups);
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const groupsOn = useFeatureFlag('group-messages');
  const { kinds } = useKinds();
  // Memoized by the threads, so that the set isn't rebuilt for each tick of the clock that leaves
  // them alone.
  const peers = useMemo(() => new Set(threads.map(({ peer }) => peer)), [threads]);
  // Stations without a conversation are passed over. With `groupSsids` on, N0CALL-7 counts towards
  // the conversation with N0CALL, unless N0CALL-7 has one of its own.
  const provenance = useStationsValue(({ stations }) => provenanceByPeer(stations, peers, groupSsids));
  // With the flag off this is empty: group conversations without a message then disappear, and the
  // others are shown as switched off.
  const groups = enabledGroups(messageGroups, groupsOn);
  const leftNets = useLeftNets(now);
  const facts = { kinds, filter, groups, leftNets, fileOnly, services, provenance, selection, now };
  const rows = listThreads(threads, facts);
  // A row is drawn again only when it is another one.
  const shown = useRef(rows);
  // Written during the render, so that the next one compares with exactly what this one handed
  // out.
  shown.current = keepUnchanged(shown.current, rows);
  return shown.current;
}

interface FilterBoxProps {
  readonly value: string;
  readonly onChange: (text: string) => void;
}

/** Searches the conversations and what was said in them. The link at its end leads to the search alone. */
function FilterBox(props: FilterBoxProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  return (
    <SearchBox {...props} label={t('messages.searchPlaceholder')}>
      <Touchable
        role="link"
        aria-label={t('search.placeholder')}
        hitSlop={8}
        onPress={() => router.push({ pathname: '/search', params: { text: props.value } })}
      >
        <Text style={styles.searchAll}>{t('messages.searchAll')}</Text>
      </Touchable>
    </SearchBox>
  );
}

/**
 * Stands above the conversations and draws nothing while no watch has been heard.
 */
function WaitingLink() {
  const t = useT();
  const count = useEngineValue((engine) => engine.heardWatches.length);
  if (count === 0) return null;
  return <ListLink href="/waiting" icon={<IconClock size={16} />} label={t('threads.waiting', { count })} below />;
}

/**
 * Stands in the footer, so it can be reached even when the filter leaves no line. The count comes
 * from the view, and at 0 there is no link.
 */
function ArchivedLink() {
  const t = useT();
  const count = useThreadsValue((view) => view.archivedCount);
  if (count === 0) return null;
  return <ListLink href="/archived" icon={<IconArchive size={16} />} label={t('messages.archivedCount', { count })} />;
}

interface ListLinkProps {
  readonly href: '/waiting' | '/archived';
  readonly icon: ReactNode;
  readonly label: string;
  /** The conversations come below it. */
  readonly below?: boolean;
}

/** A row that leads to another list. */
function ListLink({ href, icon, label, below = false }: ListLinkProps) {
  // The dividing line lies on the side of the conversations: under the link in the list's header,
  // over the one in its footer.
  const styles = useStyles();
  const router = useRouter();
  return (
    <Touchable
      role="link"
      wash
      scaleTo={1}
      onPress={() => router.push(href)}
      style={[styles.link, below ? styles.lineBelow : styles.lineAbove]}
    >
      {icon}
      <Text style={styles.linkText}>{label}</Text>
      <IconChevron />
    </Touchable>
  );
}

/**
 * The compose button floats over the list and reaches 18 + 54 = 72 up from the bottom, so the
 * padding of 84 leaves 12 free between it and the last row. If the button grows or moves, that
 * padding has to follow.
 */
const useStyles = makeStyles(({ colors, shadowMd, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  shortHeader: {
    ...SHORT_HEADER,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 4,
    paddingHorizontal: 18,
  },
  shortTitle: { flexDirection: 'row', flexGrow: 1, minWidth: 130 },
  shortFilter: { flexDirection: 'row', flexGrow: 1, flexShrink: 1, minWidth: 140 },
  filters: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 12,
  },
  searching: { ...type.body, color: colors.neutral700, paddingHorizontal: 16, paddingVertical: 20 },
  searchAll: { ...type.buttonSmall, color: colors.brand700 },
  // The last row has to come out from under the button.
  list: { paddingBottom: 84 },
  compose: {
    position: 'absolute',
    right: 26,
    bottom: 18,
    width: 54,
    height: 54,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.card,
    backgroundColor: colors.brand500,
    ...shadowMd,
  },
  link: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 46, paddingHorizontal: 16 },
  lineBelow: { borderBottomWidth: 1, borderBottomColor: colors.dividerSoft },
  lineAbove: { borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  linkText: { ...type.bodyStrong, flex: 1 },
}));

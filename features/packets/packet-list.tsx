/*
 * Shows the packet log as a long list with search, filters, export and jumps to a single packet.
 * PacketList holds the search and filter state, reads the window of packets while the app is
 * active and the screen is in front or a pane, and has useListedPackets turn it into list items.
 * Packets then cuts those items twice: rows above a jump's anchor are left out, and nextPart
 * decides how many of the rest are laid out. Scroll position feeds back into that second cut.
 * Requests from the address go through the same setters as the operator's own presses.
 */
import type { Href } from 'expo-router';
import { useCallback, useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { dateShort, upperCase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { uptime } from '../../foundation/time/uptime';
import { hasRadioChannel } from '../../links/channels/channel';
import type { StoredPacket } from '../../storage';
import {
  EngineGate,
  IconArrowDown,
  LongList,
  type LongListHandle,
  makeStyles,
  Panel,
  pushRow,
  radius,
  type ScrollPosition,
  SearchBox,
  Touchable,
  UnderHead,
  useAnnounce,
  useAppActive,
  useClock,
  useScreenFocused,
  useShortWindow,
  useWordsRoom,
} from '../../ui';
import { NothingHeard } from '../location/nothing-heard';
import { GapRow } from './gap-row';
import { type ListItem, QUICK_FILTERS, type QuickFilter, quickFilterChoice } from './listed-packets';
import { ComposeButton, ExportButton, PacketsHeader, QuickFilterChips } from './packet-list-tools';
import { PacketRow } from './packet-row';
import { WINDOW_ROWS } from './packet-window';
import { NOTHING_SHOWN, nextPart, type ShownPart } from './shown-part';
import { useListedPackets } from './use-listed-packets';
import {
  EARLIER_ROWS,
  type PacketJump,
  placeOf,
  ROWS_ABOVE_ANCHOR,
  useArrival,
  usePacketJump,
} from './use-packet-jump';
import { usePacketWindow } from './use-packet-window';

/** What another screen wants to be shown here, as it stands in the address. The times make each request a new one. */
export interface JumpRequest {
  /**
   * Text for the search box; empty clears it.
   */
  readonly q: string;
  /**
   * Compared with QUICK_FILTERS before use, since an address can hold any text.
   */
  readonly filter: string;
  /**
   * Never read as a time: a changed value only makes the effect run again for the same filter.
   */
  readonly filterAt: string;
  /**
   * A packet's id in digits, or empty for no packet.
   */
  readonly highlight: string;
  readonly highlightAt: string;
}

/**
 * Stands in when no jump is given. Its empty filter matches no quick filter and its empty
 * highlight is passed over, so it only leaves the search empty.
 */
const NO_REQUEST: JumpRequest = { q: '', filter: '', filterAt: '', highlight: '', highlightAt: '' };

/** Whoever comes back later than this wants to see what is new. */
const ABSENCE_MS = 120_000;

interface PacketListProps {
  /** It lies over another screen. */
  readonly stacked?: boolean;
  /** It stands beside the open packet. */
  readonly pane?: boolean;
  readonly jump?: JumpRequest;
  readonly selectedPacket?: number | null;
  /**
   * Replaceable so that a list beside an open packet can open rows in its own way; pushRow
   * otherwise.
   */
  readonly openRow?: (href: Href) => void;
}

/** The packet log, the newest first, with what narrows it. */
export function PacketList({
  stacked = false,
  pane = false,
  jump: request = NO_REQUEST,
  selectedPacket = null,
  openRow = pushRow,
}: PacketListProps) {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  const short = useShortWindow();
  const focused = useScreenFocused();
  const active = useAppActive();
  const ready = useEngineValue((engine) => engine.ready);
  const error = useEngineValue((engine) => (engine.ready ? null : engine.error));
  const hasRadio = useEngineValue(({ config }) => hasRadioChannel(config.channels));
  const [chosenFilter, setQuickFilter] = useState<QuickFilter>('all');
  // Starts with the requested text, so that the first render is filtered already and doesn't wait
  // for the effect in useRequests.
  const [search, setSearch] = useState(request.q);
  const [everyCopy, setEveryCopy] = useState(true);
  const [exportNote, setExportNote] = useState<string | null>(null);
  const jump = usePacketJump();
  // Drawn in small steps: on a busy feed half of what is on screen changes with every reading.
  const content = useDeferredValue(usePacketWindow(active && (focused || pane), everyCopy));
  // The pressed filter and the one in force are kept apart. Chips and listing both go by the one
  // in force, while the operator's choice stays in state and is weighed again whenever the rows or
  // the radio setting change.
  const { offered, inForce: quickFilter } = useMemo(
    () => quickFilterChoice(chosenFilter, content.rows, hasRadio),
    [chosenFilter, content.rows, hasRadio],
  );
  // The export gets the packets and the list gets the items, which can also be gaps. Both come
  // from one call, so that the file and the screen follow the same filters.
  const { packets, items, filters } = useListedPackets(content, jump, {
    quickFilter,
    search,
    everyCopy,
    selected: selectedPacket,
  });
  useRequests(request, { jump, setSearch, setQuickFilter });

  const jumpNote = jump.note && t(jump.note);
  // The switch is offered only if some row in the whole window has copies, whatever the filters
  // leave. Before the rows are read the test gives undefined, which also hides it.
  const chips = (
    <QuickFilterChips
      offered={offered}
      chosen={quickFilter}
      onChoose={setQuickFilter}
      everyCopy={content.rows?.some(({ copies = 0 }) => copies > 0) ? everyCopy : null}
      onEveryCopy={setEveryCopy}
    />
  );
  const searchRoom = useWordsRoom(140);
  const tools = (
    <>
      <View style={[searchRoom, pane && styles.searchInPane]}>
        <SearchBox value={search} onChange={setSearch} label={t('packets.filterPlaceholder')} />
      </View>
      <ExportButton packets={packets} onNote={setExportNote} />
      <ComposeButton />
    </>
  );
  const head = (
    <>
      <PacketsHeader stacked={stacked} />
      {short ? (
        <View style={[styles.tools, styles.closeUp]}>
          {chips}
          {tools}
        </View>
      ) : (
        <>
          <View style={styles.chips}>{chips}</View>
          <View style={styles.tools}>{tools}</View>
        </>
      )}
      <Note text={exportNote} onDismiss={() => setExportNote(null)} />
      <Note text={jumpNote} onDismiss={jump.dismissNote} />
    </>
  );
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <UnderHead head={head}>
        <EngineGate ready={ready} error={error}>
          <Packets
            shown={focused || pane}
            items={items}
            filters={filters}
            window={content.rows}
            jump={jump}
            openRow={openRow}
          />
        </EngineGate>
      </UnderHead>
    </View>
  );
}

interface RequestTargets {
  readonly jump: PacketJump;
  readonly setSearch: (text: string) => void;
  readonly setQuickFilter: (filter: QuickFilter) => void;
}

/** Does what the address asks for, each time that it asks. */
function useRequests(
  { q, filter, filterAt, highlight, highlightAt }: JumpRequest,
  { jump: { go }, setSearch, setQuickFilter }: RequestTargets,
): void {
  // Effects run in the order in which they stand here. When one address carries a search, a filter
  // and a packet, the packet's effect comes last and its resets win over the other two.
  useEffect(() => setSearch(q), [q, setSearch]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same filter may be asked for again
  useEffect(() => {
    // Finding the value among the known filters also gives it the type QuickFilter. Unknown or
    // empty text leaves the present filter alone.
    const wanted = QUICK_FILTERS.find((known) => known === filter);
    if (wanted) setQuickFilter(wanted);
  }, [filter, filterAt, setQuickFilter]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same packet may be asked for again
  useEffect(() => {
    // The empty string needs its own test, because Number('') is 0 and would pass as an id. Text
    // such as "abc" becomes NaN and is dropped by the second test.
    if (highlight === '' || !Number.isFinite(Number(highlight))) return;
    // Filter and search are opened up before the jump, since either could keep the wanted packet
    // out of the list.
    setQuickFilter('all');
    setSearch('');
    go(Number(highlight));
  }, [highlight, highlightAt, go, setSearch, setQuickFilter]);
}

/**
 * Calls back when the list is shown again after more than ABSENCE_MS. The effect's cleanup notes
 * the moment of leaving and its next run measures from there: 130 seconds away calls back, exactly
 * 120 don't. The first showing has no such moment and never counts as a return.
 */
function useAbsence(shown: boolean, onLongAbsence: () => void): void {
  const leftAt = useRef<number | null>(null);
  useEffect(() => {
    if (!shown) return;
    if (leftAt.current !== null && uptime() - leftAt.current > ABSENCE_MS) onLongAbsence();
    // The cleanup also runs when only the callback changes while the list is shown. The next run
    // follows at once and measures next to nothing, so that isn't taken for an absence.
    return () => {
      leftAt.current = uptime();
    };
  }, [shown, onLongAbsence]);
}

/**
 * A message that goes away when it is pressed. The announcing hook stands before the early return
 * because hooks must run in every render, so it is called with null as well.
 */
function Note({ text, onDismiss }: { readonly text: string | null; readonly onDismiss: () => void }) {
  const styles = useStyles();
  const t = useT();
  useAnnounce(text);
  if (text === null) return null;
  return (
    <Touchable role="button" scaleTo={1} onPress={onDismiss} style={styles.note}>
      <Text style={styles.noteText}>{t('packets.note.dismiss', { note: text })}</Text>
    </Touchable>
  );
}

/** New packets appear at the top for whoever is this near to it, and above the view for whoever isn't. */
const AT_TOP = 80;
/**
 * Between the two limits the list no longer counts as being at the top, but the button back to the
 * top isn't shown yet.
 */
const NEAR_TOP = 400;
/** More rows are laid out before the end comes into sight. */
const NEAR_END = 1200;

interface PacketsProps {
  /** The screen is in front, or beside the one that is. */
  readonly shown: boolean;
  readonly items: readonly ListItem[];
  /**
   * Handed on to nextPart unread; it is also a dependency of the memo, so a new value has the part
   * worked out again.
   */
  readonly filters: unknown;
  /**
   * The rows as read, before any filter. Null while there are none yet, which useArrival is told
   * as not loaded.
   */
  readonly window: readonly StoredPacket[] | null;
  readonly jump: PacketJump;
  readonly openRow: (href: Href) => void;
}

/**
 * Lays out the items and keeps the scroll position. Items pass through two cuts, first below the
 * anchor and then the part that nextPart allows; row numbers given to scrollTo count within what
 * is left.
 */
function Packets({ shown, items, filters, window, jump, openRow }: PacketsProps) {
  const styles = useStyles();
  const t = useT();
  const identity = useEngineValue((engine) => engine.identity.call);
  const channels = useEngineValue(({ config }) => config.channels);
  const list = useRef<LongListHandle>(null);
  // An object rather than a bare number: asking for the same row twice makes a new object, so the
  // scroll effect runs again. React would skip a state update to an equal number.
  const [scroll, setScroll] = useState<{ readonly row: number } | null>(null);
  const [near, setNear] = useState<'top' | 'nearTop' | 'away'>('top');
  const [pages, setPages] = useState(0);

  // Kept stable because showNewest depends on it, and through that the effect in useAbsence.
  const scrollTo = useCallback((row: number) => setScroll({ row }), []);
  useArrival(jump, items, window !== null, scrollTo);
  const { anchor, pinned, end } = jump;
  // How many newer rows are left out above a jump's target, with ROWS_ABOVE_ANCHOR rows kept for
  // context. A target nearer to the top than that would give a negative number, which becomes 0.
  const hidden = anchor === null ? 0 : Math.max(0, placeOf(anchor, items) - ROWS_ABOVE_ANCHOR);
  // With nothing hidden the same array is passed on instead of a copy, so no row is copied for
  // nothing.
  const below = useMemo(() => (hidden === 0 ? items : items.slice(hidden)), [items, hidden]);

  // The part that was last put on screen, from which nextPart works out the following one.
  const before = useRef<ShownPart<ListItem>>(NOTHING_SHOWN);
  const part = useMemo(
    () => nextPart(before.current, below, { atTop: near === 'top', pages, filters }),
    [below, near, pages, filters],
  );
  // Stored after the commit and not during render. React may drop or repeat a render, and a part
  // that never reached the screen must not count as the one before.
  useLayoutEffect(() => {
    before.current = part;
  }, [part]);
  // Runs after the commit, when the list has the rows of this render. Row 0 is aligned to the
  // start; a jump's target goes to the centre, with its neighbours around it.
  useLayoutEffect(() => {
    if (scroll) list.current?.scrollToRow(scroll.row, scroll.row === 0 ? 'start' : 'center');
  }, [scroll]);

  // Sorts the distance into three zones: 60 is top, 300 is nearTop, 900 is away. State changes
  // only when a zone is crossed, so most scroll events cause no new render.
  function follow({ fromStart, fromEnd }: ScrollPosition) {
    setNear(fromStart <= AT_TOP ? 'top' : fromStart <= NEAR_TOP ? 'nearTop' : 'away');
    // Adds a page when less than NEAR_END is left and rows remain. It counts on from the part on
    // screen, so several events before the next render ask for the same page count instead of one
    // more each.
    if (fromStart > AT_TOP && fromEnd < NEAR_END && part.items.length < below.length) setPages(part.pages + 1);
  }

  // Ends the jump as well as scrolling. While an anchor holds, row 0 is merely the first row below
  // the hidden ones, so scrolling alone wouldn't reach the newest packet.
  const showNewest = useCallback(() => {
    end();
    scrollTo(0);
  }, [end, scrollTo]);
  useAbsence(shown, showNewest);

  // Memoized so that the list gets the same function until the call, the channels or the opener
  // change. A packet item carries the row's own props and is spread into it.
  const renderRow = useCallback(
    (item: ListItem) =>
      item.kind === 'gap' ? (
        <GapRow gap={item.gap} />
      ) : (
        <PacketRow {...item} identity={identity} channels={channels} open={openRow} />
      ),
    [identity, channels, openRow],
  );
  // The footer explains why the list ends, so it waits until every row below the anchor is laid
  // out.
  const isWhole = part.items.length >= below.length;
  return (
    <>
      {(anchor !== null || pinned) && <AnchorBanner jump={jump} hidden={hidden} onPress={showNewest} />}
      <Panel style={styles.panel}>
        <LongList
          ref={list}
          data={part.items}
          keyOf={rowId}
          renderRow={renderRow}
          rowHeight={48}
          growsAtTop={part.growsAtTop}
          onScroll={follow}
          footer={isWhole && <Footer empty={items.length === 0} isFull={isFull(window)} pinned={pinned !== null} />}
        />
      </Panel>
      {near === 'away' && (
        <Touchable
          role="button"
          aria-label={t('packets.jumpNewest')}
          scaleTo={0.9}
          onPress={() => scrollTo(0)}
          style={styles.toTop}
        >
          <View style={styles.up}>
            <IconArrowDown size={20} />
          </View>
        </Touchable>
      )}
    </>
  );
}

function rowId({ id }: ListItem): string {
  return id;
}

/**
 * Looks at the rows that were read, not at those the filters leave. A full window means that older
 * packets may lie beyond it; null is never full.
 */
function isFull(window: readonly StoredPacket[] | null): boolean {
  return window?.length === WINDOW_ROWS;
}

interface AnchorBannerProps {
  readonly jump: PacketJump;
  /** The newer rows that aren't shown. */
  readonly hidden: number;
  readonly onPress: () => void;
}

function AnchorBanner({ jump: { pinned }, hidden, onPress }: AnchorBannerProps) {
  const styles = useStyles();
  const { clock } = useClock();
  const t = useT();
  // A pinned packet wins over the count: its banner names the day and time, and the number of
  // hidden rows isn't mentioned.
  const text = pinned
    ? t('packets.anchor.pinned', { date: upperCase(dateShort(pinned.at)), time: clock(pinned.at) })
    : t('packets.anchor.older', { count: hidden });
  return (
    <Touchable role="button" scaleTo={1} onPress={onPress} style={styles.anchor}>
      <Text style={styles.anchorText}>{text}</Text>
    </Touchable>
  );
}

/** Says why the list ends, and where there is more. */
function Footer({
  empty,
  isFull,
  pinned,
}: {
  readonly empty: boolean;
  readonly isFull: boolean;
  readonly pinned: boolean;
}) {
  const styles = useStyles();
  const t = useT();
  const limit = String(WINDOW_ROWS);
  const hasHeard = useStationsValue(({ stations }) => stations.length > 0);
  // The cases go from the widest reason to the narrowest. Without any station the cause is
  // reception, not a filter. Next comes an empty result, worded by whether the window was full, as
  // a match might then lie further back.
  if (empty && !hasHeard) return <NothingHeard />;
  if (empty) {
    return (
      <Text style={styles.empty}>{isFull ? t('packets.emptyTruncated', { limit }) : t('packets.emptyFiltered')}</Text>
    );
  }
  // Tested before the full window, because a pinned view has its own limit, EARLIER_ROWS, and
  // would otherwise be explained with the wrong number.
  if (pinned) return <Text style={styles.footer}>{t('packets.footer.pinned', { limit: String(EARLIER_ROWS) })}</Text>;
  return isFull ? <Text style={styles.footer}>{t('packets.footer.truncated', { limit })}</Text> : null;
}

const useStyles = makeStyles(({ colors, shadowMd, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  chips: { paddingHorizontal: 14, paddingTop: 12 },
  tools: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  closeUp: { paddingVertical: 6 },
  searchInPane: { maxWidth: 420 },
  note: {
    marginHorizontal: 14,
    marginBottom: 8,
    paddingHorizontal: 14,
    paddingVertical: 9,
    borderRadius: radius.control,
    backgroundColor: colors.brand100,
  },
  noteText: { ...type.secondary, color: colors.brand700 },
  anchor: {
    marginHorizontal: 14,
    marginBottom: 8,
    paddingHorizontal: 14,
    paddingVertical: 9,
    borderRadius: radius.control,
    backgroundColor: colors.text,
  },
  anchorText: { ...type.monoStrong, color: colors.bg, textAlign: 'center' },
  panel: { marginBottom: 14 },
  toTop: {
    position: 'absolute',
    right: 30,
    bottom: 30,
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceRaised,
    ...shadowMd,
  },
  up: { transform: [{ rotate: '180deg' }] },
  empty: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
  footer: { ...type.caption, paddingHorizontal: 16, paddingVertical: 14 },
}));

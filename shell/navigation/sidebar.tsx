import { usePathname } from 'expo-router';
import { useRef, useState } from 'react';
import { PanResponder, ScrollView, Text, View } from 'react-native';
import { DEFAULT_NAV_ORDER, type NavKey, type NavOrder } from '../../config/nav-order';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/i18n-provider';
import { screenReader } from '../../native/screen-reader';
import { Callsign } from '../../ui/callsign';
import { IconChevron } from '../../ui/icons';
import { useMotion } from '../../ui/motion';
import { useListPane } from '../../ui/navigation/frame';
import { sectionRoot } from '../../ui/navigation/sections';
import { ActionSheet, type SheetAction } from '../../ui/sheet';
import { useShownNavOrder } from '../../ui/shown-nav-order';
import { fonts, makeStyles, radius, useTheme } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';
import { collapseSidebar } from '../frame/kept-layout';
import { insertPreview, moveNavItem, sameOrder } from './arranging';
import { type NavBadge, useNavBadges } from './badges';
import { CountBadge, Dot, NewSticker, PlaceMark, placeLabel } from './marks';
import { useOpenPlace } from './open-place';
import { NAV_ITEMS, type NavItem, navHref, navHrefActive } from './places';
import { useResetOrder, useSaveOrder } from './save-order';

const ROW = 36;
/** A mouse that goes further up or down than this drags the row. */
const DRAG_FROM = 5;

export interface SidebarProps {
  readonly width: number;
  /** Icons alone. */
  readonly collapsed: boolean;
  readonly mayExpand: boolean;
}

/** All places, down the left side of a wide window. Rows can be dragged; Alt and the arrow keys move them, too. */
export function Sidebar({ width, collapsed, mayExpand }: SidebarProps) {
  const styles = useStyles();
  const t = useT();
  const [pointed, setPointed] = useState<Pointed | null>(null);
  return (
    <View role="navigation" style={[styles.sidebar, { width }]}>
      <Head collapsed={collapsed} mayExpand={mayExpand} />
      <ScrollView contentContainerStyle={styles.rows}>
        <Rows collapsed={collapsed} onPoint={setPointed} />
      </ScrollView>
      {collapsed && pointed && (
        <View aria-hidden pointerEvents="none" style={[styles.tip, { left: width + 4, top: pointed.top }]}>
          <Text style={styles.tipText}>{t(pointed.item.label)}</Text>
        </View>
      )}
    </View>
  );
}

/** The row under the mouse: a collapsed sidebar shows its name beside it. */
interface Pointed {
  readonly item: NavItem;
  readonly top: number;
}

function Head({ collapsed, mayExpand }: Omit<SidebarProps, 'width'>) {
  const styles = useStyles();
  const t = useT();
  const callsign = useEngineValue(({ config }) => config.callsign);
  return (
    <View style={[styles.head, collapsed && styles.headCollapsed]}>
      {!collapsed && <View style={styles.station}>{callsign !== '' && <Callsign value={callsign} size={14} />}</View>}
      {mayExpand && (
        <Touchable
          role="button"
          aria-label={t(collapsed ? 'nav.rail.expand' : 'nav.rail.collapse')}
          scaleTo={0.9}
          onPress={() => collapseSidebar(!collapsed)}
          style={styles.collapse}
        >
          <View style={!collapsed && styles.pointsLeft}>
            <IconChevron size={16} />
          </View>
        </Touchable>
      )}
    </View>
  );
}

interface Drag {
  readonly key: NavKey;
  readonly base: NavOrder;
  readonly by: number;
}

interface RowsProps {
  readonly collapsed: boolean;
  readonly onPoint: (row: Pointed | null) => void;
}

function Rows({ collapsed, onPoint }: RowsProps) {
  const t = useT();
  const path = usePathname();
  const section = useListPane();
  const navOrder = useEngineValue(({ config }) => config.navOrder);
  const badges = useNavBadges();
  const openPlace = useOpenPlace();
  const save = useSaveOrder();
  const reset = useResetOrder('nav.rail.reset.confirmTitle');
  const shown = useShownNavOrder();
  const [menu, setMenu] = useState<NavItem | null>(null);
  const rows = useRef(new Map<NavKey, View>());

  // What was dropped shows at once; the configuration follows a moment later.
  const [handed, setHanded] = useState(shown);
  const [order, setOrder] = useState(shown);
  const [drag, setDrag] = useState<Drag | null>(null);
  if (shown !== handed && !drag) {
    setHanded(shown);
    setOrder(shown);
  }

  function dragTo(key: NavKey, by: number) {
    const base = drag?.base ?? order;
    setDrag({ key, base, by });
    setOrder(insertPreview(base, order, key, base.indexOf(key) + Math.round(by / ROW)) ?? order);
  }

  function drop() {
    if (drag && !sameOrder(drag.base, order)) save(order);
    setDrag(null);
  }

  function step(key: NavKey, by: 1 | -1) {
    const next = moveNavItem(order, order.indexOf(key), order.indexOf(key) + by);
    if (next === order) return;
    setOrder(next);
    save(next);
    const position = next.indexOf(key) + 1;
    screenReader.announce(t('more.a11y.moved', { label: t(NAV_ITEMS[key].label), position, total: next.length }));
  }

  function onKey(key: NavKey, event: KeyboardEvent) {
    const by = ({ ArrowUp: -1, ArrowDown: 1 } as const)[event.key];
    if (!by) return;
    event.preventDefault();
    if (event.altKey) step(key, by);
    else rows.current.get(order[order.indexOf(key) + by] ?? key)?.focus();
  }

  function point(item: NavItem | null) {
    if (item) rows.current.get(item.key)?.measureInWindow((_x, top) => onPoint({ item, top }));
    else onPoint(null);
  }

  const drawn = drag?.base ?? order;
  // A conversation belongs to whichever list it was opened from.
  const here = section ? sectionRoot(section) : path;
  const current = order.find((key) => navHrefActive(navHref(NAV_ITEMS[key]), here));
  const actions = (item: NavItem): SheetAction[] => [
    { label: t('more.a11y.moveEarlier'), onPress: () => step(item.key, -1) },
    { label: t('more.a11y.moveLater'), onPress: () => step(item.key, 1) },
    ...(sameOrder(navOrder, DEFAULT_NAV_ORDER) ? [] : [{ label: t('more.reset'), onPress: reset }]),
  ];

  return (
    <>
      {drawn.map((key, at) => (
        <Row
          key={key}
          item={NAV_ITEMS[key]}
          badge={badges[key]}
          collapsed={collapsed}
          current={key === current}
          // One stop for the Tab key; the arrow keys go on from there.
          focusable={key === (current ?? order[0])}
          lifted={drag?.key === key}
          offset={drag?.key === key ? drag.by : (order.indexOf(key) - at) * ROW}
          dragging={drag !== null}
          ref={(row) => {
            if (row) rows.current.set(key, row);
            else rows.current.delete(key);
          }}
          onPress={openPlace}
          onMenu={setMenu}
          onPoint={point}
          onDrag={dragTo}
          onDrop={drop}
          onKey={onKey}
        />
      ))}
      <ActionSheet
        visible={menu !== null}
        title={menu ? t(menu.label) : ''}
        actions={menu ? actions(menu) : []}
        onClose={() => setMenu(null)}
      />
    </>
  );
}

interface RowProps {
  readonly item: NavItem;
  readonly badge: NavBadge;
  readonly collapsed: boolean;
  readonly current: boolean;
  readonly focusable: boolean;
  readonly lifted: boolean;
  readonly dragging: boolean;
  /** How far it stands from its own place, while rows are being dragged. */
  readonly offset: number;
  readonly ref: (row: View | null) => void;
  readonly onPress: (item: NavItem) => void;
  readonly onMenu: (item: NavItem) => void;
  readonly onPoint: (item: NavItem | null) => void;
  readonly onDrag: (key: NavKey, by: number) => void;
  readonly onDrop: () => void;
  readonly onKey: (key: NavKey, event: KeyboardEvent) => void;
}

function Row({ item, badge, collapsed, current, focusable, lifted, dragging, offset, ref, ...reactions }: RowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const motion = useMotion();
  const now = useRef(reactions);
  now.current = reactions;
  const wasDragged = useRef(false);
  const [drag] = useState(
    () =>
      PanResponder.create({
        onMoveShouldSetPanResponder: (_, { dy }) => Math.abs(dy) > DRAG_FROM,
        onPanResponderGrant: () => {
          wasDragged.current = true;
        },
        onPanResponderMove: (_, { dy }) => now.current.onDrag(item.key, dy),
        onPanResponderRelease: () => {
          now.current.onDrop();
          // The click that belongs to the drag comes first.
          setTimeout(() => {
            wasDragged.current = false;
          });
        },
        onPanResponderTerminate: () => now.current.onDrop(),
        onPanResponderTerminationRequest: () => false,
      }).panHandlers,
  );
  const PlaceIcon = item.icon;
  const color = badge.tint ?? (current ? colors.brand600 : colors.neutral700);

  return (
    <View
      {...drag}
      {...({
        onKeyDown: (event: KeyboardEvent) => reactions.onKey(item.key, event),
        onMouseEnter: () => reactions.onPoint(item),
        onMouseLeave: () => reactions.onPoint(null),
      } as object)}
      style={[
        styles.slot,
        dragging && { transform: [{ translateY: offset }] },
        dragging && !lifted && motion && MAKE_ROOM,
        lifted && styles.lifted,
      ]}
    >
      <Touchable
        ref={ref}
        role="link"
        aria-label={placeLabel(t, item, badge)}
        aria-current={current ? 'page' : undefined}
        focusable={focusable}
        scaleTo={1}
        onPress={() => wasDragged.current || reactions.onPress(item)}
        onLongPress={() => reactions.onMenu(item)}
        style={[styles.row, collapsed && styles.rowCollapsed, current && styles.current]}
      >
        <View>
          <PlaceIcon size={19} color={color} />
          {collapsed && <PlaceMark badge={badge} />}
        </View>
        {!collapsed && (
          <Text numberOfLines={1} style={[styles.label, current && styles.currentLabel]}>
            {t(item.label)}
          </Text>
        )}
        {!collapsed && <RowMark badge={badge} />}
      </Touchable>
    </View>
  );
}

function RowMark({ badge: { count, dot, isNew } }: { readonly badge: NavBadge }) {
  const styles = useStyles();
  if (count) return <CountBadge count={count} />;
  if (dot) {
    return (
      <View style={styles.dotRoom}>
        <Dot kind={dot} />
      </View>
    );
  }
  return isNew ? <NewSticker placement="row" /> : null;
}

const MAKE_ROOM = { transitionProperty: 'transform', transitionDuration: '160ms' } as object;

const useStyles = makeStyles(({ colors, type, shadowMd }) => ({
  sidebar: { zIndex: 2, borderRightWidth: 1, borderRightColor: colors.divider, backgroundColor: colors.surface },
  head: { flexDirection: 'row', alignItems: 'center', height: 52, paddingLeft: 20, paddingRight: 8 },
  headCollapsed: { justifyContent: 'center', paddingLeft: 8 },
  station: { flex: 1 },
  collapse: { width: 32, height: 32, borderRadius: radius.control, alignItems: 'center', justifyContent: 'center' },
  pointsLeft: { transform: [{ scaleX: -1 }] },
  rows: { paddingHorizontal: 8, paddingBottom: 12 },
  slot: { height: ROW, paddingVertical: 1 },
  lifted: { zIndex: 1, borderRadius: radius.control, backgroundColor: colors.surfaceRaised, ...shadowMd },
  row: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    borderRadius: radius.control,
  },
  rowCollapsed: { justifyContent: 'center', paddingHorizontal: 0 },
  current: { backgroundColor: colors.brand100 },
  label: { ...type.body, flex: 1 },
  currentLabel: { fontFamily: fonts.bodySemi, color: colors.brand700 },
  tip: {
    ...({ position: 'fixed' } as object),
    height: ROW - 2,
    paddingHorizontal: 12,
    borderRadius: radius.control,
    backgroundColor: colors.surfaceRaised,
    justifyContent: 'center',
    ...shadowMd,
  },
  tipText: type.body,
  dotRoom: { width: 8, height: 8, marginRight: 4 },
}));

import { usePathname } from 'expo-router';
import { useRef, useState } from 'react';
import { Animated, PanResponder, ScrollView, Text, View } from 'react-native';
import { DEFAULT_NAV_ORDER, type NavKey } from '../../config/nav-order';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { pointer } from '../../native/pointer';
import { IconChevron } from '../../ui/icons';
import { useMotion } from '../../ui/motion';
import { useListPane } from '../../ui/navigation/frame';
import { sectionRoot } from '../../ui/navigation/sections';
import { ActionSheet, type SheetAction } from '../../ui/overlays/sheet';
import { Callsign } from '../../ui/text/callsign';
import { fonts, makeStyles, radius, useTheme } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';
import { collapseSidebar } from '../frame/kept-layout';
import { sameOrder } from './arranging';
import { type NavBadge, useNavBadges } from './badges';
import { Badge, CountBadge, Dot, NewSticker, placeLabel } from './marks';
import { useOpenPlace } from './open-place';
import type { Point } from './place-drag';
import { NAV_ITEMS, type NavItem, navHref, navHrefActive } from './places';
import { useResetOrder } from './save-order';
import { useArranging } from './use-arranging';

const ROW = 36;
/** In a low window rows move together, down to this, before any is out of sight. */
const LOWEST_ROW = 30;
/** A mouse that goes further up or down than this drags the row. */
const DRAG_FROM = 5;

interface NavSidebarProps {
  readonly width: number;
  /** Icons alone. */
  readonly collapsed: boolean;
  readonly mayExpand: boolean;
}

/** All places, down the left side of a wide window. Rows can be dragged; Alt and the arrow keys move them, too. */
export function NavSidebar({ width, collapsed, mayExpand }: NavSidebarProps) {
  const styles = useStyles();
  const [pointed, setPointed] = useState<Pointed | null>(null);
  return (
    <View role="navigation" style={[styles.sidebar, { width }]}>
      <Head collapsed={collapsed} mayExpand={mayExpand} />
      <ScrollView contentContainerStyle={styles.rows}>
        <Rows collapsed={collapsed} onPoint={setPointed} />
      </ScrollView>
      {collapsed && pointed && (
        <View aria-hidden pointerEvents="none" style={[styles.tip, { left: width + 4, top: pointed.top }]}>
          <Text style={styles.tipText}>{pointed.label}</Text>
        </View>
      )}
    </View>
  );
}

/** The row under the mouse: a collapsed sidebar shows its name beside it. */
interface Pointed {
  readonly label: string;
  readonly top: number;
}

function Head({ collapsed, mayExpand }: Omit<NavSidebarProps, 'width'>) {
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
  const styles = useStyles();
  const motion = useMotion();
  const openPlace = useOpenPlace();
  const reset = useResetOrder('nav.rail.reset.confirmTitle');
  const [menu, setMenu] = useState<NavItem | null>(null);
  const rows = useRef(new Map<NavKey, View>());
  const { order, drawn, lifted, floating, step, ...arranging } = useArranging('room');

  function onKey(key: NavKey, event: KeyboardEvent) {
    const by = ({ ArrowUp: -1, ArrowDown: 1 } as const)[event.key];
    if (!by) return;
    event.preventDefault();
    if (event.altKey) step(key, by);
    else rows.current.get(order[order.indexOf(key) + by] ?? key)?.focus();
  }

  function point(item: NavItem | null) {
    const label = item && placeLabel(t, item, badges[item.key]);
    if (label) rows.current.get(item.key)?.measureInWindow((_x, top) => onPoint({ label, top }));
    else onPoint(null);
  }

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
        <Animated.View
          key={key}
          onLayout={({ nativeEvent }) => arranging.slotLaidOut(at, nativeEvent.layout)}
          style={[
            styles.slot,
            lifted && { transform: [{ translateY: lifted.key === key ? floating.y : arranging.offsetOf(key).y }] },
            lifted && lifted.key !== key && motion && MAKE_ROOM,
            lifted?.key === key && styles.lifted,
          ]}
        >
          <Row
            item={NAV_ITEMS[key]}
            badge={badges[key]}
            collapsed={collapsed}
            current={key === current}
            // One stop for the Tab key; the arrow keys go on from there.
            focusable={key === (current ?? order[0])}
            ref={(row) => {
              if (row) rows.current.set(key, row);
              else rows.current.delete(key);
            }}
            onPress={openPlace}
            onMenu={setMenu}
            onPoint={point}
            onPickUp={arranging.pickUp}
            onMove={arranging.moveBy}
            onDrop={arranging.drop}
            onKey={onKey}
          />
        </Animated.View>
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
  readonly ref: (row: View | null) => void;
  readonly onPress: (item: NavItem) => void;
  readonly onMenu: (item: NavItem) => void;
  readonly onPoint: (item: NavItem | null) => void;
  readonly onPickUp: (key: NavKey, touch: Point) => void;
  readonly onMove: (way: Point) => void;
  readonly onDrop: () => void;
  readonly onKey: (key: NavKey, event: KeyboardEvent) => void;
}

function Row({ item, badge, collapsed, current, focusable, ref, ...reactions }: RowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const drag = useMouseDrag(item.key, reactions);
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
      style={styles.whole}
    >
      <Touchable
        ref={ref}
        role="link"
        aria-label={placeLabel(t, item, badge)}
        aria-current={current ? 'page' : undefined}
        focusable={focusable}
        scaleTo={1}
        onPress={() => reactions.onPress(item)}
        onLongPress={() => reactions.onMenu(item)}
        style={[styles.row, collapsed && styles.rowCollapsed, current && styles.current]}
      >
        <View>
          <PlaceIcon size={19} color={color} />
          {collapsed && <Badge badge={badge} tight />}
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

/** A mouse drags a row; a finger scrolls the list, and finds the ways to move a row in its menu. */
function useMouseDrag(key: NavKey, reactions: Pick<RowProps, 'onPickUp' | 'onMove' | 'onDrop'>) {
  const now = useRef(reactions);
  now.current = reactions;
  const [responder] = useState(() =>
    PanResponder.create({
      onMoveShouldSetPanResponder: ({ nativeEvent }, { dy }) =>
        Math.abs(dy) > DRAG_FROM && (nativeEvent as { readonly type?: string }).type === 'mousemove',
      onPanResponderGrant: ({ nativeEvent }) =>
        now.current.onPickUp(key, { x: nativeEvent.locationX, y: nativeEvent.locationY }),
      // Beside the list, the mouse still means the row that it is level with.
      onPanResponderMove: (_, { dy }) => now.current.onMove({ x: 0, y: dy }),
      onPanResponderRelease: () => {
        pointer.ignoreClickNow();
        now.current.onDrop();
      },
      onPanResponderTerminate: () => now.current.onDrop(),
      onPanResponderTerminationRequest: () => false,
    }),
  );
  return responder.panHandlers;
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
  rows: { maxHeight: '100%', paddingHorizontal: 8, paddingBottom: 8 },
  slot: { height: ROW, minHeight: LOWEST_ROW, flexShrink: 1, paddingVertical: 1 },
  lifted: { zIndex: 1, borderRadius: radius.control, backgroundColor: colors.surfaceRaised, ...shadowMd },
  whole: { flex: 1 },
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

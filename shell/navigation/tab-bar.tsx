import { router } from 'expo-router';
import type { BottomTabBarProps } from 'expo-router/js-tabs';
import { type ReactNode, useRef, useState } from 'react';
import { PanResponder, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { NavKey, NavOrder } from '../../config/nav-order';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { GlidingView } from '../../native/gliding-view';
import { useMotion } from '../../ui/motion';
import { noteDrawerOpened } from '../../ui/navigation/drawer-hints';
import { useTextScale } from '../../ui/screen-hooks';
import { useShownNavOrder } from '../../ui/shown-nav-order';
import { FixedText } from '../../ui/text/fixed-text';
import { makeStyles, radius, useTheme } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';
import { type NavBadge, useNavBadges } from './badges';
import { MoreMenu } from './drawer';
import { DrawerHandle } from './drawer-handle';
import { EmergencyBanner } from './emergency-banner';
import { Badge, placeLabel } from './marks';
import { barKeys, NAV_ITEMS, type NavItem, useRoomForNames } from './places';
import { useDrawerHints } from './use-drawer-hints';

interface AprsTabBarProps extends Pick<BottomTabBarProps, 'state' | 'navigation'> {
  /** Down the left side of a short window, instead of along the foot. */
  readonly rail: boolean;
  /** No pushed screen covers the tabs. */
  readonly inFront: boolean;
}

const ICON = 20;
/** Their names have no room to grow, so icons do, up to the height of the highlight. */
const LARGEST_ICON = 28;

/** The first places of the operator's order, and the way to the drawer with all of them. */
export function AprsTabBar({ state, navigation, rail, inFront }: AprsTabBarProps) {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const keys = barKeys(useShownNavOrder());
  const badges = useNavBadges();
  const [open, setOpen] = useState(false);
  const hints = useDrawerHints({ rail, inFront, open });

  const openDrawer = (how: 'tap' | 'swipe') => {
    noteDrawerOpened();
    trackEvent('nav', 'drawer_opened', how);
    setOpen(true);
  };
  const swipe = useSwipeUp(() => openDrawer('swipe'));

  const openItem = (item: NavItem) => {
    if (item.kind === 'screen') return router.push(item.route);
    const route = state.routes.find(({ name }) => name === item.route);
    if (!route) return;
    const { defaultPrevented } = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
    if (route !== state.routes[state.index] && !defaultPrevented) navigation.navigate(route.name);
  };

  const focused = state.routes[state.index]?.name;
  const current = keys.findIndex((key) => NAV_ITEMS[key].kind === 'tab' && NAV_ITEMS[key].route === focused);
  const places = keys.map((key, at) => (
    <Place
      key={key}
      rail={rail}
      item={NAV_ITEMS[key]}
      badge={badges[key]}
      current={at === current}
      onPress={openItem}
    />
  ));
  const handle = <DrawerHandle rail={rail} open={open} bounces={hints.bounces} onPress={() => openDrawer('tap')} />;
  const drawer = (
    <MoreMenu
      visible={open || hints.intro}
      intro={hints.intro && !open}
      onClose={() => {
        setOpen(false);
        hints.endIntro();
      }}
      onOpenItem={openItem}
    />
  );

  if (rail) {
    return (
      <View style={[styles.railColumn, { paddingTop: insets.top + 8 }]}>
        <View style={styles.rail} {...swipe}>
          <Slots rail keys={keys} current={current}>
            {places}
          </Slots>
          {handle}
        </View>
        {drawer}
      </View>
    );
  }
  return (
    <View>
      <EmergencyBanner />
      <View style={styles.foot} {...swipe}>
        {handle}
        <View style={styles.bar}>
          <Slots keys={keys} current={current}>
            {places}
          </Slots>
        </View>
      </View>
      {drawer}
    </View>
  );
}

interface SlotsProps {
  readonly rail?: boolean;
  readonly keys: NavOrder;
  /** -1 where none of them is open. */
  readonly current: number;
  readonly children: ReactNode;
}

/** The places side by side, and behind them the highlight that glides to the current one. */
function Slots({ rail = false, keys, current, children }: SlotsProps) {
  const styles = useStyles();
  const motion = useMotion();
  const named = useRoomForNames(rail);
  const share = `${100 / keys.length}%` as const;
  const along = `${current * 100}%` as const;
  return (
    <View style={rail ? styles.railSlots : styles.slots}>
      <View role="tablist" {...({ 'aria-owns': tabIds(keys) } as object)} />
      {current >= 0 && (
        <GlidingView
          // Another one in each direction, so that it never glides from one to the other.
          key={rail ? 'rail' : 'bar'}
          x={rail ? 0 : along}
          y={rail ? along : 0}
          glideMs={motion ? 240 : 0}
          curve={[0.2, 0, 0, 1]}
          style={[styles.highlightSlot, rail ? { height: share, width: '100%' } : { width: share, height: '100%' }]}
        >
          <View style={[styles.highlight, named && styles.aboveName]} />
        </GlidingView>
      )}
      {children}
    </View>
  );
}

/** A list of tabs may hold nothing else, but the bar has buttons among them. */
function tabIds(keys: NavOrder): string {
  return keys
    .filter((key) => NAV_ITEMS[key].kind === 'tab')
    .map(idOf)
    .join(' ');
}

function idOf(key: NavKey): string {
  return `place-${key}`;
}

interface PlaceProps {
  readonly rail: boolean;
  readonly item: NavItem;
  readonly badge: NavBadge;
  readonly current: boolean;
  readonly onPress: (item: NavItem) => void;
}

function Place({ rail, item, badge, current, onPress }: PlaceProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const PlaceIcon = item.icon;
  const named = useRoomForNames(rail);
  const iconSize = Math.min(LARGEST_ICON, ICON * useTextScale());
  return (
    <Touchable
      id={idOf(item.key)}
      role={item.kind === 'tab' ? 'tab' : 'button'}
      aria-selected={current}
      aria-label={placeLabel(t, item, badge)}
      onPress={() => onPress(item)}
      style={styles.place}
    >
      <View style={styles.iconBox}>
        <View>
          <PlaceIcon size={iconSize} color={badge.tint ?? (current ? colors.brand600 : colors.neutral700)} />
          <Badge badge={badge} />
        </View>
      </View>
      {named && (
        <FixedText style={[current ? type.tabLabelActive : type.tabLabel, styles.placeLabel]} numberOfLines={1}>
          {t(item.label)}
        </FixedText>
      )}
    </Touchable>
  );
}

/** Takes a touch once it has gone up by more than 12, and more up than sideways. */
function useSwipeUp(onSwipe: () => void) {
  const now = useRef(onSwipe);
  now.current = onSwipe;
  const [responder] = useState(() =>
    PanResponder.create({
      onMoveShouldSetPanResponder: (_, { dx, dy }) => dy < -12 && -dy > Math.abs(dx),
      onPanResponderGrant: () => now.current(),
    }),
  );
  return responder.panHandlers;
}

const useStyles = makeStyles(({ colors, shadowMd }) => ({
  foot: { paddingHorizontal: 10, paddingBottom: 8, backgroundColor: colors.bg },
  bar: {
    height: 58,
    borderRadius: radius.sheet,
    backgroundColor: colors.surfaceRaised,
    paddingHorizontal: 4,
    ...shadowMd,
  },
  slots: { flex: 1, flexDirection: 'row' },
  railColumn: { paddingLeft: 8, paddingBottom: 8 },
  rail: {
    flex: 1,
    width: 72,
    borderRadius: radius.sheet,
    backgroundColor: colors.surfaceRaised,
    paddingVertical: 4,
    ...shadowMd,
  },
  railSlots: { flex: 1 },
  place: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 1, borderRadius: radius.sheet },
  // A line as high as the letters would cut the dots off "Übersicht". A long name reaches into the gaps beside its place.
  placeLabel: { lineHeight: 13, marginVertical: -1, marginHorizontal: -4, maxWidth: '117%' },
  iconBox: { width: '100%', maxWidth: 54, height: 30, alignItems: 'center', justifyContent: 'center' },
  highlightSlot: { position: 'absolute', top: 0, left: 0, alignItems: 'center', justifyContent: 'center' },
  highlight: { width: '100%', maxWidth: 54, height: 30, borderRadius: radius.pill, backgroundColor: colors.brand100 },
  aboveName: { marginBottom: 15 },
}));

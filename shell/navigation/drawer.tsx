/*
 * Shows the drawer: a sheet with a tile for each place, which opens on a press and can be dragged
 * to another slot. MoreMenu owns the sheet, the introduction and the closing, while Tiles joins
 * the stored order, the badges and the state of the drag. During a drag the tiles stay mounted in
 * their slots and are only shifted to where they would land, and a separate copy follows the
 * finger. The reset below the grid depends on the stored order, not on the one being previewed.
 */
import { Animated, Text, View } from 'react-native';
import { DEFAULT_NAV_ORDER } from '../../config/nav-order';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { IconDrawer } from '../../ui/icons';
import { Sheet } from '../../ui/overlays/sheet';
import { fonts, makeStyles, radius, useTheme } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';
import { sameOrder } from './arranging';
import { useNavBadges } from './badges';
import { placeLabel } from './marks';
import { BAR_SLOTS, NAV_ITEMS, type NavItem, useRoomForNames } from './places';
import { useResetOrder } from './save-order';
import { Tile, TileBody } from './tile';
import { useArranging } from './use-arranging';

interface MoreMenuProps {
  readonly visible: boolean;
  /** Introduces the drawer to whoever sees it for the first time. */
  readonly intro: boolean;
  readonly onClose: () => void;
  readonly onOpenItem: (item: NavItem) => void;
}

/** All places, the bar's own in the first row. Holding a tile lets it be dragged to another place. */
export function MoreMenu({ visible, intro, onClose, onOpenItem }: MoreMenuProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();

  // The sheet is told to close before the place is opened, so whoever passes these callbacks gets
  // onClose first and onOpenItem second.
  function open(item: NavItem) {
    onClose();
    onOpenItem(item);
  }

  return (
    <Sheet visible={visible} onClose={onClose} label={t('nav.tab.more')} dismissOnSwipeDown>
      {intro && (
        <View style={styles.intro}>
          <View style={styles.introMark}>
            <IconDrawer size={22} color={colors.brand700} />
          </View>
          <View style={styles.introText}>
            <Text style={type.bodyStrong}>{t('more.intro.title')}</Text>
            <Text style={type.secondary}>{t('more.intro.body')}</Text>
          </View>
        </View>
      )}
      <Tiles onOpen={open} />
      <Touchable role="button" wash style={styles.close} onPress={onClose}>
        <Text style={styles.closeLabel}>{t('common.close')}</Text>
      </Touchable>
    </Sheet>
  );
}

/**
 * Kept apart from MoreMenu, so that changes of badges or of a drag draw the tiles again without
 * the sheet around them.
 */
function Tiles({ onOpen }: { readonly onOpen: (item: NavItem) => void }) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  // This is the order in the settings. It decides only whether the reset is offered, so a preview
  // in the middle of a drag neither shows nor hides it.
  const navOrder = useEngineValue(({ config }) => config.navOrder);
  const reset = useResetOrder('more.reset.confirmTitle');
  const badges = useNavBadges();
  // Without room for the names the slots are twice as wide: three in a row in place of six, so the
  // bar's own places then fill two rows.
  const wholeBar = useRoomForNames();
  // In an exchange the dragged place and the one beneath it swap slots, and the others keep
  // theirs.
  const { drawn, lifted, floating, ...arranging } = useArranging('exchange');

  // The floating copy starts at the origin of the lifted slot, which was measured within the grid,
  // so it must stay a child of the same grid as the slots. It takes no touches: the tile below it
  // still holds the finger that drags.
  return (
    <>
      <View style={styles.grid}>
        {drawn.map((key, at) => {
          const item = NAV_ITEMS[key];
          // The distance between a place's own slot and the one it is previewed in. With slots 60
          // wide, a place of the first slot that is shown in the third of the same row gets x 120
          // and y 0.
          const { x, y } = arranging.offsetOf(key);
          // The key is the place, so its tile and the touch on it outlive a new drawing, while
          // slots are reported by their position. The shift is a transform because that leaves the
          // layout alone: the measured slots stay true during the drag. The lifted tile itself is
          // only faded, since taking it out would end its touch.
          return (
            <View
              key={key}
              style={[
                wholeBar ? styles.slot : styles.wideSlot,
                lifted && { transform: [{ translateX: x }, { translateY: y }] },
                lifted?.key === key && styles.left,
              ]}
              onLayout={({ nativeEvent }) => arranging.slotLaidOut(at, nativeEvent.layout)}
            >
              <Tile
                item={item}
                badge={badges[key]}
                label={placeLabel(t, item, badges[key])}
                onPress={() => onOpen(item)}
                onPickUp={(touch) => arranging.pickUp(key, touch)}
                onDragMove={arranging.moveBy}
                onDrop={arranging.drop}
                onStep={(by) => arranging.step(key, by)}
              />
            </View>
          );
        })}
        {lifted && (
          <Animated.View
            pointerEvents="none"
            style={[
              styles.floating,
              { left: lifted.origin.x, top: lifted.origin.y, width: lifted.origin.width },
              { transform: floating.getTranslateTransform() },
            ]}
          >
            <TileBody item={NAV_ITEMS[lifted.key]} badge={badges[lifted.key]} color={colors.text} raised />
          </Animated.View>
        )}
      </View>
      <View style={styles.footer}>
        <Text style={type.caption}>{t('more.reorderHint')}</Text>
        {!sameOrder(navOrder, DEFAULT_NAV_ORDER) && (
          <Touchable role="button" hitSlop={8} onPress={reset}>
            <Text style={styles.reset}>{t('more.reset')}</Text>
          </Touchable>
        )}
      </View>
    </>
  );
}

/**
 * Slot widths follow from BAR_SLOTS: with 6, a slot takes a sixth of the grid and a wide one a
 * third. A margin on a slot would add to that and push the last one of a row onto the next.
 */
const useStyles = makeStyles(({ colors, shadowSm }) => ({
  intro: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: 16,
    marginTop: 8,
    padding: 12,
    borderRadius: radius.card,
    backgroundColor: colors.brand100,
  },
  introMark: {
    width: 40,
    height: 40,
    borderRadius: radius.pill,
    backgroundColor: colors.brand200,
    alignItems: 'center',
    justifyContent: 'center',
  },
  introText: { flex: 1, gap: 2 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: 8, marginTop: 10 },
  slot: { width: `${100 / BAR_SLOTS}%` },
  wideSlot: { width: `${200 / BAR_SLOTS}%` },
  left: { opacity: 0.25 },
  floating: { position: 'absolute', zIndex: 1 },
  footer: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 16,
    minHeight: 32,
    marginHorizontal: 16,
    marginTop: 6,
  },
  reset: { fontFamily: fonts.bodySemi, fontSize: 12, color: colors.brand700 },
  close: {
    minHeight: 46,
    marginTop: 8,
    marginHorizontal: 16,
    borderRadius: radius.control,
    backgroundColor: colors.surface,
    alignItems: 'center',
    justifyContent: 'center',
    ...shadowSm,
  },
  closeLabel: { fontFamily: fonts.bodySemi, fontSize: 14, color: colors.neutral700 },
}));

/*
 * Draws the frame that the map's detail sheets share. DetailSheet lays out the header, the peek
 * text and the details inside SheetSurface, which alone decides where the sheet stands and how
 * tall it is. The height belongs to the caller: presses, swipes and the close button only report
 * through onHeightChange and onClose, and the new height comes back as a prop. In a wide window
 * there is no such choice: the sheet is a panel that stays open, and the handle in SheetGrip
 * writes its position to the shared panelOffset, from which SheetSurface reads it.
 */
import { type ReactNode, useRef, useState } from 'react';
import { PanResponder, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '../../../foundation/locale/i18n-provider';
import { uptime } from '../../../foundation/time/uptime';
import { useSnapshot } from '../../../seam/use-snapshot';
import { ActionIconRow, CloseButton, IconChevron, makeStyles, radius, Touchable, useTheme } from '../../../ui';
import { type MapArea, useMapArea } from '../canvas/map-area';
import type { SheetHeight } from '../map-selection';
import { clampPanelOffset, PANEL_HOME, PANEL_INSET, PANEL_WIDTH, panelArea, panelOffset } from './panel-offset';

/** How the map lets its sheets open and close. */
export interface SheetControls {
  /**
   * Held by the caller; nothing here keeps a copy, so a change that the caller ignores leaves the
   * sheet as it was.
   */
  readonly height: SheetHeight;
  readonly onHeightChange: (height: SheetHeight) => void;
  readonly onClose: () => void;
}

interface DetailSheetProps extends SheetControls {
  /** What the sheet is about, for screen readers. */
  readonly label: string;
  readonly symbol: ReactNode;
  readonly title: ReactNode;
  readonly caption: string;
  readonly actions: ReactNode;
  /** What the closed sheet says. */
  readonly peek: string;
  readonly peekLines?: number;
  readonly children: ReactNode;
}

/** In a narrower sheet the callsign needs the whole line, and what can be done stands below it. */
const ONE_LINE_WIDTH = 380;

/** A sheet at the foot of the map that opens upwards; in a wide window, a panel beside the map's controls. */
export function DetailSheet({ children, peek, peekLines = 1, actions, ...props }: DetailSheetProps) {
  const { label, symbol, title, caption, onHeightChange, onClose } = props;
  const styles = useStyles();
  const { type } = useTheme();
  const { wide, width } = useMapArea();
  // At a width of 360 the actions move to the foot, which is then shown even while the sheet is
  // open; from 380 on they stay in the header. A wide window is not narrow, whatever its width.
  const isNarrow = !wide && width < ONE_LINE_WIDTH;
  // A wide window overrides the caller's height without reporting it, so the caller's own value
  // applies again once the window is no longer wide.
  const height = wide ? 'open' : props.height;
  // Both 'open' and 'full' count as open, so pressing the head of a full sheet takes it straight
  // to the peek, while a swipe down stops at 'open' first.
  const isOpen = height !== 'peek';
  // Called in a wide window too, because hooks must run in the same order on every render; there
  // the handlers are just not attached.
  const swipe = useSwipe({ height, onHeightChange, onClose });
  return (
    <SheetSurface label={label} height={height}>
      <View {...(wide ? undefined : swipe)} style={wide ? undefined : styles.swiped}>
        <SheetGrip />
        <View style={styles.header}>
          <Touchable
            role="button"
            aria-label={label}
            aria-expanded={isOpen}
            disabled={wide}
            scaleTo={1}
            onPress={() => onHeightChange(isOpen ? 'peek' : 'open')}
            style={styles.head}
          >
            {symbol}
            <View style={styles.words}>
              <View style={styles.title}>{title}</View>
              <Text style={type.caption} numberOfLines={1}>
                {caption}
              </Text>
            </View>
            {!wide && (
              <View style={{ transform: [{ rotate: isOpen ? '90deg' : '-90deg' }] }}>
                <IconChevron />
              </View>
            )}
          </Touchable>
          {!isNarrow && <ActionIconRow>{actions}</ActionIconRow>}
          <CloseButton onPress={onClose} />
        </View>
        {(!isOpen || isNarrow) && (
          <View style={styles.foot}>
            <Text style={[type.secondary, styles.peek]} numberOfLines={peekLines}>
              {!isOpen && peek}
            </Text>
            {isNarrow && <ActionIconRow>{actions}</ActionIconRow>}
          </View>
        )}
      </View>
      {isOpen && <View style={[styles.details, !wide && styles.filled]}>{children}</View>}
    </SheetSurface>
  );
}

interface SheetSurfaceProps {
  readonly label: string;
  readonly height: SheetHeight;
  readonly children: ReactNode;
}

export function SheetSurface({ label, height, children }: SheetSurfaceProps) {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const area = useMapArea();
  const offset = useSnapshot(panelOffset);
  // The stored offset was limited to the area at the time of the drag, and the window may have
  // been resized since. Clamping again on reading moves the panel without changing what is stored.
  const { x, y } = clampPanelOffset(offset, panelArea(area));
  // The panel is placed from its right edge, so x is subtracted: an x of 30 makes the right
  // distance 30 smaller and moves the panel 30 to the right. For a sheet, 'peek' adds nothing and
  // lets the content decide up to the 62% limit, 'open' takes the 62% in full, and 'full' must
  // lift that limit as well as set the top, or the sheet would still stop at 62%.
  const place = area.wide
    ? [styles.panel, { top: PANEL_INSET + y, right: PANEL_INSET + area.controls - x, maxHeight: area.height * 0.94 }]
    : [
        styles.sheet,
        height === 'full' && { top: insets.top, maxHeight: '100%' as const },
        height === 'open' && { height: '62%' as const },
      ];
  return (
    <View role="region" aria-label={label} style={[styles.surface, place]}>
      {children}
    </View>
  );
}

/**
 * How far a finger must move vertically before the sheet takes the gesture over.
 */
const SWIPE_FROM = 10;
/**
 * How far it must have moved in the end for the release to change anything; a gesture taken over
 * at 11 and released at 12 does nothing.
 */
const SWIPE_REACHES = 14;

/** A swipe up opens the sheet, another one fills the screen; swipes down lead back and close it. */
function useSwipe(controls: SheetControls) {
  // The responder is created once, so its callbacks would otherwise keep the height and the
  // functions of the first render.
  const newest = useRef(controls);
  newest.current = controls;
  // The state initialiser runs once, which keeps a gesture in progress on the same responder when
  // the sheet renders again.
  const [responder] = useState(() =>
    PanResponder.create({
      // The capture variant asks before the children do, so a swipe that begins on the pressable
      // head still reaches the sheet, while a plain press stays with the head. The movement must
      // be mainly vertical: dx 4 with dy 12 is taken, dx 20 with dy 15 is not.
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) => Math.abs(dy) > Math.max(SWIPE_FROM, Math.abs(dx)),
      onPanResponderRelease(_, { dy }) {
        const { height, onHeightChange, onClose } = newest.current;
        // Upwards is negative. A dy of -20 turns 'peek' into 'open' and 'open' into 'full', and
        // reports 'full' again for a full sheet. A dy of 20 goes one step down: 'full' to 'open',
        // 'open' to 'peek', and from 'peek' it closes.
        if (dy < -SWIPE_REACHES) onHeightChange(height === 'peek' ? 'open' : 'full');
        else if (dy > SWIPE_REACHES && height === 'peek') onClose();
        else if (dy > SWIPE_REACHES) onHeightChange(height === 'full' ? 'open' : 'peek');
      },
    }),
  );
  return responder.panHandlers;
}

/**
 * Two presses on the handle less than this apart put the panel back at its home position.
 */
const DOUBLE_PRESS_MS = 300;

/** The bar that says that a sheet can be swiped; in a wide window, the handle that drags the panel. */
export function SheetGrip({ bar = true }: { readonly bar?: boolean }) {
  const styles = useStyles();
  const t = useT();
  const area = useMapArea();
  // Must stay above the early returns, since a window can change between wide and narrow while the
  // grip is mounted.
  const drag = useDrag(area);
  if (area.wide) {
    return (
      <View {...drag} role="img" aria-label={t('map.panel.drag')} style={[styles.grip, styles.handle]}>
        <View style={styles.bar} />
      </View>
    );
  }
  // Leaving out the bar applies only here: a wide window has returned its handle by now, because
  // the panel couldn't be dragged without it.
  if (!bar) return null;
  return (
    <View style={styles.grip}>
      <View style={styles.bar} />
    </View>
  );
}

function useDrag(area: MapArea) {
  // Lets a drag clamp against the current size of the map, though the responder is created only
  // once.
  const newest = useRef(area);
  newest.current = area;
  const [responder] = useState(() => {
    let from = PANEL_HOME;
    // Makes the first press infinitely far from a previous one, so it can't count as a double
    // press, however small the uptime is.
    let pressedAt = Number.NEGATIVE_INFINITY;
    return PanResponder.create({
      // Claims the touch at once, not just after a movement, so that a press without any drag is
      // also granted and can be counted as a double press.
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: () => true,
      onPanResponderGrant() {
        const now = uptime();
        // The reset comes before the starting point is read below, so a drag that goes on from the
        // second press starts at home and doesn't jump back to the old place.
        if (now - pressedAt < DOUBLE_PRESS_MS) panelOffset.set(PANEL_HOME);
        pressedAt = now;
        from = panelOffset.get();
      },
      // dx and dy count from the start of the gesture, so they are added to the offset at the
      // press, not to the current one: from x -20, a dx of 50 gives 30 before clamping. Adding to
      // the current offset would count the same movement repeatedly.
      onPanResponderMove(_, { dx, dy }) {
        panelOffset.set(clampPanelOffset({ x: from.x + dx, y: from.y + dy }, panelArea(newest.current)));
      },
    });
  });
  return responder.panHandlers;
}

/**
 * The details may shrink below the height of their content, which keeps them within the surface's
 * maximum height. Only a sheet also lets them fill the rest, as a panel has no set height to fill.
 */
const useStyles = makeStyles(({ colors, shadowLg }) => ({
  surface: { position: 'absolute', backgroundColor: colors.surfaceRaised, overflow: 'hidden', ...shadowLg },
  sheet: {
    left: 0,
    right: 0,
    bottom: 0,
    maxHeight: '62%',
    borderTopLeftRadius: radius.sheet,
    borderTopRightRadius: radius.sheet,
  },
  panel: { width: PANEL_WIDTH, borderRadius: radius.card, borderWidth: 1, borderColor: colors.border },
  // A mouse that drags would mark the text instead.
  swiped: { userSelect: 'none' } as object,
  grip: { alignItems: 'center', paddingTop: 8, paddingBottom: 2 },
  handle: { cursor: 'move', paddingBottom: 6 } as object,
  bar: { width: 38, height: 4, borderRadius: radius.pill, backgroundColor: colors.neutral400 },
  header: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 8 },
  head: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 10 },
  words: { flex: 1, minWidth: 0 },
  title: { alignItems: 'flex-start' },
  foot: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingBottom: 14 },
  peek: { flex: 1 },
  details: { flexShrink: 1, minHeight: 0, borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  filled: { flex: 1 },
}));

import { type ReactNode, type RefObject, useRef, useState } from 'react';
import {
  KeyboardAvoidingView,
  PanResponder,
  Pressable,
  ScrollView,
  type StyleProp,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isDesktop } from '../../foundation/desktop';
import { useT } from '../../foundation/locale/i18n-provider';
import { afterClosing, Overlay } from '../../native/overlay';
import { useWindowHeight } from '../../native/window-height';
import { useMotion } from '../motion';
import { mouseFirst, useTightWindow } from '../screen-hooks';
import { fonts, makeStyles, radius, useTheme } from '../theme';
import { Touchable } from '../touchable';

const SHEET_WIDTH = 560;
const DIALOG_WIDTH = 520;
const DIALOG_MARGIN = 24;
const DIALOG_HEIGHT = 0.85;
/** Windows narrower than this keep the sheet at their foot, where a thumb reaches it. */
const DIALOG_FROM = 600;

interface SheetProps {
  readonly visible: boolean;
  /** Called for every way of closing; it sets `visible` to false. */
  readonly onClose: () => void;
  /** The sheet's name for screen readers: the title that it shows. */
  readonly label?: string;
  readonly children?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  /** Keeps the content clear of the foot of the screen. */
  readonly padBottom?: boolean;
  readonly dismissOnSwipeDown?: boolean;
  /** Rises above the keyboard on the screen: for sheets with a text field. */
  readonly keyboard?: boolean;
}

/** Menus, pickers and small editors: a sheet at the foot of the screen, a dialog in its middle on a computer. */
export function Sheet({
  visible,
  onClose,
  label,
  children,
  style,
  padBottom = true,
  dismissOnSwipeDown = false,
  keyboard = false,
}: SheetProps) {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const motion = useMotion();
  const centred = useCentredSheets();
  const geometry = useSheetGeometry();
  const box = useRef<View>(null);
  const swipe = useSwipeDown(box, onClose);
  const surfaceStyle = useSheetSurface(styles.surface);

  const surface = (
    <View
      ref={box}
      style={[
        surfaceStyle,
        !centred && { maxHeight: geometry.maxHeight, marginLeft: geometry.left, marginRight: geometry.right },
        padBottom && { paddingBottom: centred ? 16 : insets.bottom + 12 },
        style,
      ]}
      {...(dismissOnSwipeDown && !centred ? swipe : undefined)}
      {...{ dataSet: { sheet: 'on' } }}
    >
      {!centred && <Grabber onPress={onClose} />}
      {children}
    </View>
  );

  return (
    <Overlay
      visible={visible}
      transition={!motion ? 'none' : centred ? 'fade' : 'slide'}
      onRequestClose={onClose}
      label={label}
      backdrop={<Pressable style={styles.backdrop} onPress={onClose} accessible={false} tabIndex={-1} aria-hidden />}
    >
      {keyboard ? (
        <KeyboardAvoidingView behavior="padding" style={styles.column} pointerEvents="box-none">
          {surface}
        </KeyboardAvoidingView>
      ) : (
        <View style={styles.column} pointerEvents="box-none">
          {surface}
        </View>
      )}
    </Overlay>
  );
}

function Grabber({ onPress }: { readonly onPress: () => void }) {
  const styles = useStyles();
  const t = useT();
  return (
    <Touchable role="button" aria-label={t('common.close')} scaleTo={1} onPress={onPress} style={styles.grabberRow}>
      <View style={styles.grabber} />
    </Touchable>
  );
}

/** Whether sheets are dialogs in the middle of the window here. */
function useCentredSheets(): boolean {
  const { width } = useWindowDimensions();
  return isDesktop() || (mouseFirst() && width >= DIALOG_FROM);
}

/** The surface of a screen that draws its own sheet window, which lays it out at the foot of a column. */
export function useSheetSurface(style: StyleProp<ViewStyle>): StyleProp<ViewStyle> {
  const styles = useStyles();
  const { width } = useWindowDimensions();
  const height = useWindowHeight();
  if (!useCentredSheets()) return style;
  const size = {
    width: Math.min(DIALOG_WIDTH, width - 2 * DIALOG_MARGIN),
    maxHeight: (height - 2 * DIALOG_MARGIN) * DIALOG_HEIGHT,
  };
  return [style, styles.dialog, size];
}

/** A phone's keyboard covers its foot. A sheet that got lower for it would take its field down there as well. */
function useSheetGeometry(): { left: number; right: number; maxHeight: number } {
  const { width } = useWindowDimensions();
  const height = useWindowHeight();
  const insets = useSafeAreaInsets();
  const side = Math.max(0, (width - SHEET_WIDTH) / 2);
  return {
    left: Math.max(side, insets.left),
    right: Math.max(side, insets.right),
    maxHeight: height - insets.top - 12,
  };
}

/** Made once for each sheet. Lists and buttons inside have a touch first; a drag that goes down is taken from them. */
function useSwipeDown(box: RefObject<View | null>, onClose: () => void) {
  const close = useRef(onClose);
  close.current = onClose;
  // On a page the closing window lets go of the finger, which then counts as a drag once more; and a sheet taller than
  // the window scrolls, so that a drag may only lead back to its top.
  const isSpent = useRef(false);
  const [responder] = useState(() =>
    PanResponder.create({
      onStartShouldSetPanResponderCapture: () => {
        isSpent.current = ((box.current as { scrollTop?: number } | null)?.scrollTop ?? 0) > 0;
        return false;
      },
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) => !isSpent.current && isSwipeDown(dx, dy),
      onPanResponderGrant: () => {
        isSpent.current = true;
        close.current();
      },
    }),
  );
  return responder.panHandlers;
}

export function isSwipeDown(dx: number, dy: number): boolean {
  return dy > 16 && dy > 1.5 * Math.abs(dx);
}

export interface SheetAction {
  readonly label: string;
  /** Tells the rows apart where two may have the same label. */
  readonly id?: string;
  readonly detail?: string;
  readonly destructive?: boolean;
  readonly onPress: () => void;
}

interface ActionSheetProps {
  readonly visible: boolean;
  readonly title: string;
  readonly subtitle?: string;
  readonly actions: readonly SheetAction[];
  readonly onClose: () => void;
}

/** A menu. It closes before the chosen action runs, which may open a sheet or a question of its own. */
export function ActionSheet({ visible, title, subtitle, actions, onClose }: ActionSheetProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const tight = useTightWindow();

  function choose(action: SheetAction) {
    onClose();
    afterClosing(action.onPress);
  }

  return (
    <Sheet visible={visible} onClose={onClose} label={title}>
      <View style={styles.menuHeader}>
        <Text style={type.bodyStrong} numberOfLines={tight ? undefined : 1}>
          {title}
        </Text>
        {subtitle ? (
          <Text style={type.caption} numberOfLines={tight ? undefined : 2}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      <ScrollView style={styles.menu} role="menu">
        {actions.map((action) => (
          <Touchable
            key={action.id ?? action.label}
            role="menuitem"
            wash
            style={styles.action}
            onPress={() => choose(action)}
          >
            <Text style={[styles.actionLabel, action.destructive && styles.destructive]}>{action.label}</Text>
            {action.detail ? <Text style={type.caption}>{action.detail}</Text> : null}
          </Touchable>
        ))}
      </ScrollView>
      <Touchable role="button" wash style={styles.cancel} onPress={onClose}>
        <Text style={styles.cancelLabel}>{t('common.cancel')}</Text>
      </Touchable>
    </Sheet>
  );
}

const useStyles = makeStyles(({ colors, stateColors, shadowLg }) => ({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: colors.scrim, ...({ cursor: 'default' } as object) },
  column: { flex: 1, justifyContent: 'flex-end' },
  surface: {
    flexShrink: 1,
    backgroundColor: colors.surfaceRaised,
    borderTopLeftRadius: radius.sheet,
    borderTopRightRadius: radius.sheet,
    overflow: 'hidden',
    // For sheets without a list that gives way: on an enlarged page, their buttons would stay out of reach.
    ...({ overflowY: 'auto' } as object),
    ...shadowLg,
  },
  dialog: { alignSelf: 'center', marginVertical: 'auto', paddingTop: 6, borderRadius: radius.sheet, ...shadowLg },
  grabberRow: { alignItems: 'center', paddingTop: 10, paddingBottom: 4 },
  grabber: { width: 36, height: 4, borderRadius: radius.pill, backgroundColor: colors.neutral400 },
  menuHeader: {
    paddingHorizontal: 16,
    paddingTop: 12,
    paddingBottom: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  menu: { maxHeight: 380, flexGrow: 0 },
  action: {
    paddingHorizontal: 16,
    paddingVertical: 13,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  actionLabel: { fontFamily: fonts.bodySemi, fontSize: 15, color: colors.text },
  destructive: { color: stateColors.failed },
  cancel: {
    minHeight: 46,
    marginTop: 12,
    marginHorizontal: 16,
    borderRadius: radius.control,
    backgroundColor: colors.surface,
    alignItems: 'center',
    justifyContent: 'center',
  },
  cancelLabel: { fontFamily: fonts.bodySemi, fontSize: 14, color: colors.neutral700 },
}));

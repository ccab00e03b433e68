/*
 * Draws two small cells, RF for the radio and IS for the internet, which show the state of each
 * side by colour and border and light up when frames pass. The transports are first reduced to one
 * side each, and ConnectionStatus turns these into colours, spoken texts and opacities for
 * LinkCell. A cell draws its face three times, once plain and twice as overlays for heard and
 * sent. On pages the cells are left out if the list beside them already has them.
 */
import { type Href, router } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, Text, View } from 'react-native';
import { useLinkStatus, useStationLost } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  fonts,
  type Icon,
  IconGlobe,
  IconRadio,
  makeStyles,
  type PaneSection,
  radius,
  type Theme,
  Touchable,
  useListPane,
  useMotion,
  useTheme,
} from '../../ui';
import { internetSide, type LinkSide, radioSide } from './link-sides';

/**
 * How long the overlay stays lit after the latest rise. Frames that follow each other faster than
 * this keep it lit without a gap.
 */
export const LINK_FLASH_MS = 220;

/** A window that has lost its station can vouch for no link. */
const UNKNOWN = { link: null, state: 'off', batteryLow: false, stale: false } as const;

/** The lists with this in their own header. */
const LISTS_WITH_LINKS: ReadonlySet<PaneSection | null> = new Set(['messages', 'stations', 'packets', 'nets', 'ota']);

/** For the header of a page that may stand beside a list: once in a window is enough. */
export function PageConnectionStatus() {
  return LISTS_WITH_LINKS.has(useListPane()) ? null : <ConnectionStatus />;
}

/** Whether the station reaches a radio and the internet, in the corner of a screen's header. */
export function ConnectionStatus() {
  const styles = useStyles();
  const theme = useTheme();
  const t = useT();
  const { transports } = useLinkStatus();
  const lost = useStationLost();
  // UNKNOWN has to be spread last to replace the link, its state and the two warnings; the frame
  // totals stay. With the state off, neither side counts as on air, so a total that still changes
  // doesn't flash.
  const radio = { ...radioSide(transports), ...(lost && UNKNOWN) };
  const internet = { ...internetSide(transports), ...(lost && UNKNOWN) };
  const radioOnAir = radio.state === 'connected';
  const internetOnAir = internet.state === 'connected';
  const radioRx = useFlashOnRise(radio.framesReceived, radioOnAir);
  const radioTx = useFlashOnRise(radio.framesSent, radioOnAir);
  const internetTx = useFlashOnRise(internet.framesSent, internetOnAir);

  const radioSpoken = t(`a11y.link.radio.${radio.state}`);
  return (
    <View style={styles.cells}>
      <LinkCell
        spoken={radio.batteryLow ? `${radioSpoken}, ${t('a11y.link.batteryLow')}` : radioSpoken}
        hint={t('a11y.link.radio.hint')}
        onPress={() => router.push('/radio')}
        label="RF"
        Icon={IconRadio}
        strokeWidth={2.6}
        color={radio.batteryLow ? theme.stateColors.failed : stateColor(theme, radio)}
        onAir={radioOnAir}
        trying={radio.state === 'trying'}
        rx={radioRx}
        tx={radioTx}
      />
      <LinkCell
        spoken={t(`a11y.link.internet.${internet.state}`)}
        hint={t('a11y.link.internet.hint')}
        onPress={() => router.push(internetHref(internet))}
        label="IS"
        Icon={IconGlobe}
        strokeWidth={2.2}
        color={internet.stale ? theme.colors.brand600 : stateColor(theme, internet)}
        onAir={internetOnAir}
        trying={internet.state === 'trying'}
        rx={internetOnAir ? 1 : 0}
        tx={internetTx}
      />
    </View>
  );
}

/**
 * Goes by the state of the link itself and not by that of the side. A side without a link falls to
 * the neutral colour, as both do when the station is lost.
 */
function stateColor({ colors, stateColors }: Theme, { link }: LinkSide): string {
  switch (link?.state) {
    case 'connected':
      return stateColors.delivered;
    case 'connecting':
    case 'reconnecting':
      return colors.brand600;
    case 'error':
      return stateColors.failed;
    default:
      return colors.neutral500;
  }
}

/**
 * Without a link there is no channel to open, so the press leads to the radio page.
 */
function internetHref({ link }: LinkSide): Href {
  return link ? { pathname: '/radio/channel/[id]', params: { id: link.id } } : '/radio';
}

/**
 * Lights up for a moment whenever a total has grown. It changes the overlay itself, so that a busy channel doesn't draw
 * the header again and again.
 */
function useFlashOnRise(total: number, onAir: boolean): Animated.Value {
  const motion = useMotion();
  // The same object for as long as the component lives, so setValue reaches the overlay without a
  // new render.
  const [opacity] = useState(() => new Animated.Value(0));
  // Begins at the first total, so that frames counted before the header appeared don't flash.
  const seen = useRef(total);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  useEffect(() => {
    // A total that goes from 5 to 8 flashes once. If it falls back to 0 nothing flashes, but seen
    // follows it down, so the next frame shows again.
    const hasGrown = total > seen.current;
    // Also what nobody was shown, or it would flash later.
    seen.current = total;
    // The effect also runs when motion or onAir changes. The total then equals what was seen, so
    // coming on air doesn't flash by itself.
    if (!hasGrown || !motion || !onAir) return;
    opacity.setValue(1);
    // The timer of an earlier flash would end this one too soon. With rises at 0 and 150 ms the
    // overlay goes dark at 370 ms, not at 220.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => opacity.setValue(0), LINK_FLASH_MS);
  }, [total, motion, onAir, opacity]);
  // Kept apart from the effect above: as a cleanup there, it would also stop the timer when the
  // link goes off air in the middle of a flash, and the overlay would stay lit.
  useEffect(() => () => clearTimeout(timer.current), []);
  return opacity;
}

interface LinkCellProps {
  readonly spoken: string;
  readonly hint: string;
  readonly onPress: () => void;
  readonly label: string;
  readonly Icon: Icon;
  readonly strokeWidth: number;
  readonly color: string;
  readonly onAir: boolean;
  /**
   * Matters only while the cell isn't on air, since the border for that comes first.
   */
  readonly trying: boolean;
  /** How visible it is that something was heard, and sent: 0 to 1. */
  readonly rx: Opacity;
  readonly tx: Opacity;
}

/**
 * A plain number for a steady light, an animated value for a flash. The internet cell passes 0 or
 * 1 for rx, so it stays lit for as long as it is connected.
 */
type Opacity = number | Animated.Value;

export function LinkCell({ spoken, hint, onPress, color, onAir, trying, rx, tx, ...face }: LinkCellProps) {
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  // On air colours the whole border, trying gives only a thicker bottom edge, and otherwise the
  // border of the cell's own style remains.
  const edge = onAir ? { borderColor: color } : trying && { borderBottomColor: color, borderBottomWidth: 3 };
  return (
    <Touchable
      role="button"
      // Whoever steers by voice says what is written there.
      aria-label={`${face.label}, ${spoken}`}
      accessibilityHint={hint}
      hitSlop={6}
      onPress={onPress}
      style={[styles.cell, edge]}
    >
      <Face {...face} color={color} />
      <Overlay {...face} opacity={rx} background={stateColors.delivered} color={colors.surfaceRaised} />
      <Overlay {...face} opacity={tx} background={stateColors.failed} color={colors.surfaceRaised} />
    </Touchable>
  );
}

type FaceProps = Pick<LinkCellProps, 'Icon' | 'strokeWidth' | 'label' | 'color'>;

/**
 * The cell and both overlays use this same face, so that icon and label don't shift when an
 * overlay lights up.
 */
function Face({ Icon, strokeWidth, label, color }: FaceProps) {
  const styles = useStyles();
  return (
    <>
      <Icon size={11} strokeWidth={strokeWidth} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </>
  );
}

/**
 * A filled copy of the face on top of the cell. The one for sent is drawn after the one for heard
 * and covers it when both are lit. It is hidden from screen readers, as the cell already has a
 * spoken label.
 */
function Overlay({
  opacity,
  background,
  ...face
}: FaceProps & { readonly opacity: Opacity; readonly background: string }) {
  const styles = useStyles();
  return (
    <Animated.View aria-hidden style={[styles.overlay, { backgroundColor: background, opacity }]}>
      <Face {...face} />
    </Animated.View>
  );
}

const useStyles = makeStyles(({ colors }) => {
  // Shared by the cell and its overlays, because a different gap or alignment would move the face
  // during a flash.
  const inside = { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 4 } as const;
  return {
    cells: { flexDirection: 'row', gap: 6 },
    cell: {
      ...inside,
      minHeight: 24,
      paddingHorizontal: 7,
      borderRadius: radius.chip,
      borderWidth: 1.5,
      borderColor: colors.border,
    },
    // As large as the cell with its border.
    overlay: { ...inside, ...StyleSheet.absoluteFill, margin: -1.5, borderRadius: radius.chip, pointerEvents: 'none' },
    label: { fontFamily: fonts.monoSemi, fontSize: 10.5 },
  };
});

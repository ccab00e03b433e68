/*
 * Lays out the inside of a tile: a line with label and dates, the figure, a detail line and
 * whatever children it is given. On a wide tile the children stand beside the figure, with the
 * detail below both; otherwise they come last, and without them the figure is centred in the space
 * that is left. The figure's type size is calculated from the width, not measured, so the
 * constants have to agree with the styles. The texts take no touches, while the boxes around the
 * children let touches through to them.
 */
import type { ReactNode } from 'react';
import { Text, type TextStyle, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { look } from '../../native/look';
import { fonts, makeStyles, useTheme, useTightWindow } from '../../ui';
import { useSeriesColors } from './bars';
import type { TileShape } from './placement';
import { NO_VALUE, type TileFigures } from './tile-figures';

/**
 * Shared by the style of the face and the sum for the figure's room, so that the two can't drift
 * apart.
 */
const PADDING = 12;
/** Of the type size: no figure of the heading face is wider. */
const FIGURE_WIDTH = 0.62;
/**
 * Kept free beside the value for whatever unit there is. The gap between the two isn't subtracted
 * anywhere else, so it has to fit in here as well.
 */
const UNIT_WIDTH = 34;
/** With figures of this size, what is said about them grows too. */
const READ_FROM_AFAR = 34;

interface TileFaceProps {
  readonly shape: TileShape;
  /** What the card leaves to it, across, for letters of their usual size. */
  readonly width: number;
  /**
   * What the figure gets when it fits; a long value is set smaller.
   */
  readonly figureSize: number;
  readonly label: string;
  /** The days that the figures are of, when they are those of one bar. */
  readonly dates: string | null;
  /** Null while nothing is known. */
  readonly figures: TileFigures | null;
  /** The filter leaves the tile nothing. */
  readonly rfOnly: boolean;
  /** Whether the parts have the colours of the chart. */
  readonly coloured: boolean;
  /**
   * Anything falsy counts as no children and changes the layout, so an empty wrapper shouldn't be
   * passed in its place.
   */
  readonly children: ReactNode;
}

/** What stands on a tile: its name, its figures, and its chart where it has room for one. */
export function TileFace({
  shape,
  width,
  figureSize,
  label,
  dates,
  figures,
  rfOnly,
  coloured,
  children,
}: TileFaceProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const words = figureSize >= READ_FROM_AFAR ? styles.largeWords : type.caption;
  // Holds the children themselves, not a boolean. A wide tile without any is stacked like the
  // rest.
  const beside = shape === 'wide' && children;
  // The 0.4 goes with the flex of 2 and 3 in the styles; change them together. A width of 300
  // leaves 276 inside the padding, and 110.4 of that beside a chart.
  const room = (width - 2 * PADDING) * (beside ? 0.4 : 1);
  const figure = <Figure figures={figures} rfOnly={rfOnly} room={room} size={figureSize} />;
  const detail = <Detail figures={figures} coloured={coloured} words={words} />;
  return (
    <View pointerEvents="box-none" style={styles.face}>
      <View pointerEvents="none" aria-hidden style={styles.head}>
        <Text numberOfLines={useTightWindow() ? 2 : 1} style={[words, styles.label]}>
          {label}
        </Text>
        {dates !== null && (
          <Text numberOfLines={1} style={[words, styles.dates]}>
            {dates}
          </Text>
        )}
      </View>
      {beside ? (
        <>
          <View pointerEvents="box-none" style={styles.beside}>
            <View pointerEvents="none" style={styles.twoFifths}>
              {figure}
            </View>
            <View pointerEvents="box-none" style={styles.threeFifths}>
              {children}
            </View>
          </View>
          {detail}
        </>
      ) : (
        <>
          <View pointerEvents="none" style={!children && styles.centred}>
            {figure}
          </View>
          {detail}
          {children && (
            <View pointerEvents="box-none" style={styles.below}>
              {children}
            </View>
          )}
        </>
      )}
    </View>
  );
}

interface FigureProps extends Pick<TileFaceProps, 'figures' | 'rfOnly'> {
  readonly room: number;
  readonly size: number;
}

/**
 * The filter is checked first: such a tile has no figures either, and would otherwise show the
 * dash of one whose numbers haven't been read.
 */
function Figure({ figures, rfOnly, room, size }: FigureProps) {
  const styles = useStyles();
  const t = useT();
  if (rfOnly) {
    return (
      <Text aria-hidden numberOfLines={1} style={styles.rfOnly}>
        {t('dashboard.rfOnly')}
      </Text>
    );
  }
  const { value, unit } = figures ?? { value: NO_VALUE, unit: null };
  // The size at which the value just fills its room. Five characters in 110.4 give 110.4 / 3.1, so
  // 35 after rounding down; with a unit it is 76.4 / 3.1, so 24.
  const fitting = (room - (unit === null ? 0 : UNIT_WIDTH)) / (value.length * FIGURE_WIDTH);
  // The minimum of 13 wins over the fit, so a very long value is cut short on its one line instead
  // of becoming unreadable.
  const fontSize = Math.max(13, Math.min(size, Math.floor(fitting)));
  return (
    <View aria-hidden style={styles.figure}>
      <Text numberOfLines={1} style={[styles.value, { fontSize }]}>
        {value}
      </Text>
      {unit !== null && <Text style={styles.unit}>{unit}</Text>}
    </View>
  );
}

interface DetailProps extends Pick<TileFaceProps, 'figures' | 'coloured'> {
  readonly words: TextStyle;
}

/**
 * Gives nothing, a plain line, or the parts with a swatch each. The parts replace the detail text,
 * which is the same two joined together. The colours are fetched before the first return because a
 * hook has to run on every render.
 */
function Detail({ figures, coloured, words }: DetailProps) {
  const styles = useStyles();
  const colors = useSeriesColors();
  if (!figures || figures.detail === null) return null;
  if (!coloured || !figures.parts) {
    return (
      <Text pointerEvents="none" aria-hidden numberOfLines={1} style={words}>
        {figures.detail}
      </Text>
    );
  }
  // Parts and colours are matched by index, so the parts have to keep the order of the series in
  // the chart. The colours are the keys too and must differ from one another.
  return (
    <View pointerEvents="none" aria-hidden style={styles.parts}>
      {figures.parts.map((part, index) => (
        <View key={colors[index]} style={styles.part}>
          <View style={[styles.swatch, { backgroundColor: colors[index] }]} />
          <Text numberOfLines={1} style={words}>
            {part}
          </Text>
        </View>
      ))}
    </View>
  );
}

/**
 * The value may shrink and the unit may not, so where both don't fit, the number loses its end and
 * the unit stays whole.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  face: { flex: 1, paddingHorizontal: PADDING, paddingTop: 9, paddingBottom: 10 },
  largeWords: { ...type.body, color: colors.neutral700 },
  head: { flexDirection: 'row', justifyContent: 'space-between', gap: 6 },
  // Long dates take the label's room before they lose any.
  label: { flexShrink: 1000 },
  dates: {
    flexShrink: 1,
    fontFamily: fonts.bodySemi,
    color: colors.brand700,
  },
  beside: { flex: 1, flexDirection: 'row', gap: 10 },
  twoFifths: { flex: 2, justifyContent: 'center' },
  threeFifths: { flex: 3, paddingBottom: 4 },
  centred: { flex: 1, justifyContent: 'center' },
  below: { flex: 1, marginTop: 8 },
  figure: { flexDirection: 'row', alignItems: 'baseline', gap: 4 },
  value: { fontFamily: fonts.heading, letterSpacing: -0.4, color: colors.text, flexShrink: 1 },
  unit: { fontFamily: fonts.bodySemi, fontSize: 13, color: colors.neutral700 },
  rfOnly: { fontFamily: fonts.headingSemi, fontSize: 15, lineHeight: 31, color: colors.neutral700 },
  parts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 10 },
  part: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  swatch: { width: 7, height: 7, borderRadius: 2, ...look.ownColors },
}));

/*
 * Draws the strip that explains a small map's colours and holds the button to the large one. Its
 * figures come from `counts` where they are given and otherwise from the roles of the points. An
 * entry whose figure is zero is left out, while the host's entry stays in any case.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius, Touchable, useTheme } from '../../../ui';
import { OTA_CALLED_COLOUR } from './people-overlay';
import type { OtaPlacedPerson, OtaRole } from './placed-people';

/**
 * Each figure falls back by itself, so a caller may give one and leave the others to the points.
 */
export interface OtaMiniMapCounts {
  readonly worked?: number;
  /**
   * Falls back to the points with the role "chasing".
   */
  readonly waiting?: number;
  /**
   * Falls back to the points with the role "called".
   */
  readonly notRelayed?: number;
  /**
   * Changes the wording only, not the figure.
   */
  readonly waitingLabel?: 'unanswered';
  readonly hostLabel?: 'host';
}

interface OtaMiniMapLegendProps {
  readonly points: readonly OtaPlacedPerson[];
  readonly onOpen: () => void;
  /** Where they are absent, the points are counted. */
  readonly counts?: OtaMiniMapCounts;
}

/** What the colours on a small map mean, and the way to the big one. */
export function OtaMiniMapLegend({ points, onOpen, counts = {} }: OtaMiniMapLegendProps) {
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  const t = useT();
  // Counts only people who have a place; whoever couldn't be placed is missing from this figure.
  const placed = (role: OtaRole) => points.filter((point) => point.role === role).length;
  // The defaults step in for undefined but not for 0: with `{ worked: 0 }` and three worked
  // points, the figure stays 0 and the entry is left out.
  const { worked = placed('worked'), waiting = placed('chasing'), notRelayed = placed('called') } = counts;
  const waitingText = counts.waitingLabel === 'unanswered' ? 'ota.map.unanswered' : 'ota.map.chasing';
  // The comparisons give false, which draws nothing. A bare 0 would be drawn as text, which React
  // Native doesn't allow outside a `Text`.
  return (
    <View style={styles.legend}>
      <Key colour={colors.brand500} text={t(counts.hostLabel === 'host' ? 'ota.map.otherHost' : 'ota.map.host')} />
      {worked > 0 && <Key colour={stateColors.delivered} text={t('ota.map.worked', { count: worked })} />}
      {waiting > 0 && <Key colour={stateColors.sent} text={t(waitingText, { count: waiting })} />}
      {notRelayed > 0 && <Key colour={OTA_CALLED_COLOUR} text={t('ota.map.called', { count: notRelayed })} />}
      {points.some(({ estimated }) => estimated) && (
        <Key ring colour={colors.neutral600} text={t('ota.map.estimated')} />
      )}
      <Touchable role="button" onPress={onOpen} style={styles.open}>
        <Text style={styles.openText}>{t('ota.map.open')}</Text>
      </Touchable>
    </View>
  );
}

interface KeyProps {
  readonly colour: string;
  readonly text: string;
  /**
   * Drawn hollow, as the map shows estimated places with rings.
   */
  readonly ring?: boolean;
}

function Key({ colour, text, ring = false }: KeyProps) {
  const styles = useStyles();
  return (
    <View style={styles.key}>
      <View style={[styles.dot, ring ? { borderWidth: 2, borderColor: colour } : { backgroundColor: colour }]} />
      <Text style={styles.keyText}>{text}</Text>
    </View>
  );
}

/**
 * The automatic left margin of `open` pushes the button to the far end of its row.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  legend: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    paddingVertical: 9,
    borderTopWidth: 1,
    borderTopColor: colors.divider,
  },
  key: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  dot: { width: 9, height: 9, borderRadius: radius.pill },
  keyText: { ...type.secondary, fontSize: 12 },
  open: {
    marginLeft: 'auto',
    borderRadius: radius.pill,
    backgroundColor: colors.brand100,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  openText: { ...type.buttonSmall, color: colors.brand700 },
}));

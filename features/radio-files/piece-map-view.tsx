/*
 * Draws a file's progress as a wrapping row of small coloured squares, with a legend below. The
 * direction picks the legend, and the legend in turn decides which states are counted for the
 * spoken label. Squares and legend entries take their colour from the same style, looked up by the
 * state's own name, so the two can't disagree.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { makeStyles, useTheme } from '../../ui';
import type { PieceCell } from './pacsat/piece-map';

/**
 * The flag only picks the legend; the cells are drawn as they come, whatever their state.
 */
interface PieceMapProps {
  readonly cells: readonly PieceCell[];
  readonly sending: boolean;
}

/**
 * Pairs of a state and the text for it. Their order is that of the legend and of the spoken label.
 */
type Legend = readonly (readonly [PieceCell, MessageKey])[];

/**
 * A waiting cell appears in both legends under different texts, as not sent here and as not here
 * when receiving.
 */
const SENDING: Legend = [
  ['sending', 'files.pieces.sending'],
  ['sent', 'files.pieces.sent'],
  ['again', 'files.pieces.again'],
  ['waiting', 'files.pieces.notSent'],
];
const RECEIVING: Legend = [
  ['have', 'files.pieces.have'],
  ['missing', 'files.pieces.missing'],
  ['waiting', 'files.pieces.notHere'],
];

/** Which stretches of a file are through: a square for each, from its beginning to its end. */
export function PieceMap({ cells, sending }: PieceMapProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const legend = sending ? SENDING : RECEIVING;
  // The squares carry no text, so the label gives a number for each state. Two cells that are
  // there and one missing give 2, 1 and 0 in the receiving legend, as states without cells are
  // named too.
  const counts = legend.map(([state, label]) => `${t(label)}: ${cells.filter((cell) => cell === state).length}`);
  return (
    <View role="img" aria-label={counts.join(', ')} style={styles.map}>
      <View style={styles.cells}>
        {cells.map((state, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place in the file
          <View key={place} style={[styles.cell, styles[state]]} />
        ))}
      </View>
      <View style={styles.legend}>
        {legend.map(([state, label]) => (
          <View key={state} style={styles.entry}>
            <View style={[styles.cell, styles[state]]} />
            <Text style={type.caption}>{t(label)}</Text>
          </View>
        ))}
      </View>
    </View>
  );
}

/**
 * The last six keys must match the PieceCell names, because the squares look their style up by
 * state. States that share a colour, such as sent and have, stand in different legends and so
 * never need telling apart within one.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  map: { gap: 10 },
  cells: { flexDirection: 'row', flexWrap: 'wrap', gap: 2 },
  cell: { width: 9, height: 9, borderRadius: 2 },
  legend: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 14, rowGap: 4 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  sending: { backgroundColor: stateColors.sent },
  sent: { backgroundColor: stateColors.delivered },
  have: { backgroundColor: stateColors.delivered },
  again: { backgroundColor: colors.brand500 },
  missing: { backgroundColor: colors.brand500 },
  waiting: { backgroundColor: colors.surfaceSunken },
}));

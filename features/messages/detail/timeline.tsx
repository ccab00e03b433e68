/*
 * Draws the history of one message as a column of rows, each with its moment on the left, a rail
 * in the middle and its words on the right. The rows come in display order, and nothing here sorts
 * or stores them. A row's tone picks its mark and colours, and the type of its time decides what
 * the left column says.
 */
import { Text, View } from 'react-native';
import { dateShort } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, IconDigipeat, makeStyles, useClock, useTheme } from '../../../ui';
import type { TimelineRow } from './message-timeline';

/** What became of a message, from the top down. */
export function Timeline({ rows }: { readonly rows: readonly TimelineRow[] }) {
  const styles = useStyles();
  return (
    <View role="list" style={styles.timeline}>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows are added at the end
        <Row key={index} row={row} last={index === rows.length - 1} />
      ))}
    </View>
  );
}

/**
 * The rail's line runs on from each row into the next, so the last row leaves it out. An empty
 * `detail` drops the dash along with the words.
 */
function Row({ row: { time, title, detail, tone }, last }: { readonly row: TimelineRow; readonly last: boolean }) {
  const styles = useStyles();
  const { stateColors } = useTheme();
  const repeated = tone === 'repeated' && styles.repeated;
  return (
    <View role="listitem" style={[styles.row, tone === 'muted' && styles.muted]}>
      <Moment time={time} />
      <View style={styles.rail}>
        {!last && <View style={styles.line} />}
        {tone === 'repeated' ? (
          <View style={styles.mark}>
            <IconDigipeat size={14} color={stateColors.repeated} />
          </View>
        ) : (
          <View style={styles.dot} />
        )}
      </View>
      <Text style={[styles.text, repeated]}>
        <Text style={[styles.title, repeated]}>{title}</Text>
        {detail !== '' && <Text>{` — ${detail}`}</Text>}
      </Text>
    </View>
  );
}

/**
 * A number gives the date with the clock time below it, and 'now' gives a word. Any other value
 * leaves the text empty, but it is still rendered, because its fixed width keeps the rails of all
 * rows in one line.
 */
function Moment({ time }: Pick<TimelineRow, 'time'>) {
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  if (typeof time !== 'number') {
    return <Text style={[styles.time, styles.clock]}>{time === 'now' && t('messageDetail.now')}</Text>;
  }
  return (
    <Text style={styles.time}>
      {dateShort(time)}
      {'\n'}
      <Text style={styles.clock}>{clock(time)}</Text>
    </Text>
  );
}

/**
 * The line starts 8 below the row's top, which is the middle of the dot (margin 4 plus half of 8),
 * and ends 8 below the row, at the middle of the next dot. Change the dot's size or margin and
 * both offsets must follow. The background of `mark` hides the line behind the icon.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  timeline: { paddingHorizontal: 16, paddingTop: 14 },
  row: { flexDirection: 'row', gap: 10, minHeight: 46 },
  muted: { opacity: 0.65 },
  time: { ...type.data, width: 56, lineHeight: 15, textAlign: 'right' },
  clock: { fontFamily: fonts.monoSemi, color: colors.neutral700 },
  rail: { width: 16, alignItems: 'center' },
  line: { position: 'absolute', top: 8, bottom: -8, width: 1, backgroundColor: colors.border },
  dot: { width: 8, height: 8, marginTop: 4, borderRadius: 4, backgroundColor: colors.neutral500 },
  mark: { paddingVertical: 2, backgroundColor: colors.surfaceRaised },
  text: { ...type.secondary, flex: 1, paddingBottom: 14 },
  title: { fontFamily: fonts.bodySemi, color: colors.text },
  repeated: { color: stateColors.repeatedInk },
}));

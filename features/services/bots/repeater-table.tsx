/*
 * Draws repeaters as a table that scrolls sideways, with one caption below it for all rows. A
 * press on a row hands its frequency to useCopied, and the value that comes back switches the
 * caption from the hint to the copied frequency. Head and rows line up only because they share the
 * same column styles.
 */
import { ScrollView, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { Callsign, fonts, makeStyles, Touchable, useCopied, useTheme } from '../../../ui';
import type { RepeaterRow } from './repeater-searches';

/**
 * Milliseconds, handed to useCopied.
 */
const COPIED_MS = 1600;

/**
 * Each name is a key of HEADS and of the styles too, so a new column needs an entry in both. The
 * cells of a row are written out by hand below and have to follow this order.
 */
const COLUMNS = ['call', 'freq', 'shift', 'tone', 'away'] as const;
/**
 * Typed by the columns, so a column without a head does not compile.
 */
const HEADS: Readonly<Record<(typeof COLUMNS)[number], MessageKey>> = {
  call: 'repeat.tableCall',
  freq: 'repeat.tableFreq',
  shift: 'repeat.tableShift',
  tone: 'repeat.tableTone',
  away: 'repeat.tableAway',
};

/** Repeaters with what a radio has to be set to. A press copies the frequency. */
export function RepeaterTable({ repeaters }: { readonly repeaters: readonly RepeaterRow[] }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Null while there is nothing to confirm. Otherwise it is put straight into the caption, so copy
  // has to be called with the frequency alone.
  const [frequency, copy] = useCopied(COPIED_MS);
  return (
    <View style={styles.table}>
      <ScrollView horizontal contentContainerStyle={styles.wide}>
        <View style={styles.rows}>
          <View style={styles.row}>
            {COLUMNS.map((column) => (
              <Text key={column} style={[styles.head, styles[column]]}>
                {t(HEADS[column])}
              </Text>
            ))}
          </View>
          {repeaters.map((repeater) => (
            <Touchable
              key={repeater.raw}
              role="button"
              wash
              scaleTo={1}
              style={[styles.row, styles.ruled]}
              onPress={() => copy(repeater.frequency)}
            >
              <View style={styles.call}>
                {repeater.callsign === null ? (
                  <Text style={styles.unsaid}>—</Text>
                ) : (
                  <Callsign value={repeater.callsign} size={13} />
                )}
              </View>
              <Text style={[styles.cell, styles.strong, styles.freq]}>{repeater.frequency}</Text>
              <Text style={[styles.cell, styles.shift]}>{repeater.offset}</Text>
              <Text style={[styles.cell, styles.tone]}>{repeater.tone ?? '—'}</Text>
              <Text style={[styles.cell, styles.away]}>
                {repeater.distance} {repeater.direction}
              </Text>
            </Touchable>
          ))}
        </View>
      </ScrollView>
      <Text style={type.caption}>
        {frequency === null ? t('repeat.tapToCopy') : t('repeat.copiedFrequency', { frequency })}
      </Text>
    </View>
  );
}

/**
 * The least widths of the columns, 71 + 55 + 44 + 36 + 72, and four gaps of 8 make 310. Where
 * there is more room, the 100% on the scrolled content stretches the table and the call column,
 * the only one that grows, takes up the rest. Where there is less, the table scrolls.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  table: { gap: 8 },
  wide: { minWidth: '100%' },
  rows: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 9 },
  ruled: { borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  head: type.dataStrong,
  cell: { fontFamily: fonts.mono, fontSize: 12, color: colors.text },
  strong: { fontFamily: fonts.monoSemi, fontSize: 13 },
  unsaid: { ...type.callsign, color: colors.neutral700 },
  call: { flexGrow: 1, minWidth: 71 },
  freq: { minWidth: 55, textAlign: 'right' },
  shift: { minWidth: 44, textAlign: 'right' },
  tone: { minWidth: 36, textAlign: 'right' },
  away: { minWidth: 72, textAlign: 'right' },
}));

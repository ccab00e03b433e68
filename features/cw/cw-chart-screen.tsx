/*
 * Lays out the Morse tables as headed sections of a wrapping grid, one cell to a sign. The window
 * and the text scale decide how many cells share a row. A cell shows its pattern as drawn marks,
 * while its label spells the same pattern out in words for a screen reader.
 */
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { drawn, FIGURES, LETTERS, PROSIGNS, PUNCTUATION } from '../../modem/morse-code';
import {
  fonts,
  makeStyles,
  SectionHeading,
  SettingsPage,
  useShared,
  useTextScale,
  useTheme,
  useTightWindow,
} from '../../ui';

/**
 * `as const` keeps each pair a tuple, so that heading and table keep their own types when they are
 * taken apart below.
 */
const SECTIONS = [
  ['cw.chart.letters', LETTERS],
  ['cw.chart.figures', FIGURES],
  ['cw.chart.punctuation', PUNCTUATION],
  ['cw.chart.prosigns', PROSIGNS],
] as const;

const WIDE_FROM = 600;

/** Every sign of Morse code, to look it up. */
export function CwChartScreen() {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Larger text needs a wider window for ten columns: at a text scale of 1.5 the limit is 900.
  const isWide = useWindowDimensions().width >= WIDE_FROM * useTextScale();
  // Tightness is asked first, so a tight window gets two cells a row whatever its width.
  const cell = useTightWindow() ? styles.half : isWide ? styles.tenth : styles.quarter;
  return (
    <SettingsPage title={t('cw.chart.title')}>
      {/* Nothing on the page takes the focus otherwise, and the keyboard couldn't scroll it. */}
      <ScrollView tabIndex={0} style={shared.list} contentContainerStyle={shared.listContent}>
        {SECTIONS.map(([heading, table]) => (
          <View key={heading}>
            <SectionHeading label={t(heading)} />
            <View style={[shared.block, styles.grid]}>
              {table.map(([sign, pattern]) => (
                <View key={sign} accessible role="img" aria-label={`${sign}: ${spoken(pattern)}`} style={cell}>
                  <Text style={styles.sign}>{sign}</Text>
                  <Text numberOfLines={1} adjustsFontSizeToFit style={styles.pattern}>
                    {drawn(pattern)}
                  </Text>
                </View>
              ))}
            </View>
          </View>
        ))}
        <Text style={[type.caption, styles.note]}>{t('cw.chart.note')}</Text>
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * Turns ".-" into "dit dah". Whatever isn't a dot is read as a dah.
 */
function spoken(pattern: string): string {
  return [...pattern].map((mark) => (mark === '.' ? 'dit' : 'dah')).join(' ');
}

const useStyles = makeStyles(({ colors }) => {
  // The cell widths fill a row exactly, which is why the grid's gap is 0: with a gap, the last
  // cell would wrap.
  const cell = { alignItems: 'center', paddingVertical: 8 } as const;
  return {
    grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 0, padding: 8 },
    half: { ...cell, width: '50%' },
    quarter: { ...cell, width: '25%' },
    tenth: { ...cell, width: '10%' },
    sign: { fontFamily: fonts.heading, fontSize: 17, lineHeight: 22, color: colors.text },
    pattern: { fontFamily: fonts.monoSemi, fontSize: 15, lineHeight: 20, color: colors.brand700 },
    note: { marginHorizontal: 20, marginTop: 10 },
  };
});

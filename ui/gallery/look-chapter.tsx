/*
 * Displays the raw material of the theme: type styles with a sample text, three sets of colours
 * and the shadows. All of it is read from the current theme at render time, so a change of scheme
 * shows here at once. The colours are listed from the theme objects themselves, whereas the type
 * styles follow a table of sample texts that the compiler holds against the theme.
 */
import { Text, View } from 'react-native';
import { makeStyles, radius, type Theme, useTheme } from '../theme';
import { Chapter, Specimens } from './chapter';

/**
 * The Record type demands a text for each type style: adding one to the theme without a sample
 * here, or leaving one behind that the theme has lost, does not compile. The order of the keys is
 * the order on the page.
 */
const WORDS: Readonly<Record<keyof Theme['type'], string>> = {
  screenTitle: 'Messages',
  navTitle: 'Packet details',
  hero: 'Your station, on the air',
  sectionLabel: 'Heard today',
  body: 'The digipeater answers on both channels and keeps its own log.',
  bodyStrong: 'Radio in the car',
  message: 'On my way to the summit, back on 144.800 at noon.',
  secondary: 'Last heard 4 minutes ago, 12 km to the north-east',
  caption: 'Only while the app is in front',
  callsign: 'DL1ABC',
  callsignLarge: 'DL1ABC',
  ssid: '-9',
  mono: '144.800 MHz',
  monoStrong: '3 OF 6',
  data: '2/6',
  dataStrong: '4 min',
  packet: 'DL1ABC-9>APQLVN,WIDE1-1:!5012.34N/00812.56E>',
  button: 'Start',
  buttonSmall: 'OPEN SETTINGS',
  tabLabel: 'Stations',
  tabLabelActive: 'Map',
};

/**
 * The order within the style array of a sample matters. The colour for 'buttonSmall' comes before
 * the type style, which may still override it, while the ground for 'button' comes after and wins.
 * For other names both conditions are false, which React Native ignores in a style array.
 */
export function LookChapter() {
  const styles = useStyles();
  const { type, colors, stateColors, provColors, shadowSm, shadowMd, shadowLg } = useTheme();
  return (
    <Chapter>
      <Specimens title="Type">
        <View style={styles.lines}>
          {(Object.keys(WORDS) as (keyof Theme['type'])[]).map((name) => (
            <View key={name} style={styles.line}>
              <Text style={[type.mono, styles.name]}>{name}</Text>
              <Text style={[name === 'buttonSmall' && styles.small, type[name], name === 'button' && styles.onDark]}>
                {WORDS[name]}
              </Text>
            </View>
          ))}
        </View>
      </Specimens>
      <Swatches title="Colours" colors={colors} />
      <Swatches title="States" colors={stateColors} />
      <Swatches title="Provenance" colors={provColors} />
      <Specimens title="Shadows">
        <View style={[styles.shadow, shadowSm]} />
        <View style={[styles.shadow, shadowMd]} />
        <View style={[styles.shadow, shadowLg]} />
      </Specimens>
    </Chapter>
  );
}

/**
 * Works for any flat set of names and colour strings, so a colour added to the theme gets its
 * swatch without a change here. An entry that is not a string would not fit the type of the
 * property.
 */
function Swatches({ title, colors }: { readonly title: string; readonly colors: Readonly<Record<string, string>> }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Specimens title={title}>
      {Object.entries(colors).map(([name, color]) => (
        <View key={name} style={styles.swatch}>
          <View style={[styles.color, { backgroundColor: color }]} />
          <Text style={type.mono}>{name}</Text>
        </View>
      ))}
    </Specimens>
  );
}

/**
 * The fixed width of 110 for the name lets the samples start at the same edge; a sample too long
 * for the rest of the line wraps below its name.
 */
const useStyles = makeStyles(({ colors }) => ({
  lines: { flex: 1, gap: 8 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', gap: 12 },
  name: { width: 110 },
  small: { color: colors.brand700 },
  onDark: { backgroundColor: colors.neutral500, paddingHorizontal: 6 },
  swatch: { width: 98, gap: 4 },
  color: { height: 36, borderRadius: radius.chip, borderWidth: 1, borderColor: colors.divider },
  shadow: { width: 120, height: 64, margin: 16, borderRadius: radius.card, backgroundColor: colors.surfaceRaised },
}));

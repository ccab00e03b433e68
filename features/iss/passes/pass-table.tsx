/*
 * Sets out a pass as a table in the order of time: the rise, the climb through the elevation line,
 * the peak, the way back through the line and the set. While there is a live direction, a row for
 * the present stands above them. PassTable chooses the rows, PassTableRow turns a moment and a
 * direction into texts, and Cells lays them out. The header goes through Cells as well, which
 * keeps its columns in line with the rest.
 */
import { Text, View } from 'react-native';
import { compassPoint } from '../../../foundation/locale/format-measure';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, GroupBody, makeStyles, SettingsGroup, useClock, useTheme } from '../../../ui';
import type { IssPass, SkyDirection } from './iss-pass';
import type { PassCrossings } from './pass-search';

interface PassTableProps {
  readonly pass: IssPass;
  /** Where it crosses the elevation line, if it does. */
  readonly crossings: PassCrossings | null;
  /**
   * Serves as label and as elevation of the two crossing rows. It has to be the line with which
   * the crossings were searched, since nothing here compares them.
   */
  readonly line: number;
  /** Where the station is, while it is up. */
  readonly live: SkyDirection | null;
  /**
   * The moment to which live belongs, shown as the time of its row.
   */
  readonly now: number;
}

/** The moments of a pass, with the directions to turn an antenna to. */
export function PassTable({ pass, crossings, line, live, now }: PassTableProps) {
  const t = useT();
  // Rise and set are given 0 degrees and the crossings the line itself, because the search places
  // them there to within about a second. The two crossing rows come and go together, as a pass
  // that stays below the line has neither.
  return (
    <SettingsGroup>
      <GroupBody>
        <View role="table">
          <Cells
            head
            name=""
            cells={[t('iss.pass.col.time'), t('iss.pass.col.elevation'), t('iss.pass.col.direction')]}
          />
          {live && <PassTableRow live name={t('iss.pass.row.now')} at={now} {...live} />}
          <PassTableRow name={t('iss.pass.row.rise')} at={pass.riseAt} elevation={0} azimuth={pass.riseAzimuth} />
          {crossings && (
            <PassTableRow
              name={t('iss.pass.row.above', { degrees: line })}
              at={crossings.upAt}
              elevation={line}
              azimuth={crossings.upAzimuth}
            />
          )}
          <PassTableRow
            name={t('iss.pass.row.peak')}
            at={pass.maxAt}
            elevation={pass.maxElevation}
            azimuth={pass.maxAzimuth}
          />
          {crossings && (
            <PassTableRow
              name={t('iss.pass.row.below', { degrees: line })}
              at={crossings.downAt}
              elevation={line}
              azimuth={crossings.downAzimuth}
            />
          )}
          <PassTableRow name={t('iss.pass.row.set')} at={pass.setAt} elevation={0} azimuth={pass.setAzimuth} />
        </View>
      </GroupBody>
    </SettingsGroup>
  );
}

interface PassTableRowProps extends SkyDirection {
  readonly name: string;
  readonly at: number;
  readonly live?: boolean;
}

function PassTableRow({ name, at, elevation, azimuth, live }: PassTableRowProps) {
  const t = useT();
  const { clockSeconds } = useClock();
  // Rounding can reach 360, which the remainder brings back to north: 359.6 becomes 360 and then
  // 0. The compass point is taken from the azimuth before rounding.
  const direction = t('iss.pass.direction', { point: compassPoint(azimuth), degrees: Math.round(azimuth) % 360 });
  return <Cells live={live} name={name} cells={[clockSeconds(at), `${Math.round(elevation)}°`, direction]} />;
}

interface CellsProps {
  readonly name: string;
  /**
   * The tuple fixes the number and the order of the columns, so a row that lacks a cell doesn't
   * compile.
   */
  readonly cells: readonly [time: string, elevation: string, direction: string];
  readonly head?: boolean;
  readonly live?: boolean;
}

function Cells({ name, cells: [time, elevation, direction], head = false, live = false }: CellsProps) {
  const styles = useStyles();
  const { type } = useTheme();
  // React Native flattens nested style arrays and skips false. The live style comes after the
  // plain one, so its font and colour win.
  const words = head ? type.caption : [styles.text, live && styles.live];
  // A long text shrinks to 80 percent at the least instead of wrapping, so the rows keep one line.
  const fit = { numberOfLines: 1, adjustsFontSizeToFit: true, minimumFontScale: 0.8 };
  // In the header the last three cells name their columns, and the empty first one is a plain
  // cell. In the other rows the first cell is the header of its row.
  const role = head ? 'columnheader' : 'cell';
  return (
    <View role="row" style={styles.row}>
      <Text {...fit} role={head ? 'cell' : 'rowheader'} style={[words, styles.name]}>
        {name}
      </Text>
      <Text {...fit} role={role} style={[words, styles.time]}>
        {time}
      </Text>
      <Text {...fit} role={role} style={[words, styles.elevation]}>
        {elevation}
      </Text>
      <Text {...fit} role={role} style={[words, styles.direction]}>
        {direction}
      </Text>
    </View>
  );
}

/**
 * The widths are shares and don't follow the content, so separate rows line up: of 18 parts, name
 * and time get 5 each, elevation and direction 4 each. Tabular digits keep the time from shifting
 * as its seconds change.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 30 },
  text: { ...type.secondary, color: colors.text },
  live: { fontFamily: fonts.bodySemi, color: colors.brand600 },
  name: { flex: 5 },
  time: { flex: 5, fontVariant: ['tabular-nums'] },
  elevation: { flex: 4, textAlign: 'right' },
  direction: { flex: 4, textAlign: 'right' },
}));

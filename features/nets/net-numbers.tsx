/*
 * Shows the attendance of a net's sessions, as figures for one session and as a row of bars for
 * several. The summary and the details under a pressed bar go through the same figures, so unknown
 * numbers are left out alike in both. Either block draws nothing if it has too little to tell: no
 * count of operators, or fewer than two sessions to compare. The only state is the key of the
 * pressed bar.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { weekdayDayMonth } from '../../foundation/locale/format-time';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius, Touchable, useShared, useTheme } from '../../ui';
import { sessionDayAt, trendShown } from './net-schedule';
import type { NetSummary, TrendPoint } from './nets-directory';

const TREND_MOST = 12;
const COUNTRIES_NAMED = 5;
const TALLEST_BAR = 64;
/**
 * Keeps a bar visible for a session to which nobody came, or very few.
 */
const LOWEST_BAR = 2;

/** Who came to a session, in numbers. */
export function NetNumbers({ summary, about }: { readonly summary: NetSummary; readonly about: 'on' | 'last' }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // This countries value is a list, while the figures want a number, so its length replaces it
  // after the spread. With seven countries the figure says 7 and the caption names the first five,
  // in the order given; a single country gets no caption.
  const { operators, countries } = summary;
  // Null means that the count is unknown and hides the block. A count of 0 is still shown.
  if (operators === null) return null;
  return (
    <View style={shared.block}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {t(about === 'on' ? 'nets.net.numbers.now' : 'nets.net.numbers.last')}
      </Text>
      <Figures numbers={{ ...summary, operators, countries: countries.length }} />
      {countries.length > 1 && (
        <Text numberOfLines={2} style={type.caption}>
          {countries
            .slice(0, COUNTRIES_NAMED)
            .map(({ name, operators: from }) => `${name} ${from}`)
            .join(' · ')}
        </Text>
      )}
    </View>
  );
}

/** How many came to the last sessions. A press on a bar tells more about one. */
export function NetTrend({ points, now }: { readonly points: readonly TrendPoint[]; readonly now: number }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Keeps the key and not the position or the point itself. When the points change, the choice
  // stays with its session; if that session is no longer shown, nothing is found for the key and
  // no bar is dimmed.
  const [pickedKey, setPickedKey] = useState<string | null>(null);
  const shown = trendShown(points, now, TREND_MOST);
  const most = Math.max(...shown.map(({ operators }) => operators));
  // Must stand before the bars are scaled: without it, sessions that all had 0 operators would
  // divide by zero, and an empty list would give a maximum of minus infinity. The hooks stay above
  // this return, so that they run in every render.
  if (shown.length < 2 || most <= 0) return null;
  const picked = shown.find(({ key }) => key === pickedKey);
  return (
    <View style={shared.block}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {t('nets.net.trend')}
      </Text>
      <View style={styles.bars}>
        {shown.map(({ key, start, operators }) => {
          // False for all bars while none is picked. A press on the picked bar sets the key back
          // to null and closes the details.
          const isPicked = key === picked?.key;
          // Heights are relative to the best session shown. If that had 20 operators, it gets 64,
          // a session with 5 gets 16, and one with 0 gets the lowest height of 2.
          const height = Math.max(LOWEST_BAR, Math.round((operators / most) * TALLEST_BAR));
          return (
            <Touchable
              key={key}
              role="button"
              aria-pressed={isPicked}
              aria-label={`${weekdayDayMonth(sessionDayAt({ key, start }))}, ${operators}`}
              scaleTo={1}
              onPress={() => setPickedKey(isPicked ? null : key)}
              style={[styles.column, picked && !isPicked && styles.dimmed]}
            >
              <Text numberOfLines={1} style={styles.barCount}>
                {operators}
              </Text>
              <View style={[styles.bar, { height }]} />
            </Touchable>
          );
        })}
      </View>
      {picked && (
        <>
          <Text style={type.bodyStrong}>{weekdayDayMonth(sessionDayAt(picked))}</Text>
          <Figures numbers={picked} />
        </>
      )}
    </View>
  );
}

/**
 * What a summary and a trend point have in common once the countries are a number.
 */
type Numbers = Pick<TrendPoint, 'operators' | 'checkins' | 'countries' | 'operatorsByRadio'>;

/**
 * The translated label serves as the key, so no two figures of one block may have the same label.
 */
function Figures({ numbers }: { readonly numbers: Numbers }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View style={styles.figures}>
      {figuresOf(numbers, t).map(({ label, value }) => (
        <View key={label} style={styles.figure}>
          <Text style={styles.value}>{value}</Text>
          <Text style={styles.label}>{label}</Text>
        </View>
      ))}
    </View>
  );
}

/**
 * Operators always come first. Check-ins are left out only when null, so 0 appears; countries are
 * left out when 0 as well.
 */
function figuresOf({ operators, checkins, countries, operatorsByRadio }: Numbers, t: Translate) {
  const figures = [{ label: t('nets.net.numbers.operators'), value: String(operators) }];
  if (checkins !== null) figures.push({ label: t('nets.net.numbers.checkins'), value: String(checkins) });
  if (countries) figures.push({ label: t('nets.net.numbers.countries'), value: String(countries) });
  // The second condition prevents a division by zero. With 3 of 8 operators by radio, 37.5 is
  // rounded and shown as 38%.
  if (operatorsByRadio !== null && operators > 0) {
    const percent = Math.round((operatorsByRadio / operators) * 100);
    figures.push({ label: t('nets.net.numbers.radio'), value: `${percent}%` });
  }
  return figures;
}

/**
 * Columns are aligned at their lower end, so the bars share a base line and their heights can be
 * compared. Each column takes an equal share of the width, up to 48, and may shrink below its
 * content.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  figures: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 16, rowGap: 10 },
  figure: { minWidth: 64 },
  value: { fontFamily: fonts.heading, fontSize: 20, lineHeight: 26, color: colors.text },
  label: type.caption,
  bars: { flexDirection: 'row', alignItems: 'flex-end', gap: 6 },
  column: { flex: 1, maxWidth: 48, minWidth: 0, alignItems: 'center', justifyContent: 'flex-end', gap: 4 },
  dimmed: { opacity: 0.45 },
  barCount: type.dataStrong,
  bar: { width: '100%', borderRadius: radius.chip / 2, backgroundColor: colors.brand500 },
}));

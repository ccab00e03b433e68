/*
 * Provides the parts that the weather and telemetry histories share around their charts.
 * HistoryFrame takes the state of a history, shows the choice of range, and then either a note or
 * what its children draw from the read. UpdatedLine and HistoryCaption are for those children to
 * place, and useChartTime gives them the time format for their charts. The kind picks the group of
 * texts throughout, so each key used here has to exist for both kinds.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { dateShort, relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { DAY_MS } from '../../../foundation/time/durations';
import { Chip, ChipRow, makeStyles, useClock, useNow } from '../../../ui';
import { HISTORY_RANGES, type History, type HistoryRead } from './use-history';

interface HistoryFrameProps<Sample> {
  /** Whose texts these are. */
  readonly kind: 'weatherHistory' | 'telemetryHistory';
  readonly callsign: string;
  /**
   * Holds both the chosen range and the result of reading it, so the frame has no state of its
   * own.
   */
  readonly history: History<Sample>;
  /** Under the title. */
  readonly subtitle?: string | null;
  /** Draws what was read, if that was anything. */
  readonly children: (read: HistoryRead<Sample>) => ReactNode;
}

/** What the two histories have in common: the choice of a range, and what stands there while there is nothing to see. */
export function HistoryFrame<Sample>({ kind, callsign, history, subtitle, children }: HistoryFrameProps<Sample>) {
  const styles = useStyles();
  const t = useT();
  // The children are called only with a finished read that has at least one sample, and they may
  // rely on that. While isLoading is set, a read that is already there isn't drawn.
  const { hours, choose, read, isLoading } = history;
  return (
    <View>
      <HistoryHead
        title={t(`${kind}.title`)}
        subtitle={subtitle}
        ranges={HISTORY_RANGES}
        chosen={hours}
        onChoose={choose}
      />
      {isLoading || !read ? (
        <Text style={styles.note}>{t(`${kind}.loading`)}</Text>
      ) : read.samples.length === 0 ? (
        <Text style={styles.note}>{t(`${kind}.empty`, { callsign })}</Text>
      ) : (
        children(read)
      )}
    </View>
  );
}

interface HistoryHeadProps<Hours> {
  readonly title: string;
  readonly subtitle?: string | null;
  /**
   * The hours serve as the key of a chip too, so no two ranges may have the same.
   */
  readonly ranges: readonly { readonly label: string; readonly hours: Hours }[];
  readonly chosen: Hours;
  readonly onChoose: (hours: Hours) => void;
}

/** What a history is about, and how far back it goes. */
export function HistoryHead<Hours extends number>(props: HistoryHeadProps<Hours>) {
  const { title, subtitle, ranges, chosen, onChoose } = props;
  const styles = useStyles();
  // The chips stay in place whatever the frame shows below, so another range can be chosen even
  // while one loads or when it turned out empty.
  return (
    <View style={styles.head}>
      <View>
        <Text role="heading" aria-level={2} style={styles.title}>
          {title}
        </Text>
        {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
      </View>
      <ChipRow label={title}>
        {ranges.map(({ label, hours }) => (
          <Chip key={hours} label={label} chosen={hours === chosen} onPress={() => onChoose(hours)} />
        ))}
      </ChipRow>
    </View>
  );
}

interface UpdatedLineProps {
  readonly kind: HistoryFrameProps<unknown>['kind'];
  readonly at: number;
  /** What else there is to say of the newest report. */
  readonly also?: string;
}

export function UpdatedLine({ kind, at, also = '' }: UpdatedLineProps) {
  const t = useT();
  const { clock } = useClock();
  // The age is measured against useNow, while the clock time beside it depends on the report
  // alone.
  const age = relativeAgePhrase(at, useNow(true));
  // The addition follows without a space, so it has to bring its own separator.
  return <Text style={useStyles().updated}>{t(`${kind}.updated`, { clock: clock(at), age }) + also}</Text>;
}

interface HistoryCaptionProps {
  readonly kind: HistoryFrameProps<unknown>['kind'];
  /**
   * Only the time of a sample is needed, so the reads of both histories fit.
   */
  readonly read: HistoryRead<{ readonly at: number }>;
  /** Between the two. */
  readonly note?: string | false;
}

/** What the charts can show, and what they can't. */
export function HistoryCaption({ kind, read, note }: HistoryCaptionProps) {
  const styles = useStyles();
  const t = useT();
  const { samples, gaps, from, to, isStretched } = read;
  // Grouped in the way of the runtime's default locale, as no locale is passed.
  const count = samples.length.toLocaleString();
  // A gap counts only if part of it lies inside the range. With a range from 100 to 200, a gap
  // from 90 to 110 counts, but one from 50 to 100 only touches the edge and doesn't.
  const hasGaps = gaps.some(({ startedAt, endedAt }) => endedAt > from && startedAt < to);
  // The parts stand directly one after another, and false ones leave nothing behind. Only the hint
  // is trimmed and given exactly one space. Without samples, the age is taken from the end of the
  // range.
  return (
    <Text style={styles.caption}>
      {t(`${kind}.caption.reports`, { count, age: relativeAgePhrase(samples[0]?.at ?? to) })}
      {isStretched && t(`${kind}.caption.stretched`)}
      {hasGaps && t(`${kind}.caption.gaps`)}
      {note}
      {` ${t(`${kind}.caption.dragHint`).trimStart()}`}
    </Text>
  );
}

/** Times along a chart, with their day where it shows more than one. */
export function useChartTime({ from, to }: Pick<HistoryRead<unknown>, 'from' | 'to'>): (time: number) => string {
  const { clock } = useClock();
  // A range of exactly one day still shows the clock alone. For longer ones the function is a new
  // one at each render, so it is of no use as a dependency of a memo.
  return to - from > DAY_MS ? (time) => `${dateShort(time)} ${clock(time)}` : clock;
}

/**
 * The head wraps, so the chips move below the title where both don't fit in one row.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 16,
    rowGap: 8,
    marginHorizontal: 18,
    marginBottom: 12,
  },
  title: type.navTitle,
  subtitle: { ...type.secondary, color: colors.neutral700 },
  note: { ...type.body, color: colors.neutral700, marginHorizontal: 20, marginVertical: 12 },
  updated: { ...type.caption, marginHorizontal: 20, marginTop: 6, marginBottom: 12 },
  caption: { ...type.caption, marginHorizontal: 20, marginTop: 4 },
}));

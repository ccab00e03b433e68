import { useRouter } from 'expo-router';
import { type ReactNode, useMemo } from 'react';
import { Text, View } from 'react-native';
import { dateShort } from '../../foundation/format-time';
import { useT } from '../../foundation/i18n-provider';
import { makeStyles, SectionHeading, useClock, useUnits } from '../../ui';
import { Fact, Facts } from './facts';
import { PositionReports, type PositionReportsProps } from './position-reports';
import { STATION_PARTS, type TrackSummary } from './station-parts';
import { WideAction } from './wide-action';

export interface TrackTabProps extends PositionReportsProps {
  readonly callsign: string;
  /** The small map of the track, where this is its place. */
  readonly map: ReactNode;
  /** Told how far down the reports begin. */
  readonly onReportsLayout: (offset: number) => void;
}

/** Where a station has been. */
export function TrackTab({ callsign, map, onReportsLayout, ...reports }: TrackTabProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const { points } = reports;
  const summary = useMemo(() => STATION_PARTS.summariseTrack?.(points), [points]);
  return (
    <View>
      {map}
      {summary && <Summary {...summary} />}
      <Text style={styles.caveat}>{t('station.track.caveat')}</Text>
      {STATION_PARTS.trackExport && (
        <WideAction
          label={t('station.exportTrack')}
          onPress={() => router.push(`/track/${encodeURIComponent(callsign)}`)}
        />
      )}
      <SectionHeading label={t('station.positions.title')} />
      <View onLayout={({ nativeEvent }) => onReportsLayout(nativeEvent.layout.y)}>
        <PositionReports {...reports} />
      </View>
    </View>
  );
}

function Summary({ pointCount, segmentCount, firstAt, lastAt, metres }: TrackSummary) {
  const t = useT();
  const { distance } = useUnits();
  const span = useSpan(firstAt, lastAt);
  const stretches = segmentCount > 1 ? t('track.segments', { count: segmentCount }) : '';
  return (
    <Facts>
      <Fact label={t('station.track.reports')} value={t('track.points', { count: pointCount })} />
      {span !== null && <Fact label={t('station.track.span')} value={span} />}
      <Fact label={t('station.track.distance')} value={distance(metres / 1000) + stretches} />
    </Facts>
  );
}

function useSpan(firstAt: number | null, lastAt: number | null): string | null {
  const { clock } = useClock();
  if (firstAt === null || lastAt === null) return null;
  const [firstDay, lastDay] = [dateShort(firstAt), dateShort(lastAt)];
  const end = firstDay === lastDay ? clock(lastAt) : `${lastDay} ${clock(lastAt)}`;
  return `${firstDay} ${clock(firstAt)} – ${end}`;
}

const useStyles = makeStyles(({ type }) => ({
  caveat: { ...type.caption, marginHorizontal: 20, marginBottom: 12 },
}));

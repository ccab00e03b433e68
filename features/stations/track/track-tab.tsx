/*
 * Shows where a station has been: the map it is handed, the facts of the track, a caveat, the way
 * to the export page and the position reports. The points come in with the props meant for
 * PositionReports, so the facts and the list below them rest on the same array. TrackFacts can
 * also stand by itself, since it needs nothing but points, and works out one summary from which
 * its three facts are taken.
 */
import { useRouter } from 'expo-router';
import { type ReactNode, useMemo } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { TrackPoint } from '../../../storage';
import { makeStyles, SectionHeading, useUnits } from '../../../ui';
import { Fact, Facts } from '../facts';
import { WideAction } from '../wide-action';
import { PositionReports, type PositionReportsProps } from './position-reports';
import { summariseTrack } from './track-summary';
import { useTrackSpan } from './use-track-span';

interface TrackTabProps extends PositionReportsProps {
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
  // The callsign is encoded so that a slash, as in N0CALL/P, does not split the route. onLayout
  // measures y from the top of the outer View, so the offset covers everything above the reports.
  return (
    <View>
      {map}
      <TrackFacts points={reports.points} />
      <Text style={styles.caveat}>{t('station.track.caveat')}</Text>
      <WideAction
        label={t('station.exportTrack')}
        onPress={() => router.push(`/track/${encodeURIComponent(callsign)}`)}
      />
      <SectionHeading label={t('station.positions.title')} />
      <View onLayout={({ nativeEvent }) => onReportsLayout(nativeEvent.layout.y)}>
        <PositionReports {...reports} />
      </View>
    </View>
  );
}

/** How long a track is, in reports, time and distance. */
export function TrackFacts({ points }: { readonly points: readonly TrackPoint[] }) {
  const t = useT();
  const { distance } = useUnits();
  // Worked out again only for another array: points added to the same one in place would not show.
  const summary = useMemo(() => summariseTrack(points), [points]);
  const span = useTrackSpan(summary);
  const { pointCount, segmentCount, metres } = summary;
  // Joined to the distance without a space, so any separator has to come with the translation.
  const stretches = segmentCount > 1 ? t('track.segments', { count: segmentCount }) : '';
  return (
    <Facts>
      <Fact label={t('station.track.reports')} value={t('track.points', { count: pointCount })} />
      {span !== null && <Fact label={t('station.track.span')} value={span} />}
      <Fact label={t('station.track.distance')} value={distance(metres / 1000) + stretches} />
    </Facts>
  );
}

const useStyles = makeStyles(({ type }) => ({
  caveat: { ...type.caption, marginHorizontal: 20, marginBottom: 12 },
}));

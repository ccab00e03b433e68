import { useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { roughDuration } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import type { TrackPoint } from '../../../storage';
import {
  Group,
  IconChevron,
  makeStyles,
  ProvenanceBadge,
  SmallButton,
  Touchable,
  useClock,
  useFactRoom,
  useTheme,
  useUnits,
} from '../../../ui';
import { coordinates, degrees, movingText, positionText } from '../../location/place-texts';
import { PathRow } from '../../packets/path-chain';
import { Fact } from '../facts';
import { useAnswer } from '../use-answer';
import { positionKey, REPORTS_PER_PAGE, reportsShown } from './reports-shown';

export interface PositionReportsProps {
  /** The oldest first. */
  readonly points: readonly TrackPoint[];
  readonly selected: TrackPoint | null;
  /** Told null when the open report is closed. */
  readonly onSelect: (point: TrackPoint | null) => void;
  /** Stands above what the open report says. */
  readonly routeNote: string | null;
  /** Told how far down in the list the open report stands. */
  readonly onSelectedLayout?: (offset: number) => void;
}

/** Where a station said that it was, the newest first. */
export function PositionReports({ points, selected, onSelect, routeNote, onSelectedLayout }: PositionReportsProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const newestFirst = useMemo(() => points.toReversed(), [points]);
  const [pages, setPages] = useState(1);
  const open = selected && positionKey(selected);
  const total = newestFirst.length;
  const shown = reportsShown(newestFirst, open, pages);
  const older = Math.min(REPORTS_PER_PAGE, total - shown);
  return (
    <View>
      <Group style={styles.card}>
        {newestFirst.slice(0, shown).map((point) => {
          const key = positionKey(point);
          const isOpen = key === open;
          return (
            <View
              key={key}
              style={isOpen && styles.open}
              // Pages only follow the layout of what had this from the beginning.
              onLayout={({ nativeEvent }) => isOpen && onSelectedLayout?.(nativeEvent.layout.y)}
            >
              <ReportRow point={point} open={isOpen} onPress={() => onSelect(isOpen ? null : point)} />
              {isOpen && <Report point={point} routeNote={routeNote} />}
            </View>
          );
        })}
      </Group>
      {total > REPORTS_PER_PAGE && (
        <View style={styles.footer}>
          <Text style={type.caption}>{t('station.positions.showing', { shown, total })}</Text>
          {older > 0 && (
            <SmallButton
              label={t('station.positions.older', { count: older })}
              onPress={() => setPages(Math.ceil(shown / REPORTS_PER_PAGE) + 1)}
            />
          )}
        </View>
      )}
    </View>
  );
}

interface ReportRowProps {
  readonly point: TrackPoint;
  readonly open: boolean;
  readonly onPress: () => void;
}

function ReportRow({ point, open, onPress }: ReportRowProps) {
  const styles = useStyles();
  const units = useUnits();
  const { dayClock } = useClock();
  const { at, speed, course, altitude, latitude, longitude } = point;
  const known = [
    speed !== null && units.speed(speed),
    course !== null && degrees(course),
    altitude !== null && units.altitude(altitude),
  ].filter((fact) => fact !== false);
  return (
    <Touchable role="button" aria-expanded={open} wash={!open} scaleTo={1} onPress={onPress} style={styles.row}>
      <Text style={styles.time}>{dayClock(at)}</Text>
      <Text numberOfLines={1} style={styles.summary}>
        {known.length > 0 ? known.join(' · ') : coordinates(latitude, longitude, 4)}
      </Text>
      <View style={open ? styles.up : styles.down}>
        <IconChevron />
      </View>
    </Touchable>
  );
}

/** All that one report says. */
function Report({ point, routeNote }: { readonly point: TrackPoint; readonly routeNote: string | null }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  const router = useRouter();
  const { dateTime } = useClock();
  const room = useFactRoom(92);
  const { at, reportedAt, altitude, packetId } = point;
  const packetFor = useEngineValue((engine) => engine.packetFor);
  const ask = packetId === null ? null : () => packetFor(packetId);
  const packet = useAnswer('station.packetFor', ask, [packetId, packetFor], null);
  const moving = movingText(point, units, t);
  return (
    <View style={styles.report}>
      {routeNote !== null && <Text style={type.caption}>{routeNote}</Text>}
      <Fact
        label={t('map.row.heard')}
        value={dateTime(at)}
        mark={packet && <ProvenanceBadge value={packet.isLocalRF ? 'rf' : 'internet'} size={12} />}
      />
      {reportedAt !== null && (
        <Fact label={t('map.row.stationSaid')} value={dateTime(reportedAt) + gapText(at - reportedAt, t)} />
      )}
      <Fact label={t('map.row.position')} value={positionText(point, t)} />
      {moving !== null && <Fact label={t('map.row.moving')} value={moving} />}
      {altitude !== null && <Fact label={t('map.row.altitude')} value={units.altitude(altitude)} />}
      {packet?.path && (
        <View style={styles.path}>
          <Text style={[styles.pathLabel, room.label]}>{t('map.row.path')}</Text>
          <View style={[styles.hops, room.value]}>
            <PathRow path={packet.path} />
          </View>
        </View>
      )}
      {packet?.path === '' && (
        <Fact label={t('map.row.path')} value={t(packet.isLocalRF ? 'map.path.direct' : 'map.path.none')} />
      )}
      {packetId === null ? (
        <Text style={[type.caption, styles.noPacket]}>{t('station.positions.noPacket')}</Text>
      ) : (
        <Touchable role="link" onPress={() => router.push(`/packet/${packetId}`)} style={styles.link}>
          <Text style={styles.linkText}>{t('map.viewRawPacket')}</Text>
          <IconChevron />
        </Touchable>
      )}
    </View>
  );
}

const NOTABLE_GAP_MS = 60_000;

/** How long a report took, or how wrong the clock is that stamped it. */
function gapText(gap: number, t: Translate): string {
  if (Math.abs(gap) < NOTABLE_GAP_MS) return '';
  const key = gap > 0 ? 'station.positions.transit' : 'station.positions.clockAhead';
  return t(key, { gap: roughDuration(Math.abs(gap)) });
}

const useStyles = makeStyles(({ colors, type }) => ({
  card: { marginHorizontal: 14, marginBottom: 10 },
  // The open report fills the card from edge to edge.
  open: { marginHorizontal: -16, paddingHorizontal: 16, backgroundColor: colors.surface },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 42,
    marginHorizontal: -16,
    paddingHorizontal: 16,
  },
  time: { ...type.mono, color: colors.text, minWidth: 46 },
  summary: { ...type.secondary, flex: 1, minWidth: 0 },
  down: { transform: [{ rotate: '90deg' }] },
  up: { transform: [{ rotate: '-90deg' }] },
  report: { paddingBottom: 10 },
  path: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 10, paddingVertical: 8 },
  pathLabel: { ...type.caption, lineHeight: 26 },
  hops: { flex: 1, minWidth: 0 },
  noPacket: { paddingTop: 6 },
  link: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: 8, minHeight: 36 },
  linkText: { ...type.bodyStrong, color: colors.brand700 },
  footer: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    minHeight: 36,
    marginHorizontal: 20,
    marginBottom: 10,
  },
}));

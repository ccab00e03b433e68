import { useRouter } from 'expo-router';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { hasMoved, type Station, type TrackPoint } from '../../../storage';
import { useShared } from '../../../ui';
import { useWorldDetail } from '../../world/use-world-station';
import { useWorld } from '../../world/world-provider';
import { TelemetryHistory } from '../charts/telemetry-history';
import { WeatherHistory } from '../charts/weather-history';
import { TrackMiniMap } from '../track/track-mini-map';
import { TrackTab } from '../track/track-tab';
import { WideAction } from '../wide-action';
import { MessagesTab } from './messages-tab';
import { NothingReached, OverviewTab } from './overview-tab';
import { RawPacketList } from './raw-packet-list';
import { type StationTab, stationTabs, visibleTab } from './station-tabs';
import { StationTabs } from './tab-strip';
import { useHeardMessages, useHeardStation, useStationConversation, useStationPackets, useTrack } from './use-station';
import { WorldStationDetails } from './world-station-details';

interface StationDetailsProps {
  readonly callsign: string;
  /** The small map of the station's track wants the whole map. */
  readonly onOpenMap: () => void;
  /** It stands in the map's own sheet, which needs no second map. */
  readonly inMap?: boolean;
  /** The open position report, where the host keeps it. */
  readonly selectedPoint?: TrackPoint | null;
  readonly onSelectPoint?: (point: TrackPoint | null) => void;
  /** What the host has to say about the open report. */
  readonly routeNote?: string | null;
  /** Each new number other than 0 leads to the open report. */
  readonly showPoint?: number;
  /** The small map stands above the tabs. */
  readonly mapOnTop?: boolean;
}

/** All that is known of a station, in tabs. */
export function StationDetails(props: StationDetailsProps) {
  return <Details key={props.callsign} {...props} />;
}

function Details(props: StationDetailsProps) {
  const shared = useShared();
  const station = useHeardStation(props.callsign);
  const { enabled } = useWorld();
  const inWorld = useWorldDetail(station || !enabled ? null : props.callsign);
  if (station) return <HeardStation {...props} station={station} />;
  if (inWorld !== null) return <WorldStationDetails id={props.callsign} />;
  return (
    <ScrollView style={shared.list} contentContainerStyle={[shared.listContent, styles.content]}>
      <NothingReached callsign={props.callsign} />
    </ScrollView>
  );
}

function HeardStation(props: StationDetailsProps & { readonly station: Station }) {
  const { callsign, station, inMap = false, mapOnTop = false, routeNote = null, showPoint = 0, onOpenMap } = props;
  const shared = useShared();
  const points = useTrack(callsign, station.lastHeardAt);
  const { route, messages } = useStationConversation(callsign);
  const heard = useHeardMessages(callsign, station.lastHeardAt);
  const hasTrack = useMemo(() => hasMoved(points), [points]);
  const tabs = stationTabs({
    hasTrack,
    isWeather: station.isWeather,
    isTelemetry: station.isTelemetry,
    hasMessages: messages.length > 0 || heard.length > 0,
  });

  const [chosen, setChosen] = useState<StationTab>('overview');
  const current = visibleTab(chosen, tabs);
  const [touchesMap, setTouchesMap] = useState(false);
  const { scroll, ...reports } = useOpenReport(props, showPoint, () => setChosen('track'));

  const mapAbove = mapOnTop && !inMap && points.length > 0;
  const map = { callsign, points, onOpen: onOpenMap };
  const content: Readonly<Record<StationTab, () => ReactNode>> = {
    overview: () => <OverviewTab station={station} />,
    track: () => (
      <TrackTab
        callsign={callsign}
        points={points}
        routeNote={routeNote}
        map={!inMap && !mapAbove && <TrackMiniMap {...map} onTouchActive={setTouchesMap} />}
        {...reports}
      />
    ),
    weather: () => <WeatherHistory callsign={callsign} />,
    telemetry: () => <TelemetryHistory callsign={callsign} />,
    messages: () => <MessagesTab callsign={callsign} route={route} messages={messages} heard={heard} />,
    raw: () => <RawTab station={station} />,
  };
  return (
    <View style={styles.details}>
      {mapAbove && <TrackMiniMap {...map} />}
      <StationTabs tabs={tabs} current={current} onSelect={setChosen} />
      <ScrollView
        key={current}
        ref={scroll}
        scrollEnabled={!touchesMap}
        style={shared.list}
        contentContainerStyle={[shared.listContent, styles.content]}
      >
        {content[current]()}
      </ScrollView>
    </View>
  );
}

const ROOM_ABOVE_REPORT = 8;

/** Which report is open, and the way to it once it has been laid out. */
function useOpenReport(host: StationDetailsProps, showPoint: number, openTrack: () => void) {
  const [own, setOwn] = useState<TrackPoint | null>(null);
  const scroll = useRef<ScrollView>(null);
  const wanted = useRef(false);
  const listTop = useRef(0);
  const open = useRef(openTrack);
  open.current = openTrack;

  useEffect(() => {
    if (showPoint === 0) return;
    wanted.current = true;
    open.current();
  }, [showPoint]);

  function onSelect(point: TrackPoint | null) {
    wanted.current = point !== null;
    (host.onSelectPoint ?? setOwn)(point);
  }

  function onSelectedLayout(offset: number) {
    if (!wanted.current) return;
    wanted.current = false;
    // The rows above may still have to move to their places.
    requestAnimationFrame(() => {
      const y = Math.max(0, listTop.current + offset - ROOM_ABOVE_REPORT);
      scroll.current?.scrollTo({ y, animated: true });
    });
  }

  function onReportsLayout(offset: number) {
    listTop.current = offset;
  }

  const selected = host.selectedPoint === undefined ? own : host.selectedPoint;
  return { scroll, selected, onSelect, onSelectedLayout, onReportsLayout };
}

function RawTab({ station: { callsign, lastHeardAt } }: { readonly station: Station }) {
  const t = useT();
  const router = useRouter();
  const packets = useStationPackets(callsign, lastHeardAt);
  return (
    <View>
      <RawPacketList packets={packets} caption={t('station.raw.hint')} />
      <WideAction
        label={t('station.allPackets', { callsign })}
        onPress={() => router.push({ pathname: '/packet-log', params: { q: callsign } })}
      />
    </View>
  );
}

const styles = {
  details: { flex: 1, minHeight: 0 },
  content: { paddingTop: 14 },
} as const;

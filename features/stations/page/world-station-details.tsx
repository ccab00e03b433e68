/*
 * Shows what the server knows of one station or object: a loading note, a page that says why
 * nothing is known, or tabs. The tabs draw on two sources, the station's record and the facts that
 * `worldFacts` reads out of its raw lines; the lines also decide whether there is a track and help
 * decide on weather. The chosen tab is kept in `KnownStation`, and the note on where the data
 * comes from is made there once and handed to the tab that is open. `onLeave` is passed down to
 * the links that open a sender's or packet's page, and runs before they navigate.
 */
import { type Href, useRouter } from 'expo-router';
import { type ReactNode, useMemo, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { hasMoved, type TrackPoint } from '../../../storage';
import { makeStyles, SectionHeading, symbolLabel, useNow, useShared, useUnits } from '../../../ui';
import { mgrsOf } from '../../grid/mgrs';
import { usePlaceName } from '../../grid/place-name';
import { movingText, positionText } from '../../location/place-texts';
import { useWorldDetail } from '../../world/use-world-station';
import type { WorldLine, WorldStation } from '../../world/world-answers';
import type { KeptDetail } from '../../world/world-feed';
import { type WorldFacts, worldFacts } from '../../world/world-lines';
import { isWorldObject, worldName, worldSymbol } from '../../world/world-names';
import { useWorld } from '../../world/world-provider';
import { WorldWeatherHistory } from '../charts/world-weather-history';
import { Fact, Facts } from '../facts';
import { PositionReports } from '../track/position-reports';
import { TrackFacts } from '../track/track-tab';
import { ExternalLookupChips } from './lookup-chips';
import { RawPacketList } from './raw-packet-list';
import { NO_TAB_FACTS, type StationTab, stationTabs, visibleTab } from './station-tabs';
import { StationTabs } from './tab-strip';
import { WhoisLookup } from './whois-lookup';

interface WorldStationDetailsProps {
  readonly id: string;
  /** Called before another page opens. */
  readonly onLeave?: () => void;
}

/** All that the back-end tells of a station or object, in tabs. */
export function WorldStationDetails({ id, onLeave }: WorldStationDetailsProps) {
  const styles = useStyles();
  const t = useT();
  const known = useWorldDetail(id);
  // Undefined means that the answer is still to come, null that there is none. They have to be
  // told apart, or the page would claim that nothing is known while it loads.
  if (known === undefined) return <Text style={styles.note}>{t('world.loading')}</Text>;
  // The key gives each id its own instance, so that another station starts at the overview and not
  // at the tab chosen for the last one.
  return known ? <KnownStation key={id} known={known} onLeave={onLeave} /> : <NothingKnown id={id} />;
}

function NothingKnown({ id }: { readonly id: string }) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const { online } = useWorld();
  // Only an explicit false counts as offline. Any other value of `online` gives the text that the
  // server has nothing.
  return (
    <ScrollView style={shared.list} contentContainerStyle={[shared.listContent, styles.content]}>
      <ExternalLookupChips target={worldName(id)} kind={isWorldObject(id) ? 'object' : 'station'} />
      <Text style={styles.note}>{t(online === false ? 'world.offlineNothing' : 'world.gone')}</Text>
    </ScrollView>
  );
}

const WEATHER_STATION = '_';

function KnownStation({ known, onLeave }: { readonly known: KeptDetail; readonly onLeave?: () => void }) {
  const styles = useStyles();
  const shared = useShared();
  const { station, raw } = known.detail;
  // Read again only when the lines change, and not each time a tab is chosen.
  const facts = useMemo(() => worldFacts(raw), [raw]);
  // Telemetry and messages keep the false of `NO_TAB_FACTS`, so `content` needs no case for them.
  // The symbol counts beside the lines: a station with `/_` has the code `_` and gets its Weather
  // tab even if none of its lines here holds a reading.
  const tabs = stationTabs({
    ...NO_TAB_FACTS,
    hasTrack: hasMoved(facts.track),
    isWeather: facts.isWeather || worldSymbol(station.symbol)?.code === WEATHER_STATION,
  });
  const [chosen, setChosen] = useState<StationTab>('overview');
  const current = visibleTab(chosen, tabs);
  const source = <Source fetchedAt={known.fetchedAt} />;

  function content(): ReactNode {
    switch (current) {
      case 'track':
        return <Track points={facts.track} source={source} />;
      case 'weather':
        return (
          <>
            {source}
            <WorldWeatherHistory id={station.id} name={station.name} />
          </>
        );
      case 'raw':
        return (
          <>
            {source}
            <Lines raw={raw} onLeave={onLeave} />
          </>
        );
      default:
        return <Overview station={station} facts={facts} source={source} onLeave={onLeave} />;
    }
  }

  // The key on the ScrollView builds it anew for each tab, so that a tab opens at its top and not
  // at the offset of the one before. What a tab keeps in its own state, such as the selected
  // position, is lost with it.
  return (
    <View style={styles.details}>
      <StationTabs tabs={tabs} current={current} onSelect={setChosen} />
      <ScrollView key={current} style={shared.list} contentContainerStyle={[shared.listContent, styles.content]}>
        {content()}
      </ScrollView>
    </View>
  );
}

/** Who heard this, since it wasn't the operator's own station. */
function Source({ fetchedAt }: { readonly fetchedAt: number }) {
  const styles = useStyles();
  const t = useT();
  const { online } = useWorld();
  // The age is part of the offline text alone, so the clock is asked for with true only then.
  const age = relativeAgePhrase(fetchedAt, useNow(online === false));
  return <Text style={styles.source}>{online === false ? t('world.source.offline', { age }) : t('world.source')}</Text>;
}

interface OverviewProps {
  readonly station: WorldStation;
  readonly facts: WorldFacts;
  readonly source: ReactNode;
  readonly onLeave?: () => void;
}

/**
 * The chips and WHO-IS take the name as a callsign, which the name of an object needn't be, so
 * both are left out for objects. A comment of nothing but spaces counts as none.
 */
function Overview({ station, facts, source, onLeave }: OverviewProps) {
  const styles = useStyles();
  const { name, object, comment } = station;
  return (
    <View>
      {!object && <ExternalLookupChips target={name} />}
      {source}
      {comment?.trim() ? (
        <Text selectable style={styles.comment}>
          {comment}
        </Text>
      ) : null}
      <StationFacts station={station} facts={facts} onLeave={onLeave} />
      {!object && <WhoisLookup target={name} />}
    </View>
  );
}

function StationFacts({ station, facts, onLeave }: Omit<OverviewProps, 'source'>) {
  const t = useT();
  const router = useRouter();
  const units = useUnits();
  const now = useNow(true);
  const location = usePlaceName(station);
  const { object, source, latitude, longitude, status, path, heardAt, positionAt } = station;
  const { ambiguity, altitude } = facts;
  const symbol = worldSymbol(station.symbol);
  // The withheld digits go into the grid reference as well as into the position's text, so that
  // neither looks more exact than what was sent. Null leaves the row out.
  const mgrs = mgrsOf(latitude, longitude, ambiguity);
  const moving = movingText(facts, units, t);

  // The callsign is put into the path by hand, so it has to be encoded: a slash in it would
  // otherwise split the route.
  function openSource() {
    onLeave?.();
    router.push(`/station/${encodeURIComponent(source)}` as Href);
  }

  // Altitude and movement are compared with null, so that an altitude of 0 still has its row,
  // while an empty status or path is left out. The position's age appears only if it differs from
  // that of the last packet: heard 2h ago with a position of 3h ago gives both rows.
  return (
    <Facts>
      {object && <Fact label={t('map.row.placedBy')} value={source} onPress={openSource} />}
      <Fact label={t('world.row.reported')} value={relativeAgePhrase(heardAt, now)} />
      {symbol && <Fact label={t('station.row.symbol')} value={symbolLabel(symbol.table, symbol.code)} />}
      {location !== null && <Fact label={t('station.row.location')} value={location} />}
      <Fact label={t('station.row.position')} value={positionText({ latitude, longitude, ambiguity }, t)} />
      {mgrs !== null && <Fact label={t('station.row.mgrs')} value={mgrs} />}
      {positionAt !== null && positionAt !== heardAt && (
        <Fact label={t('world.row.positionAt')} value={relativeAgePhrase(positionAt, now)} />
      )}
      {moving !== null && <Fact label={t('station.row.moving')} value={moving} />}
      {altitude !== null && <Fact label={t('station.row.altitude')} value={units.altitude(altitude)} />}
      {status && <Fact label={t('station.row.status')} value={status} />}
      {path && <Fact label={t('station.row.path')} value={path} />}
    </Facts>
  );
}

function Track({ points, source }: { readonly points: readonly TrackPoint[]; readonly source: ReactNode }) {
  const styles = useStyles();
  const t = useT();
  // Kept here, as only the list of positions uses it; it starts empty each time the tab is opened.
  const [selected, setSelected] = useState<TrackPoint | null>(null);
  return (
    <View>
      {source}
      <TrackFacts points={points} />
      <Text style={styles.source}>{t('world.track.caveat')}</Text>
      <SectionHeading label={t('station.positions.title')} />
      <PositionReports points={points} selected={selected} onSelect={setSelected} routeNote={null} />
    </View>
  );
}

function Lines({ raw, onLeave }: { readonly raw: readonly WorldLine[]; readonly onLeave?: () => void }) {
  const t = useT();
  const router = useRouter();
  // These lines have no id from a log, so they get one from their place in the list: -1, -2, -3
  // and so on. It is distinct within the list, but belongs to the place and not to the packet, and
  // may move to another line when new ones arrive.
  const packets = raw.map(({ at, line }, index) => ({ id: -1 - index, raw: line, receivedAt: at }));
  return (
    <RawPacketList
      packets={packets}
      caption={t('world.raw.caption')}
      onOpen={({ raw: line, receivedAt }) => {
        onLeave?.();
        // The id 'world' names no packet, so the line and its time go along as parameters for the
        // page to read. The time is made a string, as parameters are text in a route.
        router.push({ pathname: '/packet/[id]', params: { id: 'world', line, at: String(receivedAt) } });
      }}
    />
  );
}

/**
 * `minHeight: 0` lets the column shrink below the height of its content on the web too, so that
 * the ScrollView inside scrolls and the tab strip stays in place.
 */
const useStyles = makeStyles(({ type }) => ({
  details: { flex: 1, minHeight: 0 },
  content: { paddingTop: 14 },
  note: { ...type.body, marginHorizontal: 20, marginVertical: 14 },
  source: { ...type.caption, marginHorizontal: 20, marginBottom: 12 },
  comment: { ...type.message, marginHorizontal: 20, marginBottom: 12, fontStyle: 'italic' },
}));

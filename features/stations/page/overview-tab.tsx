import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { ISS_DIGI_CALLS, summarizeIssHeard } from '../../../core';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Station, WorldPoint } from '../../../storage';
import { makeStyles, symbolLabel, useNow, useTheme, useUnits } from '../../../ui';
import { mgrsOf } from '../../grid/mgrs';
import { usePlaceName } from '../../grid/place-name';
import { movingText, positionText } from '../../location/place-texts';
import { useWorld } from '../../world/world-provider';
import { deviceLabel, stationDevice } from '../device-label';
import { Fact, Facts } from '../facts';
import { useAnswer } from '../use-answer';
import { ExternalLookupChips } from './lookup-chips';
import { SsidList } from './other-ssids';
import { PositionQuery } from './position-query';
import { useOtherSsids } from './use-station';
import { WhoisLookup } from './whois-lookup';

/** What is known of a station now. */
export function OverviewTab({ station }: { readonly station: Station }) {
  const styles = useStyles();
  const t = useT();
  const { callsign } = station;
  const lookupDevice = useEngineValue((engine) => engine.lookupDevice);
  const lookupMicEDevice = useEngineValue((engine) => engine.lookupMicEDevice);
  // A newer database may know the device.
  useEngineValue((engine) => engine.deviceIds);
  const { info, comment } = stationDevice(station, { lookupDevice, lookupMicEDevice });
  const device =
    deviceLabel(info) ??
    (station.lastTocall === null
      ? t('station.row.device.noMicEId')
      : t('station.row.device.unknown', { tocall: station.lastTocall }));
  return (
    <View>
      <ExternalLookupChips target={callsign} />
      {comment?.trim() ? (
        <Text selectable style={styles.comment}>
          {comment}
        </Text>
      ) : null}
      <StationFacts station={station} device={device} />
      <StationCalls callsign={callsign} station={station} />
    </View>
  );
}

/** What stands in the place of the facts about a station that nobody has heard here. */
export function NothingReached({ callsign }: { readonly callsign: string }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View>
      <ExternalLookupChips target={callsign} />
      <Text style={styles.nothing}>{t('station.nothingReached', { callsign })}</Text>
      <StationCalls callsign={callsign} station={null} />
    </View>
  );
}

/** Ways to learn more about a station. */
function StationCalls({ callsign, station }: { readonly callsign: string; readonly station: Station | null }) {
  const others = useOtherSsids(callsign);
  const query = <PositionQuery callsign={callsign} station={station} />;
  const whois = <WhoisLookup target={callsign} />;
  const ssids = <SsidList stations={others} />;
  return station ? (
    <>
      {ssids}
      {query}
      {whois}
    </>
  ) : (
    <>
      {query}
      {whois}
      {ssids}
    </>
  );
}

function StationFacts({ station, device }: { readonly station: Station; readonly device: string }) {
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const units = useUnits();
  useNow(true);
  const viaIss = useViaIss(station);
  const newer = useNewerPosition(station);
  const location = usePlaceName(station);
  const { latitude, longitude, ambiguity, symbol, altitude, micEStatus, status, lastPath } = station;
  const { lastHeardAt, lastPositionAt } = station;
  // Whoever calls for help without a GPS fix may be far from there by now.
  const isOld = micEStatus === 'Emergency' && lastPositionAt !== null && lastPositionAt < lastHeardAt;
  const mgrs = mgrsOf(latitude, longitude, ambiguity);
  const moving = movingText(station, units, t);
  return (
    <Facts>
      <Fact label={t('station.row.device')} value={device} />
      <Fact label={t('station.row.path')} value={lastPath || t('station.row.path.direct')} />
      {viaIss && (
        <Fact
          label={t('station.row.viaIss')}
          value={t('station.row.viaIss.detail', { count: viaIss.packets, age: relativeAgePhrase(viaIss.lastAt) })}
          onPress={() => router.push('/iss')}
        />
      )}
      {symbol && <Fact label={t('station.row.symbol')} value={symbolLabel(symbol.table, symbol.code)} />}
      {location !== null && <Fact label={t('station.row.location')} value={location} />}
      <Fact
        label={t('station.row.position')}
        value={positionText(station, t)}
        mark={isOld && <Text style={type.caption}>{relativeAgePhrase(lastPositionAt)}</Text>}
      />
      {mgrs !== null && <Fact label={t('station.row.mgrs')} value={mgrs} />}
      {moving !== null && <Fact label={t('station.row.moving')} value={moving} />}
      {altitude !== null && <Fact label={t('station.row.altitude')} value={units.altitude(altitude)} />}
      {micEStatus !== null && (
        <Fact label={t('station.row.micE')} value={micEStatus} alert={micEStatus === 'Emergency'} />
      )}
      {status !== null && <Fact label={t('station.row.status')} value={status} />}
      {newer && (
        <Fact
          label={t('world.row.newer')}
          value={t('world.row.newer.value', {
            lat: newer.latitude.toFixed(5),
            lon: newer.longitude.toFixed(5),
            age: relativeAgePhrase(newer.reportedAt),
          })}
        />
      )}
      <Fact label={t('station.row.firstHeard')} value={relativeAgePhrase(station.firstHeardAt)} />
      <Fact label={t('station.row.packets')} value={String(station.packetCount)} />
    </Facts>
  );
}

/** Where others have heard the station since it told its position here. */
function useNewerPosition({ callsign, lastPositionAt }: Station): WorldPoint | null {
  const { enabled, version, latest } = useWorld();
  const ask = enabled ? () => latest(callsign).catch(() => null) : null;
  const point = useAnswer('station.inWorld', ask, [callsign, version, latest], null);
  return enabled && point && point.reportedAt > (lastPositionAt ?? 0) ? point : null;
}

const ISS_PACKETS_READ = 200;

/** The packets of a station that the space station repeated. */
function useViaIss({ callsign, lastHeardAt }: Station) {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const ask = async () => {
    const query = { source: callsign, repeatedBy: ISS_DIGI_CALLS, limit: ISS_PACKETS_READ };
    return summarizeIssHeard(await listPackets(query), '')[0] ?? null;
  };
  return useAnswer('station.viaIss', ask, [callsign, lastHeardAt, listPackets], null);
}

const useStyles = makeStyles(({ type }) => ({
  comment: { ...type.message, marginHorizontal: 20, marginBottom: 12, fontStyle: 'italic' },
  nothing: { ...type.body, marginHorizontal: 20, marginBottom: 16 },
}));

import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import type { AppEngine } from '../../../engine/app-engine';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { desktopOsName, isDesktop } from '../../../foundation/desktop';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useSnapshot } from '../../../seam/use-snapshot';
import { SmallButton, useShared, useTheme } from '../../../ui';
import { isPrimaryBeacon, PRIMARY_BEACON_ID } from '../../beacon/beacon-profile';
import type { GpsReceiverStatus } from '../../location/gps/gps-setting';
import { gpsStatusLine } from '../../location/gps/gps-wording';
import { useGpsReceiver } from '../../location/gps/use-gps-receiver';
import { beaconingKind } from './beaconing';

/** Most browsers and receivers know by then where they are, so that nobody is told of a trouble that has passed. */
const LOCATED_MS = 3000;

/** Why a computer's beacons have no position. */
export function DesktopPositionNotice() {
  const receiver = useGpsReceiver();
  if (!receiver || receiver.setting.port === null) return <NoPosition />;
  return receiver.status.kind === 'fix' ? <UnusedFix /> : <NoFix status={receiver.status} />;
}

/** A computer's position gets no better by waiting at the window: a receiver brings it, or it is typed. */
function NoPosition() {
  const shared = useShared();
  const { type, stateColors } = useTheme();
  const t = useT();
  const { position, measured } = useSnapshot(useStation().location.place);
  const isStopped = useEngineValue(isWithoutPosition);
  const followsGps = useEngineValue(stationFollowsGps);
  const isMissing = isStopped || (followsGps && position === null && measured === null);
  if (!useLasts(isMissing, LOCATED_MS)) return null;
  return (
    <View role="status" style={shared.beaconBlock}>
      <Text style={[type.bodyStrong, isStopped && { color: stateColors.failed }]}>{t('gps.notice.title')}</Text>
      <Text style={type.caption}>{t('gps.notice.body', { os: desktopOsName() ?? '' })}</Text>
      <PositionActions />
    </View>
  );
}

function NoFix({ status }: { readonly status: GpsReceiverStatus }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const isWaited = useEngineValue((engine) => isWithoutPosition(engine) || stationFollowsGps(engine));
  if (!useLasts(isWaited, LOCATED_MS)) return null;
  return (
    <View role="status" style={shared.beaconBlock}>
      <Text style={type.bodyStrong}>{t('gps.notice.waiting')}</Text>
      <Text style={type.caption}>{gpsStatusLine(status, t)}</Text>
      <PositionActions />
    </View>
  );
}

/** Beacons that were refused a position don't look for one again by themselves. */
function UnusedFix() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const kind = useEngineValue(beaconingKind);
  if (kind !== 'no-permission' && kind !== 'location-off') return null;
  return (
    <View role="status" style={shared.beaconBlock}>
      <Text style={type.caption}>{t('gps.notice.restart')}</Text>
    </View>
  );
}

/** How a computer gets a better position. */
export function PositionActions() {
  const t = useT();
  return (
    <View style={styles.ways}>
      <ReceiverButton />
      <SmallButton
        label={t('gps.action.fixed')}
        onPress={() =>
          router.push({ pathname: '/radio/beacon/[id]', params: { id: PRIMARY_BEACON_ID, position: 'fixed' } })
        }
      />
    </View>
  );
}

/** For a browser that could listen to a receiver and has none. */
export function BrowserReceiverOffer() {
  const canHaveOne = useGpsReceiver() !== null && !isDesktop();
  return canHaveOne && <ReceiverButton />;
}

function ReceiverButton() {
  const t = useT();
  return <SmallButton ownLine label={t('gps.action.receiver')} onPress={() => router.push('/radio/gps')} />;
}

function isWithoutPosition(engine: AppEngine): boolean {
  const kind = beaconingKind(engine);
  return kind !== 'off' && kind !== 'running';
}

function stationFollowsGps({ config }: AppEngine): boolean {
  return config.beacons.some((profile) => isPrimaryBeacon(profile) && profile.enabled && profile.source === 'gps');
}

/** Whether it was so from the start, or has been for a while. */
function useLasts(isSo: boolean, ms: number): boolean {
  const [lasts, setLasts] = useState(isSo);
  useEffect(() => {
    if (!isSo) {
      setLasts(false);
      return;
    }
    const timer = setTimeout(() => setLasts(true), ms);
    return () => clearTimeout(timer);
  }, [isSo, ms]);
  return isSo && lasts;
}

const styles = { ways: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } } as const;

import { Text, View } from 'react-native';
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { relativeAgePhrase } from '../../foundation/format-time';
import { useT } from '../../foundation/i18n-provider';
import { BackButton, goBack, makeStyles, SHORT_HEADER, TabTitle, useNow, useShortWindow, useTheme } from '../../ui';
import { HeaderTools } from '../packets/header-tools';
import type { OwnLocation } from './use-own-location';

interface MapHeaderProps {
  /** It stands by itself, with a way back. */
  readonly standalone: boolean;
  readonly shown: number;
  readonly following: boolean;
  readonly source: OwnLocation['source'];
}

export function MapHeader({ standalone, shown, following, source }: MapHeaderProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const short = useShortWindow();
  const heard = useStationsValue(({ stations, objects }) => stations.length + objects.length);
  const followed = useFollowedText(source);
  return (
    <View style={[styles.header, short && SHORT_HEADER]}>
      {standalone && <BackButton onPress={goBack} />}
      <TabTitle
        title={t('map.screenTitle')}
        meta={
          <Text numberOfLines={short ? 1 : undefined} style={type.caption}>
            {t('stations.meta', { shown, heard }) + (following ? followed : '')}
          </Text>
        }
      />
      <HeaderTools />
    </View>
  );
}

function useFollowedText(source: OwnLocation['source']): string {
  const t = useT();
  const followsBeacon = useEngineValue(({ config }) => config.mapFollowSource === 'beacon');
  const sentAt = useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon.lastBeaconAt : null));
  const now = useNow(followsBeacon);
  if (!followsBeacon) return t(source === 'beacon' ? 'map.follow.gpsShared' : 'map.follow.gps');
  return sentAt === null
    ? t('map.follow.beaconNothing')
    : t('map.follow.beaconSent', { age: relativeAgePhrase(sentAt, now) });
}

const useStyles = makeStyles(() => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 18,
    paddingTop: 12,
    paddingBottom: 12,
  },
}));

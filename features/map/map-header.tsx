/*
 * Heads the map screen with its title and a line that sets what is shown against what has been
 * heard. While the map follows a position, a phrase about where that position comes from is added
 * to the line.
 */
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { TabHeader, useNow } from '../../ui';
import type { OwnLocation } from '../location/use-own-location';
import { HeaderTools } from '../packets/header-tools';

const ABOVE_MAP = { paddingBottom: 12 };

interface MapHeaderProps {
  /** It stands by itself, with a way back. */
  readonly standalone: boolean;
  readonly shown: number;
  readonly following: boolean;
  readonly source: OwnLocation['source'];
}

export function MapHeader({ standalone, shown, following, source }: MapHeaderProps) {
  const t = useT();
  const heard = useStationsValue(({ stations, objects }) => stations.length + objects.length);
  // Worked out even when nothing is followed, because a hook can't be called conditionally.
  const followed = useFollowedText(source);
  return (
    <TabHeader
      title={t('map.screenTitle')}
      meta={t('stations.meta', { shown, heard }) + (following ? followed : '')}
      stacked={standalone}
      style={ABOVE_MAP}
    >
      <HeaderTools />
    </TabHeader>
  );
}

function useFollowedText(source: OwnLocation['source']): string {
  const t = useT();
  const followsBeacon = useEngineValue(({ config }) => config.mapFollowSource === 'beacon');
  // Null too while the beacon isn't running, so that a stopped beacon reads as if nothing had been
  // sent, whatever it sent before.
  const sentAt = useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon.lastBeaconAt : null));
  const now = useNow(followsBeacon);
  if (!followsBeacon) return t(source === 'beacon' ? 'map.follow.gpsShared' : 'map.follow.gps');
  return sentAt === null
    ? t('map.follow.beaconNothing')
    : t('map.follow.beaconSent', { age: relativeAgePhrase(sentAt, now) });
}

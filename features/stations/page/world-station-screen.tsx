import { useLocalSearchParams } from 'expo-router';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ActionIcon, IconMap, routeParam, useNow, useShared, useShowOnMap } from '../../../ui';
import { useWorldDetail, worldOnMap } from '../../world/use-world-station';
import { worldName, worldSymbol } from '../../world/world-names';
import { useWorld } from '../../world/world-provider';
import { StationHeader } from './page-header';
import { WorldStationDetails } from './world-station-details';

/** A station or object that only the back-end knows. */
export function WorldStationScreen() {
  const shared = useShared();
  const insets = useSafeAreaInsets();
  const t = useT();
  const now = useNow(true);
  const id = routeParam(useLocalSearchParams().id);
  const { enabled } = useWorld();
  const station = useWorldDetail(id)?.detail.station ?? null;
  const showOnMap = useShowOnMap();
  const name = worldName(id);
  const opening = station && worldOnMap(station);
  const caption = station
    ? t('world.page.caption', { age: relativeAgePhrase(station.heardAt, now) })
    : t('world.page.caption.unknown');
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <StationHeader name={name} symbol={worldSymbol(station?.symbol ?? null)} caption={caption}>
        {opening && (
          <ActionIcon
            label={t('station.findOnMap', { callsign: name })}
            onPress={() => showOnMap(opening, `/world/${encodeURIComponent(id)}`)}
          >
            <IconMap />
          </ActionIcon>
        )}
      </StationHeader>
      {enabled && <WorldStationDetails key={id} id={id} />}
    </View>
  );
}

import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackStationPin } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/time/timing';
import { conversationRoute } from '../../../messaging/thread-routes';
import { type Station, stationProvenance } from '../../../storage';
import {
  ActionIcon,
  IconMap,
  IconMessages,
  IconSearch,
  IconStar,
  routeParam,
  useNow,
  useShared,
  useShowOnMap,
  useSplitLayout,
  useTheme,
} from '../../../ui';
import { useWorldDetail, worldOnMap } from '../../world/use-world-station';
import type { WorldStation } from '../../world/world-answers';
import { worldSymbol } from '../../world/world-names';
import { StationHeader } from './page-header';
import { useRange } from './range';
import { StationDetails } from './station-details';
import { useHeardStation } from './use-station';

export function StationScreen() {
  const callsign = routeParam(useLocalSearchParams().callsign);
  return <StationPage key={callsign} callsign={callsign} />;
}

interface StationPageProps {
  readonly callsign: string;
  /** The address of the screen that the page stands beside. */
  readonly beside?: string;
}

/** A station: who it is, what one can do about it, and all that is known of it. */
export function StationPage({ callsign, beside }: StationPageProps) {
  const shared = useShared();
  const insets = useSafeAreaInsets();
  const split = useSplitLayout();
  const station = useHeardStation(callsign);
  const known = useWorldDetail(station ? null : callsign);
  const inWorld = known?.detail.station ?? null;
  const showOnMap = useShowOnMap();
  const leaving = beside ?? `/station/${encodeURIComponent(callsign)}`;
  const findOnMap = () => {
    const heardHere = { focus: callsign, object: '', at: String(timeOfDay()) };
    showOnMap((!station && inWorld && worldOnMap(inWorld)) || heardHere, leaving);
  };
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <Header
        callsign={callsign}
        station={station}
        inWorld={inWorld}
        beside={beside !== undefined}
        onFindOnMap={findOnMap}
      />
      <StationDetails callsign={callsign} onOpenMap={findOnMap} mapOnTop={split} />
    </View>
  );
}

interface HeaderProps {
  readonly callsign: string;
  readonly station: Station | null;
  /** What others heard of it, while it hasn't been heard here. */
  readonly inWorld: WorldStation | null;
  readonly beside: boolean;
  readonly onFindOnMap: () => void;
}

function Header({ callsign, station, inWorld, beside, onFindOnMap }: HeaderProps) {
  const t = useT();
  const router = useRouter();
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const { latitude } = station ?? inWorld ?? { latitude: null };
  return (
    <StationHeader
      name={callsign}
      symbol={station ? station.symbol : worldSymbol(inWorld?.symbol ?? null)}
      provenance={station ? stationProvenance(station) : undefined}
      caption={useCaption(station, inWorld)}
      hasBack={!beside}
    >
      {station && <PinAction station={station} />}
      {latitude !== null && (
        <ActionIcon label={t('station.findOnMap', { callsign })} onPress={onFindOnMap}>
          <IconMap />
        </ActionIcon>
      )}
      {!beside && (
        <ActionIcon
          label={t('station.message', { callsign })}
          onPress={() => router.push(conversationRoute(callsign, groupSsids))}
        >
          <IconMessages />
        </ActionIcon>
      )}
      <ActionIcon
        label={t('station.lookUp', { callsign })}
        onPress={() => router.push({ pathname: '/whois', params: { callsign } })}
      >
        <IconSearch />
      </ActionIcon>
    </StationHeader>
  );
}

function useCaption(station: Station | null, inWorld: WorldStation | null): string {
  const t = useT();
  const now = useNow(station !== null || inWorld !== null);
  const range = useRange(station);
  if (station) {
    const age = relativeAgePhrase(station.lastHeardAt, now);
    return t('station.heard', { age, range: range === null ? '' : ` · ${range}` });
  }
  return inWorld ? t('world.page.caption', { age: relativeAgePhrase(inWorld.heardAt, now) }) : t('station.notHeard');
}

/** The star shows what was pressed until the station has it too. */
function PinAction({ station: { callsign, pinned } }: { readonly station: Station }) {
  const { colors } = useTheme();
  const t = useT();
  const setPinned = useEngineValue((engine) => engine.setPinned);
  const [pending, setPending] = useState<boolean | null>(null);
  if (pending === pinned) setPending(null);
  const isPinned = pending ?? pinned;

  function flip() {
    setPending(!isPinned);
    trackStationPin(!isPinned);
    detached('station.setPinned', setPinned(callsign, !isPinned));
  }

  return (
    <ActionIcon label={t(isPinned ? 'station.unpin' : 'station.pin', { callsign })} onPress={flip}>
      <IconStar filled={isPinned} color={colors.brand600} />
    </ActionIcon>
  );
}

import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { trackStationPin } from '../../foundation/analytics';
import { detached } from '../../foundation/detached';
import { relativeAgePhrase } from '../../foundation/format-time';
import { useT } from '../../foundation/i18n-provider';
import { conversationRoute } from '../../messaging/thread-routes';
import { type Station, stationProvenance } from '../../storage';
import {
  ActionIcon,
  ActionIconRow,
  BackButton,
  Callsign,
  goBack,
  IconMap,
  IconMessages,
  IconSearch,
  IconStar,
  makeStyles,
  routeParam,
  SymbolGlyph,
  useNow,
  useShared,
  useShowOnMap,
  useSplitLayout,
  useTheme,
} from '../../ui';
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
  const showOnMap = useShowOnMap();
  const leaving = beside ?? `/station/${encodeURIComponent(callsign)}`;
  const findOnMap = () => showOnMap({ focus: callsign, object: '', at: String(Date.now()) }, leaving);
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <Header callsign={callsign} station={station} beside={beside !== undefined} onFindOnMap={findOnMap} />
      <StationDetails callsign={callsign} onOpenMap={findOnMap} mapOnTop={split} />
    </View>
  );
}

interface HeaderProps {
  readonly callsign: string;
  readonly station: Station | null;
  readonly beside: boolean;
  readonly onFindOnMap: () => void;
}

function Header({ callsign, station, beside, onFindOnMap }: HeaderProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const { symbol = null, latitude = null } = station ?? {};
  return (
    <View style={styles.header}>
      <View style={styles.name}>
        {!beside && <BackButton onPress={goBack} />}
        <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={20} spoken />
        <View style={styles.titles}>
          <View role="heading" aria-level={1}>
            <Callsign
              value={callsign}
              size={16}
              copyable
              provenance={station ? stationProvenance(station) : undefined}
            />
          </View>
          <Caption station={station} />
        </View>
      </View>
      <ActionIconRow>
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
      </ActionIconRow>
    </View>
  );
}

function Caption({ station }: { readonly station: Station | null }) {
  const { type } = useTheme();
  const t = useT();
  const now = useNow(station !== null);
  const range = useRange(station);
  const heard =
    station &&
    t('station.heard', {
      age: relativeAgePhrase(station.lastHeardAt, now),
      range: range === null ? '' : ` · ${range}`,
    });
  return (
    <Text numberOfLines={1} style={type.caption}>
      {heard ?? t('station.notHeard')}
    </Text>
  );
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

const useStyles = makeStyles(() => ({
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    columnGap: 12,
    rowGap: 8,
    minHeight: 56,
    paddingHorizontal: 18,
    paddingVertical: 8,
  },
  // Without room for a whole callsign and how far away it is, the actions stand below them.
  name: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 220,
    minWidth: 0,
  },
  titles: { flex: 1, minWidth: 0, alignItems: 'flex-start' },
}));

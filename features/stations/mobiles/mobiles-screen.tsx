/*
 * Lists the mobile stations that the engine holds as approaching, either as a screen of its own or
 * as a pane beside an open page. Both ways end in the same list and differ in how a row opens and
 * whether one is marked as selected. While mobile alerts are off, their settings stand in place of
 * the list. The list does no sorting or measuring; it draws the approaches in the order the engine
 * gives them.
 */
import { type Href, useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { compassPoint, rangeLabel } from '../../../foundation/locale/format-measure';
import { useT } from '../../../foundation/locale/i18n-provider';
import { MINUTE_MS } from '../../../foundation/time/durations';
import {
  Callsign,
  fonts,
  makeStyles,
  NothingSelected,
  pushRow,
  radius,
  routeParam,
  SettingsGroup,
  SettingsPage,
  SmallButton,
  Touchable,
  useRowOpener,
  useShared,
  useSplitLayout,
  useTheme,
  useUnits,
} from '../../../ui';
import { MobileAlertSettings } from './mobile-alert-settings';
import type { MobileApproach } from './mobile-approach';

/** The moving stations that are near, or will be soon. */
export function MobileAlertsScreen() {
  // With a split layout this route fills only the side for the open page, so it shows a
  // placeholder there. Without one the list has the whole screen, and no row can be the selected
  // one.
  return useSplitLayout() ? <NothingSelected section="mobiles" /> : <MobilesList selected={null} open={pushRow} />;
}

/** The same beside the open station. */
export function MobilesListPane() {
  // A path starts with a slash, so the first piece is empty: "/station/N2CALL" gives "", "station"
  // and "N2CALL", and page is the second of them.
  const [, page] = usePathname().split('/');
  const callsign = routeParam(useGlobalSearchParams().callsign);
  // The callsign parameter counts only on these two pages, so that no row is marked while some
  // other page is open.
  const selected = page === 'station' || page === 'track' ? callsign : null;
  return <MobilesList pane selected={selected} open={useRowOpener('mobiles')} />;
}

interface MobilesListProps {
  readonly pane?: boolean;
  /** The callsign whose page is open. */
  readonly selected: string | null;
  /**
   * Supplied by the caller, because a row opens differently from the full screen than from the
   * pane.
   */
  readonly open: (href: Href) => void;
}

function MobilesList({ pane = false, selected, open }: MobilesListProps) {
  const shared = useShared();
  const t = useT();
  // Read through the engine, so switching the alerts on swaps the settings for the list without
  // leaving the screen.
  const isOn = useEngineValue(({ config }) => config.mobileAlerts);
  return (
    <SettingsPage title={t('mobileAlerts.title')} back={!pane}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        {isOn ? <Approaching selected={selected} open={open} /> : <MobileAlertSettings />}
      </ScrollView>
    </SettingsPage>
  );
}

function Approaching({ selected, open }: Omit<MobilesListProps, 'pane'>) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const approaching = useEngineValue((engine) => engine.approachingMobiles);
  // The callsign serves as the key, which needs it to occur once in the list. It is encoded for
  // the link, since a slash in it would otherwise split the path.
  return (
    <>
      <View style={shared.block}>
        <Text style={type.secondary}>{t('mobileAlerts.list.intro')}</Text>
        <SmallButton
          ownLine
          label={t('mobileAlerts.openSettings')}
          role="link"
          onPress={() => router.push('/settings/mobile-alerts')}
        />
      </View>
      {approaching.length === 0 ? (
        <View style={shared.block}>
          <Text style={type.secondary}>{t('mobileAlerts.list.empty')}</Text>
        </View>
      ) : (
        <SettingsGroup>
          {approaching.map((approach) => (
            <ApproachRow
              key={approach.callsign}
              approach={approach}
              selected={approach.callsign === selected}
              onPress={() => open(`/station/${encodeURIComponent(approach.callsign)}`)}
            />
          ))}
        </SettingsGroup>
      )}
    </>
  );
}

interface ApproachRowProps {
  readonly approach: MobileApproach;
  readonly selected: boolean;
  readonly onPress: () => void;
}

function ApproachRow({ approach, selected, onPress }: ApproachRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  const { callsign, distanceKm, bearing, enteringInMs, frequency, speedKnots } = approach;
  // Null means the station is within range already. Otherwise the time is rounded to whole minutes
  // but never below one: 20,000 ms would round to 0 and shows as 1, and 150,000 ms shows as 3.
  const state =
    enteringInMs === null
      ? t('mobileAlerts.row.inRange')
      : t('mobileAlerts.row.closing', { minutes: Math.max(1, Math.round(enteringInMs / MINUTE_MS)) });
  const where = rangeLabel(units.distance(distanceKm), compassPoint(bearing));
  // The frequency chip is left out when none is known. A missing tone is filtered out before
  // joining, so the label then stands without a trailing blank.
  return (
    <Touchable
      role="button"
      aria-current={selected ? 'page' : undefined}
      wash
      scaleTo={1}
      onPress={onPress}
      style={[styles.row, selected && styles.selected]}
    >
      <View style={styles.head}>
        <Callsign value={callsign} />
        {frequency && (
          <Text style={styles.frequency}>{[frequency.label, frequency.tone].filter(Boolean).join(' ')}</Text>
        )}
      </View>
      <Text style={type.secondary}>
        {t('mobileAlerts.row.detail', { state, where, speed: units.speed(speedKnots) })}
      </Text>
    </Touchable>
  );
}

/**
 * The head wraps, so on a narrow pane the frequency moves below a long callsign instead of
 * squeezing it.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: { paddingHorizontal: 16, paddingVertical: 11, gap: 3 },
  selected: { backgroundColor: colors.brand100 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  frequency: {
    paddingHorizontal: 7,
    borderRadius: radius.chip,
    fontFamily: fonts.monoSemi,
    fontSize: 11,
    lineHeight: 18,
    color: colors.brand700,
    backgroundColor: colors.brand200,
  },
}));

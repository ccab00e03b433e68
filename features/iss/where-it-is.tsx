/*
 * Shows where the space station is at this moment, as one group of settings rows. The orbit comes
 * from `useIssTle`, and `issPosition` turns it and the time into `below`, the point that the texts
 * and the map row both start from. The operator's own place comes in from outside and is needed
 * just for the look at the sky, so the position is shown without it too. The age of the orbit and
 * the button to refresh it share one cooldown, reckoned with the same `now`.
 */
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import { compassPoint } from '../../foundation/locale/format-measure';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { useFeatureFlags } from '../../foundation/remote/feature-flags';
import { trackEvent } from '../../foundation/reports/analytics';
import { MINUTE_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import {
  GroupBody,
  makeStyles,
  NavRow,
  SectionHeading,
  SettingsGroup,
  Touchable,
  useNow,
  useScreenFocused,
  useShared,
  useShowOnMap,
  useTheme,
  useUnits,
} from '../../ui';
import { useSstv } from '../sstv/use-sstv';
import { type IssSubPoint, issLookAngles, issPosition } from './orbit';
import { type IssTleState, issTleCooldownUntil } from './orbit-service';
import type { IssHere } from './use-iss-here';
import { useIssTle } from './use-iss-tle';

/** Follows the station over the earth, and over the operator's sky. */
export function WhereItIs({ here, asked }: IssHere) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Read once here and handed down. If the parts took the time for themselves, the wait that one
  // names and the button that another shows could disagree for a moment.
  const now = useNow(useScreenFocused(), 1000);
  // Always active, so the orbit is asked for as long as this component is mounted, not just while
  // the screen has the focus.
  const orbit = useIssTle(true);
  // Reckoned anew with every render and kept nowhere. Without an orbit it is null, so a `below`
  // that is there implies a `tle`; the test of both further down is what lets the type checker see
  // it.
  const below = orbit.tle && issPosition(orbit.tle, now);
  const { sstv } = useFeatureFlags();
  const { available } = useSstv();
  const showOnMap = useIssOnMap();
  // Either the text or `false`, which React renders as nothing. With an orbit at hand the error
  // stands under the position, since the older orbit still serves; without one it takes the place
  // of the general explanation.
  const error = orbit.error !== null && t('iss.where.error', { error: orbit.error });
  return (
    <>
      <SectionHeading label={t('iss.where.heading')} />
      <SettingsGroup>
        <GroupBody>
          {orbit.tle && below ? (
            <>
              <View style={styles.lines}>
                <FromHere here={here} asked={asked} tle={orbit.tle} below={below} />
              </View>
              <OrbitAge orbit={orbit} now={now} />
              {error && <Text style={type.caption}>{error}</Text>}
            </>
          ) : (
            <View style={styles.lines}>
              <Text style={type.bodyStrong}>{t(orbit.refreshing ? 'iss.where.fetching' : 'iss.where.noOrbit')}</Text>
              <Text style={type.secondary}>{error || t('iss.where.noOrbit.detail')}</Text>
            </View>
          )}
          <RefreshButton orbit={orbit} now={now} />
        </GroupBody>
        {below && (
          <NavRow
            title={t('iss.map.show')}
            status={t('iss.map.show.detail')}
            onPress={() => detached('iss.showOnMap', showOnMap(below))}
          />
        )}
        {sstv && available && (
          <NavRow
            title={t('iss.sstv')}
            status={t('iss.sstv.detail')}
            onPress={() => router.push({ pathname: '/sstv', params: { from: 'iss' } })}
          />
        )}
      </SettingsGroup>
    </>
  );
}

/**
 * The orbit and the position must be there, so the caller checks them first. `here` may still be
 * null.
 */
interface FromHereProps extends IssHere {
  readonly tle: NonNullable<IssTleState['tle']>;
  readonly below: IssSubPoint;
}

/**
 * Three cases: up, below the horizon, or no place to look from. In the last one `asked` tells a
 * search that still runs from one that ended without a position. The coordinates at the end are
 * shown in each case.
 */
function FromHere({ here, asked, tle, below }: FromHereProps) {
  const { type } = useTheme();
  const t = useT();
  const { distance } = useUnits();
  const whole = (km: number) => distance(km, { whole: true });
  // Takes the moment that `below` was reckoned for, so the angles and the coordinates belong to
  // the same point of the orbit.
  const look = here && issLookAngles(tle, below.at, here);
  // Decided before rounding: an elevation of 0.3 counts as up though the text says 0, and exactly
  // 0 counts as below. When up, the text gives the range from the look angles; otherwise the
  // distance from `here` to the point under the station.
  const isUp = look !== null && look.elevation > 0;
  return (
    <>
      {look && here ? (
        <>
          <Text style={type.hero}>{t(isUp ? 'iss.where.above' : 'iss.where.below')}</Text>
          <Text style={type.body}>
            {isUp
              ? t('iss.where.above.detail', {
                  elevation: Math.round(look.elevation),
                  direction: compassPoint(look.azimuth),
                  range: whole(look.rangeKm),
                })
              : t('iss.where.below.detail', { distance: whole(distanceKm(here, below)) })}
          </Text>
        </>
      ) : (
        <Text style={type.body}>{t(asked ? 'iss.where.noPosition' : 'iss.where.checking')}</Text>
      )}
      <Text selectable style={type.caption}>
        {t('iss.where.position', {
          lat: below.latitude.toFixed(2),
          lon: below.longitude.toFixed(2),
          altitude: whole(below.altitudeKm),
        })}
      </Text>
    </>
  );
}

interface OrbitProps {
  readonly orbit: IssTleState;
  readonly now: number;
}

/**
 * Says nothing before the first orbit was fetched. A fetch that runs goes before the cooldown. The
 * wait is rounded up, so that it never promises too early: 90 seconds left read as 2 minutes, 20
 * seconds as 1.
 */
function OrbitAge({ orbit: { fetchedAt, refreshing }, now }: OrbitProps) {
  const { type } = useTheme();
  const t = useT();
  if (fetchedAt === null) return null;
  const age = relativeAgePhrase(fetchedAt, now);
  const nextAt = issTleCooldownUntil(fetchedAt, now);
  const text = refreshing
    ? t('iss.where.fetching')
    : nextAt === null
      ? t('iss.where.orbitAge', { age })
      : t('iss.where.refresh.wait', { age, minutes: Math.max(1, Math.ceil((nextAt - now) / MINUTE_MS)) });
  return <Text style={type.caption}>{text}</Text>;
}

/**
 * Leaves the button out instead of disabling it. It asks `issTleCooldownUntil` just as `OrbitAge`
 * does, so it stays away while that one names a wait.
 */
function RefreshButton({ orbit: { fetchedAt, refreshing }, now }: OrbitProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { iss } = useStation();
  if (refreshing || issTleCooldownUntil(fetchedAt, now) !== null) return null;

  function refresh() {
    trackEvent('iss', 'orbit_refresh');
    detached('iss.refresh', iss.refresh());
  }

  return (
    <Touchable role="button" onPress={refresh} style={[shared.smallButton, styles.refresh]}>
      <Text style={shared.smallButtonText}>{t('iss.where.refresh')}</Text>
    </Touchable>
  );
}

/** Opens the map where the station is, with its layer on. */
function useIssOnMap(): (below: LatLon) => Promise<void> {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const isShown = useEngineValue(({ config }) => config.mapLayers.iss);
  const openMap = useShowOnMap();
  return async ({ latitude, longitude }) => {
    trackEvent('iss', 'show_on_map');
    // Awaited before the map opens, so that the layer is on by then; if the update fails, the map
    // stays closed. The change is merged into the newest layers, which leaves the others as they
    // are.
    if (!isShown) await updateConfig(({ mapLayers }) => ({ mapLayers: { ...mapLayers, iss: true } }));
    // Route parameters are text. Three decimals are kept: 51.64321 becomes "51.643".
    const params = { issLat: latitude.toFixed(3), issLon: longitude.toFixed(3), issAt: String(timeOfDay()) };
    openMap(params, '/iss');
  };
}

const useStyles = makeStyles(() => ({ lines: { gap: 4 }, refresh: { alignSelf: 'flex-start', marginTop: 2 } }));

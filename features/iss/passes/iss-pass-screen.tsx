/*
 * Shows a single pass, found again from the rise time in the route, the operator's place and the
 * current orbit. Once all three give a pass, ShownPass takes the time and works out where the
 * station stands now, and hands the same values to the heading, the chart and the table so that
 * they agree. Until then a text says what is lacking. The elevation line chosen at the bottom is
 * stored in the config and comes back from there to the chart and the table.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useMemo, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import type { LatLon } from '../../../foundation/great-circle';
import { countdown, minutesLeft } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlags } from '../../../foundation/remote/feature-flags';
import { HOUR_MS } from '../../../foundation/time/durations';
import {
  GroupBody,
  InfoTip,
  makeStyles,
  NavRow,
  routeParam,
  Segmented,
  SettingsGroup,
  SettingsPage,
  useAside,
  useClock,
  useNow,
  useScreenFocused,
  useShared,
  useTheme,
} from '../../../ui';
import { type IssTle, issLookAngles } from '../orbit';
import { PassSkyChart, type PassSkyChartProps } from '../sky/pass-sky-chart';
import { SKY_LINE_ELEVATIONS } from '../sky/sky-chart';
import { useIssHere } from '../use-iss-here';
import { useSaveIssSetting } from '../use-iss-settings';
import { useIssTle } from '../use-iss-tle';
import type { IssPass } from './iss-pass';
import { IssPassList } from './iss-passes-screen';
import { issPassCrossings } from './pass-search';
import { PassTable } from './pass-table';
import { passDay, passSummary } from './pass-texts';
import { roundedPlace, useFoundPass } from './use-found-pass';

/** One pass over the operator's place: when, where in the sky, and how high. */
export function IssPassScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const rise = routeParam(useLocalSearchParams().rise);
  // The aside, the search and the chart all get this rounded place, so they can't disagree about a
  // pass.
  const here = roundedPlace(useIssHere(true).here);
  const place = here ? `:${here.latitude},${here.longitude}` : '';
  // The key holds the rise time and the place, so another pass or place gives the aside another
  // key. The list marks its row by number, while the route carries text.
  useAside(`iss-pass:${rise}${place}`, () => <IssPassList here={here} beside selectedRiseAt={Number(rise)} />);
  const { tle } = useIssTle(true);
  // Without a pass, the text names the first thing that is lacking: the position, then the orbit,
  // and only with both of them that the pass is gone.
  const pass = useFoundPass(tle, here, rise);
  return (
    <SettingsPage title={t('iss.pass.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {tle && here && pass ? (
          <ShownPass tle={tle} here={here} pass={pass} />
        ) : (
          <SettingsGroup>
            <GroupBody>
              <Text style={type.secondary}>
                {t(here ? (tle ? 'iss.pass.gone' : 'iss.where.noOrbit') : 'iss.passes.needPosition')}
              </Text>
            </GroupBody>
          </SettingsGroup>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

interface ShownPassProps {
  readonly tle: IssTle;
  readonly here: LatLon;
  readonly pass: IssPass;
}

/**
 * Needs an orbit, a place and a pass, which the screen has checked. Everything that depends on the
 * time is worked out here from one value of now.
 */
function ShownPass({ tle, here, pass }: ShownPassProps) {
  const t = useT();
  const now = useNow(useScreenFocused(), 1000);
  const { sstv } = useFeatureFlags();
  // Zero means that no line is wanted; there are then no crossings to look for.
  const line = useEngineValue(({ config }) => config.issPassLineElevation);
  // Taken apart so that the memo below compares two numbers. A new object with the same
  // coordinates then starts no new search, although this draws again as the time goes on.
  const { latitude, longitude } = here;
  const crossings = useMemo(
    () => (line > 0 ? issPassCrossings(tle, { latitude, longitude }, pass, line) : null),
    [tle, latitude, longitude, pass, line],
  );
  // Rise and set both belong to the pass.
  const isUnderWay = pass.riseAt <= now && now <= pass.setAt;
  const look = isUnderWay ? issLookAngles(tle, now, here) : null;
  // Close to rise or set the angle can come out at or below zero, and the elements may give none
  // at all. In both cases there is no live position, so whoever gets one can count on it being
  // above the horizon.
  const live = look && look.elevation > 0 ? look : null;
  return (
    <>
      <SettingsGroup>
        <PassHead pass={pass} now={now} />
        <PassChart tle={tle} here={here} pass={pass} live={live} line={line} />
        {sstv && (
          <NavRow
            title={t('iss.sstv')}
            status={t('iss.sstv.detail')}
            onPress={() => router.push({ pathname: '/sstv', params: { from: 'iss', rise: String(pass.riseAt) } })}
          />
        )}
      </SettingsGroup>
      <PassTable pass={pass} crossings={crossings} line={line} live={live} now={now} />
      <LineChoice line={line} />
    </>
  );
}

/**
 * Tells the pass as coming, under way or over. Only one of the three can hold, and the strong
 * colour is for the middle one.
 */
function PassHead({ pass, now }: { readonly pass: IssPass; readonly now: number }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const { riseAt, setAt } = pass;
  const untilRise = riseAt - now;
  // At the very moment of rise untilRise is 0, which already counts as under way.
  const isUnderWay = untilRise <= 0 && now <= setAt;
  // The wording before the rise changes at one hour: 59 minutes are given as a countdown, 90
  // minutes by minutesLeft. What remains until the set is given as a countdown whatever its
  // length.
  const status =
    untilRise > 0
      ? t('iss.pass.startsIn', { time: untilRise < HOUR_MS ? countdown(untilRise) : minutesLeft(untilRise) })
      : isUnderWay
        ? t('iss.pass.setsIn', { time: countdown(setAt - now) })
        : t('iss.pass.ended');
  return (
    <GroupBody>
      <View style={styles.head}>
        <Text style={type.navTitle}>
          {t('iss.pass.when', { day: passDay(riseAt, now, t), from: clock(riseAt), until: clock(setAt) })}
        </Text>
        <Text style={type.caption}>{passSummary(pass, t)}</Text>
        <Text style={[type.bodyStrong, isUnderWay && styles.live]}>{status}</Text>
      </View>
    </GroupBody>
  );
}

/**
 * Adds to the chart what its caller needn't know about: the compass is asked for only while the
 * screen is in focus.
 */
function PassChart(shown: Omit<PassSkyChartProps, 'compass' | 'onCompass'>) {
  const styles = useStyles();
  const t = useT();
  const focused = useScreenFocused();
  // The chart reports through onCompass whether there is a compass. Until it does, the help leaves
  // out the part about it.
  const [hasCompass, setHasCompass] = useState(false);
  const help = t('iss.pass.chart.help');
  return (
    <GroupBody>
      <PassSkyChart {...shown} compass={focused} onCompass={setHasCompass} />
      <View style={styles.info}>
        <InfoTip label={t('iss.pass.chart.info')} placement="iss.pass.chart" docs="iss#a-pass-on-the-sky-chart">
          {hasCompass ? `${help}\n\n${t('iss.pass.compass')}` : help}
        </InfoTip>
      </View>
    </GroupBody>
  );
}

/** The dashed ring of the chart, and the floor of the lists. */
function LineChoice({ line }: { readonly line: number }) {
  const { type } = useTheme();
  const t = useT();
  // The choice goes to the config and not into local state; the marked segment changes when the
  // new value comes back as line.
  const save = useSaveIssSetting();
  return (
    <SettingsGroup>
      <GroupBody>
        <Text style={type.bodyStrong}>{t('iss.pass.line')}</Text>
        <Segmented
          fill
          label={t('iss.pass.line')}
          value={String(line)}
          options={[0, ...SKY_LINE_ELEVATIONS].map((elevation) => ({
            value: String(elevation),
            label: elevation === 0 ? t('common.off') : `${elevation}°`,
          }))}
          onChange={(chosen) => {
            // The control works with text, so the number is compared as text. A press on the
            // segment already chosen saves and reports nothing.
            if (chosen !== String(line)) save('issPassLineElevation', Number(chosen), 'pass_line', chosen);
          }}
        />
        <Text style={type.caption}>{t('iss.pass.line.detail')}</Text>
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * The info button lies over the top right corner of the chart, so it takes no height from it.
 */
const useStyles = makeStyles(({ colors }) => ({
  head: { gap: 3 },
  live: { color: colors.brand600 },
  info: { position: 'absolute', top: 12, right: 14 },
}));

/*
 * Builds the settings page about running in the background, with parts chosen by platform. A phone
 * gets a switch, a browser or the desktop app gets a paragraph of text instead, the desktop app
 * adds a row of its own, and Android adds its battery exemption and the costs. Whether the station
 * runs on, and its last error, are read from the engine; the refusal of a change and the battery
 * answer are kept in the components. A press on the switch goes to the engine, and what the engine
 * resolves to comes back as the refusal to show.
 */
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { backgroundLink } from '../../engine/background/background-link';
import { useEngineValue } from '../../engine/use-engine';
import { desktopInfo, isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { appFacts } from '../../native/app-facts';
import {
  makeStyles,
  SectionHeading,
  SettingsPage,
  ToggleRow,
  useAppActive,
  useScreenFocused,
  useShared,
  useTheme,
  WideButton,
} from '../../ui';
import { IosAlwaysLocationNotice } from '../radio/beacon/beacon-detail';
import { StartWithOsRow } from './start-with-os-row';

/** Whether the station goes on while nobody looks at it, and what that costs. */
export function BackgroundScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { platform } = appFacts;
  // The desktop app counts as 'web' here: the branch for 'web' is where it is told from a browser.
  const isPhone = platform !== 'web';
  return (
    <SettingsPage title={t('background.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {isPhone ? (
          <KeepRunning />
        ) : (
          <View style={shared.block}>
            <Text style={type.body}>
              {t(isDesktop() ? 'background.host' : 'background.web', { ...desktopInfo()?.typed })}
            </Text>
          </View>
        )}
        {isDesktop() && <StartWithOsRow />}
        {platform === 'android' && <Battery />}
        {platform === 'android' && <Costs />}
      </ScrollView>
    </SettingsPage>
  );
}

function KeepRunning() {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The switch shows the engine's value and not the press, so a refused change leaves it where the
  // engine stands.
  const on = useEngineValue((engine) => engine.backgroundRunning);
  // True only with background running off and beaconing on. With both on it is false, and the row
  // keeps its normal tone.
  const beaconWillStop = useEngineValue((engine) => !engine.backgroundRunning && engine.config.beaconing);
  // Shown only while the switch is on, so an error left over from an earlier run isn't seen after
  // switching off.
  const lastError = useEngineValue((engine) => engine.backgroundLinkError);
  const setBackgroundRunning = useEngineValue((engine) => engine.setBackgroundRunning);
  // Takes whatever setBackgroundRunning resolves to: a text opens the alert, null clears an
  // earlier one. A rejected promise skips this and ends in detached, so the text on screen then
  // stays as it was.
  const [refusal, setRefusal] = useState<string | null>(null);
  return (
    <>
      <ToggleRow
        title={t('background.keepRunning')}
        detail={t(runningDetail(on, beaconWillStop))}
        tone={beaconWillStop ? 'warning' : 'normal'}
        value={on}
        disabled={!backgroundLink.isBackgroundLinkAvailable}
        onChange={(next) => detached('background.setBackgroundRunning', setBackgroundRunning(next).then(setRefusal))}
      />
      {refusal !== null && (
        <View role="alert" style={shared.errorBlock}>
          <Text style={shared.errorText}>{refusal}</Text>
        </View>
      )}
      <IosAlwaysLocationNotice />
      {on && lastError !== null && (
        <View style={shared.block}>
          <Text style={styles.failed}>{t('background.notRunning')}</Text>
          <Text style={type.secondary}>{lastError}</Text>
        </View>
      )}
    </>
  );
}

/**
 * The order of the checks matters. iOS is answered first and so has just two texts, whatever the
 * link's availability or the beacon. Elsewhere a missing link outranks the switch. On Android with
 * the link available, switched off and beaconing on, the result is 'background.offBeaconWillStop'.
 */
function runningDetail(on: boolean, beaconWillStop: boolean): MessageKey {
  if (appFacts.platform === 'ios') return on ? 'background.onIos' : 'background.offIos';
  if (!backgroundLink.isBackgroundLinkAvailable) return 'background.unavailable';
  if (on) return 'background.on';
  return beaconWillStop ? 'background.offBeaconWillStop' : 'background.off';
}

/** Android cuts apps off to save the battery, unless the user exempts them. */
function Battery() {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Has three answers: null is "can't tell" and gets its own text. The comparisons with true and
  // false are strict, because a plain falsy test would offer the button for null too.
  const isExempt = useBatteryExemption();
  return (
    <>
      <SectionHeading label={t('background.section.battery')} />
      <View style={shared.block}>
        {isExempt === null && <Text style={type.secondary}>{t('background.battery.unknown')}</Text>}
        {isExempt === true && <Text style={styles.exempt}>{t('background.battery.exempt')}</Text>}
        {isExempt === false && (
          <>
            <Text style={styles.failed}>{t('background.battery.notExempt')}</Text>
            <WideButton
              label={t('background.battery.allow')}
              onPress={() => void backgroundLink.requestIgnoreBatteryOptimizations()}
            />
          </>
        )}
      </View>
    </>
  );
}

/** The user grants it in the system's own dialog or settings, so it is read again whenever he comes back. */
function useBatteryExemption(): boolean | null {
  // The function form reads the system once, on mount, so the first render already has an answer.
  const [isExempt, setExempt] = useState(() => backgroundLink.isIgnoringBatteryOptimizations());
  // Both hooks run before every() looks at their results. Joined with &&, the second would be
  // skipped whenever the first is false, and React needs the same hooks in the same order on each
  // render.
  const isSeen = [useScreenFocused(), useAppActive()].every(Boolean);
  // Runs on mount and whenever isSeen flips, but reads only when it became true. Leaving for the
  // system's settings makes the app inactive, and coming back flips it to true again, which
  // fetches the new answer.
  useEffect(() => {
    if (isSeen) setExempt(backgroundLink.isIgnoringBatteryOptimizations());
  }, [isSeen]);
  return isExempt;
}

function Costs() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <SectionHeading label={t('background.section.cost')} />
      <View style={shared.block}>
        <Text style={type.secondary}>{t('background.cost.drain')}</Text>
        <Text style={type.secondary}>{t('background.cost.swipe')}</Text>
        <Text style={type.secondary}>{t('background.cost.oem')}</Text>
      </View>
    </>
  );
}

/**
 * The colour has to follow the spread, or the one in type.secondary, if it has any, would win.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  failed: { ...type.secondary, color: stateColors.failed },
  exempt: { ...type.secondary, color: stateColors.delivered },
}));

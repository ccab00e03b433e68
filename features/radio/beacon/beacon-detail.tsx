/*
 * Explains on screen why beacons that are wanted don't go out, and offers the step that helps.
 * BeaconDetail shows the running beacon's own error first, then either the desktop notice or the
 * block that fits the kind of beaconing. The permission and location blocks ask the system
 * themselves, because the kind alone doesn't tell whether a request is still possible. Buttons
 * that lead to system settings appear only where those can be opened.
 */
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { LocationPermission } from '../../../native/location/api';
import {
  openAppSettings,
  openLocationSettings,
  SmallButton,
  systemSettingsOpen,
  useShared,
  useTheme,
} from '../../../ui';
import { useGpsReceiver } from '../../location/gps/use-gps-receiver';
import { beaconingKind, stopsWhenLocked } from './beaconing';
import { BrowserReceiverOffer, DesktopPositionNotice } from './desktop-position-notice';

/** Why the beacons that should go out don't. */
export function BeaconDetail() {
  const shared = useShared();
  // The loose comparison covers both cases, no receiver at all and a receiver without a port.
  const hasReceiver = useGpsReceiver()?.setting.port != null;
  // Beacon states other than 'running' are taken as having no error.
  const error = useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon.error : null));
  return (
    <>
      {error !== null && (
        <View role="status" style={shared.errorBlock}>
          <Text style={shared.errorText}>{error}</Text>
        </View>
      )}
      {isDesktop() || hasReceiver ? <DesktopPositionNotice /> : <NoPosition />}
    </>
  );
}

function NoPosition() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const kind = useEngineValue(beaconingKind);
  if (kind === 'no-permission') return <BeaconPermissionDetail />;
  if (kind === 'location-off') return <BeaconLocationOffDetail />;
  // Any other kind needs no explanation here, so nothing is drawn.
  if (kind !== 'no-fix') return null;
  return (
    <View role="status" style={shared.beaconBlock}>
      <Text style={type.bodyStrong}>{t('beaconDetail.noFix')}</Text>
      <Text style={type.caption}>{t('beaconDetail.noFix.body')}</Text>
      <BrowserReceiverOffer />
    </View>
  );
}

function BeaconPermissionDetail() {
  const t = useT();
  const { location } = useStation();
  // Null until the first look has come back, and again after a look that failed.
  const [probe, setProbe] = useState<{ isOn: boolean; status: LocationPermission['status'] } | null>(null);
  const [step, setStep] = useState<'idle' | 'asking' | 'granted'>('idle');

  // Asks both questions together and stores the answers as one value, so the block never mixes a
  // new switch state with an old permission.
  const look = useCallback(async () => {
    try {
      const [isOn, { status }] = await Promise.all([location.isSwitchedOn(), location.permission()]);
      setProbe({ isOn, status });
    } catch {
      // Then nobody knows better than the system's settings.
      setProbe(null);
    }
  }, [location]);
  // `void` keeps the promise from being returned, as React takes an effect's return value for its
  // cleanup function.
  useEffect(() => void look(), [look]);

  async function ask() {
    setStep('asking');
    // A request that fails leaves everything as it was, and the next look tells how that is.
    const granted = await location.askForPermission().then(
      (answer) => answer.granted,
      () => false,
    );
    // Looks again before leaving 'asking', so the button stays disabled until the probe reflects
    // the user's answer. The other way round, an outdated 'undetermined' could briefly offer the
    // request again.
    await look();
    setStep(granted ? 'granted' : 'idle');
  }

  // Compared with false on purpose: an unknown probe is neither off nor askable, and so ends at
  // the settings button.
  const isOff = probe?.isOn === false;
  // Only an undetermined permission is asked for here; once it is denied, the way leads through
  // the settings.
  const canAsk = probe?.isOn === true && probe.status === 'undetermined';

  // The order counts: a fresh grant comes first, then location services that are switched off,
  // because the permission texts would not help there.
  function body(): string {
    if (step === 'granted') return t('beaconDetail.noPermission.granted');
    if (isOff) return t('beaconDetail.noPermission.servicesOff');
    return t(canAsk || systemSettingsOpen ? 'beaconDetail.noPermission.body' : 'beaconDetail.noPermission.web');
  }

  return (
    <Explanation title={t('beaconDetail.noPermission')} body={body()}>
      {step !== 'granted' && canAsk && (
        <SmallButton
          ownLine
          label={t('common.continue')}
          disabled={step === 'asking'}
          onPress={() => detached('radio.askForLocation', ask())}
        />
      )}
      {step !== 'granted' && !canAsk && !isOff && (
        <SettingsButton place="radio.openAppSettings" open={openAppSettings} />
      )}
    </Explanation>
  );
}

function BeaconLocationOffDetail() {
  const t = useT();
  const { location } = useStation();
  // Starts as off, so the plain text stands until the system answers, and stays if the question
  // fails.
  const [isOn, setIsOn] = useState(false);
  useEffect(() => {
    let isShown = true;
    location.isSwitchedOn().then(
      (answer) => isShown && setIsOn(answer),
      () => {},
    );
    // An answer that comes after the block has gone, or after `location` has changed, is dropped.
    return () => {
      isShown = false;
    };
  }, [location]);

  function body(): string {
    if (!systemSettingsOpen) return t('beaconDetail.locationOff.web');
    // The location can be switched on while the kind still says it is off; then the text speaks of
    // a refusal instead of telling the user to switch it on.
    return t(isOn ? 'beaconDetail.locationOff.refused' : 'beaconDetail.locationOff.body');
  }

  return (
    <Explanation title={t('beaconDetail.locationOff')} body={body()}>
      <SettingsButton place="radio.openLocationSettings" open={openLocationSettings} />
    </Explanation>
  );
}

/** iOS sends no positions of a locked phone whose user allows the location only while the app is open. */
export function IosAlwaysLocationNotice() {
  const t = useT();
  if (!useEngineValue(stopsWhenLocked)) return null;
  return (
    <Explanation title={t('radio.iosAlways.title')} body={t('radio.iosAlways.body')}>
      <SettingsButton place="radio.openAppSettings" open={openAppSettings} />
    </Explanation>
  );
}

interface ExplanationProps {
  readonly title: string;
  readonly body: string;
  readonly children?: ReactNode;
}

/**
 * The shared frame of these notices: a title in the failure colour, the text, and below it
 * whatever button the caller passes.
 */
function Explanation({ title, body, children }: ExplanationProps) {
  const shared = useShared();
  const { type, stateColors } = useTheme();
  return (
    <View role="status" style={shared.beaconBlock}>
      <Text style={[type.bodyStrong, { color: stateColors.failed }]}>{title}</Text>
      <Text style={type.caption}>{body}</Text>
      {children}
    </View>
  );
}

/** Nothing on a page, which can't open the settings of its system. */
function SettingsButton({ place, open }: { readonly place: string; readonly open: () => Promise<void> }) {
  const t = useT();
  if (!systemSettingsOpen) return null;
  return <SmallButton ownLine label={t('common.openSettings')} onPress={() => detached(place, open())} />;
}

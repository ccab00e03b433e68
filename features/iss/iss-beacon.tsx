/*
 * Shows one row and one switch for the space station's beacon. The row opens the profile found in
 * the config, or adds one and opens that; the switch decides whether it is sent during passes and
 * can be used only while there is a profile. What is shown comes from the engine's config, so the
 * rows follow what updateConfig stores there instead of keeping a copy of their own.
 */
import { router } from 'expo-router';
import { Text } from 'react-native';
import { ISS_FREQUENCY_MHZ, ISS_PATH } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { GroupBody, NavRow, SectionHeading, SettingsGroup, ToggleRow, useTheme, useUnits } from '../../ui';
import { describeBeaconProfile, findIssBeaconProfile, newIssBeaconProfile } from '../beacon/beacon-profile';
import { onOrOff } from '../settings/save-setting';
import { useSaveIssSetting } from './use-iss-settings';

/** The beacon that the space station repeats. */
export function IssBeacon() {
  const { type } = useTheme();
  const t = useT();
  const { system } = useUnits();
  const profile = useEngineValue(({ config }) => findIssBeaconProfile(config.beacons));
  // This setting can stay true with no profile in the config. The switch then shows off and is
  // disabled, and the stored value is left as it was.
  const isSentInPasses = useEngineValue(({ config }) => config.issBeaconWhenHeard);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const save = useSaveIssSetting();
  const open = (id: string) => router.push({ pathname: '/radio/beacon/[id]', params: { id } });

  async function addBeacon() {
    trackEvent('iss', 'beacon', 'added');
    // Filled in by the updater below, so it may be read only after the await.
    let id = '';
    await updateConfig(({ beacons, channels }) => {
      // A second press, before the first has shown, finds the beacon there.
      const known = findIssBeaconProfile(beacons);
      // Looked up in the config that the updater is given, not in the profile of the last render,
      // which may be out of date by then.
      const profile = known ?? newIssBeaconProfile(beacons, channels);
      id = profile.id;
      // An empty change leaves the config alone. A new profile goes to the end, so the beacons
      // before it keep their places.
      return known ? {} : { beacons: [...beacons, profile] };
    });
    open(id);
  }

  return (
    <>
      <SectionHeading label={t('iss.beacon.heading')} />
      <SettingsGroup>
        <GroupBody>
          <Text style={type.secondary}>
            {t('iss.beacon.body', { frequency: ISS_FREQUENCY_MHZ, path: ISS_PATH.join(',') })}
          </Text>
        </GroupBody>
        {profile ? (
          <NavRow
            title={profile.name}
            status={describeBeaconProfile(profile, system)}
            statusLines={2}
            onPress={() => open(profile.id)}
          />
        ) : (
          <NavRow
            title={t('iss.beacon.add')}
            status={t('iss.beacon.add.detail')}
            onPress={() => detached('iss.addBeacon', addBeacon())}
          />
        )}
        <ToggleRow
          title={t('iss.beaconWhenHeard')}
          detail={t(profile ? 'iss.beaconWhenHeard.detail' : 'iss.beaconWhenHeard.needsProfile')}
          value={isSentInPasses && profile !== undefined}
          disabled={!profile}
          onChange={(on) => save('issBeaconWhenHeard', on, 'beacon_when_heard', onOrOff(on))}
        />
      </SettingsGroup>
    </>
  );
}

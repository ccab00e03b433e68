/*
 * Chooses between GPS and a fixed place as the source of the position, and shows what belongs to
 * the choice: a place picker, or the receiver row with a hint on computers. The source shown can
 * differ from the stored one. A visitor sent here with `position=fixed` sees the fixed choice,
 * while the profile keeps its source until a place or a chip is picked.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { desktopOsName, isDesktop } from '../../foundation/desktop';
import { useT } from '../../foundation/locale/i18n-provider';
import { bringIntoSight } from '../../native/into-sight';
import { ChipChoice, GroupBody, onComputer, SettingsGroup, useTheme } from '../../ui';
import type { BeaconSectionProps } from '../beacon/beacon-writer';
import { GpsReceiverRow } from '../location/gps/gps-receiver-row';
import { useGpsReceiver } from '../location/gps/use-gps-receiver';
import { PlacePicker } from '../location/place-picker';

export function PositionSection(props: BeaconSectionProps) {
  const { profile, save } = props;
  // Whoever comes to set a fixed position finds it chosen; it holds once there is one.
  const [isAsked, setAsked] = useState(useLocalSearchParams().position === 'fixed');
  // Display only: the parameter saves nothing, so leaving again without a place does not stop a
  // beacon that runs on GPS.
  const source = isAsked ? 'fixed' : profile.source;
  const t = useT();
  const text = t(onComputer() ? 'beacon.position.info.computer' : 'beacon.position.info');
  return (
    <SettingsGroup
      title={t('beacon.section.position')}
      info={{ placement: 'beacon.position', docs: 'beaconing', text }}
    >
      <GroupBody>
        <ChipChoice
          label={t('beacon.section.position')}
          value={source}
          options={[
            { value: 'gps', label: t('beacon.chip.gps') },
            { value: 'fixed', label: t('beacon.chip.fixed') },
          ]}
          onChange={(chosen) => {
            // Without this a tap on GPS would save, but `source` would go on showing the fixed
            // choice.
            setAsked(false);
            save({ source: chosen });
          }}
        />
        {source === 'fixed' ? <FixedPosition {...props} /> : <NoReceiver />}
        {isAsked && <Text ref={bringIntoSight} />}
      </GroupBody>
      {source === 'gps' && <GpsReceiverRow />}
    </SettingsGroup>
  );
}

/** A computer has no GPS of its own, and what its system knows may be another town. */
function NoReceiver() {
  const { type } = useTheme();
  const t = useT();
  // The loose comparison covers both cases without a receiver: no value from the hook, and a
  // setting whose port is null.
  const hasReceiver = useGpsReceiver()?.setting.port != null;
  if (!onComputer() || hasReceiver) return null;
  const text = isDesktop() ? t('beacon.gps.desktop', { os: desktopOsName() ?? '' }) : t('beacon.gps.browser');
  return <Text style={type.caption}>{text}</Text>;
}

/**
 * Picking a place saves source and coordinates in one patch, so the fixed source and its place
 * arrive together. Clearing it writes null to both coordinates and leaves the source at 'fixed'.
 */
function FixedPosition({ profile: { fixedLatitude, fixedLongitude }, save }: BeaconSectionProps) {
  // Compared with null and not by truthiness, since 0 is a real coordinate: a place on the equator
  // has latitude 0.
  const isSet = fixedLatitude !== null && fixedLongitude !== null;
  return (
    <PlacePicker
      place={isSet ? { latitude: fixedLatitude, longitude: fixedLongitude } : null}
      onPlace={(place) =>
        save({ source: 'fixed', fixedLatitude: place?.latitude ?? null, fixedLongitude: place?.longitude ?? null })
      }
    />
  );
}

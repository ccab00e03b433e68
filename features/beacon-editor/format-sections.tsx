/*
 * Three settings groups that each edit one field of the beacon profile through a set of chips. The
 * chosen value is read from the profile on each render and not held here, so a tap shows as chosen
 * once the saved profile comes back in as a prop. A change goes to analytics first and then to
 * `save`, as a patch with just the one field.
 */
import { useT } from '../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../foundation/reports/analytics';
import { ChipChoice, GroupBody, optionsHelp, SettingsGroup, useUnits } from '../../ui';
import { beaconAmbiguity, beaconPrecisionLevels, MICE_BEACON_STATUSES } from '../beacon/beacon-profile';
import type { BeaconSectionProps } from '../beacon/beacon-writer';

/** How exactly the beacon says where the station is. */
export function PrivacySection({ profile, save }: BeaconSectionProps) {
  const t = useT();
  const { system } = useUnits();
  const label = t('beacon.section.privacy');
  // The same list feeds the chips and the help text behind the title, so a level added to the
  // lookup turns up in both.
  const options = beaconPrecisionLevels(system).map((level) => ({
    value: level.ambiguity,
    label: level.label,
    help: level.detail,
  }));
  return (
    <SettingsGroup title={label} info={{ placement: 'beacon.privacy', docs: 'beaconing', text: optionsHelp(options) }}>
      <GroupBody>
        <ChipChoice
          label={label}
          value={beaconAmbiguity(profile)}
          options={options}
          onChange={(positionAmbiguity) => {
            // Analytics gets the value as text, while the save below keeps it in its own type.
            trackSettingChanged('beacon_precision', String(positionAmbiguity));
            save({ positionAmbiguity });
          }}
        />
      </GroupBody>
    </SettingsGroup>
  );
}

/** Objects have one format only. */
export function FormatSection({ profile, save }: BeaconSectionProps) {
  const t = useT();
  const label = t('beacon.section.format');
  // `as const` keeps the values as the literals 'standard' and 'mice'. As plain strings they would
  // no longer fit the type of the saved format.
  const options = [
    { value: 'standard', label: t('beacon.chip.standard'), help: t('beacon.format.standard') },
    { value: 'mice', label: t('beacon.chip.mice'), help: t('beacon.format.mice') },
  ] as const;
  return (
    <SettingsGroup title={label} info={{ placement: 'beacon.format', docs: 'beaconing', text: optionsHelp(options) }}>
      <GroupBody>
        <ChipChoice
          label={label}
          value={profile.format}
          options={options}
          onChange={(format) => {
            trackSettingChanged('beacon_format', format);
            save({ format });
          }}
        />
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * The chip labels are the stored values in capitals and are not translated, so a status added to
 * the list needs no catalogue entry.
 */
export function MicEStatusSection({ profile, save }: BeaconSectionProps) {
  const t = useT();
  const label = t('beacon.section.micEStatus');
  return (
    <SettingsGroup title={label} info={{ placement: 'beacon.micEStatus', text: t('beacon.micEStatus.info') }}>
      <GroupBody>
        <ChipChoice
          label={label}
          value={profile.micEStatus}
          options={MICE_BEACON_STATUSES.map((value) => ({ value, label: value.toUpperCase() }))}
          onChange={(micEStatus) => {
            trackSettingChanged('beacon_mice_status', micEStatus);
            save({ micEStatus });
          }}
        />
      </GroupBody>
    </SettingsGroup>
  );
}

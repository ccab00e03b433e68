/*
 * Edits when the beacon goes out, either at a fixed interval or by the smart rules that depend on
 * speed and turns. The stored mode picks which of the two editors shows, and switching it saves
 * the mode alone. Values are stored in seconds, knots and degrees. Speeds alone are converted, for
 * showing and again on commit, and typed numbers are brought within limits before they are saved.
 */
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { ChipChoice, GroupBody, SettingsGroup, SmallButton, useUnits } from '../../ui';
import { SHORTEST_INTERVAL_SECONDS } from '../beacon/beacon-profile';
import type { BeaconSectionProps } from '../beacon/beacon-writer';
import { DEFAULT_SMART_BEACON, type SmartBeaconSettings } from '../beacon/smart-beaconing';
import { NumberField } from './stored-field';

/**
 * Turned into seconds for the chips: 60, 300, 600 and 1800.
 */
const PRESET_MINUTES = [1, 5, 10, 30];

/**
 * `lowest` and `highest` are inclusive and in the stored unit, so for a speed they are knots
 * whatever unit the operator sees.
 */
interface SmartField {
  readonly field: keyof SmartBeaconSettings;
  readonly label: MessageKey;
  readonly lowest: number;
  readonly highest: number;
  /** Stored in knots, and shown in the operator's unit. */
  readonly isSpeed?: boolean;
}

const SMART_FIELDS: readonly SmartField[] = [
  { field: 'fastRateSeconds', label: 'beacon.field.fastRate', lowest: 10, highest: 3600 },
  { field: 'slowRateSeconds', label: 'beacon.field.slowRate', lowest: 60, highest: 7200 },
  { field: 'highSpeedKnots', label: 'beacon.field.highSpeed', lowest: 5, highest: 200, isSpeed: true },
  { field: 'lowSpeedKnots', label: 'beacon.field.lowSpeed', lowest: 0, highest: 20, isSpeed: true },
  { field: 'turnMinDegrees', label: 'beacon.field.minTurn', lowest: 5, highest: 180 },
  { field: 'turnSlope', label: 'beacon.field.turnSlope', lowest: 0, highest: 255 },
  { field: 'minTurnSeconds', label: 'beacon.field.minTurnTime', lowest: 5, highest: 600 },
];

/** How often the beacon goes out. */
export function RateSection(props: BeaconSectionProps) {
  const { profile, save } = props;
  const t = useT();
  const label = t('beacon.section.rate');
  return (
    <SettingsGroup title={label} info={{ placement: 'beacon.rate', docs: 'beaconing', text: t('beacon.rate.info') }}>
      <GroupBody>
        <ChipChoice
          label={label}
          value={profile.rateMode}
          options={[
            { value: 'smart', label: t('beacon.chip.smart') },
            { value: 'fixed', label: t('beacon.chip.fixedInterval') },
          ]}
          onChange={(rateMode) => save({ rateMode })}
        />
      </GroupBody>
      <GroupBody>{profile.rateMode === 'fixed' ? <FixedRate {...props} /> : <SmartRate {...props} />}</GroupBody>
    </SettingsGroup>
  );
}

/**
 * Chips and number field edit the same `intervalSeconds`: typing 600 equals the chip for 10
 * minutes, while 420 matches no preset.
 */
function FixedRate({ profile, save }: BeaconSectionProps) {
  const t = useT();
  return (
    <>
      <ChipChoice
        label={t('beacon.chip.fixedInterval')}
        value={profile.intervalSeconds}
        options={PRESET_MINUTES.map((count) => ({ value: count * 60, label: t('beacon.chip.minutes', { count }) }))}
        onChange={(intervalSeconds) => save({ intervalSeconds })}
      />
      <NumberField
        label={t('beacon.field.customInterval')}
        value={profile.intervalSeconds}
        onCommit={(typed) => {
          // Rounded to whole seconds first, then raised to the shortest interval if it is below.
          // There is no upper limit here.
          const intervalSeconds = Math.max(SHORTEST_INTERVAL_SECONDS, Math.round(typed));
          save({ intervalSeconds });
          return intervalSeconds;
        }}
      />
    </>
  );
}

function SmartRate({ profile, save }: BeaconSectionProps) {
  const t = useT();
  const units = useUnits();

  return (
    <>
      {SMART_FIELDS.map(({ field, label, lowest, highest, isSpeed = false }) => {
        // Used for the stored value and again for the committed one, so both are rounded the same
        // way.
        const shownFor = (stored: number) => (isSpeed ? Math.round(units.speedValue(stored)) : stored);
        // A low speed stored as 5 knots is 9.26 km/h and shows as 9. Converted back, that 9 would
        // be about 4.86 knots, which is why the commit below compares with this number first.
        const shown = shownFor(profile.smart[field]);
        return (
          <NumberField
            key={field}
            label={t(label, { unit: units.speedUnit })}
            value={shown}
            onCommit={(typed) => {
              // The shown speed is rounded: saved again untouched, it would drift.
              if (typed === shown) return shown;
              // Converted before it is limited, because the limits are in knots. A high speed
              // typed as 400 km/h is about 216 knots, is held at 200, and comes back to the field
              // as 370.
              const value = Math.min(highest, Math.max(lowest, isSpeed ? units.knotsFromSpeed(typed) : typed));
              // The patch carries the whole `smart` object, so the other settings have to be
              // spread in or they would be missing from it. The updater takes them from the
              // profile that `save` hands in.
              save(({ smart }) => ({ smart: { ...smart, [field]: value } }));
              return shownFor(value);
            }}
          />
        );
      })}
      <SmallButton ownLine label={t('beacon.resetDefaults')} onPress={() => save({ smart: DEFAULT_SMART_BEACON })} />
    </>
  );
}

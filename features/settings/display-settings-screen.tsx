/*
 * Builds the display settings page from small rows, each of which reads its own value from the
 * engine's config. Settings picked from a few options go through Choice, which saves a pick under
 * its config key; animations and haptics are plain switches. The rows keep no draft: a change is
 * saved at once, and the row shows what the config then holds. Rotation and haptics are listed
 * only where the UI layer says they are available.
 */
import { ScrollView } from 'react-native';
import type { AppConfig } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { unitsFor } from '../../foundation/locale/format-measure';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import {
  ChoiceRow,
  hapticsAvailable,
  IconAutoRotate,
  IconLandscape,
  IconPortrait,
  onComputer,
  type SegmentOption,
  SettingsGroup,
  SettingsPage,
  screenRotationAvailable,
  setHapticsEnabled,
  ToggleRow,
  useClock,
  useShared,
  useSystemReducesMotion,
  useTheme,
} from '../../ui';
import { useSaveSetting } from './save-setting';

/** How the app looks on the operator's devices, and how it behaves under their hands. */
export function DisplaySettingsScreen() {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('settings.section.display')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <SettingsGroup>
          <Appearance />
          <Clock />
          <Units />
          <Speed />
          <KeepScreenOn />
          {screenRotationAvailable() && <ScreenRotation />}
          <Animations />
          {hapticsAvailable() && <Haptics />}
        </SettingsGroup>
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * A setting has to be named here before Choice takes it.
 */
type ChoiceSetting = 'appearance' | 'clockFormat' | 'units' | 'speedUnit' | 'keepScreenOn' | 'screenRotation';

/**
 * The type parameter ties the options to the setting: a value that AppConfig doesn't allow for
 * that key won't compile.
 */
interface ChoiceProps<Setting extends ChoiceSetting> {
  readonly setting: Setting;
  readonly title: string;
  readonly detail: string;
  readonly options: readonly SegmentOption<AppConfig[Setting]>[];
}

/**
 * Setting is inferred from the setting prop. The other props go to ChoiceRow untouched, so the
 * caller words the row and this part only reads and saves.
 */
function Choice<Setting extends ChoiceSetting>({ setting, ...row }: ChoiceProps<Setting>) {
  const save = useSaveSetting();
  const value = useEngineValue(({ config }) => config[setting]);
  return <ChoiceRow<AppConfig[Setting]> {...row} value={value} onChange={(picked) => save(setting, picked)} />;
}

function Appearance() {
  const t = useT();
  // The scheme is what is in force now, while the config holds what was chosen. Under 'system'
  // only the scheme can tell whether the app is dark.
  const { scheme } = useTheme();
  const appearance = useEngineValue(({ config }) => config.appearance);
  // Used when the choice is 'system'. With a dark scheme on a computer the key becomes
  // 'settings.appearance.followingDark.computer'; on a phone it stays without the ending.
  const followed = scheme === 'dark' ? 'settings.appearance.followingDark' : 'settings.appearance.followingLight';
  // Comes out as alwaysLight for 'system' as well, which does no harm: the detail asks for
  // 'system' first and then takes the other text.
  const fixed = appearance === 'dark' ? 'settings.appearance.alwaysDark' : 'settings.appearance.alwaysLight';
  return (
    <Choice
      setting="appearance"
      title={t('settings.appearance')}
      detail={t(appearance !== 'system' ? fixed : onComputer() ? `${followed}.computer` : followed)}
      options={[
        { value: 'system', label: t('settings.appearance.auto'), a11y: t('settings.appearance.autoA11y') },
        { value: 'light', label: t('settings.appearance.light'), a11y: t('settings.appearance.lightA11y') },
        { value: 'dark', label: t('settings.appearance.dark'), a11y: t('settings.appearance.darkA11y') },
      ]}
    />
  );
}

function Clock() {
  const t = useT();
  const { clock } = useClock();
  return (
    <Choice
      setting="clockFormat"
      title={t('settings.clock')}
      detail={t('settings.clock.detail', { example: clock(timeOfDay()) })}
      options={[
        { value: '12h', label: '12', a11y: t('settings.clock.12a11y') },
        { value: '24h', label: '24', a11y: t('settings.clock.24a11y') },
      ]}
    />
  );
}

function Units() {
  const t = useT();
  // The value becomes part of a message key, as in 'settings.units.metricDetail', so a further
  // unit system needs a message of that form.
  const units = useEngineValue(({ config }) => config.units);
  return (
    <Choice
      setting="units"
      title={t('settings.units')}
      detail={t(`settings.units.${units}Detail`)}
      options={[
        { value: 'imperial', label: t('settings.units.usLabel'), a11y: t('settings.units.usA11y') },
        { value: 'metric', label: t('settings.units.metricLabel'), a11y: t('settings.units.metricA11y') },
      ]}
    />
  );
}

function Speed() {
  const t = useT();
  // The 'auto' option is labelled with the speed unit that goes with the chosen units, so this
  // label changes when the units row does. What is saved stays 'auto', and speeds go on following
  // the units.
  const same = useEngineValue(({ config }) => unitsFor(config.units).speedUnit);
  const inKnots = useEngineValue(({ config }) => config.speedUnit === 'knots');
  return (
    <Choice
      setting="speedUnit"
      title={t('settings.speed')}
      detail={t(inKnots ? 'settings.speed.knotsDetail' : 'settings.speed.sameDetail')}
      options={[
        { value: 'auto', label: same, a11y: t('settings.speed.sameA11y') },
        { value: 'knots', label: 'kn', a11y: t('settings.speed.knotsA11y') },
      ]}
    />
  );
}

function KeepScreenOn() {
  const t = useT();
  // Each value has three messages: 'map' uses 'settings.keepScreenOn.map', 'mapDetail' and
  // 'mapA11y' under the same prefix. The const assertion on the list below keeps the values
  // literal, which both the keys and the setting's type rely on.
  const chosen = useEngineValue(({ config }) => config.keepScreenOn);
  return (
    <Choice
      setting="keepScreenOn"
      title={t('settings.keepScreenOn')}
      detail={t(`settings.keepScreenOn.${chosen}Detail`)}
      options={(['off', 'map', 'always'] as const).map((value) => ({
        value,
        label: t(`settings.keepScreenOn.${value}`),
        a11y: t(`settings.keepScreenOn.${value}A11y`),
      }))}
    />
  );
}

/**
 * Holds what doesn't depend on the language, in the order shown. The labels are added while
 * rendering, so they follow a change of language.
 */
const ROTATIONS = [
  { value: 'portrait', icon: IconPortrait },
  { value: 'auto', icon: IconAutoRotate },
  { value: 'landscape', icon: IconLandscape },
] as const;

function ScreenRotation() {
  const t = useT();
  const chosen = useEngineValue(({ config }) => config.screenRotation);
  return (
    <Choice
      setting="screenRotation"
      title={t('settings.screenRotation')}
      detail={t(`settings.screenRotation.${chosen}Detail`)}
      options={ROTATIONS.map((option) => ({ ...option, label: t(`settings.screenRotation.${option.value}A11y`) }))}
    />
  );
}

function Animations() {
  const t = useT();
  const save = useSaveSetting();
  const on = useEngineValue(({ config }) => config.animations);
  // The system's wish outranks the setting without overwriting it. With animations saved as on and
  // the system reducing motion, the switch shows off, is disabled and takes the 'system' text;
  // once the system stops, the saved value shows again.
  const reduced = useSystemReducesMotion();
  return (
    <ToggleRow
      title={t('settings.animations')}
      detail={t(`settings.animations.${reduced ? 'system' : on ? 'on' : 'off'}`)}
      value={on && !reduced}
      disabled={reduced}
      onChange={(next) => save('animations', next)}
    />
  );
}

function Haptics() {
  const t = useT();
  const save = useSaveSetting();
  const on = useEngineValue(({ config }) => config.haptics);

  function change(next: boolean) {
    // At once, so that the switch itself is felt only when it goes on.
    setHapticsEnabled(next);
    // The switch takes its position from the config, so without this it would not move.
    save('haptics', next);
  }

  return (
    <ToggleRow
      title={t('settings.haptics')}
      detail={t(on ? 'settings.haptics.on' : 'settings.haptics.off')}
      value={on}
      onChange={change}
    />
  );
}

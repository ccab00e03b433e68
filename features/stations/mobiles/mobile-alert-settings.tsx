/*
 * Shows the settings for alerts about moving stations: on or off, the range, and whether a station
 * must name a frequency. Each control reads its value from the engine's config and saves its own
 * change, so they share no state. The range alone goes through a draft: it is typed in the
 * operator's unit, then converted to kilometres and checked before it is saved. The page merely
 * puts a title and a scroll view around the group, which can also be used without it.
 */
import { useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { notificationAccess } from '../../../engine/notifications/access';
import { useEngineValue } from '../../../engine/use-engine';
import { DOCS_BASE_URL } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { MILES_PER_KM } from '../../../foundation/locale/format-measure';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import {
  ChoiceRow,
  endEditing,
  GroupBody,
  LearnMore,
  makeStyles,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useDraft,
  usePendingEdit,
  useShared,
  useTextScale,
  useTheme,
  useUnits,
  useWordsRoom,
} from '../../../ui';
import { mayNotify } from '../../settings/may-notify';
import { useSaveSetting } from '../../settings/save-setting';
import { isUsableRange, MAX_RANGE_KM, MIN_RANGE_KM } from './mobile-approach';

export function MobileAlertsSettingsScreen() {
  const shared = useShared();
  const t = useT();
  // With 'handled', a tap on a switch or choice works at once while the keyboard is up, instead of
  // only closing it.
  return (
    <SettingsPage title={t('mobileAlerts.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <MobileAlertSettings />
      </ScrollView>
    </SettingsPage>
  );
}

/** Whether to tell of mobile stations that come near, and of which. */
export function MobileAlertSettings() {
  const { type } = useTheme();
  const t = useT();
  return (
    <SettingsGroup>
      <View>
        <GroupBody>
          <Text style={type.secondary}>{t('mobileAlerts.intro')}</Text>
        </GroupBody>
        {DOCS_BASE_URL !== '' && <LearnMore slug="mobile-alerts" placement="mobile-alerts-settings" />}
      </View>
      <Enabled />
      <Range />
      <Frequency />
    </SettingsGroup>
  );
}

function Enabled() {
  const t = useT();
  const save = useSaveSetting();
  const detail = t('mobileAlerts.enable.detail');

  function turn(on: boolean) {
    // Notifications matter only when switching on. The answer isn't awaited, so the setting is
    // saved even if they are refused.
    if (on) detached('settings.mobileAlerts.permission', mayNotify());
    save('mobileAlerts', on);
  }

  return (
    <ToggleRow
      title={t('mobileAlerts.enable')}
      detail={notificationAccess.remindersNeedOpenTab() ? `${detail} ${t('mobileAlerts.enable.web')}` : detail}
      value={useEngineValue(({ config }) => config.mobileAlerts)}
      onChange={turn}
    />
  );
}

/**
 * A difference of less than ten metres counts as unchanged, so it is neither tracked nor saved.
 */
const SAME_KM = 0.01;

function Range() {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { system, distanceUnit: unit } = useUnits();
  // The config holds kilometres whatever the operator sees. This factor turns them into the shown
  // unit, and dividing by it turns typed text back.
  const perKm = system === 'metric' ? 1 : MILES_PER_KM;
  // Rounds to one decimal: the minimum of 0.8 km shows as 0.5 miles, which converts back to about
  // 0.805 km and so is accepted.
  const shown = (km: number) => String(Math.round(km * perKm * 10) / 10);
  const stored = useEngineValue(({ config }) => config.mobileAlertRangeKm);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const [text, setText] = useDraft(shown(stored));
  const [isRefused, setRefused] = useState(false);
  const edit = usePendingEdit(() => {
    // Takes a decimal comma as well: '12,5' in miles becomes 12.5 and then about 20.1 km. Empty
    // text gives NaN, which fails both comparisons in isUsableRange and is refused like a number
    // out of range.
    const km = Number.parseFloat(text.replace(',', '.')) / perKm;
    // Set on every commit, so a good value also clears an earlier refusal. A refused one leaves
    // the stored range as it was.
    setRefused(!isUsableRange(km));
    if (!isUsableRange(km) || Math.abs(km - stored) < SAME_KM) return;
    // Reports whole kilometres only, while the config gets the full value.
    trackSettingChanged('mobile_alert_range', km.toFixed(0));
    detached('settings.mobileAlertRange', updateConfig({ mobileAlertRangeKm: km }));
  });
  const title = t('mobileAlerts.range');
  return (
    <GroupBody>
      <View style={styles.range}>
        <View style={useWordsRoom(130)}>
          <Text style={type.bodyStrong}>{title}</Text>
          <Text style={type.caption}>{t('mobileAlerts.range.detail', { unit })}</Text>
        </View>
        <TextInput
          aria-label={`${title} (${unit})`}
          aria-invalid={isRefused}
          value={text}
          inputMode="decimal"
          returnKeyType="done"
          maxLength={6}
          style={[shared.input, styles.field, { width: 86 * useTextScale() }]}
          onChangeText={(typed) => {
            setText(typed);
            // The message goes with the next keystroke; the text isn't judged again until the edit
            // is committed.
            setRefused(false);
            edit.edited();
          }}
          {...endEditing(edit.commit)}
        />
        <Text style={type.secondary}>{unit}</Text>
      </View>
      {isRefused && (
        <Text role="alert" style={styles.refused}>
          {t('mobileAlerts.range.outOfRange', { min: shown(MIN_RANGE_KM), max: shown(MAX_RANGE_KM), unit })}
        </Text>
      )}
    </GroupBody>
  );
}

function Frequency() {
  const t = useT();
  const save = useSaveSetting();
  const value = useEngineValue(({ config }) => config.mobileAlertFrequency);
  return (
    <ChoiceRow
      title={t('mobileAlerts.frequency')}
      detail={t('mobileAlerts.frequency.detail')}
      value={value}
      options={[
        { value: 'any', label: t('mobileAlerts.frequency.any') },
        { value: 'withFrequency', label: t('mobileAlerts.frequency.only') },
      ]}
      onChange={(chosen) => {
        // Choosing the current option again saves nothing.
        if (chosen !== value) save('mobileAlertFrequency', chosen);
      }}
    />
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  range: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10 },
  field: { textAlign: 'right' },
  refused: { ...type.secondary, color: stateColors.failed },
}));

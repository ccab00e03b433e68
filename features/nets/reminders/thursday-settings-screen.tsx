/*
 * Lets the operator turn the weekly net's reminder on and choose its time. Both settings live in
 * the engine's config, and the controls show what is stored there. The line about the next
 * reminder is worked out from the same minute that the time picker saves, so a new time moves it
 * too. Where reminders aren't available, a note stands in place of the controls.
 */
import { ScrollView, Text, View } from 'react-native';
import { notificationAccess } from '../../../engine/notifications/access';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { weekdayDayMonth } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { formatMinute } from '../../../foundation/time/clock-text';
import {
  GroupBody,
  LearnMore,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useClock,
  useNow,
  useShared,
  useTheme,
} from '../../../ui';
import { mayNotify } from '../../settings/may-notify';
import { onOrOff } from '../../settings/save-setting';
import { ReminderTime } from './reminder-time';
import { nextNetReminder } from './reminder-times';

/** Reminds of the weekly #APRSThursday net. */
export function AprsThursdaySettingsScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const isAvailable = notificationAccess.remindersAvailable();
  return (
    <SettingsPage title={t('settings.section.thursday')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <View style={shared.block}>
          <Text style={type.body}>{t('settings.thursday.intro')}</Text>
          {!isAvailable && <Text style={type.secondary}>{t('settings.thursday.unavailable')}</Text>}
        </View>
        {isAvailable && <Reminder />}
        <LearnMore slug="groups-and-nets" placement="settings-aprsthursday" />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * The switch for the reminder and, only while it is on, the choice of its time.
 */
function Reminder() {
  const { type } = useTheme();
  const t = useT();
  const isOn = useEngineValue(({ config }) => config.netReminder);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const next = useNextReminder();
  const needsTab = notificationAccess.remindersNeedOpenTab();

  async function setReminder(on: boolean) {
    // Turning it on needs a yes from mayNotify. Without one nothing is tracked or saved, and the
    // switch stays off because it shows the config. Turning it off asks nothing.
    if (on && !(await mayNotify())) return;
    trackSettingChanged('net_reminder', onOrOff(on));
    await updateConfig({ netReminder: on });
  }

  return (
    <SettingsGroup
      title={t('settings.thursday.remind')}
      detail={t(needsTab ? 'settings.thursday.remindNoteWeb' : 'settings.thursday.remindNote')}
    >
      <ToggleRow
        title={t('settings.thursday.remind')}
        detail={isOn && next ? t('settings.thursday.nextAt', { when: next }) : t('settings.thursday.off')}
        value={isOn}
        onChange={(on) => detached('settings.netReminder', setReminder(on))}
      />
      {isOn && (
        <GroupBody>
          <View style={{ flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 }}>
            <Text numberOfLines={1} style={type.bodyStrong}>
              {t('settings.thursday.timeLabel')}
            </Text>
            <ReminderTime
              title={t('settings.thursday.pick')}
              onPicked={() => trackSettingChanged('net_reminder_time')}
            />
          </View>
          <Text style={type.caption}>{t('settings.thursday.timeNote')}</Text>
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

/** The day and the time, as the operator reads them. */
function useNextReminder(): string | null {
  const { hour12 } = useClock();
  const minute = useEngineValue(({ config }) => config.netReminderMinute);
  // Planned from the present time, so once a reminder's moment has passed, the one a week later
  // takes its place.
  const next = nextNetReminder(minute, useNow(true));
  // The day comes from the reminder found, the time from the chosen minute. Five hours behind UTC,
  // 1140 gives a Wednesday with 19:00, though in UTC it is Thursday by then.
  return next === null ? null : `${weekdayDayMonth(next)} ${formatMinute(minute, hour12)}`;
}

/*
 * Offers the switch for one net's reminder and tells when it will next remind. The weekly group
 * net has a config flag and a calculated time of its own, while other nets are kept as a list of
 * slugs and depend on the sessions in the directory. Both read the same chosen minute.
 */
import { Text, View } from 'react-native';
import { notificationAccess } from '../../../engine/notifications/access';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { clockTime, weekdayDayMonth } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackEvent } from '../../../foundation/reports/analytics';
import { APRS_THURSDAY_GROUP } from '../../../messaging/groups/thursday-net';
import { MiniButton, makeStyles, useClock, useNow, useTheme } from '../../../ui';
import { mayNotify } from '../../settings/may-notify';
import { onOrOff } from '../../settings/save-setting';
import { roomGroup } from '../check-ins/check-in';
import type { DirectoryNet } from '../nets-directory';
import { ReminderTime } from './reminder-time';
import { comingSessions, nextNetReminder, remindsAtChosenTime, sessionReminderAt } from './reminder-times';

const REDRAW_MS = 60_000;

/** Reminds of one net. #APRSThursday has the same switch here and in the settings. */
export function NetReminder({ net }: { readonly net: DirectoryNet }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { hour12 } = useClock();
  const now = useNow(true, REDRAW_MS);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const minute = useEngineValue(({ config }) => config.netReminderMinute);
  // Recognised by the group that one of its doors leads to, not by its slug, so the shared setting
  // applies under whatever slug the net is listed.
  const isWeekly = net.doors.some((door) => roomGroup(door) === APRS_THURSDAY_GROUP);
  const isOn = useEngineValue(({ config }) =>
    isWeekly ? config.netReminder : config.netReminderSlugs.includes(net.slug),
  );
  // A session whose reminder moment has passed is skipped, even if it has yet to start.
  const session = comingSessions(net).find((one) => sessionReminderAt(one, minute) > now);
  // The weekly net needs no listed session, as its time is calculated. The hooks stand above this
  // return so that they run on every render.
  if (!notificationAccess.remindersAvailable() || (!isWeekly && !session)) return null;

  const at = isWeekly ? nextNetReminder(minute, now) : session ? sessionReminderAt(session, minute) : null;
  const isAtChosenTime = isWeekly || (session !== undefined && remindsAtChosenTime(session));
  // The time is written out only where it differs from the chosen one, which the button beside the
  // text already shows.
  const day = at === null ? '' : weekdayDayMonth(at) + (isAtChosenTime ? '' : `, ${clockTime(at, hour12)}`);

  // Permission is asked for only when switching on, and a refusal leaves the config untouched.
  async function change() {
    const on = !isOn;
    if (on && !(await mayNotify())) return;
    trackEvent('net', 'reminder', onOrOff(on));
    // Works on the config as it is at the update, not as it was drawn. The slug is taken out
    // before it is added, so it can't be listed twice: for "b", the list a, b stays a, b when
    // switched on and becomes a when switched off.
    await updateConfig(({ netReminderSlugs }) => {
      if (isWeekly) return { netReminder: on };
      const others = netReminderSlugs.filter((slug) => slug !== net.slug);
      return { netReminderSlugs: on ? [...others, net.slug] : others };
    });
  }

  return (
    <View>
      <View style={styles.row}>
        <Text style={[type.secondary, styles.line]}>
          {isOn && at !== null ? t('net.remind.next', { day }) : t('net.remind.none')}
        </Text>
        {isOn && isAtChosenTime && (
          <ReminderTime title={t('net.remind.pick')} onPicked={() => trackEvent('net', 'reminder_time')} />
        )}
        <MiniButton
          label={t(isOn ? 'net.remind.off' : 'net.remind.on')}
          onPress={() => detached('net.reminder', change())}
        />
      </View>
      {isOn && notificationAccess.remindersNeedOpenTab() && <Text style={type.caption}>{t('net.remind.tabOnly')}</Text>}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10 },
  line: { flexGrow: 1, flexShrink: 1 },
}));

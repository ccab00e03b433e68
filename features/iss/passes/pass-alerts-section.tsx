/*
 * Edits the settings for pass alerts: the switch, the least peak, the lead times and the daily
 * window. The controls take their values from the engine's config and write through
 * useSaveIssSetting, with no draft in between, so a change shows once the config holds it. The
 * only state kept here belongs to the time picker, which both ends of the window share.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { notificationAccess } from '../../../engine/notifications/access';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  ChoiceRow,
  GroupBody,
  makeStyles,
  SectionHeading,
  SettingsGroup,
  TimeBox,
  TimePickerSheet,
  ToggleRow,
  Touchable,
  useClock,
  useShared,
  useTheme,
} from '../../../ui';
import { mayNotify } from '../../settings/may-notify';
import { onOrOff } from '../../settings/save-setting';
import { useSaveIssSetting } from '../use-iss-settings';
import { ISS_ALERT_ELEVATIONS, ISS_ALERT_LEADS, toggleAlertLead } from './pass-alerts';

/** Which passes the operator is told of, and when. */
export function PassAlerts() {
  const t = useT();
  const save = useSaveIssSetting();
  const isOn = useEngineValue(({ config }) => config.issPassAlerts);
  const minElevation = useEngineValue(({ config }) => config.issPassAlertMinElevation);
  const isAvailable = notificationAccess.remindersAvailable();

  async function switchAlerts(on: boolean) {
    // Switching off never asks. A refusal returns before the save, so the config, and with it the
    // value of the toggle, stays as it was.
    if (on && !(await mayNotify())) return;
    save('issPassAlerts', on, 'pass_alerts', onOrOff(on));
  }

  // Where reminders aren't available the switch shows off and is disabled, but the stored setting
  // isn't touched. The choice of elevation works with strings: 20 goes in as '20', and Number
  // turns it back before it is saved.
  return (
    <>
      <SectionHeading label={t('iss.passAlerts.heading')} />
      <SettingsGroup>
        <ToggleRow
          title={t('iss.passAlerts')}
          detail={t(alertsDetail(isAvailable))}
          value={isOn && isAvailable}
          disabled={!isAvailable}
          onChange={(on) => detached('iss.passAlerts', switchAlerts(on))}
        />
        <ChoiceRow
          title={t('iss.passAlerts.minElevation')}
          detail={t('iss.passAlerts.minElevation.detail')}
          value={String(minElevation)}
          options={ISS_ALERT_ELEVATIONS.map((degrees) => ({ value: String(degrees), label: `${degrees}°` }))}
          onChange={(degrees) => save('issPassAlertMinElevation', Number(degrees), 'pass_alert_elevation', degrees)}
        />
        <Leads />
        <Window />
      </SettingsGroup>
    </>
  );
}

/**
 * Availability decides first, so the text on the open tab can't appear beside a switch that is
 * disabled.
 */
function alertsDetail(isAvailable: boolean) {
  if (!isAvailable) return 'iss.passAlerts.web';
  return notificationAccess.remindersNeedOpenTab() ? 'iss.passAlerts.detailWeb' : 'iss.passAlerts.detail';
}

/**
 * Several leads can hold at once, which is why the segments are checkboxes and not a choice of
 * one.
 */
function Leads() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const save = useSaveIssSetting();
  const leads = useEngineValue(({ config }) => config.issPassAlertLeads);

  function toggle(lead: number) {
    const next = toggleAlertLead(leads, lead);
    // The length tells whether the press changed anything. From [5], a press on 5 gives [5] again,
    // because the last lead stays, and nothing is saved; a press on 10 gives [10, 5], which is.
    if (next.length !== leads.length) save('issPassAlertLeads', next, 'pass_alert_lead', String(lead));
  }

  return (
    <GroupBody>
      <Text style={type.bodyStrong}>{t('iss.passAlerts.lead')}</Text>
      <View role="group" aria-label={t('iss.passAlerts.lead')} style={shared.segmented}>
        {ISS_ALERT_LEADS.map((lead) => {
          const isChosen = leads.includes(lead);
          return (
            <Touchable
              key={lead}
              role="checkbox"
              aria-checked={isChosen}
              onPress={() => toggle(lead)}
              style={[shared.segment, { flexGrow: 1 }, isChosen && shared.segmentActive]}
            >
              <Text style={[shared.segmentText, isChosen && shared.segmentTextActive]}>{lead}</Text>
            </Touchable>
          );
        })}
      </View>
      <Text style={type.caption}>{t('iss.passAlerts.lead.detail')}</Text>
    </GroupBody>
  );
}

/**
 * Ties each end of the window to its setting and its label, so the boxes and the sheet need only
 * the name of an end. The const assertion keeps the keys as literal types instead of plain
 * strings.
 */
const ENDS = {
  from: { key: 'issPassAlertFrom', label: 'iss.passAlerts.from' },
  until: { key: 'issPassAlertUntil', label: 'iss.passAlerts.until' },
} as const;

/** The hours of the day in which passes count. */
function Window() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { hour12 } = useClock();
  const save = useSaveIssSetting();
  // Minutes of the day, which withinWindow reads with the start included and the end left out.
  // From 1320 until 360 runs from 22:00 to 6:00 across midnight, and equal ends mean the whole
  // day.
  const minutes = useEngineValue(({ config }) => ({ from: config.issPassAlertFrom, until: config.issPassAlertUntil }));
  // Whether the sheet is open is kept apart from the end it edits, so closing it leaves that end
  // alone.
  const [picking, setPicking] = useState(false);
  // The sheet keeps its title while it closes.
  const [end, setEnd] = useState<keyof typeof ENDS>('from');
  return (
    <GroupBody>
      <Text style={type.bodyStrong}>{t('iss.passAlerts.window')}</Text>
      <View style={styles.window}>
        {(['from', 'until'] as const).map((name) => (
          <View key={name} role="group" aria-label={t(ENDS[name].label)} style={styles.end}>
            <Text style={type.secondary}>{t(ENDS[name].label)}</Text>
            <TimeBox
              label={t('iss.picker.title')}
              minute={minutes[name]}
              onPress={() => {
                // React applies both updates in one render, so the sheet opens with the title and
                // the time of the box that was pressed, and a picked time is saved under that
                // end's key.
                setEnd(name);
                setPicking(true);
              }}
            />
          </View>
        ))}
      </View>
      <Text style={type.caption}>{t('iss.passAlerts.window.detail')}</Text>
      <TimePickerSheet
        visible={picking}
        title={t(ENDS[end].label)}
        value={minutes[end]}
        hour12={hour12}
        onClose={() => setPicking(false)}
        onPick={(minute) => save(ENDS[end].key, minute, 'pass_alert_window')}
      />
    </GroupBody>
  );
}

/**
 * The two ends wrap, so on a narrow screen the second box moves below the first.
 */
const useStyles = makeStyles(() => ({
  window: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 18, rowGap: 8 },
  end: { flexDirection: 'row', alignItems: 'center', gap: 8 },
}));

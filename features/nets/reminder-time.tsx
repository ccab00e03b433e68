/*
 * Shows the reminder time from the station's config on a button and opens a picker to change it.
 * The choice goes into the config and comes back from there to the label, so the only state kept
 * here is whether the picker is open.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { formatMinute } from '../../foundation/clock-text';
import { detached } from '../../foundation/detached';
import { fonts, IconClock, makeStyles, radius, TimePickerSheet, Touchable, useClock } from '../../ui';

/**
 * onPicked gets no time: it tells that one was chosen, and the saving is done here.
 */
interface ReminderTimeProps {
  readonly title: string;
  readonly onPicked: () => void;
}

/** The time of day at which long nets remind, which is one for all of them. */
export function ReminderTime({ title, onPicked }: ReminderTimeProps) {
  const styles = useStyles();
  const { hour12 } = useClock();
  const minute = useEngineValue(({ config }) => config.netReminderMinute);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const [picking, setPicking] = useState(false);

  // The caller is told before the saving starts, so its call doesn't mean that the new time was
  // stored. The saving itself is not awaited.
  function pick(netReminderMinute: number) {
    onPicked();
    detached('settings.netReminderMinute', updateConfig({ netReminderMinute }));
  }

  return (
    <>
      <Touchable role="button" aria-label={title} hitSlop={6} onPress={() => setPicking(true)} style={styles.box}>
        <IconClock size={16} />
        <Text style={styles.time}>{formatMinute(minute, hour12)}</Text>
      </Touchable>
      <TimePickerSheet
        visible={picking}
        title={title}
        value={minute}
        hour12={hour12}
        onClose={() => setPicking(false)}
        onPick={pick}
      />
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    minHeight: 32,
    paddingHorizontal: 10,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  time: { fontFamily: fonts.monoSemi, fontSize: 13, color: colors.text },
}));

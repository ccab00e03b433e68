/*
 * Shows the minute stored in the engine's config in a box that opens a time picker, and saves what
 * is picked there. The minute isn't held here, so a new time shows once the config has changed;
 * only the picker's being open is local state.
 */
import { useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { TimeBox, TimePickerSheet, useClock } from '../../../ui';

interface ReminderTimeProps {
  readonly title: string;
  readonly onPicked: () => void;
}

/** The time of day at which long nets remind, which is one for all of them. */
export function ReminderTime({ title, onPicked }: ReminderTimeProps) {
  const { hour12 } = useClock();
  const minute = useEngineValue(({ config }) => config.netReminderMinute);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const [picking, setPicking] = useState(false);

  function pick(netReminderMinute: number) {
    // The caller hears of the pick at once, without waiting for the save to come through.
    onPicked();
    detached('settings.netReminderMinute', updateConfig({ netReminderMinute }));
  }

  return (
    <>
      <TimeBox label={title} minute={minute} onPress={() => setPicking(true)} />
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

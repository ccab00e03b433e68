import { useEffect, useState } from 'react';
import type { ModemReadings } from '../../../engine/links/sound-modem';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';

/** What the running modem reports, read anew after each interval. Null before the first answer and while not active. */
export function useModemReadings(intervalMs: number, active = true): ModemReadings | null {
  const { soundModem } = useStation();
  const [readings, setReadings] = useState<ModemReadings | null>(null);
  useEffect(() => {
    if (!active) return;
    const read = () => detached('radio.modemReadings', soundModem.readings().then(setReadings));
    read();
    const timer = setInterval(read, intervalMs);
    return () => clearInterval(timer);
  }, [soundModem, intervalMs, active]);
  return active ? readings : null;
}

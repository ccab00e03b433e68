/*
 * Shows two readings of a link: the battery of a TNC and the signal of the audio modem. The
 * battery line works from the row it is given, while the meter fetches its own readings at an
 * interval.
 */
import { Text } from 'react-native';
import type { LinkStatusRow } from '../../engine/app-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { BATTERY_STALE_MS, batteryPercent, lowBatteryNow, onExternalPower } from '../../links/radios/tnc-battery';
import { describeCorruption, signalMeterFraction } from '../../links/sound/audio-channel';
import { Meter, useTheme } from '../../ui';
import { useModemReadings } from './sound/use-modem-readings';

const METER_EVERY_MS = 500;

/** What the TNC last said of its battery. */
export function TncBatteryLine({ link }: { readonly link: LinkStatusRow }) {
  const { type, stateColors } = useTheme();
  const t = useT();
  const { batteryMv, batteryAt, kind } = link;
  // An old voltage says little about the battery now, so the line vanishes once the reading is
  // older than the limit. Past this check both values are numbers; 3600 mV is shown as 3.60 volts.
  if (batteryMv === null || batteryAt === null || timeOfDay() - batteryAt > BATTERY_STALE_MS) return null;
  const isLow = lowBatteryNow(batteryMv, batteryAt);
  return (
    <Text style={[type.caption, isLow && { color: stateColors.failed }]}>
      {t(onExternalPower(kind) ? 'radio.tncBattery.onUsb' : 'radio.tncBattery', {
        percent: batteryPercent(batteryMv),
        volts: (batteryMv / 1000).toFixed(2),
      })}
    </Text>
  );
}

/** How loud the audio modem hears the radio, and how many packets suffered. */
export function AudioLevelMeter() {
  const { type } = useTheme();
  const readings = useModemReadings(METER_EVERY_MS);
  // Readings can be missing: then there is no text, and the meter is drawn for a signal level of
  // 0.
  const suffered =
    readings && describeCorruption(readings.fcsErrors, readings.framesRepaired, readings.framesFx25Corrected);
  return (
    <>
      <Meter percent={signalMeterFraction(readings?.signalLevel ?? 0) * 100} />
      {suffered && <Text style={type.caption}>{suffered}</Text>}
    </>
  );
}

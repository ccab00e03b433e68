import type { Href } from 'expo-router';
import { useT } from '../../../foundation/locale/i18n-provider';
import { NavRow, pushRow, useUnits } from '../../../ui';
import { gpsRowStatus } from './gps-wording';
import { useGpsReceiver } from './use-gps-receiver';

interface GpsReceiverRowProps {
  readonly selected?: boolean;
  readonly openRow?: (href: Href) => void;
}

/** Leads to the GPS receiver and tells how it fares. Nothing where there can't be one. */
export function GpsReceiverRow({ selected = false, openRow = pushRow }: GpsReceiverRowProps) {
  const t = useT();
  const units = useUnits();
  const receiver = useGpsReceiver();
  if (!receiver) return null;
  return (
    <NavRow
      title={t('gps.title')}
      status={gpsRowStatus(receiver.status, t, units)}
      statusLines={3}
      selected={selected}
      onPress={() => openRow('/radio/gps')}
    />
  );
}

import { useMemo } from 'react';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useUnits } from '../../../ui';
import type { OtaFillValues } from './fill-ins';
import { useOtaFillValues } from './use-fill-values';

const SAMPLE_KM = 155;

/** For texts that are written before there is anybody to send them to. What is known of the user is real. */
export function useOtaSampleValues(): OtaFillValues {
  const t = useT();
  const units = useUnits();
  const own = useOtaFillValues(null);
  return useMemo(
    () => ({
      ...own,
      name: t('otaSaved.sample.name'),
      timeofday: t('ota.fill.afternoon'),
      distance: units.distance(SAMPLE_KM, { whole: true }),
      country: t('otaSaved.sample.country'),
    }),
    [own, units, t],
  );
}

/*
 * Looks up the translated words that the card builders take as labels, and keeps the same object
 * between renders until the translation function changes.
 */
import { useMemo } from 'react';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { OtaCardLabels } from './share-cards';

/** The words on a card about an op. */
export function useShareLabels(): OtaCardLabels {
  const t = useT();
  return useMemo(
    () => ({
      onAir: t('ota.share.onAir'),
      complete: t('ota.share.complete'),
      qsos: t('ota.end.qsos'),
      points: t('ota.end.points'),
      unanswered: t('ota.end.unanswered'),
      chasers: t('ota.share.chasers'),
    }),
    [t],
  );
}

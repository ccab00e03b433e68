import { looksLikeCallsign } from '../../core';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { confirmDialog } from '../../ui';

/** Whether a callsign may be used. One that can go on the air but doesn't look like an amateur's has to be confirmed. */
export async function confirmCallsignUse(typed: string, t: Translate): Promise<boolean> {
  const callsign = typed.trim().toUpperCase();
  if (looksLikeCallsign(callsign)) return true;
  return confirmDialog({
    title: t('onboarding.identity.notCallsign.title', { callsign }),
    body: t('onboarding.identity.notCallsign.body'),
    confirmText: t('onboarding.identity.notCallsign.use'),
    cancelText: t('onboarding.identity.notCallsign.change'),
  });
}

import type { Translate } from '../../foundation/locale/i18n-provider';
import { confirmDialog } from '../../ui';

/** Asks before a packet is repeated over a whole region. */
export function confirmWidePath(
  hops: number,
  confirm: 'composer.wideConfirm.send' | 'composer.wideConfirm.repeat',
  t: Translate,
): Promise<boolean> {
  return confirmDialog({
    title: t('composer.wideConfirm.title'),
    body: t('composer.wideConfirm.body', { hops }),
    confirmText: t(confirm),
    cancelText: t('common.cancel'),
  });
}

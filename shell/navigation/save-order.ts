import { DEFAULT_NAV_ORDER, type NavOrder } from '../../config/nav-order';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import type { MessageKey } from '../../i18n/catalog';
import { confirmDialog } from '../../ui/overlays/dialogs';
import { mergeVisibleOrder } from './arranging';

/** Keeps the order that the operator gave to the places that show. */
export function useSaveOrder(): (shown: NavOrder) => void {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (shown) =>
    detached(
      'nav.order',
      updateConfig(({ navOrder }) => ({ navOrder: mergeVisibleOrder(navOrder, shown) })),
    );
}

/** Asks, and puts every place back where it began. */
export function useResetOrder(question: MessageKey): () => Promise<void> {
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return async () => {
    const confirmed = await confirmDialog({
      title: t(question),
      body: t('more.reset.confirmBody'),
      cancelText: t('common.cancel'),
      confirmText: t('more.reset.confirm'),
      destructive: true,
    });
    if (!confirmed) return;
    trackEvent('nav', 'reset');
    detached(
      'nav.order',
      updateConfig(() => ({ navOrder: DEFAULT_NAV_ORDER })),
    );
  };
}

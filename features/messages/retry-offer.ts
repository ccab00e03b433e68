import { useEffect, useRef } from 'react';
import type { RetryOffer } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { t } from '../../foundation/language';
import { confirmDialog } from '../../ui';

/** Asks, when a message has failed for good, whether to try again once its station is heard. Mounted once. */
export function RetryOfferPrompt(): null {
  const offer = useEngineValue((engine) => engine.retryOffer);
  const answerRetryOffer = useEngineValue((engine) => engine.answerRetryOffer);
  const latest = useRef({ offer, answerRetryOffer });
  latest.current = { offer, answerRetryOffer };

  useEffect(() => {
    if (!offer) return;
    const answer = async () => {
      const accepted = await askWhetherToWait(offer);
      // Another window may have answered meanwhile.
      if (latest.current.offer?.messageId === offer.messageId) await latest.current.answerRetryOffer(accepted);
    };
    detached('retryOffer.answer', answer());
  }, [offer]);

  return null;
}

function askWhetherToWait({ peer }: RetryOffer): Promise<boolean> {
  return confirmDialog({
    title: t('retryOffer.title', { peer }),
    body: t('retryOffer.body', { peer }),
    confirmText: t('retryOffer.accept'),
    cancelText: t('common.notNow'),
    unasked: true,
  });
}

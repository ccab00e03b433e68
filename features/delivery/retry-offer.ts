import { usePathname } from 'expo-router';
import { useEffect, useRef } from 'react';
import type { RetryOffer } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { t } from '../../foundation/locale/language';
import { confirmDialog } from '../../ui';

/** Asks, when a message has failed for good, whether to try again once its station is heard. Mounted once. */
export function RetryOfferPrompt(): null {
  const offer = useEngineValue((engine) => engine.retryOffer);
  const answerRetryOffer = useEngineValue((engine) => engine.answerRetryOffer);
  const latest = useRef(answerRetryOffer);
  latest.current = answerRetryOffer;
  // Nothing comes between an operator and the button that calls for help, or takes the call back.
  const isEmergency = usePathname() === '/emergency';

  useEffect(() => {
    if (!offer || isEmergency) return;
    // Another window may answer first.
    const gone = new AbortController();
    const answer = async () => {
      const accepted = await askWhetherToWait(offer, gone.signal);
      if (!gone.signal.aborted) await latest.current(accepted);
    };
    detached('retryOffer.answer', answer());
    return () => gone.abort();
  }, [offer, isEmergency]);

  return null;
}

function askWhetherToWait({ peer, text }: RetryOffer, gone: AbortSignal): Promise<boolean> {
  return confirmDialog(
    {
      title: t('retryOffer.title', { peer }),
      body: `${t('retryOffer.message', { text })}\n\n${t('retryOffer.body', { peer })}`,
      confirmText: t('retryOffer.accept'),
      cancelText: t('common.notNow'),
      unasked: true,
    },
    gone,
  );
}

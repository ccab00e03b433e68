/*
 * Drives the retry prompt through an engine whose values the test sets by hand, and follows three
 * offers: one accepted, one withdrawn, one held back.
 */
import { act, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { EngineContext } from '../../engine/use-engine';
import { renderScreen } from '../../test/render-screen';
import { place } from '../../test/screen-router';
import { stillEngine } from '../../test/still-engine';
import { press } from '../../test/use-screen';
import { setAnimations } from '../../ui/motion';
import { RetryOfferPrompt } from './retry-offer';

test('the offer is answered once, by whichever window is first, and waits while somebody may be calling for help', async () => {
  setAnimations(false);
  const answerRetryOffer = vi.fn(async () => {});
  const engine = stillEngine({ answerRetryOffer });
  renderScreen(
    <EngineContext value={engine}>
      <RetryOfferPrompt />
    </EngineContext>,
  );
  const offer = (messageId: string) =>
    engine.show({ retryOffer: { messageId, threadId: 'direct:A', peer: 'Q1ABC', text: 'call me' } });

  await act(async () => offer('first'));
  screen.getByText(/^“call me”/);
  await press('Retry when heard');
  expect(answerRetryOffer.mock.calls).toEqual([[true]]);

  await act(async () => offer('second'));
  // Withdrawing the offer runs the effect's cleanup, which aborts the signal. The dialog goes, and
  // no answer is sent for it, so the count stays at one.
  await act(async () => engine.show({ retryOffer: null }));
  expect(screen.queryByRole('button', { name: 'Not now' })).toBeNull();
  expect(answerRetryOffer).toHaveBeenCalledOnce();

  place.path = '/emergency';
  await act(async () => offer('third'));
  expect(screen.queryByRole('button', { name: 'Not now' })).toBeNull();
  place.path = '/';
  // A new answerRetryOffer makes the prompt render again and read the changed path. The third
  // offer, still standing, is asked about only now.
  await act(async () => engine.show({ answerRetryOffer: vi.fn(async () => {}) }));
  await press('Not now');
});

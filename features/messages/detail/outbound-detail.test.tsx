/*
 * Renders the whole detail page against a fake engine and a fake clock, to see that the countdown
 * follows a retry made by hand. The message object stays the same throughout, so the new time can
 * only reach the page through the delivery detail.
 */
import { screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { showConfigured } from '../../../test/configured-station';
import { storedMessage } from '../../../test/stored-message';
import { translate } from '../../../test/translate-page';
import { pass, press } from '../../../test/use-screen';
import { MessageDetailPage } from './message-detail-page';

const NOON = Date.UTC(2027, 0, 1, 12);

beforeEach(() => void vi.useFakeTimers({ now: NOON }));
afterEach(() => void vi.useRealTimers());

test('a copy that is sent by hand puts off the next try, though the message itself stays as it was', async () => {
  const message = storedMessage({ direction: 'out', wireId: '01', state: 'transmitted', transmittedAt: NOON });
  // Read anew by each call of deliveryDetail, so the change made in retry() shows at the next
  // poll.
  let nextRetryAt = NOON + 20_000;
  showConfigured(
    <MessageDetailPage id={message.id} />,
    {},
    {
      messageById: async () => message,
      listPackets: async () => [],
      deliveryDetail: async () => ({ attempts: 1, maxAttempts: 6, lastSentAt: NOON, nextRetryAt }),
      async retry() {
        nextRetryAt = NOON + 60_000;
      },
    },
  );
  await pass(2000);
  // Two of the 20 seconds have passed.
  expect(screen.getByText(/next try in/).textContent).toContain('next try in 0:18');
  // As the browser does for whoever reads another language.
  translate(document.body);
  await press('Retransmit');
  await pass(2000);
  // The retry at 2 s sets the next try to 60 s after noon; at 4 s, 56 remain.
  expect(screen.getByText(/next try in/).textContent).toContain('next try in 0:56');
});

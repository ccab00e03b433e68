/*
 * Takes one received mail through the e-mail store under changing ids and words, then two sent
 * ones through their states, reading the results back from a newly opened test store.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../../core';
import { openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import type { EmailRow } from './email-store';

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

test('an e-mail is known by its id and by its words', async () => {
  const own = parseCallsign('Q0OWN')!;
  const mail: EmailRow = {
    id: 'em:1',
    address: ' Joe-2024@Example.com ',
    text: 'Hello\nJoe',
    preview: 'Hello',
    at: 5,
    own,
  };
  expect(await store.email.recordEmailInbound(mail)).toMatchObject({
    isNew: true,
    message: { peer: 'joe-2024@example.com' },
  });
  expect(await store.email.recordEmailInbound({ ...mail, text: 'Hello' })).toMatchObject({
    isNew: false,
    message: { text: 'Hello' },
  });
  // The id is new, but the step before has cut the stored text to "Hello", so the lookup by words
  // finds em:1.
  expect(await store.email.recordEmailInbound({ ...mail, id: 'em:2', text: 'Hello' })).toMatchObject({
    isNew: false,
    message: { id: 'em:1' },
  });
  // Both repeats returned before the thread was told of them, which leaves one unread.
  expect(await store.threads.listThreads()).toMatchObject([
    { id: 'email:joe-2024@example.com', lastMessageText: 'Hello', unreadCount: 1 },
  ]);

  for (const id of ['sent', 'cut off']) await store.email.recordEmailOutbound({ ...mail, id, address: 'q0abc' });
  // The first change fixes transmittedAt at 10, while the later outcome moves resolvedAt from 20
  // to 30.
  await store.email.setEmailOutboundState('sent', 'transmitted', 10);
  await store.email.setEmailOutboundState('sent', 'failed', 20);
  await store.email.setEmailOutboundState('sent', 'acked', 30);
  // "sent" is acked by now, so "cut off", still queued, is the one counted.
  expect(await store.email.failUnfinishedEmail(40)).toBe(1);
  expect(await store.messages.getMessage('sent')).toMatchObject({
    transmittedAt: 10,
    resolvedAt: 30,
    threadId: 'email:Q0ABC',
  });
  expect(await store.messages.getMessage('cut off')).toMatchObject({ state: 'failed', resolvedAt: 40 });
});

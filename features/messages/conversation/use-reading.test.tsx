/*
 * Runs useReading against a still engine whose answers each test supplies, and checks which
 * messages are on screen after the reader moves. The awaited act calls let the pending reads
 * settle before anything is compared.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { EngineContext } from '../../../engine/use-engine';
import type { Message } from '../../../storage';
import { stillEngine } from '../../../test/still-engine';
import { storedMessage } from '../../../test/stored-message';
import { useReading } from './use-reading';

test('whoever has left the message that he was led to isn’t led there again when the window finds its station', async () => {
  const [old, latest] = [1, 2].map((at) => storedMessage({ id: `m${at}`, createdAt: at })) as [Message, Message];
  const messagesWithin = async () => ({ messages: [old], hasOlder: false, hasNewer: true });
  const engine = stillEngine({ messageById: async () => old, messagesWithin });
  // Kept outside the hook's callback: the array is a dependency of the reading effect, and a new
  // one on each render would start read after read.
  const newest = [latest];
  const { result } = renderHook(() => useReading('direct:Q1ABC', newest, old.id), {
    wrapper: ({ children }) => <EngineContext value={engine}>{children}</EngineContext>,
  });
  await act(async () => {});
  expect(result.current.messages).toEqual([old]);
  await act(async () => result.current.follow(true));
  expect(result.current.messages).toEqual([latest]);
  // A new messageById function makes the lookup effect run again; it has to stop at the id already
  // found.
  await act(async () => engine.show({ messageById: async () => old }));
  expect(result.current.messages).toEqual([latest]);
});

test('what comes in while somebody has scrolled up is not drawn without end', async () => {
  const all = Array.from({ length: 900 }, (_, at) => storedMessage({ id: `m${at}`, createdAt: at }));
  const engine = stillEngine({
    messagesWithin: async (_, { from, to }) => ({
      messages: all.slice(from, to === null ? undefined : to + 1),
      hasOlder: true,
      hasNewer: to !== null,
    }),
  });
  const newest = all.slice(100, 300);
  const { result } = renderHook(() => useReading('direct:Q1ABC', newest, null), {
    wrapper: ({ children }) => <EngineContext value={engine}>{children}</EngineContext>,
  });
  // The open stretch from 100 brings 800 messages, over the limit of 500, so it is closed at 599.
  await act(async () => result.current.follow(false));
  expect(result.current.messages).toEqual(all.slice(100, 600));
  await act(async () => result.current.readNewer());
  // Of the 500 shown the last 400 are kept, so the start moves from 100 to 200.
  expect(result.current.messages?.[0]).toBe(all[200]);
});

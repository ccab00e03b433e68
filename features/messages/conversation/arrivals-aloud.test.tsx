/*
 * Feeds growing thread lists into a still engine and checks what the spied `announce` was given.
 */
import { act } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { EngineContext } from '../../../engine/use-engine';
import { screenReader } from '../../../native/screen-reader';
import type { Published } from '../../../seam/service';
import type { Thread } from '../../../storage';
import { renderScreen } from '../../../test/render-screen';
import { stillEngine } from '../../../test/still-engine';
import { ArrivalsAloud } from './arrivals-aloud';

/**
 * The ids depend on the index alone, so a longer list contains the threads of a shorter one.
 */
const threadsOf = (count: number) =>
  Array.from({ length: count }, (_, index) => {
    const peer = `Q${index}ABC`;
    return { id: `direct:${peer}`, kind: 'direct', peer, lastMessageText: 'Hello', unreadCount: 1 } as Thread;
  });

test('a message that comes is read out, and the hundreds of a backup are not', async () => {
  const announce = vi.spyOn(screenReader, 'announce');
  // With `changedAt` null the component would take the threads as not loaded and announce nothing,
  // whatever came later.
  const engine = stillEngine({}, { threads: { changedAt: 1 } });
  const threads = engine.threads as Published<ReturnType<typeof engine.threads.get>>;
  const show = (count: number) => act(async () => threads.update((view) => ({ ...view, threads: threadsOf(count) })));
  renderScreen(
    <EngineContext value={engine}>
      <ArrivalsAloud />
    </EngineContext>,
  );
  await show(1);
  expect(announce.mock.calls).toEqual([['Message from Q0ABC: Hello']]);
  // Q0ABC is known with its one unread message, so 99 threads are news, far above the five that
  // are read out at once.
  await show(100);
  expect(announce).toHaveBeenCalledTimes(1);
});

/*
 * Runs the sheet against a stand-alone seen list and an engine whose state the tests set by hand.
 * Together they cover when the sheet comes up, what it records as seen, and what takes it down
 * again.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StationServices } from '../../engine/station';
import { EngineContext } from '../../engine/use-engine';
import { StationContext } from '../../engine/use-station';
import { Published } from '../../seam/service';
import { renderScreen } from '../../test/render-screen';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { stillEngine } from '../../test/still-engine';
import { setAnimations } from '../../ui/motion';
import { WhatsNewSheet } from './whats-new-sheet';

beforeEach(() => {
  setAnimations(false);
  // The sheet waits on a timer before it comes up, so the tests move the clock themselves.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  leaveScreen();
});

function showSheet(onboardingCompleted: boolean) {
  // Null is an install that has never recorded anything, which is where both old and new installs
  // begin here.
  const seen = new Published<readonly string[] | null>(null);
  const markSeen = async (ids: readonly string[]) => seen.set([...(seen.get() ?? []), ...ids]);
  const engine = stillEngine({ ready: false });
  renderScreen(
    <StationContext value={{ whatsNew: { seen, markSeen } } as unknown as StationServices}>
      <EngineContext value={engine}>
        <WhatsNewSheet />
      </EngineContext>
    </StationContext>,
  );
  const show = (ready: boolean, completed: boolean) =>
    act(async () => {
      engine.show({ ready, config: { ...engine.engine.get().config, onboardingCompleted: completed } });
    });
  return {
    seen,
    async start() {
      await show(false, onboardingCompleted);
      // Readiness comes second, as the sheet has nothing pending before it.
      await show(true, onboardingCompleted);
    },
    completeOnboarding: () => show(true, true),
  };
}

/**
 * Well past the 800 ms that the sheet waits.
 */
const passTime = () => act(async () => vi.advanceTimersByTimeAsync(3000));
const sheet = () => screen.queryByRole('dialog', { name: 'What’s new' });

test('an install from before sees the news once, when it is off the introduction', async () => {
  place.path = '/onboarding/showcase';
  const { seen, start } = showSheet(true);
  await start();
  await passTime();
  expect(sheet()).toBeNull();

  // Starting again empties and refills the pending entries, which makes the sheet render and read
  // the new path.
  place.path = '/';
  await start();
  await passTime();
  expect(sheet()).not.toBeNull();
  await act(async () => fireEvent.click(screen.getByRole('link', { name: 'See the full history' })));
  expect(visits).toEqual([{ how: 'push', to: '/whats-new' }]);
  expect(seen.get()).toContain('live-map');
  await passTime();
  expect(sheet()).toBeNull();
});

test('to a new install nothing is news', async () => {
  const { seen, start, completeOnboarding } = showSheet(false);
  await start();
  expect(seen.get()).toContain('live-map');
  // By now the first run has marked all entries, so finishing the introduction leaves none
  // pending.
  await completeOnboarding();
  await passTime();
  expect(sheet()).toBeNull();
});

test('a sheet that another window has closed goes away', async () => {
  const { seen, start } = showSheet(true);
  await start();
  await passTime();
  const { WHATS_NEW } = await import('./entries');
  // Stands in for the other window: only the shared list changes, and nothing in this sheet is
  // pressed.
  await act(async () => seen.set(WHATS_NEW.map(({ id }) => id)));
  expect(sheet()).toBeNull();
});

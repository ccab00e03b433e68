import { expect, test, vi } from 'vitest';
import { platformLocation } from './index.web';

/** Chromium’s own way: the time for a position runs out while its question to the user is still open. */
class Browser extends EventTarget {
  state: PermissionState = 'prompt';
  private readonly waiting: (() => void)[] = [];
  readonly permissions = { query: async () => this };
  readonly geolocation = {
    getCurrentPosition: (_found: unknown, failed: (error: { code: number }) => void, { timeout }: PositionOptions) => {
      if (timeout === 0) failed({ code: 3 });
      else this.waiting.push(() => failed({ code: 1 }));
    },
  };

  answer(state: PermissionState): void {
    this.state = state;
    if (state === 'granted') this.dispatchEvent(new Event('change'));
    else for (const refuse of this.waiting) refuse();
  }
}

test.each([
  ['allows it', 'granted', true],
  ['refuses', 'denied', false],
  ['closes the question', 'prompt', false],
] as const)('whoever asks for the location hears what the user answers: one who %s', async (_, state, granted) => {
  const browser = new Browser();
  vi.stubGlobal('navigator', browser);
  const asked = platformLocation!.requestForegroundPermissions();
  const early = new Promise((tooLong) => setTimeout(tooLong, 50, 'still waits'));
  expect(await Promise.race([asked, early])).toBe('still waits');
  browser.answer(state);
  expect(await asked).toMatchObject({ granted });
});

/*
 * Tests the browser's location against faked browser objects: a permission request must last until
 * the user has answered, and a resting position may be reused only until the page has been hidden.
 * The module keeps its watched fix between calls, so the order of steps in the second test
 * matters.
 */
import { expect, test, vi } from 'vitest';
import { platformLocation } from './index.web';

/** Chromium’s own way: the time for a position runs out while its question to the user is still open. */
class Browser extends EventTarget {
  state: PermissionState = 'prompt';
  private readonly waiting: (() => void)[] = [];
  /**
   * The browser doubles as its own permission status, with the state and the change event.
   */
  readonly permissions = { query: async () => this };
  readonly geolocation = {
    getCurrentPosition: (_found: unknown, failed: (error: { code: number }) => void, { timeout }: PositionOptions) => {
      // A request without any time fails at once with a timeout; others wait for the user.
      if (timeout === 0) failed({ code: 3 });
      else this.waiting.push(() => failed({ code: 1 }));
    },
  };

  /**
   * Granting fires the event but leaves positions pending, so the request has to end by the event.
   * Otherwise no event comes, and only the failing position can end it.
   */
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
  // A request that didn't wait for the user would settle within these 50 ms and win the race.
  const early = new Promise((tooLong) => setTimeout(tooLong, 50, 'still waits'));
  expect(await Promise.race([asked, early])).toBe('still waits');
  browser.answer(state);
  expect(await asked).toMatchObject({ granted });
});

test('whoever comes back to a hidden page is where they are now, and at rest where they were', async () => {
  const page = Object.assign(new EventTarget(), { hidden: false });
  let latitude = 50;
  let tell = (_found: unknown) => {};
  const here = () => ({ coords: { latitude, speed: null, heading: null }, timestamp: Date.now() });
  const geolocation = {
    watchPosition: (found: typeof tell) => found(here()),
    // While a watch is open and the page in sight, it answers when the position has changed.
    getCurrentPosition: (found: typeof tell) => {
      tell = found;
    },
  };
  vi.stubGlobal('document', page);
  vi.stubGlobal('navigator', { geolocation });
  const turn = (hidden: boolean) => {
    page.hidden = hidden;
    page.dispatchEvent(new Event('visibilitychange'));
  };
  await platformLocation!.watchPosition({}, () => {});
  // A speed of null counts as rest, so the watch's fix answers. Asking the browser would hang
  // here, as nobody calls `tell`.
  expect((await platformLocation!.getCurrentPosition({})).coords.latitude).toBe(50);

  // Coming back doesn't clear the mark this leaves; only a new fix from the watch does.
  turn(true);
  latitude = 51;
  turn(false);
  const asked = platformLocation!.getCurrentPosition({});
  // The call above has asked the browser before returning its promise, so `tell` is already its
  // callback.
  tell(here());
  expect((await asked).coords.latitude).toBe(51);
});

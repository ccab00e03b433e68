/*
 * Takes and lets go of the screen against a fake lock that notes its steps, and checks their
 * order.
 */
import { expect, test, vi } from 'vitest';
import { holdScreenOn } from './hold-screen-on';

const steps = vi.hoisted(() => [] as string[]);
vi.mock('../native/keep-awake', () => ({
  keepAwake: {
    async activate(tag: string) {
      // The wait lets a release be asked for while the lock is still being taken.
      await new Promise((resolve) => setTimeout(resolve, 20));
      if (tag === 'refused') throw new Error('low battery');
      steps.push(`${tag} on`);
    },
    deactivate: async (tag: string) => void steps.push(`${tag} off`),
  },
}));

test('the screen is let go after it was taken, however quickly that is asked for, and only if it was', async () => {
  holdScreenOn('sstv')();
  holdScreenOn('refused')();
  const release = holdScreenOn('sstv');
  await vi.waitFor(() => expect(steps.at(-1)).toBe('sstv on'));
  release();
  // Each begins by letting go of what an earlier run may have left.
  const expected = ['sstv off', 'sstv on', 'sstv off', 'sstv off', 'sstv on', 'sstv off'];
  await vi.waitFor(() => expect(steps.filter((step) => step.startsWith('sstv'))).toEqual(expected));
  // The single "off" is the clearing before the attempt; a hold that failed has nothing to
  // release.
  expect(steps.filter((step) => step.startsWith('refused'))).toEqual(['refused off']);
});

/*
 * Presses the beacon button over a still engine with fake timers and reads the note that follows.
 * In one test another device holds the lease, and the note is followed from the request through
 * the answer until it goes. In the other this device sends, and the note depends on the beacon
 * profiles in its config.
 */
import { act, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../../config/app-config';
import type { AppEngine } from '../../../engine/app-engine';
import type { LeaseStatus } from '../../../engine/features/cloud';
import { EngineContext } from '../../../engine/use-engine';
import { renderScreen } from '../../../test/render-screen';
import { stillEngine } from '../../../test/still-engine';
import { pass, press } from '../../../test/use-screen';
import { defaultBeaconProfile } from '../../beacon/beacon-profile';
import { BeaconFloat } from './beacon-float';
import type { MovableFloat, MovableFloatArea } from './movable-float';

// Only a real page lays it out.
vi.mock('./movable-float', () => ({
  MovableFloatArea: ({ children }: ComponentProps<typeof MovableFloatArea>) => children,
  MovableFloat: ({ button, children }: ComponentProps<typeof MovableFloat>) => (
    <>
      {button(false)}
      {children}
    </>
  ),
}));

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 0, 1) }));
afterEach(() => void vi.useRealTimers());

const CONFIG = { ...DEFAULT_CONFIG, callsign: 'Q0OWN-9' };
const BEACON = { ...defaultBeaconProfile(CONFIG), enabled: true };

function show(shown: Partial<AppEngine>) {
  const engine = stillEngine({ config: CONFIG, ...shown });
  renderScreen(
    <EngineContext value={engine}>
      <BeaconFloat onCorner={() => {}} />
    </EngineContext>,
  );
  return engine;
}

/**
 * The note is itself the button named 'Close', so that button's text is the note's. Undefined
 * means that no note is shown.
 */
const note = () => screen.queryByRole('button', { name: 'Close' })?.textContent;

test('the device on the air is asked to beacon, and its answer shows for a while', async () => {
  // Used twice: first with a report that holds no beacon, then with one that does, which is how
  // the answer arrives.
  const heldBy = (report: object | null): Partial<AppEngine> => {
    const lease = { kind: 'elsewhere', holderName: 'Shack', holderHasRf: true, seenAt: null, report };
    return { leaseHolder: 'Shack', lease: lease as unknown as LeaseStatus };
  };
  const refreshLease = vi.fn(async () => {});
  const requestHolderBeacon = async () => 'asked' as const;
  const engine = show({ ...heldBy({ beacon: null, asked: null }), requestHolderBeacon, refreshLease });
  await press('Ask Shack to beacon');
  // Longer than either display time, so a note that is still there proves that its timer doesn't
  // run while the answer is awaited.
  await pass(11_000);
  expect(note()).toBe('Asked Shack to beacon. Waiting for its answer.');
  // The lease is fetched again while waiting. The same count at the end of the test shows that
  // this stops with the answer.
  expect(refreshLease).toHaveBeenCalledTimes(2);

  const beacon = { at: Date.now(), rf: true, internet: false, repeated: true };
  await act(async () => engine.show(heldBy({ beacon, asked: null })));
  expect(note()).toMatch(/^Shack sent your position on RF at .* A digipeater repeated it\.$/);
  // The answer gets the full 8000 ms from its arrival: it is there after 7999 and gone one later.
  await pass(7999);
  expect(note()).toBeDefined();
  await pass(1);
  expect(note()).toBeUndefined();
  expect(refreshLease).toHaveBeenCalledTimes(2);
});

test.each([
  ['the position', [BEACON], 'Position report sent as Q0OWN-9.'],
  ['no position', [{ ...BEACON, kind: 'object' as const }], /^No /],
])('without such a device this one beacons, and says when that told %s', async (_what, beacons, said) => {
  // Sending succeeds in both rows, so the different notes come from the check of the profiles
  // alone.
  const beaconNow = vi.fn(async () => null);
  show({ config: { ...CONFIG, beacons }, beaconNow });
  await press('Beacon now');
  expect(beaconNow).toHaveBeenCalledOnce();
  expect(note()).toMatch(said);
});

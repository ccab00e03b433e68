/*
 * Renders the card against a still engine whose lease is held by another device that was last seen
 * an hour ago. It checks the status lines first, then presses both buttons and follows the request
 * for a beacon through to the fallback on this device.
 */
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { LeaseStatus } from '../../../engine/features/cloud';
import { EngineContext } from '../../../engine/use-engine';
import { renderScreen } from '../../../test/render-screen';
import { stillEngine } from '../../../test/still-engine';
import { press } from '../../../test/use-screen';
import { RemoteStationCard } from './remote-station-card';

test('the other device says how it is doing, and this one beacons when that has given the station up', async () => {
  // Both links get the same counters, so their lines differ only in name and in connected or not.
  const link = (name: string, rf: boolean, up: boolean) => ({ name, rf, up, rx: 4, tx: 2 });
  const lease: LeaseStatus = {
    kind: 'elsewhere',
    station: 'Q0OWN',
    holderName: 'Shack',
    confirmedAt: Date.now(),
    seenAt: Date.now() - 3_600_000,
    holderHasRf: true,
    report: {
      at: 1,
      background: true,
      takesRequests: false,
      links: [link('Mobile', true, true), link('APRS-IS', false, false)],
      beacon: { at: Date.now() - 7_200_000, rf: true, internet: true, repeated: true },
      asked: null,
      held: [],
    },
  };
  // `beaconNow` answers with text when it could not beacon and with null when it did, so this
  // string has to turn up on the card as a problem.
  const beaconNow = vi.fn(async () => 'No beacon is enabled.');
  const takeOverStation = vi.fn(async () => true);
  // With 'nobody' the request doesn't end at the other device: `send` goes on to call `beaconNow`
  // here, which is the only source of the message expected below.
  const requestHolderBeacon = async () => 'nobody' as const;
  const engine = stillEngine({ lease, leaseHolder: 'Shack', beaconNow, takeOverStation, requestHolderBeacon });
  renderScreen(
    <EngineContext value={engine}>
      <RemoteStationCard />
    </EngineContext>,
  );
  // The hour since `seenAt` counts as quiet, and that wins over the connected RF link in the
  // report.
  screen.getByText('NOT HEARD FROM');
  screen.getByText('Mobile · connected · 4 received · 2 sent');
  screen.getByText('APRS-IS · not connected · 4 received · 2 sent');
  screen.getByText(/^Not heard from for 1h/);
  screen.getByText(/^Last position on RF and APRS-IS 2h.* ago\. A digipeater repeated it\.$/);
  screen.getByText(/^Shack does not receive messages from your other devices/);
  await press('Ask Shack to beacon');
  screen.getByText('No beacon is enabled.');
  await press('TAKE OVER');
  expect(takeOverStation).toHaveBeenCalledOnce();
});

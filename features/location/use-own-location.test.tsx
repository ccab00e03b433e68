import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import type { StationServices } from '../../engine/station';
import { EngineContext } from '../../engine/use-engine';
import { StationContext } from '../../engine/use-station';
import type { StationLink } from '../../seam/attach';
import { Published } from '../../seam/service';
import { ConnectionLost } from '../../seam/socket-end';
import { stillDevices } from '../../test/still-devices';
import { stillEngine } from '../../test/still-engine';
import type { LocationService } from './location-service';
import { useFollowedPlace, useOwnLocation } from './use-own-location';

const LOST: StationLink = { kind: 'lost', since: 0 };

/**
 * Members given in location replace the still ones singly, so a test names only what it needs. The
 * link stands after the spread of the engine, or the engine's own would win.
 */
function stationThat(location: Partial<LocationService>, link: Published<StationLink>) {
  const services = { ...stillDevices, location: { ...stillDevices.location, ...location } };
  return ({ children }: { readonly children: ReactNode }) => (
    <StationContext value={services as unknown as StationServices}>
      <EngineContext value={{ ...stillEngine(), link }}>{children}</EngineContext>
    </StationContext>
  );
}

test('a map goes on following the station that its window had lost', async () => {
  const link = new Published<StationLink>({ kind: 'attached' });
  // Resolves to a function because the hook calls that to stop following when the link goes or the
  // map unmounts.
  const follow = vi.fn(async () => async () => {});
  renderHook(() => useFollowedPlace(true), { wrapper: stationThat({ follow }, link) });
  await act(async () => link.set(LOST));
  // The loss runs the effect again, but it returns before following, so the count stays at one.
  expect(follow).toHaveBeenCalledOnce();
  await act(async () => link.set({ kind: 'attached' }));
  expect(follow).toHaveBeenCalledTimes(2);
});

test('a map that was opened while the station was away shows where it is once it is back', async () => {
  const link = new Published<StationLink>(LOST);
  // Fails while the link is lost, as a call to an absent station would. The hook swallows such a
  // failure, so permission comes only if it asks after the return.
  const askForPermission = async () => {
    if (link.get().kind === 'lost') throw new ConnectionLost();
    return { status: 'granted', granted: true, canAskAgain: true, expires: 'never' } as const;
  };
  const source = new Published(null);
  // Once permission is granted the hook follows, and warms up if nothing was measured, so both
  // have to resolve.
  const location = { source, askForPermission, warm: async () => {}, follow: async () => async () => {} };
  const { result } = renderHook(() => useOwnLocation(true), { wrapper: stationThat(location, link) });
  await act(async () => link.set({ kind: 'attached' }));
  expect(result.current.allowed).toBe(true);
});

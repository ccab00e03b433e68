import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import type { StationServices } from '../../engine/station';
import { EngineContext } from '../../engine/use-engine';
import { StationContext } from '../../engine/use-station';
import type { StationLink } from '../../seam/attach';
import { Published } from '../../seam/service';
import { stillDevices } from '../../test/still-devices';
import { stillEngine } from '../../test/still-engine';
import { useFollowedPlace } from './use-own-location';

test('a map goes on following the station that its window had lost', async () => {
  const link = new Published<StationLink>({ kind: 'attached' });
  const follow = vi.fn(async () => async () => {});
  const services = { ...stillDevices, location: { ...stillDevices.location, follow } } as unknown as StationServices;
  const wrapper = ({ children }: { readonly children: ReactNode }) => (
    <StationContext value={services}>
      <EngineContext value={{ ...stillEngine(), link }}>{children}</EngineContext>
    </StationContext>
  );
  renderHook(() => useFollowedPlace(true), { wrapper });
  await act(async () => link.set({ kind: 'lost', since: 0 }));
  expect(follow).toHaveBeenCalledOnce();
  await act(async () => link.set({ kind: 'attached' }));
  expect(follow).toHaveBeenCalledTimes(2);
});

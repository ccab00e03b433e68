import { act, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { type EngineOwner, engineTurnHolder, takeEngineTurn, useEngineTurn } from './engine-turn';

/** The phone's service, as far as it runs a station without a window. */
class FakeHost {
  running = false;
  stops = 0;
  readonly isRunning = () => this.running;
  readonly stop = async () => {
    this.stops++;
    this.running = false;
  };
}

function Station({ owner, host }: { readonly owner: EngineOwner; readonly host: FakeHost }) {
  return useEngineTurn(owner, host.stop, host.isRunning) ? <p>{owner}</p> : null;
}

test('a window asks the service to make way, and the service waits for the window to go', async () => {
  const host = new FakeHost();
  const withoutWindow = render(<Station owner="host" host={host} />);
  host.running = true;
  expect(screen.getByText('host')).toBeTruthy();

  const window = render(<Station owner="app" host={host} />);
  expect(screen.queryByText('app')).toBeNull();
  expect(host.stops).toBeGreaterThan(0);
  await act(async () => withoutWindow.unmount());
  expect(screen.getByText('app')).toBeTruthy();

  const waiting = render(<Station owner="host" host={host} />);
  const goneBefore = render(<Station owner="host" host={host} />);
  const { stops } = host;
  goneBefore.unmount();
  await act(async () => window.unmount());
  expect(screen.getByText('host')).toBeTruthy();
  expect(host.stops).toBe(stops);
  await act(async () => waiting.unmount());
  expect(engineTurnHolder()).toBeNull();
});

test('a service that runs its station in another script is stopped before the window has one', async () => {
  const host = new FakeHost();
  host.running = true;
  const window = render(<Station owner="app" host={host} />);
  expect(host.stops).toBe(1);
  await act(async () => {});
  expect(screen.getByText('app')).toBeTruthy();
  window.unmount();
});

test('giving the turn back late takes it from nobody', async () => {
  const release = await takeEngineTurn('host', async () => {});
  release();
  const next = await takeEngineTurn('app', async () => {});
  release();
  expect(engineTurnHolder()).toBe('app');
  next();
});

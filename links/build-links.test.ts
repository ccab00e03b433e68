/*
 * Drives the rebuilding and redialling of links on a real hub, with loopback transports in place
 * of radios. Each test makes its own station, whose hub and signatures live on from one `bring` to
 * the next, since a rebuild compares the desired signatures with the remembered ones. Dials are
 * started but not awaited by the rebuild, so `bring` lets them settle before a test looks at the
 * results.
 */
import { describe, expect, test } from 'vitest';
import { settled } from '../test/driven-time';
import { LoopbackChannel } from '../test/loopback';
import { type RebuildRequest, rebuildChannelTransports, redialTransport } from './build-links';
import type { Transport } from './transport';
import { TransportHub } from './transport-hub';

describe('the links', () => {
  const air = new LoopbackChannel();

  function station() {
    const hub = new TransportHub();
    const signatures = new Map<string, string>();
    const settledDials: string[] = [];
    // Whatever stands in `request` is spread last and replaces the defaults, such as `build` or
    // `stopped`.
    const bring = async (desired: Readonly<Record<string, string>>, request: Partial<RebuildRequest> = {}) => {
      await rebuildChannelTransports({
        hub,
        signatures,
        desired: new Map(Object.entries(desired)),
        build: (id) => air.createTransport(id),
        onDialSettled: ({ id }, error) => settledDials.push(`${id}: ${error?.message ?? 'up'}`),
        ...request,
      });
      await settled();
    };
    return { hub, signatures, settledDials, bring };
  }

  test('that are built as they should be are left alone', async () => {
    const { hub, bring } = station();
    await bring({ one: '1', two: '2', three: '3' });
    const before = hub.list();
    // The signature of "three" stays behind and still matches, so only its absence from the hub
    // makes it stale.
    hub.remove('three');
    await bring({ one: '1', two: 'changed', three: '3' });
    expect(hub.get('one')).toBe(before[0]);
    expect(hub.get('two')).not.toBe(before[1]);
    expect(before[1]?.state).toBe('closed');
    expect(hub.list().map(({ id, state }) => `${id} ${state}`)).toEqual([
      'one connected',
      'two connected',
      'three connected',
    ]);
    await bring({ one: '1' });
    expect(hub.list()).toEqual([before[0]]);
  });

  test('that can’t be built now are tried again, and a dial that fails is told', async () => {
    const { hub, signatures, settledDials, bring } = station();
    await bring({ one: '1' }, { build: () => null });
    // A channel without a transport leaves no signature either; with one, the next round would
    // skip it.
    expect([hub.list(), [...signatures]]).toEqual([[], []]);
    const broken = Object.assign(air.createTransport('two'), {
      connect: () => {
        // Thrown at once instead of through a promise, and not as an Error: it must still arrive
        // as the failure of this one dial, beside the other that comes up.
        throw 'no power';
      },
    });
    await bring({ one: '1', two: '2' }, { build: (id) => (id === 'two' ? broken : air.createTransport(id)) });
    expect(settledDials.toSorted()).toEqual(['one: up', 'two: no power']);
  });

  test('are not built or dialled for a station that stopped meanwhile', async () => {
    const { hub, bring } = station();
    await bring({ one: '1' });
    const [one] = hub.list() as [Transport];
    // Turns true only when the old link has been closed, which is after the teardown and before
    // anything is built.
    await bring({ one: 'changed' }, { stopped: () => one.state === 'closed' });
    expect(hub.list()).toEqual([]);

    const two = air.createTransport('two');
    await two.connect();
    // Wanted at the first check and no longer at the second, after the close, so no dial is
    // started.
    expect(await redialTransport(two, () => two.state !== 'closed')).toBeNull();
    expect(two.state).toBe('closed');
  });
});

/*
 * Drives the radio control through a running station with one Bluetooth channel, whose link is
 * built on a fake radio. Each test starts with connect, which fills the shared station variable
 * and waits until the channel is listed as controllable; before that, reads would answer null and
 * moves no-answer. The station is stopped after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { defaultChannel, patchChannel } from '../../links/channels/channel';
import { KissTransport } from '../../links/kiss-transport';
import { withBenshiControl } from '../../links/radios/benshi-link';
import { type DrivenStation, startDrivenStation, until } from '../../test/driven-station';
import { FakeBenshiRadio } from '../../test/fake-benshi-radio';
import { radioControl } from './radio-control';

const HANDHELD = defaultChannel('bluetooth', { id: 'hand', enabled: true, btAddress: 'AA', btName: 'UV-PRO' });
const MEMORY = { number: 3, channel: { index: 2, name: 'APRS', frequencyHz: 144_800_000, otherFrequencyHz: 0 } };

let station: DrivenStation;
afterEach(() => station.stop());

async function connect(radio: FakeBenshiRadio) {
  station = await startDrivenStation({
    config: { channels: [HANDHELD] },
    surroundings: {
      buildLink: ({ id, btName }) =>
        new KissTransport(id, () => withBenshiControl(id, btName, radio.stream()), { timing: station?.time }),
    },
  });
  const control = radioControl(station.engine.holdings);
  await until(() => 'hand' in control.radios.get());
  return control;
}

/**
 * Read from the station's config at each call, so it can be polled while a write is still on its
 * way.
 */
const remembered = () => station.app.config.channels[0]?.benshiAprsMemory;

test('APRS moves to a memory of the radio, and the channel remembers what the radio has taken', async () => {
  const radio = new FakeBenshiRadio();
  const control = await connect(radio);
  expect((await control.read('hand'))?.aprs.memory).toBeNull();
  expect((await control.memories('hand', 4))?.map(({ number }) => number)).toEqual([1, 3]);

  expect(await control.moveAprs('hand', MEMORY)).toMatchObject({ kind: 'taken', reading: { aprs: { memory: 3 } } });
  // Polled, because the move answers without waiting for the config write that it starts.
  await until(() => remembered() === 3);

  // From here the fake radio refuses changes. The memory is noted only after the radio has taken a
  // change, so 3 has to stay.
  radio.isStubborn = true;
  expect(await control.moveAprs('hand', null)).toEqual({ kind: 'not-taken' });
  expect(remembered()).toBe(3);
});

test('a channel that was edited while the radio took its time keeps the edit', async () => {
  const control = await connect(new FakeBenshiRadio());
  const moving = control.moveAprs('hand', MEMORY);
  // Lands while the move is pending. The memory must be patched into the channels as they are by
  // then, or the new name would be lost.
  await station.app.updateConfig(({ channels }) => ({ channels: patchChannel(channels, 'hand', { name: 'Hilltop' }) }));
  await moving;
  await until(() => remembered() === 3);
  expect(station.app.config.channels[0]?.name).toBe('Hilltop');
});

test('a radio that is connected again counts as another one: what was read of it may have changed', async () => {
  const radio = new FakeBenshiRadio();
  const control = await connect(radio);
  const before = control.radios.get().hand;
  radio.drop();
  expect(control.radios.get()).toEqual({});
  await station.app.reconnect('hand');
  await until(() => 'hand' in control.radios.get());
  // Each new link object gets the next number, such as 1 and then 2, so comparing numbers shows
  // that the radio was away.
  expect(control.radios.get().hand).not.toBe(before);
});

/*
 * Runs the digipeater inside a connected station with a driven radio and clock, and looks at what
 * the radio was given and what the counters and events say. The tests follow a packet from being
 * heard, through waiting or sending at once, to its repeat. Time moves when a test advances it,
 * while `until` waits for sends and storage that finish on their own.
 */
import { expect, test } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { blankRule, DEFAULT_DIGIPEATER, type DigipeaterSettings, presetRules } from '../../config/digipeater-settings';
import { defaultChannel } from '../../links/channels/channel';
import { type DrivenStation, RADIO_CHANNEL, until } from '../../test/driven-station';
import { startConnectedStation } from '../../test/start-station';
import { Digipeater } from './digipeater';

/**
 * The igate and the KISS server are left out, so that what the radio sends comes from the
 * digipeater. `settings` is spread last and can override even `enabled`.
 */
function startDigipeater(
  settings: Partial<DigipeaterSettings>,
  config: Partial<AppConfig> = {},
): Promise<DrivenStation> {
  return startConnectedStation({
    features: { gateways: { igate: null, digipeater: (deps) => new Digipeater(deps), kissServer: null } },
    config: { digipeater: { ...DEFAULT_DIGIPEATER, enabled: true, ...settings }, ...config },
  });
}

test('a held packet goes out after its time, unless another digipeater was faster', async () => {
  const station = await startDigipeater({ rules: presetRules('fill-in') });
  const { radio, time } = station;
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1,WIDE2-1:>nobody else hears me');
  await station.hearOnAir('Q2DEF>APRS,WIDE1-1:>well heard');
  expect(station.app.digipeater.counters).toMatchObject({ holding: 2, repeated: 0 });
  // The same packet comes back with another station's call in its path, so the held repeat is
  // given up and counted as covered.
  await station.hearOnAir('Q2DEF>APRS,Q5DIGI*:>well heard');
  expect(station.app.digipeater.counters).toMatchObject({ holding: 1, covered: 1 });
  expect(radio.packets).toEqual([]);
  await time.advance(5_000);
  await until(() => station.app.digipeater.events.length === 2 && radio.packets.length > 0);
  expect(radio.packets).toEqual(['Q1ABC>APRS,Q0OWN*,WIDE2-1:>nobody else hears me']);
  // The newest event stands first.
  expect(station.app.digipeater).toMatchObject({
    counters: { holding: 0, covered: 1, repeated: 1 },
    events: [{ kind: 'repeated' }, { kind: 'covered', channelId: RADIO_CHANNEL, packetId: null }],
  });

  // New rules drop what was held under the old ones, so the count of sent packets stays at 1 even
  // long after the delay.
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1:>held');
  await station.app.updateConfig(({ digipeater }) => ({
    digipeater: { ...digipeater, rules: presetRules('wide-area') },
  }));
  await time.advance(10_000);
  expect([radio.packets.length, station.app.digipeater.counters.holding]).toEqual([1, 0]);
});

test('a packet is repeated once and for whom the operator says, and no burst fills the channel', async () => {
  const station = await startDigipeater({
    rules: presetRules('wide-area'),
    sourcesOnly: true,
    sources: ['Q1*', 'Q2DEF-*'],
  });
  const { radio } = station;
  await station.app.block('Q1BAD');
  // Q1BAD matches Q1* and is stopped by the block alone. Q3GHI names this station in its path,
  // which needs no rule, but the list of sources still applies.
  await station.hearOnAir('Q1BAD>APRS,WIDE1-1:>blocked');
  await station.hearOnAir('Q3GHI>APRS,Q0OWN:>not listed');
  await station.hearOnAir('Q1ABC>APRS,WIDE2-2:>hello');
  await until(() => station.app.digipeater.events.length === 1 && radio.packets.length > 0);
  expect(radio.packets).toEqual(['Q1ABC>APRS,Q0OWN*,WIDE2-1:>hello']);
  // Its own repeat, repeated further, comes back; half a minute later it would count as a new packet.
  await station.hearOnAir('Q1ABC>APRS,Q0OWN*,Q5DIGI*:>hello');
  // 31 seconds outlast the 30-second window for duplicates, so from here just our own call in the
  // path stops the packet.
  await station.time.advance(31_000);
  await station.hearOnAir('Q1ABC>APRS,Q0OWN*,Q5DIGI*,WIDE2-1:>hello');
  expect(radio.packets).toHaveLength(1);

  // The earlier repeat is 31 seconds old and still counts towards the 20 per minute. So 19 of
  // these 25 go out and 6 are limited.
  for (let n = 0; n < 25; n++) radio.hear(`Q2DEF-7>APRS,WIDE1-1:>no. ${n}`);
  await until(() => station.app.digipeater.events.length === 20 && radio.packets.length > 19);
  await station.shown();
  expect(radio.packets).toHaveLength(20);
  expect(station.app.digipeater.counters).toMatchObject({ repeated: 20, limited: 6 });
});

test('a radio that hangs keeps no packet from the others', async () => {
  const radios = [RADIO_CHANNEL, 'uhf'].map((id) => ({ ...defaultChannel('network', { enabled: true }), id }));
  const rule = { ...blankRule('both'), toChannelIds: [RADIO_CHANNEL, 'uhf'] };
  const station = await startDigipeater({ rules: [rule] }, { channels: radios });
  // This send never settles. If the channels were served one after another, the second radio would
  // wait forever.
  station.engine.holdings.hub!.get(RADIO_CHANNEL)!.send = () => new Promise(() => {});
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1:>hello');
  await until(() => station.radio.packets.length === 1);
});

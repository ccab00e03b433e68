import { expect, test } from 'vitest';
import { readLinkJournal } from '../../foundation/logs/link-journal';
import { defaultChannel } from '../../links/channels/channel';
import type { KissTransport } from '../../links/kiss-transport';
import { noteLinkFacts } from '../../links/radios/radio-identity';
import { ReplayTransport } from '../../links/replay';
import { IS_CHANNEL, RADIO_CHANNEL, until } from '../../test/driven-station';
import { startStation } from '../../test/start-station';
import { NO_NOTIFICATIONS } from '../notifications/api';

test('the operator hears once that the battery of a TNC is low, and again after it was charged', async () => {
  const notices: unknown[] = [];
  const notifyTncBattery = async (...notice: readonly unknown[]) => void notices.push(notice);
  const station = await startStation({ surroundings: { notifications: { ...NO_NOTIFICATIONS, notifyTncBattery } } });
  const radio = station.engine.holdings.hub!.get(RADIO_CHANNEL) as KissTransport;
  for (const millivolts of [3700, 3600, 3580, 3700, 3749, 3590, 3750, 3500]) {
    radio.batteryMv = millivolts;
    await station.time.advance(5000);
  }
  expect(notices).toEqual([
    ['Radio', 5, '3.60'],
    ['Radio', 3, '3.50'],
  ]);
});

test('one link is dialled again by itself, and all of them when none is named', async () => {
  const station = await startStation();
  await station.connected();
  const links = () => station.engine.holdings.hub!.list();
  const before = links();
  await station.app.reconnect(IS_CHANNEL);
  expect(links()).toEqual(before);
  await until(() => station.internet.logins.length === 2);
  await station.app.reconnect('gone');
  expect(links().map(({ id }) => id)).toEqual([IS_CHANNEL, RADIO_CHANNEL]);
  for (const link of links()) expect(before).not.toContain(link);
});

test('what a radio tells of itself over Bluetooth LE is remembered without a new link to it', async () => {
  const channel = { ...defaultChannel('ble', { enabled: true }), id: 'hand', name: 'Handheld' };
  const station = await startStation({ config: { channels: [channel] } });
  const [link] = station.engine.holdings.hub!.list();
  noteLinkFacts('hand', { service: 'kiss', companyId: 76 });
  await until(() => station.app.config.channels[0]?.bleCompanyId === 76);
  expect(station.app.config.channels[0]).toMatchObject({ bleService: 'kiss', name: 'Handheld' });
  expect(station.engine.holdings.hub!.list()).toEqual([link]);
});

test('the journal of a link that is down for long still tells what was before', async () => {
  class UnsteadyLink extends ReplayTransport {
    override readonly setState = super.setState;
  }
  const station = await startStation();
  const link = new UnsteadyLink('shack', { entries: [] });
  station.engine.holdings.hub!.add(link);
  for (let outage = 0; outage < 2; outage++) {
    link.setState('connected');
    for (let attempt = 0; attempt < 3000; attempt++) {
      link.setState('error', new Error('nothing listens'));
      link.setState('reconnecting');
    }
  }
  const outage = ['connected', 'error: nothing listens', 'reconnecting'];
  expect(readLinkJournal('shack').map((line) => line.slice(30))).toEqual([...outage, ...outage]);
});

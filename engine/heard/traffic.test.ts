import { expect, test } from 'vitest';
import { sentLines } from '../../features/packets/packet-copies';
import { defaultChannel } from '../../links/channels/channel';
import { IS_CHANNEL, RADIO_CHANNEL, until } from '../../test/driven-station';
import { frameOf } from '../../test/frame-of';
import { startConnectedStation } from '../../test/start-station';

test('every packet counts once, and as heard by radio as soon as a radio has heard it', async () => {
  const station = await startConnectedStation();
  // The store has begun to count by the real clock.
  station.time.sleep(Date.now() - station.time.now());
  await station.hearOnline('Q1ABC>APRS,Q5DIG*,qAR,Q6GATE:>hello');
  await station.hearOnline('Q2ABC>APRS,TCPIP*,qAC,T2FAKE:>hello');
  await station.hearOnAir('Q1ABC>APRS,Q5DIG*:>hello');
  await station.hearOnAir('Q1ABC>APRS,Q5DIG*,Q7DIG*:>hello');
  await station.app.send('Q1ABC', 'hi');
  await until(() => station.radio.packets.length > 0 && station.internet.packets.length > 0);
  await station.shown();
  const { statistics, packets } = station.engine.holdings.store!;
  expect(await statistics.totals()).toMatchObject({
    heardRf: 1,
    heardIs: 1,
    txRf: 1,
    txIs: 1,
    messagesSent: 1,
    messagesSentRf: 1,
  });
  expect(await statistics.roster('heard-rf')).toMatchObject({ seen: 1 });
  const own = (await packets.list()).filter(({ sentByUs }) => sentByUs);
  expect(own.map(({ sentVia = [] }) => [...sentVia].sort())).toEqual([['is', 'tnc']]);
});

test('the log has a packet of the station as each link sent it, whichever path that gave it', async () => {
  const path = { pathMode: 'custom', customPath: ['WIDE2-2'] } as const;
  const channels = [
    defaultChannel('aprs-is', { id: IS_CHANNEL, enabled: true }),
    defaultChannel('network', { id: RADIO_CHANNEL, enabled: true, tcpHost: '127.0.0.1', ...path }),
  ];
  const station = await startConnectedStation({ config: { channels } });
  const { internet, radio } = station;
  const { hub, store } = station.engine.holdings;
  await hub!.send(frameOf('Q0OWN>APZTST,WIDE1-1:>hello'));
  await until(() => radio.packets.length > 0 && internet.packets.length > 0);
  await station.shown();
  const [packet] = await store!.packets.list();
  const lines = sentLines(packet!).map(({ line, links }) => [...links, line]);
  expect(lines).toEqual([
    [RADIO_CHANNEL, ...radio.packets],
    [IS_CHANNEL, ...internet.packets],
  ]);
  expect([radio.packets, internet.packets]).toEqual([['Q0OWN>APZTST,WIDE2-2:>hello'], ['Q0OWN>APZTST,TCPIP*:>hello']]);
});

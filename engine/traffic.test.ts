import { expect, test } from 'vitest';
import { until } from '../test/driven-station';
import { startConnectedStation } from '../test/start-station';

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

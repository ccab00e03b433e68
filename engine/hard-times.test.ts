import { afterEach, expect, test } from 'vitest';
import { type DrivenStation, type DrivenStationOptions, startDrivenStation, until } from '../test/driven-station';

const MINUTE = 60_000;
const DAY = 86_400_000;

const running: DrivenStation[] = [];
afterEach(async () => {
  await Promise.all(running.splice(0).map((station) => station.stop()));
});

async function start(options?: DrivenStationOptions): Promise<DrivenStation> {
  const station = await startDrivenStation(options);
  running.push(station);
  await station.connected();
  return station;
}

test.each([
  ['back', -DAY],
  ['ahead', DAY],
])('a clock that is set %s by a day holds up neither messages nor packets', async (_, jump) => {
  const station = await start();
  const { radio, time } = station;
  const beacon = 'Q2ABC>APRS:!4903.50N/07201.75W-';
  const question = 'Q1ABC>APRS::Q0OWN    :are you there?{7';
  await station.hearOnAir(beacon);
  await station.hearOnAir(question);
  await station.app.send('Q1ABC', 'on my way');
  const sent = (text: string) => radio.packets.filter((packet) => packet.includes(text)).length;
  await until(() => sent('on my way') === 1 && sent(':ack7') === 1);

  time.setClock(jump);
  await station.hearOnAir(question);
  await until(() => sent(':ack7') === 2);
  await time.advance(MINUTE);
  await until(() => sent('on my way') === 2);
  await station.hearOnAir(beacon);
  await station.hearOnAir('Q2ABC>APRS:!5003.50N/07201.75W-moved');
  const [newest, before] = station.window.packets.get().packets;
  expect([newest, before]).toMatchObject([{ raw: expect.stringMatching(/moved$/) }, { raw: beacon }]);
  const moved = station.window.stations.get().stations.find(({ callsign }) => callsign === 'Q2ABC');
  expect(moved).toMatchObject({ comment: 'moved', lastHeardAt: newest!.receivedAt });
});

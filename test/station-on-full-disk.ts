import { rmSync, statfsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startDrivenStation, until } from './driven-station';

/**
 * A program that fills the small disk its data lie on, makes room again, and tells what a station did meanwhile: one
 * line of JSON for each of the two times.
 */
const folder = process.env.QUILVANE_DATA!;
const ballast = join(folder, 'ballast');

const station = await startDrivenStation();
await station.connected();
const tell = async () => {
  const messages = await station.app.messagesFor('direct:Q1ABC');
  const acks = station.radio.packets.filter((packet) => packet.includes(':ack')).length;
  const line = { says: station.app.sendError?.text ?? null, filed: messages.length, acks };
  process.stdout.write(`${JSON.stringify(line)}\n`);
};

const { bavail, bsize } = statfsSync(folder);
writeFileSync(ballast, Buffer.alloc(bavail * bsize));
for (let i = 0; i < 100; i++) await station.hearOnAir(`Q2ABC>APRS:>packet ${i} ${'-'.repeat(100)}`);
await station.hearOnAir('Q1ABC>APRS::Q0OWN    :do you copy?{5');
await station.app.send('Q1ABC', 'lost').catch(() => undefined);
await tell();

rmSync(ballast);
await station.time.advance(60_000);
await station.hearOnAir('Q1ABC>APRS::Q0OWN    :do you copy?{5');
await until(() => station.radio.packets.length > 0);
await tell();
await station.stop();

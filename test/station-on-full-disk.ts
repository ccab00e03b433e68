import { rmSync, statfsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type DrivenStation, startDrivenStation, until } from './driven-station';

/**
 * A program whose data lie on a small disk that others fill, and that tells what its station does meanwhile: one line of
 * JSON while it goes on, one after it was started again on a disk that is nearly full, and one once there is room.
 */
const folder = process.env.QUILVANE_DATA!;
const ballast = join(folder, 'ballast');
const fillDisk = (butFor = 0) => {
  const { bavail, bsize } = statfsSync(folder);
  writeFileSync(ballast, Buffer.alloc(bavail * bsize - butFor), { flag: 'a' });
};

async function hearPackets(station: DrivenStation, name: string): Promise<void> {
  for (let i = 0; i < 30; i++) await station.hearOnAir(`Q2ABC>APRS:>packet ${name}-${i} ${'-'.repeat(100)}`);
}

async function talk(station: DrivenStation, number: number): Promise<void> {
  await hearPackets(station, `${number}`);
  await station.hearOnAir(`Q1ABC>APRS::Q0OWN    :do you copy?{${number}`);
  await station.app.send('Q1ABC', `yes, ${number}`).catch(() => undefined);
  const acks = () => station.radio.packets.filter((packet) => packet.includes(`:ack${number}`)).length;
  await until(() => acks() > 0 || station.app.sendError !== null);
  const messages = await station.app.messagesFor('direct:Q1ABC');
  const packets = await station.app.listPackets({ source: 'Q2ABC', limit: 1000 });
  const { sendError, storesNothing } = station.app;
  const filed = [packets.length, messages.length];
  const line = { says: sendError?.text ?? null, storesNothing, filed, acks: acks() };
  process.stdout.write(`${JSON.stringify(line)}\n`);
}

const station = await startDrivenStation();
await station.connected();
await station.shown();
fillDisk();
await talk(station, 1);
await station.stop();

const sameStation = { database: station.database, time: station.time };
fillDisk();
let startAgain = async () => {};
const isToStartAgain = new Promise<void>((resolve) => {
  startAgain = async () => resolve();
});
const failed = await startDrivenStation({ ...sameStation, surroundings: { startAgain } });
// As much as it takes to open the database.
rmSync(ballast);
fillDisk(200_000);
await failed.time.advance(60_000);
await isToStartAgain;
await failed.stop();
const again = await startDrivenStation(sameStation);
await again.connected();
fillDisk();
await talk(again, 2);
rmSync(ballast);
// The journal has no more than this to grow.
fillDisk(200_000);
await hearPackets(again, 'in a little room');
for (let i = 0; i < 20; i++) await again.app.send('Q1ABC', `in a little room ${i}`).catch(() => undefined);
rmSync(ballast);
await again.time.advance(60_000);
await talk(again, 3);
await again.stop();

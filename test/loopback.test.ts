/*
 * Checks who hears a frame and its repetition on a LoopbackChannel, with time and chance in the
 * test's hands.
 */
import { expect, test } from 'vitest';
import { DrivenTime } from './driven-time';
import { frameOf } from './frame-of';
import { LoopbackChannel } from './loopback';

test('stations on one channel hear each other and the digipeater, unless the frame gets lost', async () => {
  const time = new DrivenTime();
  // 1 is not below the loss rate of 0.5, so nothing gets lost; the 0 set further down loses every
  // broadcast.
  let luck = 1;
  const channel = new LoopbackChannel({ latencyMs: 50, lossRate: 0.5, timing: time, random: () => luck });
  const heard: string[] = [];
  const stations = ['near', 'far'].map((id) => channel.createTransport(id, { digipeatPath: ['DIGI', 'WIDE1'] }));
  for (const station of stations) {
    station.onFrame((frame) => heard.push(`${station.id}: ${frame.raw}`));
    await station.connect();
  }
  const packet = frameOf('N1CALL-9>APRS,WIDE1-1:>here');
  await stations[0]?.send(packet);
  expect(heard).toEqual([]);
  await time.advance(50);
  const repeated = 'N1CALL-9>APRS,DIGI*,WIDE1*:>here';
  expect(heard).toEqual([`far: ${packet.raw}`, `far: ${repeated}`, `near: ${repeated}`]);

  luck = 0;
  await stations[0]?.send(packet);
  await time.advance(50);
  // Just the sender's own echo is left, since `deliverTo` doesn't ask for luck.
  expect(heard.slice(3)).toEqual([`near: ${repeated}`]);
});

/*
 * Opens and closes serial ports against a simulated GPS at the far end of a virtual cable. One
 * test has the device vanish, the other opens the same port twice. Both are skipped when HAS_SOCAT
 * is false.
 */
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { FakeGps } from '../../test/fake-gps';
import { HAS_SOCAT, SerialCable } from '../../test/serial-cable';
import { closeSerialPort, openSerialPort } from './serial';

test.skipIf(!HAS_SOCAT)('a device that is pulled out just before its port is read counts as gone', async () => {
  const gps = new FakeGps('nmea');
  await gps.start();
  const cable = new SerialCable();
  await cable.plugInto(gps.port);
  const port = await openSerialPort(cable.path, 4800);
  await expect.poll(() => gps.clientCount).toBe(1);
  cable.throwAway();
  await expect.poll(() => gps.clientCount).toBe(0);
  // Nothing has listened for data until now, so this starts the first read, at a time when the
  // cable has already gone.
  port.resume();
  await once(port, 'close');
  await gps.stop();
});

test.skipIf(!HAS_SOCAT)('a port that another program has open is said to be in use', async () => {
  const gps = new FakeGps('nmea');
  await gps.start();
  const cable = new SerialCable();
  await cable.plugInto(gps.port);
  const port = await openSerialPort(cable.path, 4800);
  await expect(openSerialPort(cable.path, 4800)).rejects.toThrow(`${cable.path} is in use already.`);
  await closeSerialPort(port);
  cable.throwAway();
  await gps.stop();
});

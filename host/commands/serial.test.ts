import { once } from 'node:events';
import { expect, test } from 'vitest';
import { FakeGps } from '../../test/fake-gps';
import { HAS_SOCAT, SerialCable } from '../../test/serial-cable';
import { openSerialPort } from './serial';

test.skipIf(!HAS_SOCAT)('a device that is pulled out just before its port is read counts as gone', async () => {
  const gps = new FakeGps('nmea');
  await gps.start();
  const cable = new SerialCable();
  await cable.plugInto(gps.port);
  const port = await openSerialPort(cable.path, 4800);
  await expect.poll(() => gps.clientCount).toBe(1);
  cable.throwAway();
  await expect.poll(() => gps.clientCount).toBe(0);
  port.resume();
  await once(port, 'close');
  await gps.stop();
});

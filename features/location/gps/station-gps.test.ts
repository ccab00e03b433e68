/*
 * Runs `StationGps` with the desktop's links against fake receivers, one over TCP and one over a
 * serial cable that can be pulled out. The host commands are lent before the fakes start and taken
 * back at the end. Since connections come and go in the background, the tests poll the published
 * status instead of awaiting a call.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { serialCommands } from '../../../host/commands/serial';
import { tcpCommands } from '../../../host/commands/tcp';
import { FakeGps } from '../../../test/fake-gps';
import { lendHostCommands } from '../../../test/host-bridge';
import { HAS_SOCAT, SerialCable } from '../../../test/serial-cable';
import { DESKTOP_GPS_LINKS, StationGps } from './station-gps';

const FILE = 'desktop-gps.json';
const kindOf = ({ service }: StationGps) => service.receiver.get()?.status.kind;

describe('A station in the desktop host', () => {
  const gpsd = new FakeGps('gpsd');
  const serial = new FakeGps('nmea');
  const cable = new SerialCable();
  // Does nothing until `beforeAll` replaces it, so `afterAll` can call it even if the setup failed
  // early.
  let takeBack = async () => {};

  beforeAll(async () => {
    takeBack = lendHostCommands(tcpCommands, serialCommands);
    await Promise.all([gpsd.start(), serial.start()]);
  });
  afterAll(async () => {
    cable.throwAway();
    await Promise.all([gpsd.stop(), serial.stop(), takeBack()]);
  });

  test('listens to the chosen gpsd again after it was started anew, and lets go of it when it stops', async () => {
    const first = new AbortController();
    const gps = new StationGps(DESKTOP_GPS_LINKS, FILE);
    gps.run(first.signal);
    // Nothing has been chosen yet, so `run` falls back to `NO_DESKTOP_GPS`.
    expect(kindOf(gps)).toBe('off');
    await gps.service.choose({ port: `gpsd:127.0.0.1:${gpsd.port}`, btAddress: null, baud: 'auto' });
    await expect.poll(() => kindOf(gps)).toBe('fix');
    expect(gps.receiver.freshFix()?.coords).toMatchObject({ latitude: 48.145833, accuracy: 3.2 });
    first.abort();
    await expect.poll(() => gpsd.clientCount).toBe(0);

    const second = new AbortController();
    const again = new StationGps(DESKTOP_GPS_LINKS, FILE);
    // No `choose` here: the gpsd is known only from what the first station saved under the same
    // file name.
    again.run(second.signal);
    await expect.poll(() => kindOf(again)).toBe('fix');
    second.abort();
  });

  test.skipIf(!HAS_SOCAT)('hears a receiver at a serial port, also after it was pulled out', async () => {
    await cable.plugInto(serial.port);
    const stopping = new AbortController();
    const gps = new StationGps(DESKTOP_GPS_LINKS, FILE);
    gps.run(stopping.signal);
    await gps.service.choose({ port: cable.path, btAddress: null, baud: 'auto' });
    await expect.poll(() => kindOf(gps), { timeout: 5000 }).toBe('fix');
    cable.pullOut();
    // Has to be awaited before the cable goes back in, or the last poll could pass on the old fix.
    await expect.poll(() => kindOf(gps), { timeout: 5000 }).toBe('unavailable');
    await cable.plugInto(serial.port);
    await expect.poll(() => kindOf(gps), { timeout: 5000 }).toBe('fix');
    stopping.abort();
  });
});

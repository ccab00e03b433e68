/*
 * Checks against a fake BlueZ on D-Bus that a paired radio which no serial port is bound to is
 * listed as unbound.
 */
import { expect, onTestFinished, test } from 'vitest';
import { listLinuxBluetooth } from '../../links/streams/desktop-serial';
import { HAS_DBUS } from '../../test/dbus-daemon';
import { FakeBlueZ } from '../../test/fake-bluez';
import { lendHostCommands } from '../../test/host-bridge';
import { osCommands } from './os';

test.runIf(HAS_DBUS && process.platform === 'linux')(
  'a paired radio without a serial port is listed, so that it can get one',
  async () => {
    const bluez = new FakeBlueZ();
    await bluez.start();
    onTestFinished(() => bluez.stop());
    onTestFinished(lendHostCommands(osCommands));
    const { unbound, supported } = await listLinuxBluetooth();
    // No port in the list has this radio's address, so the filter for unbound radios keeps it.
    expect([unbound, supported]).toEqual([[{ btAddress: '00:11:22:33:44:55', btName: 'TH-D75' }], true]);
  },
);

/*
 * Checks that a link cuts packets into pieces of 20 bytes when the platform tells no usable write
 * size.
 */
import { expect, test } from 'vitest';
import { KISS_RX, KISS_SERVICE, KISS_TX } from './ble-services';
import { openGattLink } from './gatt-link';

test.each([null, 0, -3])('a packet goes out whole where the longest write is told as %s', async (maxWriteBytes) => {
  const written: number[] = [];
  const write = async (bytes: Uint8Array) => {
    written.push(bytes.length);
    // With a piece size of 0 or -3 the loop in `write` would never reach its end; the tenth write
    // throws, so the test fails instead of hanging.
    if (written.length > 9) throw new Error('It never ends');
  };
  const characteristic = (canNotify: boolean) => ({ canNotify, write, listen: async () => {} });
  const characteristics = new Map([KISS_RX, KISS_TX].map((uuid) => [uuid, characteristic(uuid === KISS_RX)]));
  const link = await openGattLink(new Map([[KISS_SERVICE, characteristics]]), {
    mode: 'auto',
    name: 'TNC',
    maxWriteBytes,
    onData: () => {},
    onVendorData: () => {},
  });
  await link.write(new Uint8Array(50));
  expect(written).toEqual([20, 20, 10]);
});

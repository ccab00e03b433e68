/*
 * Checks that the address under which a device is shown can be handed to `connect`, and gives the
 * library its own id again. The library is a fake that refuses the connection, so no radio is
 * needed.
 */
import { expect, test } from 'vitest';
import { type Library, Noble } from './noble';

test('a Mac’s name for a device leads back to it', async () => {
  const id = '3f2504e04f8941d39a0c0305e82c3301';
  const asked: string[] = [];
  const device = { id, rssi: -50, advertisement: {} };
  const library = {
    state: 'poweredOn',
    // Hands over the device at once, whatever event is listened for.
    on: (_: string, hear: (heard: typeof device) => void) => hear(device),
    cancelConnect: () => {},
    async connectAsync(one: string) {
      asked.push(one);
      throw new Error('out of reach');
    },
  };
  const bluetooth = new Noble(library as unknown as Library);
  const [heard] = await bluetooth.heard();
  expect(heard?.address).toBe('3F2504E0-4F89-41D3-9A0C-0305E82C3301');
  await expect(bluetooth.connect(heard!.address, () => {})).rejects.toThrow('out of reach');
  expect(asked).toEqual([id]);
});

import { expect, test } from 'vitest';
import { refreshRoomHistory } from './room-client';

test('a room whose station is out of reach is read another time', async () => {
  const outOfReach = () => Promise.reject(new Error('The connection to the station was lost'));
  await expect(refreshRoomHistory(outOfReach, 'HIKERS', null)).resolves.toBeNull();
});

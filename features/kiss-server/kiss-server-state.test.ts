/*
 * Checks the two functions that put the server's state and addresses into words, without a server.
 */
import { expect, test } from 'vitest';
import { DEFAULT_KISS_SERVER } from '../../config/kiss-server-settings';
import { EMPTY_KISS_SERVER_STATE, kissServerAddresses, kissServerStatusMessage } from './kiss-server-state';

test('says where it listens', () => {
  // Port 0 makes the message take 9000 from the settings, and the missing problem becomes an empty
  // reason.
  const state = { ...EMPTY_KISS_SERVER_STATE, status: 'failed', port: 0 } as const;
  expect(kissServerStatusMessage(state, { ...DEFAULT_KISS_SERVER, port: 9000 })).toEqual({
    key: 'kissServer.status.failed',
    params: { port: 9000, reason: '' },
  });
  expect(kissServerAddresses('network', 8001, ['192.0.2.1'])).toEqual(['127.0.0.1:8001', '192.0.2.1:8001']);
  expect(kissServerAddresses('device', 8001, ['192.0.2.1'])).toEqual(['127.0.0.1:8001']);
});

/*
 * Checks, with a real socket on this computer, that a server of the station drops a client which
 * no longer takes what is written to it.
 */
import { connect } from 'node:net';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { tcpCommands } from '../../host/commands/tcp';
import { lendHostCommands } from '../../test/host-bridge';
import { listenTcp, type TcpClient } from './tcp-server';

afterAll(lendHostCommands(tcpCommands));

test('a client that has stopped reading is let go before it fills the memory', async () => {
  const joined: TcpClient[] = [];
  const left: (string | null)[] = [];
  const listener = await listenTcp(
    { port: 0, reach: 'device' },
    { onConnect: (client) => joined.push(client), onData() {}, onDisconnect: (_, error) => left.push(error) },
  );
  onTestFinished(() => listener.close());
  const stalled = connect(listener.port, '127.0.0.1').pause();
  stalled.on('error', () => {});
  onTestFinished(() => void stalled.destroy());

  const client = await vi.waitUntil(() => joined[0]);
  // Far more than a paused socket takes in, so it stays pending until the client is dropped; its
  // own failure isn't what is tested.
  client.write(new Uint8Array(16_000_000)).catch(() => {});
  // A single byte more is refused.
  await expect(client.write(Uint8Array.of(1))).rejects.toThrow('stopped reading');
  await vi.waitFor(() => expect(left).toEqual(['The other side has stopped reading.']));
});

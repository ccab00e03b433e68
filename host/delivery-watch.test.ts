/*
 * Checks over a real local connection when DeliveryWatch gives up on the other side, with a
 * made-up table in place of the system's and the clock moved by hand.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { openDesktopTcp } from '../links/streams/desktop-tcp';
import { lendHostCommands } from '../test/host-bridge';
import { tcpCommands } from './commands/tcp';
import { DeliveryWatch } from './delivery-watch';

let table = '';
afterAll(lendHostCommands((emit) => tcpCommands(emit, new DeliveryWatch(async () => table))));

test.each([
  ['was switched off', { sentAgain: 7, questions: 0 }],
  ['is in a network that was left', { sentAgain: 0, questions: 7 }],
])('a TNC that %s is missed while it is sent to, and one that reads slowly is not', async (_, gone) => {
  const tnc = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void tnc.close());
  await once(tnc, 'listening');
  const { port } = tnc.address() as AddressInfo;
  const connected = once(tnc, 'connection');
  const ends: (string | null)[] = [];
  const link = await openDesktopTcp('127.0.0.1', port, { data() {}, closed: (error) => ends.push(error) });
  const [socket] = (await connected) as [Socket];
  onTestFinished(() => void socket.destroy());
  const hex = (number = 0) => number.toString(16).toUpperCase();
  /** As Linux has it, with 5 bytes that the other side has yet to confirm. */
  const tried = ({ sentAgain, questions }: typeof gone) => {
    // Seen from the station, so the port that the TNC calls remote is the local one here.
    table = `  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode
 143: 0100007F:${hex(socket.remotePort)} 0100007F:${hex(port)} 01 00000005:00000000 01:00000496 0000000${sentAgain}     0        ${questions} 46844`;
  };

  // Only the timers are replaced; the sockets go on working in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Three questions count as no try in vain (3 - 3 = 0), so the ten looks in 200 seconds end
  // nothing.
  tried({ sentAgain: 0, questions: 3 });
  await link.write(Uint8Array.of(1, 2, 3, 4, 5));
  await vi.advanceTimersByTimeAsync(200_000);
  await link.write(Uint8Array.of(6));
  tried(gone);
  // Four looks: the sixth byte makes the first one see progress (6 - 5 = 1 arrived, 0 before), and
  // the next three are in vain.
  await vi.advanceTimersByTimeAsync(80_000);
  await vi.waitFor(() => expect(ends).toEqual(['The other side does not answer.']));
});

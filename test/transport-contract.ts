import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ReconnectPolicy } from '../links/reconnect';
import type { Transport, TransportState } from '../links/transport';
import { FakeKissTnc } from './fake-kiss-tnc';
import { frameOf } from './frame-of';

/** A link and, in the hands of the test, whatever it leads to. Packets are TNC2 text. */
export interface LinkOnBench {
  readonly link: Transport;
  /** The other side sends a packet to the link. */
  say(packet: string): void;
  /** The packets that came out at the other side. */
  heard(): readonly string[];
  /** How many connections the other side has. */
  connections(): number;
  /** Breaks the connection; the next one is taken. */
  drop(): void;
  /** The other side goes away, and comes back. */
  vanish(): Promise<void>;
  comeBack(): Promise<void>;
  tearDown(): Promise<void>;
}

/** A TNC in the network, and the link that a test makes to it. */
export async function tncOnBench(linkTo: (port: number) => Transport): Promise<LinkOnBench> {
  const tnc = new FakeKissTnc();
  await tnc.start();
  return {
    link: linkTo(tnc.port),
    say: (packet) => tnc.hear(packet),
    heard: () => tnc.packets,
    connections: () => tnc.clientCount,
    drop: () => tnc.dropClients(),
    vanish: () => tnc.stop(),
    comeBack: () => tnc.start(),
    tearDown: () => tnc.stop(),
  };
}

/** For links under test: they try again at once. */
export const QUICK_RECONNECT: ReconnectPolicy = {
  initialDelayMs: 20,
  backoffFactor: 1,
  maxDelayMs: 20,
  maxAttempts: 0,
  jitter: 0,
};

const HEARD = 'M0ABC-9>APRS,WIDE1-1:>over here';
const SENT = 'N1CALL-5>APRS:>and here';

/** What the station relies on in every link. */
export function keepsTransportContract(name: string, setUp: () => Promise<LinkOnBench>): void {
  describe(name, () => {
    let bench: LinkOnBench;
    let states: TransportState[];
    let received: string[];

    beforeEach(async () => {
      bench = await setUp();
      states = [];
      received = [];
      bench.link.onStateChange((state) => states.push(state));
      bench.link.onFrame((frame) => received.push(frame.raw));
      await bench.link.connect();
      await vi.waitFor(() => expect(bench.connections()).toBe(1));
    });

    afterEach(async () => {
      await bench.link.close();
      await bench.tearDown();
    });

    test('connects, hears and sends', async () => {
      expect(states).toEqual(['connecting', 'connected']);
      await carriesPacketsBothWays();
    });

    test('comes back by itself when the connection breaks', async () => {
      bench.drop();
      // A device that was pulled out may need a moment, and more than one try.
      await vi.waitFor(() => expect([...new Set(states.slice(2))]).toEqual(['error', 'reconnecting', 'connected']));
      await carriesPacketsBothWays();
    });

    test('comes back when the other side was gone for a while', async () => {
      await bench.vanish();
      await vi.waitFor(() => expect(states.filter((state) => state === 'error').length).toBeGreaterThan(2));
      await expect(bench.link.send(frameOf(SENT))).rejects.toThrow(/is (error|reconnecting)/);
      await bench.comeBack();
      await vi.waitFor(() => expect(bench.link.state).toBe('connected'));
      await carriesPacketsBothWays();
    });

    test('stays closed once closed, and can be connected again', async () => {
      await bench.link.close();
      await vi.waitFor(() => expect(bench.connections()).toBe(0));
      await new Promise((resolve) => setTimeout(resolve, 5 * QUICK_RECONNECT.maxDelayMs));
      expect(bench.link.state).toBe('closed');
      expect(bench.connections()).toBe(0);
      await expect(bench.link.send(frameOf(SENT))).rejects.toThrow('is closed');

      await bench.link.connect();
      await carriesPacketsBothWays();
    });

    test('transmits nothing while the station may not', async () => {
      let refusal: string | null = 'No callsign is set';
      bench.link.guardTransmit?.(() => refusal);
      await expect(bench.link.send(frameOf(SENT))).rejects.toThrow('No callsign is set');
      refusal = null;
      await carriesPacketsBothWays();
      expect(bench.heard()).toEqual([SENT]);
    });

    async function carriesPacketsBothWays(): Promise<void> {
      const before = received.length;
      await vi.waitFor(() => {
        // Said again until it is heard: a server lets nobody hear anything before the login.
        bench.say(HEARD);
        expect(received.slice(before)).toContain(HEARD);
      });
      await bench.link.send(frameOf(SENT));
      await vi.waitFor(() => expect(bench.heard().at(-1)).toBe(SENT));
    }
  });
}

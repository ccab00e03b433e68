/*
 * Tests how channels become links. The first group joins real links over local TCP to a fake
 * APRS-IS server and a fake TNC, which start and stop around each test, and sends through a hub
 * whose guard reads the callsign in `station`; the links themselves are built from `lent`, which
 * stays the same. The tests after it need no server: they look at what `buildLink` returns for a
 * channel, count writes and dials on streams made up for the purpose, or compare the signatures
 * that decide whether a running link is replaced.
 */
import { afterAll, afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { KissCommand } from '../core';
import { createApplyQueue } from '../foundation/apply-queue';
import { readLinkJournal } from '../foundation/logs/link-journal';
import { tcpCommands } from '../host/commands/tcp';
import { settled } from '../test/driven-time';
import { FakeAprsIs } from '../test/fake-aprs-is';
import { FakeKissTnc } from '../test/fake-kiss-tnc';
import { frameOf } from '../test/frame-of';
import { lendHostCommands } from '../test/host-bridge';
import type { AprsIsTransport } from './aprs-is/aprs-is-transport';
import { rebuildChannelTransports, restartStaleTransport } from './build-links';
import { type Channel, type ChannelType, defaultChannel } from './channels/channel';
import { GuardedHub, transmitRefusal } from './guarded-hub';
import type { KissTransport } from './kiss-transport';
import { buildLink, linkSignature } from './link-kinds';
import { connectionStream } from './streams/connection-stream';
import { DESKTOP_STREAMS, type StreamFactories } from './streams/stream-factories';
import { provenanceLabel, type Transport } from './transport';

const HEARD = 'M0ABC-9>APRS,WIDE1-1:>over here';
const SENT = 'N1CALL-9>APRS:>and here';

// Lends the TCP commands at once, while the file loads; what the call returns is run after the
// last test.
afterAll(lendHostCommands(tcpCommands));

describe('on the desktop', () => {
  const server = new FakeAprsIs();
  const tnc = new FakeKissTnc();
  const lent = { callsign: 'N1CALL-9', aprsIsLogin: 'N1CALL-KQ', usbDtrByDevice: {} };
  let station: { callsign: string };
  let hub: GuardedHub;

  beforeEach(async () => {
    await Promise.all([server.start(), tnc.start()]);
    server.silent = false;
    station = { callsign: 'N1CALL-9' };
    // The guard looks into `station` for each frame it is asked about, so a test can change the
    // callsign under running links without building them anew.
    hub = new GuardedHub((frame) => transmitRefusal(station, frame));
  });
  afterEach(async () => {
    await hub.closeAll();
    await Promise.all([server.stop(), tnc.stop()]);
  });

  async function startLinks(...channels: readonly Channel[]): Promise<readonly Transport[]> {
    // By the empty signature map nothing is running yet, so each channel counts as new, and one
    // constant text can serve as the signature for all.
    await rebuildChannelTransports({
      hub,
      signatures: new Map(),
      desired: new Map(channels.map(({ id }) => [id, 'as it is'])),
      build: (id) => {
        const channel = channels.find((one) => one.id === id);
        return channel ? buildLink(channel, lent, DESKTOP_STREAMS) : null;
      },
      onDialSettled: () => {},
    });
    return hub.list();
  }

  const internet = () => defaultChannel('aprs-is', { id: 'is', isHost: '127.0.0.1', isPort: server.port });
  const radio = () => defaultChannel('network', { id: 'tnc', tcpHost: '127.0.0.1', tcpPort: tnc.port, txDelay: 40 });

  test('two channels hear one packet once, send on both, and fall silent with the callsign', async () => {
    const heard: string[] = [];
    hub.onFrame(({ frame }) => heard.push(frame.raw));
    hub.onProvenance(({ provenance }) => heard.push(provenanceLabel(provenance)));
    const links = await startLinks(internet(), radio());
    await vi.waitFor(() => expect(links[0]).toMatchObject({ loginState: 'verified' }));
    expect(server.logins.at(-1)).toMatchObject({ name: 'N1CALL-KQ', filter: 'b/N1CALL* f/N1CALL-9/150 g/N1CALL-9' });

    // The copy from the radio is awaited before the server says the same packet by way of a gate.
    // The hub must not deliver this second copy; it only changes the provenance to both.
    tnc.hear(HEARD);
    await vi.waitFor(() => expect(heard).toEqual([HEARD]));
    server.say(HEARD.replace(':', ',qAR,GATE:'));
    await vi.waitFor(() => expect(heard).toEqual([HEARD, 'both']));

    expect((await hub.send(frameOf(SENT))).accepted.toSorted()).toEqual(['is', 'tnc']);
    await vi.waitFor(() => expect([server.packets.length, tnc.packets.length]).toEqual([1, 1]));

    station.callsign = 'N0CALL-7';
    const refusal = /^N0CALL is a placeholder/;
    const refused = await hub.send(frameOf(SENT));
    expect(refused.accepted).toEqual([]);
    expect(refused.failed.map(({ transportId, error }) => [transportId, refusal.test(error.message)])).toEqual([
      ['is', true],
      ['tnc', true],
    ]);
    // The guard has to hold on the links too, when they are called without the hub: a packet, a
    // raw line and a whole AX.25 frame are each refused, and the counts below stay at one.
    for (const link of links) await expect(link.send(frameOf(SENT))).rejects.toThrow(refusal);
    await expect((links[0] as AprsIsTransport).sendRaw(SENT)).rejects.toThrow(refusal);
    await expect((links[1] as KissTransport).sendLinkFrame(new Uint8Array(16))).rejects.toThrow(refusal);
    expect([server.packets.length, tnc.packets.length]).toEqual([1, 1]);
  });

  test.each([
    [false, []],
    [true, [[KissCommand.TxDelay, 40]]],
  ])(
    'a TNC that others share keeps its timing, but for what the user has sent to it: %s',
    async (asked, parameters) => {
      const before = tnc.packets.length;
      await startLinks({ ...radio(), tcpSendTncConfig: asked });
      await vi.waitFor(async () => expect((await hub.send(frameOf(SENT))).accepted).toEqual(['tnc']));
      // A parameter written earlier on the same connection has arrived by the time the packet has.
      // Without this wait, an empty list could just mean that nothing had come in yet.
      await vi.waitFor(() => expect(tnc.packets.length).toBeGreaterThan(before));
      expect([...tnc.parameters]).toEqual(parameters);
    },
  );

  test('half a line waits for its end; ten megabytes without one are dropped and noted once', async () => {
    const [link] = await startLinks(internet());
    const heard: string[] = [];
    link?.onFrame((frame) => heard.push(frame.raw));
    await vi.waitFor(() => expect(link).toMatchObject({ loginState: 'verified' }));
    server.sendBytes(HEARD.slice(0, 12));
    await new Promise((resolve) => setTimeout(resolve, 20));
    server.sendBytes(`${HEARD.slice(12)}\r\n`);
    for (let megabytes = 0; megabytes < 10; megabytes++) server.sendBytes('A'.repeat(1_000_000));
    // The leading line end closes the dropped text. Without it this packet would be taken for the
    // end of the ten megabytes and be dropped with them.
    server.sendBytes(`\r\n${HEARD}\r\n`);
    await vi.waitFor(() => expect(heard).toEqual([HEARD, HEARD]));
    expect(readLinkJournal('is').filter((line) => line.includes('had no end'))).toHaveLength(1);
  });

  test('a server that takes the call and says nothing is dialled anew, while others work on the links', async () => {
    server.silent = true;
    const [link] = await startLinks(internet());
    await vi.waitFor(() => expect(link?.state).toBe('connected'));
    server.silent = false;
    const queue = createApplyQueue(async () => {});
    expect(await restartStaleTransport(link!, queue, () => hub.get('is') === link)).toEqual({ error: null });
    await vi.waitFor(() => expect(link).toMatchObject({ loginState: 'verified' }));
    // The check tells whether the link is still the hub's own. When it says no, the result is null
    // instead of an outcome.
    expect(await restartStaleTransport(link!, queue, () => false)).toBeNull();
  });
});

// The two APRS-IS rows fail for want of a usable callsign; the others have one and lack the device
// or host to connect to, for which a vendor ID of 0 counts as none chosen.
test.each<[ChannelType, Partial<Channel>, string]>([
  ['aprs-is', {}, 'NOCALL'],
  ['aprs-is', {}, ' '],
  ['network', { tcpHost: '' }, 'N1CALL'],
  ['bluetooth', { btAddress: '' }, 'N1CALL'],
  ['ble', { bleAddress: '' }, 'N1CALL'],
  ['usb', { usbVendorId: 0 }, 'N1CALL'],
])('a channel that lacks something has no link: %s %o of "%s"', (type, missing, callsign) => {
  const channel = defaultChannel(type, missing);
  expect(buildLink(channel, { callsign, usbDtrByDevice: {} }, DESKTOP_STREAMS)).toBeNull();
});

test.each([
  ['', 'b/N1CALL* g/N1CALL-10 m/150'],
  ['m/10', 'm/10 g/N1CALL-10'],
])('with the filter "%s", messages to another callsign of the station come too', (isFilter, asked) => {
  const station = { callsign: 'N1CALL', extraIdentities: ['N1CALL-10'], usbDtrByDevice: {} };
  const link = buildLink(defaultChannel('aprs-is', { isFilter }), station, DESKTOP_STREAMS);
  expect((link as AprsIsTransport).effectiveFilter()).toBe(asked);
});

/**
 * One command each for TX delay, persistence, slot time, TX tail and full duplex. The row with one
 * more also gets the battery question.
 */
const ALL_PARAMETERS = 5;
test.each<[name: string, writes: number]>([
  ['Mobilinkd TNC4', ALL_PARAMETERS + 1],
  ['UV-PRO', ALL_PARAMETERS],
  ['B.B. Link Adapter', 0],
  ['Ailunce HA2', 0],
  ['TD-H9', 0],
  ['Walkie-Talkie 01', 0],
])('%s gets %i commands when its link comes up', async (bleName, writes) => {
  const written: Uint8Array[] = [];
  const connection = { write: async (bytes: Uint8Array) => void written.push(bytes), close() {} };
  const streams: StreamFactories = { ...DESKTOP_STREAMS, ble: () => connectionStream(async () => connection, '') };
  const channel = defaultChannel('ble', { bleAddress: 'AA', bleName });
  const link = buildLink(channel, { callsign: 'N1CALL', usbDtrByDevice: {} }, streams);
  await link?.connect();
  // `connect` doesn't wait for these commands, so they have to be let through before counting.
  await settled();
  expect(written).toHaveLength(writes);
  await link?.close();
});

test.each<[ChannelType, Partial<Channel>, tries: number]>([
  ['network', { tcpHost: 'tnc.local' }, 30],
  ['usb', { usbVendorId: 0x1209 }, 30],
  ['audio', {}, 30],
  ['aprs-is', {}, 5],
])('a link of type %s %o that stays away is tried %i times within five minutes', async (type, address, tries) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const open = vi.fn(async () => {
    throw new Error('nobody there');
  });
  const stream = () => connectionStream(open, '');
  const streams: StreamFactories = { ...DESKTOP_STREAMS, tcp: stream, usbSerial: stream, audioModem: stream };
  const link = buildLink(defaultChannel(type, address), { callsign: 'N1CALL', usbDtrByDevice: {} }, streams);
  await link?.connect();
  // The first minute lets the growing waits reach their longest and isn't counted. After that, 30
  // tries in 300 seconds are one every 10, and 5 are one every 60; a try at the edge of the window
  // may fall either way, hence the margin of one.
  await vi.advanceTimersByTimeAsync(60_000);
  open.mockClear();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(Math.abs(open.mock.calls.length - tries)).toBeLessThanOrEqual(1);
  await link?.close();
});

// What a link is made from takes part in its signature. A channel's name or path does not, so
// changing these leaves the connection up.
test.each<[ChannelType, Partial<Channel>, isRebuilt: boolean]>([
  ['network', { txDelay: 50, tcpSendTncConfig: true }, true],
  ['network', { kissPort: 1 }, true],
  ['network', { name: 'Shed' }, false],
  ['network', { pathMode: 'none' }, false],
  ['network', { customPath: ['WIDE1-1'] }, false],
  ['aprs-is', { isFilter: 'm/10' }, true],
  ['ble', { bleService: 'kiss' }, false],
  ['audio', { audioPttMode: 'cm108', audioPttCm108Pin: 4 }, true],
])('the running link of a channel of type %s is built anew for %o: %s', (type, patch, isRebuilt) => {
  const station = { callsign: 'N1CALL', usbDtrByDevice: {} };
  const before = linkSignature(defaultChannel(type), station);
  expect(linkSignature(defaultChannel(type, patch), station) !== before).toBe(isRebuilt);
});

test('a link is built anew for the callsign on APRS-IS, the DTR choice of its USB device, and the modem for HF', () => {
  const station = { callsign: 'N1CALL', usbDtrByDevice: {} };
  const usb = defaultChannel('usb', { usbVendorId: 0x1209, usbProductId: 1 });
  // The channel is the same on both sides and only the station differs. The DTR choice is keyed by
  // vendor and product ID as four hex digits each, so 0x1209 and 1 give `1209:0001`.
  for (const [channel, change] of [
    [defaultChannel('aprs-is'), { callsign: 'N1CALL-9' }],
    [usb, { usbDtrByDevice: { '1209:0001': true } }],
    [defaultChannel('audio', { audioModemMode: 'hf300' }), { hfAllowed: true }],
  ] as const) {
    expect(linkSignature(channel, { ...station, ...change })).not.toBe(linkSignature(channel, station));
  }
});

import { afterEach, expect, test, vi } from 'vitest';
import { parseCallsign } from '../../core';
import type { GatewayRuntime } from '../../features/igate/gateway-links';
import type { PacketTerminal, PacketTerminalDeps } from '../../features/packet-sessions/packet-terminal-runtime';
import { FLAG_DEFAULTS, followStationFlags, ownFlags } from '../../foundation/remote/feature-flags';
import { defaultChannel } from '../../links/channels/channel';
import { readLinkFrame, writeLinkFrame } from '../../links/connected-mode/ax25-link-frame';
import { type DrivenStation, startDrivenStation, until } from '../../test/driven-station';
import type { EngineFeatures } from '../features';
import type { RadioFilesDeps } from '../features/radio-files';
import { NO_NOTIFICATIONS } from '../notifications/api';

let station: DrivenStation;
afterEach(async () => {
  await station.stop();
  followStationFlags(ownFlags);
});

test('a gateway runs while it is switched on and keeps its counts when its settings change', async () => {
  const calls: string[] = [];
  const igate: EngineFeatures['gateways']['igate'] = ({ onChange }) => {
    const counted = { counters: { ...station.app.igate.counters, toInternet: 5 }, events: [] };
    const told =
      (call: string): GatewayRuntime<{ readonly directOnly: boolean }>['start'] =>
      ({ config, stationCallsign }) => {
        calls.push(`${call} ${stationCallsign} ${config.directOnly}`);
        onChange(counted);
      };
    return {
      running: true,
      state: counted,
      start: told('start'),
      reconfigure: told('change'),
      stop: () => {
        calls.push('stop');
        onChange(counted);
      },
      noteFrame: (frame) => calls.push(frame.raw),
      noteHeard() {},
    };
  };
  station = await startDrivenStation({ features: { gateways: { igate, digipeater: null, kissServer: null } } });
  await station.connected();
  const set = (changed: object) => station.app.updateConfig(({ igate }) => ({ igate: { ...igate, ...changed } }));
  await station.hearOnAir('Q1ABC>APRS:>before');
  await set({ toInternet: true, positions: true, roster: ['Q7FRIEND'] });
  await until(() => station.internet.comments.at(-1)?.includes('Q7FRIEND') ?? false);
  await station.hearOnAir('Q1ABC>APRS:>now');
  await set({ directOnly: true });
  expect(station.app.igate.counters.toInternet).toBe(5);
  await set({ toInternet: false });
  await station.hearOnAir('Q1ABC>APRS:>after');
  expect(station.app.igate.counters.toInternet).toBe(0);
  await until(() => !station.internet.comments.at(-1)?.includes('Q7FRIEND'));
  expect(calls).toEqual(['start Q0OWN false', 'Q1ABC>APRS:>now', 'change Q0OWN true', 'stop']);
});

test('a sound modem that runs changes its speed once HF is switched on', async () => {
  let flags = FLAG_DEFAULTS;
  const listeners = new Set<() => void>();
  followStationFlags({
    get: () => flags,
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  });
  const built: unknown[] = [];
  station = await startDrivenStation({
    config: { channels: [defaultChannel('audio', { id: 'hf', enabled: true, audioModemMode: 'hf300' })] },
    surroundings: {
      buildLink(_channel, { hfAllowed }) {
        built.push(hfAllowed);
        return null;
      },
    },
  });
  flags = { ...FLAG_DEFAULTS, 'hf-packet': true };
  for (const changed of listeners) changed();
  await until(() => built.at(-1) === true);
  expect(built[0]).toBe(false);
});

test('a packet call is announced while nobody looks, and what is said in it is filed once', async () => {
  followStationFlags({ get: () => ({ ...FLAG_DEFAULTS, packet: true }), subscribe: () => () => {} });
  let terminal!: PacketTerminalDeps;
  const posted: string[] = [];
  const note = (kind: string) => async (id: unknown) => void posted.push(`${kind} ${id}`);
  station = await startDrivenStation({
    features: {
      packetTerminal: (deps) => {
        terminal = deps;
        return SILENT_TERMINAL;
      },
    },
    surroundings: {
      notifications: {
        ...NO_NOTIFICATIONS,
        notifyPacketCall: note('call'),
        dismissPacketCall: note('over'),
        notifyInboundMessage: async ({ text }) => void posted.push(text),
      },
    },
  });
  const call = { id: 1, local: 'Q0OWN', remote: 'Q1ABC', path: [], channelId: 'tnc', since: 0 };
  // Its window can be seen, and somebody works in another one.
  station.front.hostSays(true, false);
  terminal.onCall({ kind: 'ringing', call });
  terminal.onCall({ kind: 'ended', call, why: 'unanswered' });
  station.front.hostSays(true);
  terminal.onCall({ kind: 'ringing', call: { ...call, id: 2 } });

  const [remote, local] = [parseCallsign('Q1ABC')!, parseCallsign('Q0OWN')!];
  const line = { id: terminal.newId(), remote, local, text: 'hello there', at: station.time.now() };
  terminal.chat.received(line);
  terminal.chat.received(line);
  await until(() => posted.length === 3);
  const answer = { ...line, id: terminal.newId(), text: 'hello' };
  // The disk is full, for a while.
  const { packetSessions } = station.engine.holdings.store;
  const storing = vi.spyOn(packetSessions, 'recordPacketOutbound').mockRejectedValue(new Error('disk is full'));
  terminal.chat.sent(answer);
  terminal.chat.resolved(answer.id, 'acked', station.time.now());
  await until(() => storing.mock.calls.length > 1);
  storing.mockRestore();
  await station.time.advance(60_000);
  await station.shown();
  expect(posted).toEqual(['call 1', 'over 1', 'hello there']);
  expect(await station.app.messagesFor('packet:Q1ABC')).toMatchObject([
    { text: 'hello there', direction: 'in' },
    { text: 'hello', direction: 'out', state: 'acked' },
  ]);
});

test.each([
  ['its radio is switched off', { channels: [] }],
  ['the station has another callsign', { callsign: 'Q0NEW' }],
])('a packet session takes its leave when %s', async (_, change) => {
  station = await startDrivenStation();
  await station.connected();
  const { radio, app } = station;
  const sent = () => radio.transmissions.flatMap(({ bytes }) => readLinkFrame(bytes)?.type ?? []);
  const session = () => station.app.packet.sessions[0]?.status;
  await app.packet.connect({ channelId: 'tnc', remote: 'Q1ABC', path: '' });
  await until(() => sent().includes('SABM'));
  const [source, destination] = [parseCallsign('Q1ABC')!, parseCallsign('Q0OWN')!];
  radio.hear(writeLinkFrame({ type: 'UA', command: false, pollFinal: true, source, destination }));
  await until(() => session()?.state === 'connected');
  await app.updateConfig(change);
  await until(() => sent().includes('DISC'));
  expect(session()).toMatchObject({ state: 'disconnected', ended: 'local' });
});

test('a file that arrives while the disk is full is saved as soon as there is room', async () => {
  followStationFlags({ get: () => ({ ...FLAG_DEFAULTS, files: true }), subscribe: () => () => {} });
  let files: RadioFilesDeps | null = null;
  let isFull = true;
  const posted: string[] = [];
  station = await startDrivenStation({
    features: {
      radioFiles: {
        start: async (deps) => {
          files = deps;
          return { tick() {}, offersToDismiss: () => [], isMoving: () => false, stop() {} };
        },
        save: async () => {
          if (isFull) throw new Error('no space left on device');
        },
      },
    },
    surroundings: {
      notifications: {
        ...NO_NOTIFICATIONS,
        notifyFileUnsaved: async (_, name) => void posted.push(`no room for ${name}`),
        notifyFileReceived: async (_, name) => void posted.push(`saved ${name}`),
      },
    },
  });
  await until(() => files !== null);
  const file = { id: 'in:Q1ABC:1', from: 'Q1ABC', name: 'a.txt', mimeType: 'text/plain', toAll: false };
  files!.onReceived({ ...file, body: Uint8Array.of(1) }, 'tnc');
  await station.time.advance(150_000);
  isFull = false;
  await station.time.advance(150_000);
  expect(posted).toEqual(['no room for a.txt', 'saved a.txt']);
});

const SILENT_TERMINAL: PacketTerminal = {
  configure() {},
  leave() {},
  state: [],
  calls: [],
  radios: () => [],
  connect: () => ({ problem: 'channel' }),
  send: () => false,
  disconnect() {},
  close() {},
  answer: () => null,
  decline: () => false,
  programSpoke() {},
  noteLinkFrame() {},
  stop() {},
};

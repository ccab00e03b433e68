/*
 * Runs the server inside a whole station and talks to it over real TCP connections, as another
 * program would. `startServer` and `connectProgram` wait until both sides are ready; after that a
 * test sends frames and looks at what the channels got and what the server reports. The station's
 * clock is driven by the tests while the sockets work in real time, so results are awaited with
 * `until` instead of being read at once.
 */
import { connect } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { APP_TOCALL } from '../../config/app-tocall';
import { DEFAULT_KISS_SERVER, type KissServerSettings } from '../../config/kiss-server-settings';
import { frameToAx25, kissEncode } from '../../core';
import { tcpCommands } from '../../host/commands/tcp';
import { KissTransport } from '../../links/kiss-transport';
import { listenTcp } from '../../links/streams/tcp-server';
import { type DrivenStation, IS_CHANNEL, RADIO_CHANNEL, until } from '../../test/driven-station';
import { frameOf } from '../../test/frame-of';
import { lendHostCommands } from '../../test/host-bridge';
import { nodeByteStream } from '../../test/node-streams';
import { startConnectedStation } from '../../test/start-station';
import { KissServer } from './kiss-server';

// The commands are lent right here, while the file loads; what the call returns takes them back
// after the last test.
afterAll(lendHostCommands(tcpCommands));

async function startServer(settings: Partial<KissServerSettings> = {}): Promise<DrivenStation> {
  // On a free port, whichever is set.
  const listen: typeof listenTcp = ({ reach }, handlers) => listenTcp({ port: 0, reach }, handlers);
  const station = await startConnectedStation({
    features: { gateways: { igate: null, digipeater: null, kissServer: (deps) => new KissServer(deps, listen) } },
    config: { kissServer: { ...DEFAULT_KISS_SERVER, enabled: true, ...settings } },
  });
  // The port isn't known before the server listens, and programs connect to the one in its state.
  await until(() => station.app.kissServer.status === 'listening');
  return station;
}

/** Another program, which takes the station for its TNC. */
async function connectProgram(station: DrivenStation) {
  const tnc = new KissTransport('program', () => nodeByteStream(station.app.kissServer.port), { timing: station.time });
  const heard: string[] = [];
  tnc.onFrame(({ raw }) => heard.push(raw));
  // Frames of connected mode are noted by their type alone, in the same list as packets, so the
  // tests can check the order across both.
  tnc.onLinkFrame(({ type }) => heard.push(type));
  await tnc.connect();
  onTestFinished(() => tnc.close());
  // The client's side can be connected before the server has noted it, and what is heard in
  // between would be missed. Counts on a single program per test.
  await until(() => station.app.kissServer.clients.length === 1);
  return { tnc, heard };
}

/** An AX.25 frame of connected mode: the addresses of a packet, and another control byte. */
function linkFrame(source: string, destination: string, control: number): Uint8Array {
  // Each address takes 7 bytes in AX.25, so the first 14 are destination and source without a
  // path. The control byte follows them directly.
  return Uint8Array.from([...frameToAx25(frameOf(`${source}>${destination}:`)).slice(0, 14), control]);
}

test('a program hears what the channels hear, and its packets go out on them', async () => {
  const station = await startServer();
  const { tnc, heard } = await connectProgram(station);
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1:>by radio');
  // A packet from the internet reaches the program wrapped as third-party traffic under the
  // station's own callsign, as a gateway would put it on the air.
  await station.hearOnline('Q2DEF>APRS,TCPIP*,qAC,T2FAKE:>by internet');
  await until(() => heard.length === 2);
  expect(heard).toEqual(['Q1ABC>APRS,WIDE1-1:>by radio', `Q0OWN>${APP_TOCALL}:}Q2DEF>APRS,TCPIP,Q0OWN*:>by internet`]);

  // Four cases: one for every channel, one that RFONLY keeps off the internet, one of another
  // station that the program repeated, and one with a placeholder callsign, which is refused.
  await tnc.send(frameOf('Q0OWN>APRS,WIDE1-1:>everywhere'));
  await tnc.send(frameOf('Q0OWN>APRS,RFONLY:>radio only'));
  await tnc.send(frameOf('Q1ABC>APRS,Q0OWN*:>repeated by the program'));
  await tnc.send(frameOf('N0CALL>APRS:>nobody'));
  await until(() => station.app.kissServer.events.length === 4);
  // The event and the transmission don't come at the same moment, so both are awaited before
  // anything is compared.
  await until(() => station.radio.packets.length >= 3 && station.internet.packets.length > 0);
  expect(station.radio.packets).toEqual([
    'Q0OWN>APRS,WIDE1-1:>everywhere',
    'Q0OWN>APRS,RFONLY:>radio only',
    'Q1ABC>APRS,Q0OWN*:>repeated by the program',
  ]);
  expect(station.internet.packets).toEqual(['Q0OWN>APRS,TCPIP*:>everywhere']);
  // Newest first, so this reads against the order of sending: the refused callsign on top, the
  // packet that went out on both channels last.
  expect(station.app.kissServer.events).toMatchObject([
    { refused: 'callsign', via: [], packetId: null },
    { refused: null, via: [RADIO_CHANNEL] },
    { refused: null, via: [RADIO_CHANNEL], packetId: expect.any(Number) },
    { refused: null, via: [IS_CHANNEL, RADIO_CHANNEL] },
  ]);

  // A program stays through a change of what it may do, and is hung up on when the door is another one.
  const set = (change: Partial<KissServerSettings>) =>
    station.app.updateConfig(({ kissServer }) => ({ kissServer: { ...kissServer, ...change } }));
  await set({ transmit: false });
  await tnc.send(frameOf('Q0OWN>APRS:>too late'));
  await until(() => station.app.kissServer.events[0]?.refused === 'listen-only');
  // Counts packets, not transmissions: the first went out on two channels and adds one to the 3
  // sent. The placeholder and the late packet make the 2 refused.
  expect(station.app.kissServer.clients).toMatchObject([{ sent: 3, refused: 2 }]);
  await set({ reach: 'network' });
  // Both are needed: the old connection has to end, and the server has to be back at listening
  // with its new reach.
  await until(() => tnc.state !== 'connected' && station.app.kissServer.status === 'listening');
  await set({ enabled: false });
  expect(station.app.kissServer).toMatchObject({ status: 'off', clients: [], events: [] });
});

test('what a program sends while the station is halted does not go out long after', async () => {
  const station = await startServer();
  const { tnc } = await connectProgram(station);
  // The station stands still for five minutes, and the program's packet falls into that gap. It
  // must be counted as refused instead of going out when the station wakes.
  station.time.sleep(300_000);
  await tnc.send(frameOf('Q0OWN>APRS:>then'));
  const { runtimes } = station.engine.holdings.modules;
  await until(() => runtimes.kissServer?.state.counters.refused === 1);
  await station.time.advance(10_000);
  await tnc.send(frameOf('Q0OWN>APRS:>now'));
  await until(() => station.radio.packets.length > 0);
  // Just the second packet: the refused one must not follow later.
  expect(station.radio.packets).toEqual(['Q0OWN>APRS:>now']);
});

test('a program holds a connected-mode session, which stays on the radio that hears the other station', async () => {
  const station = await startServer();
  const { tnc, heard } = await connectProgram(station);
  // The control bytes that open a connected-mode session and accept it, both with the poll/final
  // bit set.
  const [sabm, ua] = [0x3f, 0x73];
  await tnc.sendLinkFrame(linkFrame('Q0OWN-1', 'Q9BBS', sabm));
  await until(() => station.radio.transmissions.length === 1);
  expect(station.engine.holdings.modules.runtimes.kissServer?.speaksFor('Q0OWN-1')).toBe(true);
  station.radio.hear(linkFrame('Q9BBS', 'Q0OWN-1', ua));
  // Meant for another station. The program hears it like any TNC would pass it on, but it isn't
  // part of the session: its 2 frames are the SABM that went out and the UA that came back.
  station.radio.hear(linkFrame('Q9BBS', 'Q8XYZ', sabm));
  await until(() => heard.length === 2);
  expect(heard).toEqual(['UA', 'SABM']);
  expect(station.app.kissServer.links).toMatchObject([
    { ours: 'Q0OWN-1', theirs: 'Q9BBS', phase: 'up', channelId: RADIO_CHANNEL, frames: 2 },
  ]);
  // The session belongs to the program and has to go with it.
  await tnc.close();
  await until(() => station.app.kissServer.links.length === 0);
});

test('of what a program sends without end, no more waits than the radio can send in minutes', async () => {
  const station = await startServer();
  const { tnc } = await connectProgram(station);
  // Sent all at once and for the radio alone, which is far slower than the connection. The test
  // asks that some are refused, without fixing how many may wait.
  await Promise.all(Array.from({ length: 5000 }, (_, number) => tnc.send(frameOf(`Q0OWN>APRS,RFONLY:>${number}`))));
  await until(() => (station.app.kissServer.clients[0]?.refused ?? 0) > 0);
});

test('a radio that hangs holds up what a program sends on other channels for a minute, not for good', async () => {
  const station = await startServer();
  const { tnc } = await connectProgram(station);
  // A promise that never settles stands for a radio that hangs.
  station.engine.holdings.hub!.get(RADIO_CHANNEL)!.send = () => new Promise(() => {});
  for (const text of ['first', 'second']) await tnc.send(frameOf(`Q0OWN>APRS:>${text}`));
  // The first packet gets through to the internet, while the second is held up behind the radio's
  // unfinished send. It follows once the station's clock has moved on by 60 seconds.
  await until(() => station.internet.packets.length === 1);
  await station.time.advance(60_000);
  await until(() => station.internet.packets.length === 2);
});

test('a channel that leads to the station’s own port does not keep the radio transmitting', async () => {
  const station = await startServer();
  const { tnc } = await connectProgram(station);
  const { hub, modules } = station.engine.holdings;
  // Closes the circle: the program's own connection becomes a channel of the station, so what the
  // server sends on its channels comes back to it as a program's packet.
  hub?.add(tnc);
  const client = () => modules.runtimes.kissServer!.state.clients[0]!;
  await tnc.send(frameOf('Q0OWN>APRS:>round and round'));
  await tnc.sendLinkFrame(linkFrame('Q0OWN-1', 'Q9BBS', 0x3f));
  // One refusal for each of the two frames, at the point where it has come round too often.
  await until(() => client().refused === 2 && station.radio.transmissions.length > 5);
  // Two frames, three times each: `CirclingFrames` lets three alike pass within five seconds and
  // stops the fourth.
  expect(station.radio.transmissions).toHaveLength(6);

  station.radio.hear('Q1ABC>APRS:>heard');
  await until(() => client().heard > 0);
  // Real time, not the station's: a circle over the sockets would need it to show itself. The
  // limit of 10 is loose, as the test is about an end, not an exact count.
  await wait(100);
  expect(client().heard).toBeLessThan(10);
});

test('a web page can’t have its browser transmit', async () => {
  const station = await startServer();
  const socket = connect(station.app.kissServer.port, '127.0.0.1');
  // The server hangs up while data may still be on its way, which can raise an error that doesn't
  // matter here. Reading on lets the socket notice the end and close.
  socket.on('error', () => {}).resume();
  // A browser's request begins with such a line. The frame after it is a proper one that would be
  // sent from a real program, so it shows that the connection as a whole is turned down.
  socket.write('POST / HTTP/1.1\r\n\r\n');
  socket.write(kissEncode(frameToAx25(frameOf('Q1ABC>APRS:>from a page'))));
  await until(() => socket.closed);
  await station.shown();
  // Not even a refusal is listed: the frame never got as far as being judged as a packet.
  expect([station.radio.transmissions, station.app.kissServer.events]).toEqual([[], []]);
});

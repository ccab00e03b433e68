/*
 * Holds two kinds of link, a KISS TNC and an APRS-IS server, to one shared contract, each through
 * a factory that supplies the link and its far end.
 */
import { FakeAprsIs } from '../test/fake-aprs-is';
import { nodeByteStream, nodeLineStream } from '../test/node-streams';
import { keepsTransportContract, QUICK_RECONNECT, tncOnBench } from '../test/transport-contract';
import { AprsIsTransport } from './aprs-is/aprs-is-transport';
import { KissTransport } from './kiss-transport';

keepsTransportContract('A KISS TNC over TCP', () =>
  tncOnBench((port) => new KissTransport('tnc', () => nodeByteStream(port), { reconnect: QUICK_RECONNECT })),
);

keepsTransportContract('An APRS-IS server', async () => {
  const server = new FakeAprsIs();
  await server.start();
  const config = { callsign: 'N1CALL-5', reconnect: QUICK_RECONNECT };
  // The port is read whenever the link opens a stream, not when the link is built.
  return {
    link: new AprsIsTransport('is', () => nodeLineStream(server.port), config),
    say: (packet) => server.say(packet),
    heard: () => server.packets,
    connections: () => server.clientCount,
    drop: () => server.dropClients(),
    vanish: () => server.stop(),
    comeBack: () => server.start(),
    tearDown: () => server.stop(),
  };
});

import { expect, test } from 'vitest';
import { until } from '../../test/driven-station';
import { startConnectedStation } from '../../test/start-station';
import { NO_SERVICES_FEATURE, type ServiceManifest, type ServicesFeature } from '../features/services';
import { NO_ON_THE_AIR, type OnTheAirFeature } from '../features/small-features';
import { type InboundNotice, NO_NOTIFICATIONS } from '../notifications/api';

const weather = {
  id: 'wxbot',
  callsign: 'WXBOT',
  commands: [{ id: 'now', template: 'now', expectsReply: true, typicalReplySeconds: 60 }],
} as unknown as ServiceManifest;
const qrx = { id: 'qrx', callsign: 'QRX', commands: [{ id: 'relayall' }] } as unknown as ServiceManifest;

const services: ServicesFeature = {
  ...NO_SERVICES_FEATURE,
  registryOf: () => ({
    all: [weather, qrx],
    get: (id) => (id === 'qrx' ? qrx : null),
    byCallsign: (callsign) => [weather, qrx].filter((service) => service.callsign === callsign),
    search: () => [],
    addressesOf: ({ callsign }) => [callsign],
    serviceCallsigns: () => new Set(['WXBOT', 'QRX']),
    serviceAliases: () => new Map(),
  }),
  commandForText: ({ commands }, text) => commands.find(({ template }) => template === text) ?? null,
  findCommand: ({ commands }, id) => commands.find((command) => command.id === id) ?? null,
  renderCommand: () => ({ ok: true, text: 'RELAYALL' }),
  shouldAutoPull: ({ enabled, text, lastPullAt }) => enabled && text.includes('waiting') && lastPullAt === null,
};
const onTheAir: OnTheAirFeature = {
  ...NO_ON_THE_AIR,
  parseOpComplete: (text) => (text.includes('complete') ? {} : null),
  parseBlast: (text) => (text.includes('blast') ? { sender: 'Q7OP', op: 'Q7OP-9', message: text } : null),
};

test('a notice says what a message is about, and none comes for what the user expects anyway', async () => {
  const notices: InboundNotice[] = [];
  const notifyInboundMessage = async (_message: unknown, notice: InboundNotice) => void notices.push(notice);
  const station = await startConnectedStation({
    config: { qrxAutoPull: true, extraIdentities: [{ callsign: 'Q0OWN-5', ack: true, mergeThreads: true }] },
    features: { services, onTheAir },
    surroundings: { notifications: { ...NO_NOTIFICATIONS, notifyInboundMessage } },
  });
  const noticeOf = async (from: string, text: string, to = 'Q0OWN') => {
    const count = notices.length;
    await station.hearOnAir(`${from}>APRS::${to.padEnd(9)}:${text}`);
    await until(() => notices.length > count);
    return notices.at(-1);
  };

  expect(await noticeOf('Q1ABC', 'hello')).toMatchObject({ muted: false });
  expect(await noticeOf('Q1ABC', 'hello', 'Q0OWN-5')).toMatchObject({ title: 'Q1ABC to Q0OWN-5' });
  expect(await noticeOf('Q1ABC', 'blast off')).toMatchObject({ title: 'Q7OP on Q7OP-9' });
  expect(await noticeOf('WXBOT', 'storm warning')).toMatchObject({ muted: false });
  await station.app.send('WXBOT', 'now');
  expect(await noticeOf('WXBOT', 'sunny')).toMatchObject({ muted: true });
  expect(await noticeOf('WXBOT', 'op complete')).toMatchObject({ muted: false, title: 'Your op is complete' });
  await station.time.advance(120_000);
  expect(await noticeOf('WXBOT', 'still sunny')).toMatchObject({ muted: false });

  expect(await noticeOf('QRX', '3 messages waiting')).toMatchObject({ muted: true });
  await until(() => station.radio.packets.some((packet) => packet.includes('::QRX      :RELAYALL')));
  expect(await noticeOf('QRX', '2 messages waiting')).toMatchObject({ muted: false });
});

import { expect, test } from 'vitest';
import { RADIO_CHANNEL, until } from '../../test/driven-station';
import { startConnectedStation, startStation } from '../../test/start-station';
import { type InboundNotice, NO_NOTIFICATIONS } from '../notifications/api';

test('a notice says what a message is about, and none comes for what the user expects anyway', async () => {
  const notices: InboundNotice[] = [];
  const notifyInboundMessage = async (_message: unknown, notice: InboundNotice) => void notices.push(notice);
  const station = await startConnectedStation({
    config: {
      qrxAutoPull: true,
      extraIdentities: ['Q0OWN-5', 'Q0CLUB'].map((callsign) => ({ callsign, ack: true, mergeThreads: true })),
    },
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
  expect(await noticeOf('Q1ABC', 'Is your op complete?')).not.toHaveProperty('title');
  expect(await noticeOf('OTA', 'BLAST Q7OP on Q7OP-9: going QRT')).toMatchObject({ title: 'Q7OP on Q7OP-9' });
  expect(await noticeOf('WXNOW', 'storm warning')).toMatchObject({ muted: false });
  await station.app.send('WXNOW', 'n 1');
  expect(await noticeOf('WXNOW', 'sunny')).toMatchObject({ muted: true });
  expect(await noticeOf('WXNOW', 'Op complete!')).toMatchObject({ muted: false, title: 'Your op is complete' });
  await station.time.advance(120_000);
  expect(await noticeOf('WXNOW', 'still sunny')).toMatchObject({ muted: false });

  expect(await noticeOf('QRX', 'QRX: 3 msgs from 1 stn. Send I')).toMatchObject({ muted: true });
  await until(() => station.radio.packets.some((packet) => packet.includes('::QRX      :RLY ALL')));
  await station.time.advance(120_000);
  expect(await noticeOf('QRX', 'QRX: 2 msgs from 1 stn. Send I')).toMatchObject({ muted: false });
  await station.time.advance(900_000);
  expect(await noticeOf('QRX', 'QRX: 1 msgs from 1 stn. Send I', 'Q0CLUB')).toMatchObject({ muted: true });
  await until(() => station.radio.packets.some((packet) => /^Q0CLUB>.*:RLY ALL/.test(packet)));
});

test.each([
  ['in the app', true],
  ['in another window beside it', false],
])('whoever works %s needs no notification of what the back-end has kept: %s', async (_, hasFocus) => {
  const notices: InboundNotice[] = [];
  const notifyInboundMessage = async (_message: unknown, notice: InboundNotice) => void notices.push(notice);
  const station = await startStation({
    surroundings: { notifications: { ...NO_NOTIFICATIONS, notifyInboundMessage } },
  });
  station.front.hostSays(true, hasFocus);
  const missed = { line: 'Q1ABC>APRS,TCPIP*::Q0OWN    :hello', receivedAt: station.time.now(), acked: false };
  await station.engine.holdings.messaging.fileFromServer([missed]);
  await until(() => notices.length > 0);
  expect(notices).toMatchObject([{ muted: hasFocus }]);
});

test('a post stands once in its net, also where another callsign of the operator is a member, and each is acknowledged', async () => {
  const station = await startConnectedStation({
    config: { extraIdentities: [{ callsign: 'Q0OWN-5', ack: true }] },
  });
  await station.app.send('ANSRVR', 'CQ HIKERS good morning', { requestAck: false });
  await station.hearOnAir('Q0OWN>APRS::Q0OWN-5  :N:HIKERS good morning{A0');
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :N:HIKERS hello{A1');
  await station.hearOnAir('Q1ABC>APRS::Q0OWN-5  :N:HIKERS hello{A2');
  await until(() => station.radio.packets.length === 4);
  const posts = await station.app.messagesFor('net:HIKERS');
  expect(posts.map(({ direction, text }) => [direction, text])).toEqual([
    ['out', 'good morning'],
    ['in', 'hello'],
  ]);
  const acks = station.radio.packets.slice(1).map((packet) => packet.replace(/>.*::/, ' to '));
  expect(acks).toEqual(['Q0OWN-5 to Q0OWN    :ackA0', 'Q0OWN to Q1ABC    :ackA1', 'Q0OWN-5 to Q1ABC    :ackA2']);
});

test('a message to a group is shown when its channel hears it, also after another one', async () => {
  const messageGroups = [{ name: 'ALL', enabled: true, receiveVia: [RADIO_CHANNEL], sendVia: [], offAt: null }];
  const station = await startConnectedStation({ config: { messageGroups } });
  const posts = async () => (await station.app.messagesFor('group:ALL')).map(({ text }) => text);
  await station.hearOnline('Q1ABC>APRS,Q1DIG*,qAR,Q1GATE::ALL      :anybody there?');
  expect(await posts()).toEqual([]);
  for (const path of ['Q1DIG*', 'Q1DIG,Q2DIG*'])
    await station.hearOnAir(`Q1ABC>APRS,${path}::ALL      :anybody there?`);
  expect(await posts()).toEqual(['anybody there?']);
  expect(station.window.threads.get().unread).toBe(1);
});

test.each([
  ['service:APSPOT', 2],
  ['direct:BBS', 2],
  // He hasn't heard what he was answered.
  ['direct:Q1ABC', 1],
])('of two answers in the same words, without a number, %s shows %i', async (thread, shown) => {
  const station = await startConnectedStation();
  const peer = thread.split(':')[1]!;
  const hearAnswer = () => station.hearOnAir(`${peer}>APRS::Q0OWN    :spotted, 73`);
  for (const spot of ['14.285 SSB', '7.032 CW']) {
    await station.app.send(peer, spot, { requestAck: false });
    await station.time.advance(35_000);
    await hearAnswer();
    await station.time.advance(35_000);
    await hearAnswer();
  }
  const heard = (await station.app.messagesFor(thread)).filter(({ direction }) => direction === 'in');
  expect(heard).toHaveLength(shown);
});

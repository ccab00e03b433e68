import { expect, onTestFinished, test, vi } from 'vitest';
import { type DrivenStation, until } from '../../test/driven-station';
import { startConnectedStation } from '../../test/start-station';
import { engineServices } from '../engine-services';
import { type DeliveryAction, type InboundNotice, NO_NOTIFICATIONS } from '../notifications/api';
import { windowPresence } from '../window-presence';

/** What the station has sent by radio, each packet once. */
function onAir({ radio }: DrivenStation): readonly string[] {
  return radio.packets.map((packet) => packet.slice(packet.indexOf('::') + 2));
}

const SHORT_LADDER = { messageRetrySeconds: 10, messageRetryAttempts: 3 } as const;

test('a message is acknowledged where it came from, filed, and told to the user unless they are reading along', async () => {
  const notices: [string, InboundNotice][] = [];
  const notifications = {
    ...NO_NOTIFICATIONS,
    notifyInboundMessage: async ({ text }: { readonly text: string }, notice: InboundNotice) =>
      void notices.push([text, notice]),
  };
  const station = await startConnectedStation({ surroundings: { notifications } });
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1::Q0OWN    :are you there?{07');
  await until(() => station.radio.packets.length > 0);
  expect(onAir(station)).toEqual(['Q1ABC    :ack07']);
  await until(() => notices.length === 1);
  expect(notices[0]).toEqual(['are you there?', expect.objectContaining({ muted: false, conversation: true })]);
  expect(station.window.threads.get()).toMatchObject({ unread: 1, threads: [{ id: 'direct:Q1ABC' }] });

  station.front.hostSays(true);
  await station.app.setActiveThread('direct:Q1ABC');
  await station.hearOnline('Q1ABC>APRS,TCPIP*,qAC,T2FAKE::Q0OWN    :hello again{08');
  await until(() => station.internet.packets.some((packet) => packet.endsWith('::Q1ABC    :ack08')));
  await station.shown();
  expect(notices).toHaveLength(1);
  expect((await station.app.messagesFor('direct:Q1ABC')).map(({ text }) => text)).toEqual([
    'are you there?',
    'hello again',
  ]);
});

test('a conversation left open in a window that nobody looks at reads nothing', async () => {
  const notifyInboundMessage = vi.fn(async () => {});
  const station = await startConnectedStation({
    surroundings: { notifications: { ...NO_NOTIFICATIONS, notifyInboundMessage } },
  });
  const [behind, inUse] = [new AbortController(), new AbortController()];
  onTestFinished(() => [behind, inUse].forEach((window) => void window.abort()));
  const { holdings } = station.engine;
  await engineServices(holdings, behind.signal).engine.setActiveThread('direct:Q1ABC');
  await engineServices(holdings, inUse.signal).engine.setActiveThread('direct:Q2ABC');
  await windowPresence(behind.signal).setInFront(true, false);
  await windowPresence(inUse.signal).setInFront(true, true);
  station.front.hostSays(true);

  await station.hearOnAir('Q2ABC>APRS::Q0OWN    :seen{01');
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :I need help{02');
  await until(() => notifyInboundMessage.mock.calls.length > 0);
  expect(notifyInboundMessage).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ text: 'I need help' }),
    expect.objectContaining({ muted: false }),
  );
  expect(station.window.threads.get().unread).toBe(1);
});

test('a conversation that is deleted unread takes its notifications along', async () => {
  const dismissThreadNotifications = vi.fn(async () => {});
  const station = await startConnectedStation({
    surroundings: { notifications: { ...NO_NOTIFICATIONS, dismissThreadNotifications } },
  });
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :buy now');
  await station.app.deleteThread('direct:Q1ABC');
  expect(dismissThreadNotifications).toHaveBeenCalledExactlyOnceWith('direct:Q1ABC');
});

test('a message is repeated on time until it is acknowledged, also after a restart in between', async () => {
  const first = await startConnectedStation({ config: SHORT_LADDER });
  const sentAt = first.time.now();
  await first.app.send('Q1ABC', 'on my way');
  const { id } = (await first.app.messagesFor('direct:Q1ABC'))[0]!;
  await first.time.advance(14_000);
  await until(() => onAir(first).length === 2);
  const [copy] = onAir(first);
  expect(copy).toMatch(/^Q1ABC {4}:on my way\{/);
  // 10 seconds and what chance adds, though the station looks for due messages only every 5 seconds.
  expect(await first.app.deliveryDetail(id)).toMatchObject({ lastSentAt: sentAt + 12_500 });

  const second = await startConnectedStation({ database: first.database, time: first.time });
  await second.time.advance(5_000);
  await until(() => onAir(second).length === 1);
  expect(onAir(second)).toEqual([copy]);
  const number = copy?.slice(copy.indexOf('{') + 1, copy.indexOf('{') + 3);
  await second.hearOnAir(`Q1ABC>APRS::Q0OWN    :ack${number}`);
  await second.time.advance(600_000);
  expect(onAir(second)).toHaveLength(1);
  const [message] = await second.app.messagesFor('direct:Q1ABC');
  expect(message).toMatchObject({ state: 'acked', resolvedVia: 'rf' });
});

test('what held for the moment is not sent an hour later, neither by a restart nor by a link that comes back', async () => {
  const first = await startConnectedStation({ config: { retryWhenHeard: 'always' } });
  await first.app.send('OTA', 'HOST Prater');
  await first.app.send('Q1NET', 'good evening', { held: { slug: 'evening-net' } });
  await first.app.send('WLNK-1', 'K3');
  await first.app.send('WLNK-1', 'SMS home@example.org on my way');
  await first.stop();
  await first.time.advance(3_600_000);

  const second = await startConnectedStation({ database: first.database, time: first.time });
  await second.time.advance(15_000);
  await until(() => onAir(second).length > 0);
  expect(onAir(second)).toEqual([expect.stringContaining('on my way')]);
  const [host] = await second.app.messagesFor('service:OTA');
  expect(host).toMatchObject({ state: 'failed' });
  expect(second.app.heardWatches).toEqual([]);

  const { channels } = second.app.config;
  await second.app.updateConfig({ channels: channels.map((channel) => ({ ...channel, enabled: false })) });
  await second.app.send('APSPOT', '! POTA US-2178 14.285 SSB CQ', { requestAck: false });
  await second.time.advance(3_600_000);
  await second.app.updateConfig({ channels });
  await second.connected();
  await second.time.advance(15_000);
  await second.app.retry(host!.id);
  await until(() => onAir(second).some((packet) => packet.includes('HOST')));
  expect(onAir(second).filter((packet) => /POTA|evening|K3/.test(packet))).toEqual([]);
});

test('a message that nobody answered goes out again when its station is heard', async () => {
  const station = await startConnectedStation({ config: { ...SHORT_LADDER, retryWhenHeard: 'always' } });
  await station.app.send('Q1ABC-7', 'call me');
  await station.time.advance(120_000);
  await station.shown();
  const [message] = await station.app.messagesFor('direct:Q1ABC');
  expect(message).toMatchObject({ state: 'failed', attempts: 3 });
  await until(() => station.app.heardWatches.length === 1);
  await until(() => station.internet.comments.some((comment) => comment.includes('Q1ABC-7')));

  const copies = onAir(station).length;
  await station.hearOnAir('Q1ABC>APRS:>another SSID');
  expect(onAir(station)).toHaveLength(copies);
  await station.hearOnAir('Q1ABC-7>APRS:>back again');
  await until(() => onAir(station).length === copies + 1);
  expect(onAir(station).at(-1)).toBe(onAir(station)[0]);
  await station.app.block('Q1ABC-7');
  await until(() => station.app.heardWatches.length === 0);
});

test('a message that was being tried again when a backup was made doesn’t seem to be once that is restored', async () => {
  const station = await startConnectedStation({ config: { ...SHORT_LADDER, retryWhenHeard: 'always' } });
  await station.app.send('Q1ABC', 'call me');
  await station.time.advance(120_000);
  await until(() => station.app.heardWatches.length === 1);
  await station.hearOnAir('Q1ABC>APRS:>back again');
  await until(() => typeof station.app.heardWatches[0]?.cycleStartedAt === 'number');
  await station.app.applyBackup(await station.app.exportBackup(), { mode: 'restore' });
  expect(station.app.heardWatches).toEqual([]);
});

test('a merged backup of another device leaves the messages that wait there to it', async () => {
  const other = await startConnectedStation({ config: { ...SHORT_LADDER, retryWhenHeard: 'always' } });
  await other.app.send('Q1ABC', 'call me');
  await other.time.advance(120_000);
  await until(() => other.app.heardWatches.length === 1);
  const backup = await other.app.exportBackup();
  const station = await startConnectedStation();
  await station.app.applyBackup(backup, { mode: 'merge' });
  expect(station.app.heardWatches).toEqual([]);
});

test('a message for the radio alone goes out again once its station is heard there, though the internet was first', async () => {
  const config = { ...SHORT_LADDER, retryWhenHeard: 'always', messageRoute: 'rf' } as const;
  const station = await startConnectedStation({ config });
  await station.app.send('Q1ABC', 'call me');
  await station.time.advance(120_000);
  await until(() => station.app.heardWatches.length === 1);

  const copies = onAir(station).length;
  await station.hearOnline('Q1ABC>APRS,WIDE1-1,qAR,Q3GATE:>back again');
  expect(onAir(station)).toHaveLength(copies);
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1:>back again');
  await until(() => onAir(station).length === copies + 1);
});

test('whether messages wait for their station is asked once, and the answer holds for all that failed meanwhile', async () => {
  const told: string[] = [];
  const notifications = {
    ...NO_NOTIFICATIONS,
    notifyDeliveryFailed: async ({ text }: { readonly text: string }) => void told.push(text),
  };
  const station = await startConnectedStation({ config: SHORT_LADDER, surroundings: { notifications } });
  station.front.hostSays(true);
  await station.app.send('Q1ABC', 'one two three four '.repeat(8));
  await station.app.send('Q1ABC', 'five six seven eight '.repeat(8));
  while (!station.app.retryOffer || told.length === 0) {
    await station.time.advance(5_000);
    await station.shown();
  }
  // Which of them fails first depends on how fast the links take their copies.
  const other = station.app.retryOffer.text.startsWith('one two') ? /^five six/ : /^one two/;
  await station.app.answerRetryOffer(true);
  await station.time.advance(120_000);
  await until(() => station.app.heardWatches.length === 6);
  await station.shown();
  expect([told, station.app.retryOffer]).toEqual([[expect.stringMatching(other)], null]);
});

test('whoever works in another window is told that a message wasn’t delivered, and asked in this one', async () => {
  const told: string[] = [];
  const notifications = {
    ...NO_NOTIFICATIONS,
    notifyDeliveryFailed: async ({ text }: { readonly text: string }, kind: string) => void told.push(text, kind),
  };
  const station = await startConnectedStation({ config: SHORT_LADDER, surroundings: { notifications } });
  station.front.hostSays(true, false);
  await station.app.send('Q1ABC', 'call me');
  await station.time.advance(120_000);
  await until(() => told.length > 0);
  // It has no button to answer the question, which would still stand here.
  expect(told).toEqual(['call me', 'exhausted']);
  expect(station.app.retryOffer).toMatchObject({ text: 'call me' });
});

test('nobody is asked any longer about a message that has arrived after all', async () => {
  const station = await startConnectedStation({ config: SHORT_LADDER });
  station.front.hostSays(true);
  for (const text of ['first', 'second']) await station.app.send('Q1ABC', text);
  const asked = () => station.app.retryOffer?.text;
  await station.time.advance(120_000);
  await until(() => asked() !== undefined);
  await station.shown();
  const answer = async (text: string) => {
    const [, number] = onAir(station).flatMap((packet) => new RegExp(`:${text}\\{(..)`).exec(packet) ?? []);
    await station.hearOnAir(`Q1ABC>APRS::Q0OWN    :ack${number}`);
    await station.time.advance(5000);
  };
  const one = asked()!;
  const other = one === 'first' ? 'second' : 'first';
  await answer(one);
  await until(() => asked() === other);
  await answer(other);
  await until(() => asked() === undefined);
});

test('a long message that isn’t delivered is told of once, and the answer holds for all its parts', async () => {
  const told: string[] = [];
  let press = (_action: DeliveryAction, _messageId: string) => {};
  const notifications = {
    ...NO_NOTIFICATIONS,
    notifyDeliveryFailed: async ({ id }: { readonly id: string }) => void told.push(id),
    onNotificationAction: (listener: typeof press) => {
      press = listener;
      return () => {};
    },
  };
  const station = await startConnectedStation({ config: SHORT_LADDER, surroundings: { notifications } });
  await station.app.send('Q1ABC', 'one two three four '.repeat(8));
  await station.time.advance(300_000);
  const states = async () => (await station.app.messagesFor('direct:Q1ABC')).map(({ state }) => state);
  await vi.waitFor(async () => expect(new Set(await states())).toEqual(new Set(['failed'])));
  await station.shown();
  expect(told).toHaveLength(1);
  press('retry-when-heard', told[0]!);
  await until(() => station.app.heardWatches.length === 3);
});

test('a notification of what wasn’t delivered goes when it is', async () => {
  const told: string[] = [];
  const gone: string[] = [];
  const notifications = {
    ...NO_NOTIFICATIONS,
    notifyDeliveryFailed: async ({ id }: { readonly id: string }) => void told.push(id),
    dismissDeliveryFailed: async (ids: readonly string[]) => void gone.push(...ids),
  };
  const station = await startConnectedStation({ config: SHORT_LADDER, surroundings: { notifications } });
  await station.app.send('Q1ABC', 'call me');
  await station.time.advance(120_000);
  await until(() => told.length === 1);
  await station.hearOnAir(`Q1ABC>APRS::Q0OWN    :ack${/\{(..)/.exec(onAir(station)[0]!)?.[1]}`);
  await until(() => gone.length > 0);
  expect(gone).toEqual(told);
});

test.each([
  ['itself', (ack: string) => ack],
  ['through a gate', (ack: string) => `Q9GATE>APRS:}${ack.replace('>APRS', '>APRS,TCPIP,Q9GATE*')}`],
])('an acknowledgement that comes %s after the last try ends the wait for its station', async (_, onTheAir) => {
  let press = (_action: DeliveryAction, _messageId: string) => {};
  const notifications = {
    ...NO_NOTIFICATIONS,
    onNotificationAction: (listener: typeof press) => {
      press = listener;
      return () => {};
    },
  };
  const station = await startConnectedStation({
    config: { ...SHORT_LADDER, retryWhenHeard: 'always' },
    surroundings: { notifications },
  });
  await station.app.send('Q1ABC', 'call me');
  await station.time.advance(120_000);
  await until(() => station.app.heardWatches.length === 1);
  await station.hearOnAir('Q1ABC>APRS:>back again');
  await until(() => onAir(station).length === 4);
  await station.time.advance(120_000);
  // For the next hour it would not be sent again.
  await until(() => station.app.heardWatches[0]?.cyclesDone === 1 && onAir(station).length === 6);
  const copies = onAir(station);
  await station.hearOnAir(onTheAir(`Q1ABC>APRS::Q0OWN    :ack${/\{(..)/.exec(copies[0]!)?.[1]}`));
  await until(() => station.app.heardWatches.length === 0);
  const [message] = await station.app.messagesFor('direct:Q1ABC');
  expect(message).toMatchObject({ state: 'acked', resolvedVia: 'rf' });
  // The notification that it wasn't delivered is still there.
  press('retry-now', message!.id);
  await station.time.advance(60_000);
  expect(onAir(station)).toEqual(copies);
});

test('what the station says to itself has arrived as soon as it is on the air', async () => {
  const station = await startConnectedStation({ config: SHORT_LADDER });
  await station.app.send('Q0OWN', 'does my radio work?');
  await station.time.advance(120_000);
  await station.shown();
  const messages = await station.app.messagesFor('direct:Q0OWN');
  expect(messages.map(({ direction, state }) => [direction, state])).toEqual([
    ['out', 'acked'],
    ['in', null],
  ]);
  expect(onAir(station)).toHaveLength(1);
});

test('what a recording brings is shown, and nothing is sent because of it', async () => {
  const station = await startConnectedStation({ config: { ...SHORT_LADDER, retryWhenHeard: 'always' } });
  await station.app.send('Q1ABC', 'first');
  await station.time.advance(120_000);
  await station.app.send('Q2ABC', 'second');
  await station.shown();
  const sent = [...station.radio.packets];
  const number = /\{(..)/.exec(sent.at(-1) ?? '')?.[1];
  const recorded = [
    'Q1ABC>APRS::Q0OWN    :do you copy?{33',
    'Q1ABC>APRS::Q0OWN    :?APRST',
    `Q2ABC>APRS::Q0OWN    :ack${number}`,
  ];
  const entries = recorded.map((raw, place) => ({ raw, at: 1000 + place, rf: true, via: 'tnc' }));
  expect(await station.app.startReplay(entries, { speed: 1, label: 'yesterday' })).toBeNull();
  await station.time.advance(1000);
  await station.shown();
  const heard = await station.app.messagesFor('direct:Q1ABC');
  expect(heard.map(({ text }) => text)).toEqual(['first', 'do you copy?', '?APRST']);
  expect(station.radio.packets).toEqual(sent);
  expect((await station.app.messagesFor('direct:Q2ABC'))[0]).toMatchObject({ state: 'transmitted' });
  expect(station.app.stationQueries).toEqual([]);

  // The same packet, sent now.
  await station.hearOnAir(recorded[0]!);
  await until(() => onAir(station).includes('Q1ABC    :ack33'));
});

test('queries are answered when the operator allows it, not too often, and not when everybody is asked', async () => {
  const messageGroups = [{ name: 'ALL', enabled: true, receiveVia: [], sendVia: [], offAt: null }];
  const station = await startConnectedStation({ config: { messageGroups } });
  for (const to of ['BLN1', 'ALL ']) await station.hearOnAir(`Q3ABC>APRS::${to}     :?APRST`);
  const ask = async (from: string, text: string, number = '') => {
    await station.hearOnAir(`${from}>APRS,Q5DIG*::Q0OWN    :${text}${number}`);
    await until(() => station.app.stationQueries[0]?.query === text);
    return station.app.stationQueries[0];
  };
  expect(await ask('Q1ABC', '?APRST', '{1')).toMatchObject({ from: 'Q1ABC', own: 'Q0OWN', outcome: 'answered' });
  const answered = ['Q1ABC    :ack1', 'Q1ABC    :Q1ABC>APRS,Q5DIG*'];
  await until(() => onAir(station).length === 2);
  expect(onAir(station)).toEqual(answered);
  expect(await ask('Q2ABC', '?APRSS')).toMatchObject({ outcome: 'rate-limited' });
  expect(await ask('Q2ABC', '?APRSP')).toMatchObject({ outcome: 'off' });
  expect(await ask('Q2ABC', '?IGATE')).toMatchObject({ outcome: 'igate-off' });
  await station.time.advance(30_000);
  expect(await ask('Q1ABC', '?PING?')).toMatchObject({ outcome: 'rate-limited' });
  expect(onAir(station)).toEqual(answered);
});

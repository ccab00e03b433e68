/*
 * Drives a whole messaging station through two loopback links, a radio and one to the internet,
 * over a test store and a clock that moves when a test moves it. Raw packet lines go in by hear(),
 * and the tests look at what was transmitted, at the events and at the stored rows. Filing goes on
 * behind the calls, so tests settle the service before they read the store, and tick it to have
 * waiting messages sent. Several tests replace a method of a link or of the store to hold it up or
 * make it fail.
 */
import { expect, test, vi } from 'vitest';
import { parseCallsign } from '../core';
import { REPLAY_TRANSPORT_ID } from '../links/replay';
import type { FrameMeta } from '../links/transport';
import { DrivenTime } from '../test/driven-time';
import { frameOf } from '../test/frame-of';
import { LoopbackChannel, LoopbackTransport } from '../test/loopback';
import { startStation } from '../test/messaging-station';
import { openTestStore } from '../test/test-store';
import type { MessagingConfig, MessagingEvent } from './messaging-types';

class TestLink extends LoopbackTransport {
  pauseReceiving?: (isPaused: boolean) => void;

  hear(line: string, receivedAt: number, meta?: Partial<FrameMeta>): void {
    this.emitFrame(frameOf(line), this.meta(receivedAt, meta));
  }
}

/** The station N0CALL with a radio and a link to the internet. */
async function newStation(config: Partial<MessagingConfig> = {}) {
  const time = new DrivenTime();
  // Two channels, so that what went by radio can be told from what went by the internet; one clock
  // drives them both.
  const [air, internet] = [new LoopbackChannel({ timing: time }), new LoopbackChannel({ timing: time })];
  const links = {
    tnc: new TestLink('tnc', air),
    is: new TestLink('is', internet, { isLocalRF: false }),
  };
  const store = await openTestStore('N0CALL');
  const station = await startStation({ callsign: 'N0CALL', store, time, links: Object.values(links), config });
  return {
    ...station,
    time,
    links,
    /** What the station sent by radio. */
    sent: () => air.transmitted.map(({ raw }) => raw),
    sentToInternet: () => internet.transmitted.map(({ raw }) => raw),
    hear: async (link: keyof typeof links, line: string, meta?: Partial<FrameMeta>) => {
      links[link].hear(line, time.now(), meta);
      await station.messaging.settle();
    },
    eventsOf: <Type extends MessagingEvent['type']>(type: Type) =>
      station.events.filter((event): event is Extract<MessagingEvent, { type: Type }> => event.type === type),
  };
}

// The second column names the one link that stays up; null closes both. The last two are a piece
// of the text for the user and the code that carryProblem gives for the same obstacle.
test.each<
  [string, keyof Awaited<ReturnType<typeof newStation>>['links'] | null, Partial<MessagingConfig>, string, string]
>([
  ['any link', null, {}, 'No transmit-capable transport is connected', 'no-link'],
  ['the links that the settings name', 'is', { sendVia: ['tnc'] }, 'None of the channels your', 'send-via'],
  ['a radio', 'is', { sendPolicy: 'rf' }, 'This message only goes out over the air', 'no-radio'],
  ['a radio for a path that avoids the internet', 'is', { path: ['NOGATE'] }, 'Your path says NOGATE', 'path'],
  ['the internet', 'tnc', { sendPolicy: 'internet-only' }, 'Your Messages setting sends over', 'no-internet'],
])('without %s a message waits, and the user learns why', async (_, up, config, reason, problem) => {
  const { messaging, tracker, links, eventsOf } = await newStation(config);
  for (const link of Object.values(links)) if (link.id !== up) await link.close();
  expect(messaging.carryProblem('N1PEER', 'Hello')).toBe(problem);
  const { messageIds, queued } = await messaging.send('N1PEER', 'Hello');
  expect(queued).toEqual(messageIds);
  // The error event is marked as blocked and names the message, which stays queued with no attempt
  // counted, so that it goes out as new when a link is there.
  expect(eventsOf('error')).toMatchObject([
    { messageId: queued[0], blocked: true, error: { message: expect.stringContaining(reason) } },
  ]);
  expect(tracker.get(queued[0]!)).toMatchObject({ state: 'queued', attempts: 0 });

  for (const link of Object.values(links)) await link.connect();
  expect(await messaging.tick()).toEqual({ retried: 0, sent: 1 });
});

// The second part waits for a later tick, so one id comes back as queued. The bulletin breaks
// after 63 characters, because the next word would make 69 and an APRS message holds 67. Its lines
// run from slot 9 on to slot 0, and wx-1 becomes WX1.
test('a message goes out in parts, a bulletin over several lines', async () => {
  const { messaging, time, sent } = await newStation({ replyAckCapable: true });
  const { queued } = await messaging.send('n1peer-4', 'ten chars '.repeat(11));
  expect(queued).toHaveLength(1);
  await messaging.sendBulletin({ text: 'ten chars '.repeat(11), group: 'wx-1', startSlot: 9 });
  await messaging.send('N1PEER', 'Never mind', { requestAck: false });
  await time.advance(10_000);
  await messaging.tick();
  expect(sent()).toEqual([
    `N0CALL>APZ001,WIDE1-1::N1PEER-4 :${'ten chars '.repeat(5)}ten (1/2){00}`,
    `N0CALL>APZ001,WIDE1-1::BLN9WX1  :${'ten chars '.repeat(6)}ten`,
    'N0CALL>APZ001,WIDE1-1::N1PEER   :Never mind',
    `N0CALL>APZ001,WIDE1-1::N1PEER-4 :chars ${'ten chars '.repeat(5)}(2/2){01}`,
    `N0CALL>APZ001,WIDE1-1::BLN0WX1  :${'chars ten '.repeat(4)}chars`,
  ]);
});

test.each([
  ['SMS', '@5551234 '],
  ['ANSRVR', 'CQ HAM '],
])('every part of a text that %s passes on names the one that it is for', async (server, opening) => {
  const { messaging, time, sent } = await newStation();
  // Every space of the opening is blown up to sixty, and the parts must still have it with single
  // ones. A second part without the opening would not tell the server whom it is for.
  await messaging.send(server, `${opening.replaceAll(' ', ' '.repeat(60))}${'ten chars '.repeat(8)}`);
  await time.advance(10_000);
  await messaging.tick();
  expect(sent()).toHaveLength(2);
  for (const line of sent()) expect(line).toContain(`::${server.padEnd(9)}:${opening}ten `);
});

test('a link that takes a copy late widens the way it went', async () => {
  const { messaging, links, store } = await newStation();
  let accept = () => {};
  // The internet link holds its copy until accept() is called, while the radio takes its own at
  // once.
  links.is.send = () => new Promise((resolve) => (accept = resolve));
  const { messageIds } = await messaging.send('N1PEER', 'Hello');
  const stored = async () => {
    await messaging.settle();
    return store.messages.getMessage(messageIds[0]!);
  };
  expect(await stored()).toMatchObject({ state: 'transmitted', attempts: 1, transmittedVia: 'rf' });
  accept();
  // Lets the callbacks of the accepted promise run, so that settle() finds the write they queue.
  await new Promise(setImmediate);
  // The late copy belongs to the same attempt, so the count stays at 1.
  expect(await stored()).toMatchObject({ attempts: 1, transmittedVia: 'both' });
});

test('a message that was given up is delivered after all when its acknowledgement comes the next day', async () => {
  const { messaging, store, time, hear, eventsOf } = await newStation();
  // Slot 2 begins at 2 × 324 = 648, which is I0, the number that the other message below is given
  // too.
  await messaging.setWireIdSlot(2);
  const { messageIds } = await messaging.send('N1PEER', 'Hello');
  for (let copy = 0; copy < 7; copy++) {
    await time.advance(200_000);
    await messaging.tick();
  }
  const stored = () => store.messages.getMessage(messageIds[0]!);
  await messaging.settle();
  expect((await stored())?.state).toBe('failed');
  await time.advance(86_400_000);
  // The operator's phone has a callsign of its own, and counts its messages by itself.
  const [to, from] = [parseCallsign('N1PEER')!, parseCallsign('N0CALL-7')!];
  await store.outbound.recordOutbound({ id: 'phone', to, from, text: 'Hi', wireId: 'I0', createdAt: time.now() });
  // Marks the row as one that came from another device. Its sender is N0CALL-7, so an
  // acknowledgement addressed to N0CALL must pass it by.
  await store.db.execute("UPDATE messages SET origin = 'sync' WHERE id = 'phone'");
  // The same acknowledgement comes twice, in lower case and once with the closing brace of a
  // reply-ack; the delivery is told once.
  for (const end of ['', '}']) await hear('is', `N1PEER>APRS::N0CALL   :acki0${end}`);
  expect(await stored()).toMatchObject({ state: 'acked', resolvedVia: 'is' });
  expect(eventsOf('delivery').filter(({ state }) => state === 'acked')).toHaveLength(1);
});

test('a copy under way on a slow link is not sent twice, and no further one once the message is stopped', async () => {
  const { messaging, tracker, links, time, sent } = await newStation();
  await links.is.close();
  const transmit = links.tnc.send.bind(links.tnc);
  let hold: Promise<void> = Promise.resolve();
  let release = () => {};
  links.tnc.send = (frame) => hold.then(() => transmit(frame));
  hold = new Promise((resolve) => (release = resolve));
  const sending = messaging.send('N1PEER', 'Hello');
  while (tracker.pending().length === 0) await new Promise(setImmediate);
  // Three seconds are enough for send() to return without the link's answer. It calls the message
  // queued although a copy is under way, and the tick that follows must leave it alone.
  await time.advance(3000);
  const { messageIds, queued } = await sending;
  expect(queued).toEqual(messageIds);
  await messaging.tick();
  release();
  await new Promise(setImmediate);
  expect(sent()).toHaveLength(1);

  await time.advance(60_000);
  // The tick is started but not awaited, so the stop comes while the pass that would send a second
  // copy is running. The outcome still tells the time of the first copy, sixty seconds ago.
  const passing = messaging.tick();
  const outcome = await messaging.stopSending(messageIds[0]!);
  await passing;
  expect(outcome).toMatchObject({ state: 'transmitted', transmittedAt: time.now() - 60_000 });
  expect(await messaging.stopSending(messageIds[0]!)).toEqual(outcome);
  expect(sent()).toHaveLength(1);
});

test('a message is filed once and every copy of it acknowledged, but not twice within five seconds', async () => {
  const { messaging, time, hear, sent, eventsOf, store } = await newStation();
  const heard = 'N1PEER>APRS,N2DIGI*::N0CALL   :Hello{7}';
  const gated = (gate: string) => `${gate}>APRS,WIDE1-1:}N1PEER>APRS,TCPIP,${gate}*::N0CALL   :Hello{7}`;
  // Each row has the wait in milliseconds before the copy, its link, the line and the
  // acknowledgements sent so far. The copy after 3 seconds gets none, the one at 20 seconds does.
  // Of the gated copies, the second comes 2 seconds after an acknowledgement and the third 12
  // seconds after it.
  const copies = [
    [0, 'tnc', heard, 1],
    [3_000, 'is', heard, 1],
    [17_000, 'tnc', heard, 2],
    // The hub takes this one for a new packet.
    [30_000, 'tnc', heard, 3],
    [10_000, 'tnc', gated('N3GATE'), 4],
    [2_000, 'tnc', gated('N4GATE'), 4],
    [10_000, 'tnc', gated('N4GATE'), 5],
    [2_000, 'tnc', gated('N3GATE'), 5],
  ] as const;
  for (const [wait, link, line, acks] of copies) {
    await time.advance(wait);
    await hear(link, line);
    expect(sent()).toHaveLength(acks);
  }
  await messaging.settle();
  expect(sent()[0]).toBe('N0CALL>APZ001,WIDE1-1::N1PEER   :ack7}');
  // Eight copies make four inbound events, and the first alone notifies the user.
  expect(eventsOf('inbound').map(({ notify, receivedVia }) => [notify, receivedVia])).toEqual([
    [true, 'rf'],
    [false, 'rf'],
    [false, 'rf'],
    [false, 'rf'],
  ]);
  expect(await store.messages.listMessages('direct:N1PEER')).toHaveLength(1);
});

test('servers wait while more is heard than the disk takes, radios do not, and nothing of it is lost', async () => {
  const { hub, links, store, messaging, time } = await newStation();
  const paused: boolean[] = [];
  links.is.pauseReceiving = (isPaused) => paused.push(isPaused);
  // Would add to the same list, so the expectations below also show that the radio is left
  // running.
  links.tnc.pauseReceiving = () => paused.push(true);
  // The loop never yields, so nothing is filed meanwhile: with the 2001st packet more than 2000
  // wait, and the link is paused once.
  for (let i = 0; i < 2500; i++) links.is.hear(`N1PEER>APRS,TCPIP*:>status ${i}`, time.now());
  expect(paused).toEqual([true]);
  // As when the settings of its channel change.
  hub.remove('is');
  hub.add(links.is);
  // The link that is added again is paused at once, as the packets still wait.
  expect(paused).toEqual([true, true]);
  await messaging.settle();
  expect(paused).toEqual([true, true, false]);
  expect(await store.packets.count()).toBe(2500);
});

test('a message is not sent again while its acknowledgement waits for the disk', async () => {
  const { messaging, store, links, sent, time } = await newStation();
  await messaging.send('N1PEER', 'Hello');
  await messaging.settle();
  const { messageId } = messaging.awaitingAck()[0]!;
  let goOn = () => {};
  // An open transaction that ends with goOn() stands for a busy disk.
  const hanging = store.db.transaction(
    () =>
      new Promise<void>((resolve) => {
        goOn = resolve;
      }),
  );
  for (let i = 0; i < 10; i++) {
    for (const link of [links.tnc, links.is]) link.hear(`N2PEER>APRS:>before it, ${i}`, time.now());
  }
  void messaging.settle();
  await time.advance(0);
  links.tnc.hear(`N1PEER>APRS::N0CALL   :ack${messageId}`, time.now());
  await time.advance(60_000);
  // A minute later a further copy would be due. The pass has to wait for the acknowledgement,
  // which has been heard but not filed.
  const pass = messaging.tick();
  goOn();
  await Promise.all([hanging, pass]);
  expect(sent()).toHaveLength(1);
});

test('what became of a message while the disk was full is stored as soon as there is room', async () => {
  const { messaging, store, time, hear } = await newStation();
  const sentAt = time.now();
  // Messages can still be recorded; what fails is the writing of a new state or of a stop.
  const saving = (['updateDelivery', 'recordStop'] as const).map((write) =>
    vi.spyOn(store.outbound, write).mockRejectedValue(new Error('database or disk is full')),
  );
  const { messageIds } = await messaging.send('N1PEER', 'Hello');
  const stopped = (await messaging.send('N2PEER', 'Never mind')).messageIds[0]!;
  await messaging.stopSending(stopped);
  await time.advance(5000);
  const { messageId } = messaging.awaitingAck()[0]!;
  await hear('tnc', `N1PEER>APRS::N0CALL   :ack${messageId}`);
  for (const write of saving) write.mockRestore();
  await time.advance(60_000);
  await messaging.tick();
  await messaging.settle();
  // The times are those of the events, not of the write a minute later: sent at the start,
  // acknowledged 5 seconds after.
  const stored = { state: 'acked', transmittedAt: sentAt, resolvedAt: sentAt + 5000 };
  expect(await store.messages.getMessage(messageIds[0]!)).toMatchObject(stored);
  expect(await store.messages.getMessage(stopped)).toMatchObject({ state: 'transmitted', cancelledAt: sentAt });
});

test('an acknowledgement waits until its message is safe from a power cut, and the packets behind it do not', async () => {
  const { hear, sent, store, eventsOf } = await newStation();
  let isOnDisk = () => {};
  // Every sync waits for one promise, as if the disk took its time.
  vi.spyOn(store.db, 'sync').mockReturnValue(new Promise((resolve) => (isOnDisk = resolve)));
  await hear('tnc', 'N1PEER>APRS::N0CALL   :Hello{7');
  await hear('tnc', 'N2PEER>APRS::N0CALL   :And me');
  // Both messages are told while the acknowledgement is held back. The second has no number and
  // asks for none.
  expect(eventsOf('inbound')).toHaveLength(2);
  expect(sent()).toEqual([]);
  isOnDisk();
  await vi.waitFor(() => expect(sent()).toEqual(['N0CALL>APZ001,WIDE1-1::N1PEER   :ack7']));
});

test('a radio that hangs while it takes an acknowledgement holds up no packet of another link', async () => {
  const { hear, links, eventsOf } = await newStation();
  // With the internet link closed, the acknowledgement has to go by the radio, whose send() never
  // ends.
  await links.is.close();
  links.tnc.send = () => new Promise(() => {});
  await hear('tnc', 'N1PEER>APRS::N0CALL   :Hello{7');
  await links.is.connect();
  await hear('is', 'N2PEER>APRS,TCPIP*::N0CALL   :And me');
  expect(eventsOf('inbound').map(({ message }) => message.text)).toEqual(['Hello', 'And me']);
});

test('a message that is heard again and again while the radio hangs is acknowledged once when it comes back', async () => {
  const { hear, links, time } = await newStation();
  await links.is.close();
  let comeBack = () => {};
  const isBack = new Promise<void>((resolve) => (comeBack = resolve));
  const sending = vi.spyOn(links.tnc, 'send').mockReturnValue(isBack);
  // The copies come 15 seconds apart, beyond the five within which a repeat is left unanswered, so
  // it's the hanging acknowledgement that keeps further ones from being sent.
  for (let copies = 0; copies < 3; copies++) {
    await hear('tnc', 'N1PEER>APRS::N0CALL   :Hello{7');
    await time.advance(15_000);
  }
  comeBack();
  await time.advance(1000);
  expect(sending).toHaveBeenCalledTimes(1);
});

test.each<[string, string, boolean, Partial<FrameMeta>?]>([
  ['a message to another callsign of the station, under that one', 'N9ALSO-3 :Hello{7', true],
  ['no message to a callsign that stays silent', 'N9QUIET  :Hello{7', false],
  ['no message without a number', 'N0CALL   :Hello', false],
  ['no message to a group', 'QST      :Hello{7', false],
  ['no bulletin', 'BLN1     :Hello{7', false],
  ['no message of a capture', 'N0CALL   :Hello{7', false, { fromCapture: true }],
])('acknowledges %s', async (_, message, isAcknowledged, meta) => {
  const { hear, sent, store, eventsOf } = await newStation({ acknowledgeAs: ({ call }) => call !== 'N9QUIET' });
  store.setExtraIdentities([
    { call: 'N9ALSO', ssid: null },
    { call: 'N9QUIET', ssid: 0 },
  ]);
  store.setMessageGroups(['QST'], [{ name: 'QST', receiveVia: [] }]);
  await hear('tnc', `N1PEER>APRS::${message}`, meta);
  expect(sent()).toEqual(isAcknowledged ? ['N9ALSO-3>APZ001,WIDE1-1::N1PEER   :ack7'] : []);
  // Whether it's acknowledged or not, the message is filed and told; one from a capture just
  // doesn't notify.
  expect(eventsOf('inbound')).toMatchObject([{ message: { text: 'Hello' }, notify: !meta }]);
});

test('the internet cannot have the radio filled with acknowledgements, and nobody who is heard waits for his', async () => {
  const { messaging, time, hear, sent, sentToInternet } = await newStation();
  // Sixteen SSIDs take turns, so the limit on the radio counts for all senders together.
  const message = (number: number) => `N1PEER-${number % 16}>APRS,TCPIP*::N0CALL   :Hello{${number}`;
  for (let number = 1; number <= 100; number++) {
    await time.advance(100);
    await hear('is', message(number));
  }
  // A hundred messages in ten seconds: the internet gets all the acknowledgements, the radio five.
  expect(sentToInternet()).toHaveLength(100);
  expect(sent()).toHaveLength(5);

  // Number 100 comes from SSID 100 % 16 = 4. Now it's heard by radio, so its acknowledgement goes
  // out there although the limit is used up, but the immediate repeat gets none. The station's own
  // message isn't held to the limit either.
  await hear('tnc', message(100));
  await hear('tnc', message(100));
  expect(sent().slice(5)).toEqual(['N0CALL>APZ001,WIDE1-1::N1PEER-4 :ack100']);
  await messaging.send('N1PEER', 'And my own message');
  expect(sent()).toHaveLength(7);

  // A minute later there is room on the radio again for a sender from the internet.
  await time.advance(60_000);
  await hear('is', message(101));
  expect(sent()).toHaveLength(8);
});

test('while another device holds the station, messages are filed and nothing is sent', async () => {
  const { hub, messaging, hear, sent, eventsOf } = await newStation();
  hub.setTransmitHold('Another device holds the station.');
  await hear('tnc', 'N1PEER>APRS::N0CALL   :?APRSP{7');
  expect(eventsOf('inbound')).toHaveLength(1);
  expect(await messaging.transmitAnswer('=0000.00N/00000.00E-')).toMatchObject({ ok: false });
  expect(sent()).toEqual([]);
});

test('a question reaches whoever answers it, once', async () => {
  const { hear, time, queries } = await newStation();
  await hear('tnc', 'N1PEER>APRS,N2DIGI*,WIDE2-1::N0CALL   :?APRST');
  await time.advance(40_000);
  await hear('tnc', 'N1PEER>APRS,N2DIGI*,WIDE2-1::N0CALL   :?APRST');
  // One entry for two copies 40 seconds apart. The route is the packet's header, up to the colon
  // that ends it.
  expect(queries).toEqual([
    { text: '?APRST', from: parseCallsign('N1PEER'), own: 'N0CALL', route: 'N1PEER>APRS,N2DIGI*,WIDE2-1' },
  ]);
});

test('of what the back-end kept, the last copy of a message decides whether it is acknowledged', async () => {
  const { messaging, time, sent, eventsOf } = await newStation();
  const hour = 3_600_000;
  const missed = (text: string, hoursAgo: number, acked = false) => {
    return { line: `N1PEER>APRS,TCPIP*::N0CALL   :${text}`, receivedAt: time.now() - hoursAgo * hour, acked };
  };
  // Six lines become three messages. The last copy of 01 has no acknowledgement, so one goes out
  // now; the last of 02 was acknowledged. 03 is filed as well, but 25 hours is too late for an
  // answer.
  const filed = await messaging.fileFromServer([
    missed('waits{01', 3),
    missed('was answered{02', 3),
    missed('waits{01', 2),
    missed('too old{03', 25),
    missed('was answered{02', 1, true),
    missed('waits{01', 1),
  ]);
  expect(filed.map(({ text }) => text)).toEqual(['waits', 'was answered', 'too old']);
  expect(eventsOf('inbound')).toHaveLength(3);
  expect(sent().map((line) => line.slice(-5))).toEqual(['ack01']);
});

test('what the back-end kept is acknowledged as soon as a link is up, when it was here before', async () => {
  const { messaging, time, links, sent } = await newStation();
  for (const link of Object.values(links)) await link.close();
  const line = 'N1PEER>APRS,TCPIP*::N0CALL   :are you there?{01';
  await messaging.fileFromServer([{ line, receivedAt: time.now(), acked: false }]);
  await messaging.tick();
  await links.tnc.connect();
  for (let ticks = 0; ticks < 2; ticks++) await messaging.tick();
  await vi.waitFor(() => expect(sent()).toEqual(['N0CALL>APZ001,WIDE1-1::N1PEER   :ack01']));
});

test('whoever hands over what the back-end kept hears that one of it found no room', async () => {
  const { messaging, store, time } = await newStation();
  const missed = (text: string) => ({ line: `N1PEER>APRS::N0CALL   :${text}`, receivedAt: time.now(), acked: false });
  // The first item fails and the second is still filed, so handing over both again brings back
  // just the lost one.
  vi.spyOn(store, 'fileFromServer').mockRejectedValueOnce(new Error('database or disk is full'));
  const items = [missed('lost{1'), missed('filed{2')];
  await expect(messaging.fileFromServer(items)).rejects.toThrow('disk is full');
  expect((await messaging.fileFromServer(items)).map(({ text }) => text)).toEqual(['lost']);
});

// The second column is the state that the other device left, the third what it is once a
// digipeater's copy has been heard. A failure stays one until the acknowledgement comes, but the
// event tells of the digipeater all the same.
test.each([
  ['sent', 'transmitted', 'digipeated'],
  ['gave up', 'failed', 'failed'],
])('tells what this device hears of what another one %s, before or after it learnt of it', async (_, state, then) => {
  const { messaging, store, time, hear, eventsOf } = await newStation();
  // Heard before the store has any such message; watchOtherDevices() has to bring the two together
  // afterwards.
  await hear('tnc', 'N0CALL>APRS,N2DIGI*::N1PEER   :Hello{AB');
  // An old message had the same number.
  await hear('is', 'N1PEER>APRS::N0CALL   :ackAB', { transportId: REPLAY_TRANSPORT_ID, fromCapture: true });
  const [to, from] = [parseCallsign('N1PEER')!, parseCallsign('N0CALL')!];
  await store.outbound.recordOutbound({ id: 'other', to, from, text: 'Hello', wireId: 'AB', createdAt: time.now() });
  await store.db.execute("UPDATE messages SET origin = 'sync', state = ?", [state]);
  await messaging.watchOtherDevices();
  await messaging.settle();
  expect(await store.messages.getMessage('other')).toMatchObject({ state: then, digipeatedVia: 'rf' });
  await hear('is', 'N1PEER>APRS,TCPIP*::N0CALL   :ackAB');
  await messaging.settle();
  expect(await store.messages.getMessage('other')).toMatchObject({ state: 'acked', resolvedVia: 'is' });
  expect(eventsOf('witnessed').map(({ state }) => state)).toEqual(['digipeated', 'acked']);
});

test('after a restart goes on with what was not finished, and lets go of what the store no longer waits for', async () => {
  const { messaging, store, time, sent, eventsOf } = await newStation();
  await messaging.stop();
  const from = parseCallsign('N0CALL')!;
  const left = async (id: string, to: string, text: string, wireId: string | null, attempts: number) => {
    time.sleep(1000);
    await store.outbound.recordOutbound({ id, to: parseCallsign(to)!, from, text, wireId, createdAt: time.now() });
    if (attempts === 0) return;
    await store.outbound.updateDelivery(id, { state: 'transmitted', attempts, at: time.now() });
  };
  await left('sms', 'SMS', '@5551234 Hello', '01', 2);
  await left('used up', 'N1PEER', 'used up', '02', 6);
  await left('stopped', 'N1PEER', 'stopped', '03', 1);
  await store.outbound.recordStop('stopped', time.now());
  await left('bulletin', 'BLN1', 'to all', null, 0);
  await left('sent bulletin', 'BLN2', 'to all before', null, 1);
  await left('deleted', 'N1PEER', 'deleted', '04', 1);

  time.sleep(700_000);

  // Five of six: the bulletin that went out once has no number to be acknowledged by, so nothing
  // is left to do for it.
  expect(await messaging.start()).toEqual({ restored: 5 });
  await messaging.duringRestore(() => store.messages.deleteMessage('deleted'));
  expect(eventsOf('dropped')).toMatchObject([{ messageId: 'deleted', reason: 'deleted' }]);
  await messaging.tick();
  // The message with two attempts gets another copy and the unsent bulletin its first. The one
  // with six attempts fails instead, and the stopped one sends nothing but still waits for its
  // acknowledgement.
  expect(sent()).toEqual([
    'N0CALL>APZ001,WIDE1-1::SMS      :@5551234 Hello{01',
    'N0CALL>APZ001,WIDE1-1::BLN1     :to all',
  ]);
  await messaging.settle();
  expect(await store.messages.getMessage('used up')).toMatchObject({ state: 'failed', attempts: 6 });

  const ack = { source: 'SMS', addressee: 'N0CALL', messageId: '01', rejected: false, at: null };
  expect(messaging.awaitingAck().map(({ id }) => id)).toEqual(['sms', 'stopped']);
  expect([messaging.applyServerAck(ack), messaging.applyServerAck(ack)]).toEqual([true, false]);
});

test('packets that came in together are filed together, but for the one that the store refuses', async () => {
  const { messaging, links, store, time, eventsOf } = await newStation();
  const commits: number[] = [];
  const ingestAll = store.ingestAll.bind(store);
  // Notes the size of each commit and refuses a batch that has the bad packet in it.
  store.ingestAll = async (heard) => {
    commits.push(heard.length);
    if (heard.some(({ packet }) => packet.status === 'poison')) throw new Error('not taken');
    return ingestAll(heard);
  };
  const say = (text: string) => links.is.hear(`N1PEER>APRS:>${text}`, time.now());
  for (const text of ['one', 'two', 'three']) say(text);
  await messaging.settle();
  expect(commits).toEqual([3]);
  for (const text of ['four', 'poison', 'five']) say(text);
  await messaging.settle();
  // The first '>' is at index 6, before the destination, so the search from 8 finds the one that
  // opens the status. The list comes newest first.
  const statuses = (await store.packets.list()).map(({ raw }) => raw.slice(raw.indexOf('>', 8) + 1)).toReversed();
  expect(statuses).toEqual(['one', 'two', 'three', 'four', 'five']);
  expect(eventsOf('error')).toMatchObject([{ error: { message: 'not taken' } }]);
});

test('an emergency is announced once, whether or not the disk takes it', async () => {
  const { store, time, hear, eventsOf } = await newStation();
  const filing = vi.spyOn(store, 'ingestAll');
  const emergency = 'Q0SOS>490350:`123456[/';
  const calm = 'Q0SOS>APRS:!4903.50N/07201.75W-';
  const announced: number[] = [];
  for (const [disk, report] of [
    ['refuses', emergency],
    ['refuses', emergency],
    ['takes', emergency],
    ['refuses', emergency],
    ['refuses', calm],
    ['refuses', emergency],
    ['takes', emergency],
    ['takes', calm],
    ['takes', emergency],
  ] as const) {
    if (disk === 'refuses') filing.mockRejectedValueOnce(new Error('disk I/O error'));
    await hear('tnc', report);
    announced.push(eventsOf('emergency').length);
    time.sleep(60_000);
  }
  // The count goes up at the 1st, 6th and 9th report: at the beginning, and after each calm one.
  // The calm report in 5th place ends the emergency although the disk refuses it, and the 7th
  // tells nothing new when the disk works again.
  expect(announced).toEqual([1, 1, 1, 1, 1, 2, 2, 2, 3]);
});

/*
 * Runs whole conversations with the bot through the code that derives the station's own op, its
 * contacts and QSLs, its end and the history of past ops. Messages from botTalk are a minute apart
 * from minute 0 and have their place as id, so expected times, ids and history keys can be counted
 * off from the lines. Where milliseconds or delivery states matter, a test alters those messages
 * or adds some from storedMessage.
 */
import { expect, test, vi } from 'vitest';
import type { Message } from '../../../storage';
import { botTalk } from '../../../test/bot-talk';
import { storedMessage } from '../../../test/stored-message';
import { deriveOtaHistory, describeOtaOp, findOtaOp, type OtaHostedOp } from './history';
import {
  deriveCurrentOtaSession,
  deriveHostingCheck,
  deriveOtaSession,
  endOverdue,
  type OtaContact,
  qslOutstanding,
  sessionExpiry,
} from './session';

// Vitest lifts this call above the imports, so the modules under test load with this site address
// and the links in the bot's lines match it. The other build settings stay real.
vi.mock('../../../foundation/build-settings', async (original) => ({
  ...(await original<object>()),
  ON_THE_AIR_SITE: 'https://ota.example',
}));

const MINUTE = 60_000;
const ownCall = 'N0CALL';
/**
 * The bot names the station with an SSID that ownCall lacks, so tests with this line also need the
 * two to be matched as one station.
 */
const ON_AIR = 'N0CALL-7 is on the air from Anytown. ota.example/N0CALL/3';

function session(...lines: readonly string[]) {
  return deriveOtaSession(botTalk(...lines), { ownCall });
}

function contacts(messages: readonly Message[]): readonly OtaContact[] {
  return deriveOtaSession(messages, { ownCall })!.contacts;
}

// A summary whose link names another station leaves the op live, while one that names no station
// ends it. A summary that arrives between a new HOST and its on-air notice belongs to the op
// before.
test.each([
  [['>HOST'], 'pending'],
  [['>HOST', 'Send a position report to go on the air'], 'position-needed'],
  [['>HOST', 'HOST must transmit via RF'], 'rejected'],
  [['>HOST', 'HOST must transmit via RF', ON_AIR], 'live'],
  [['>HOST', ON_AIR, 'N1CALL: must transmit via RF to confirm'], 'live'],
  // A chaser's words don't end the op.
  [['>HOST', ON_AIR, 'DE N1CALL no beacon received from you'], 'live'],
  // The host chases somebody else meanwhile.
  [['>HOST', ON_AIR, '>@N1CALL', 'No beacon received. Send @N1CALL'], 'live'],
  [['>HOST', ON_AIR, '>DONE', 'Op complete: 3 QSOs'], 'ended'],
  [['>HOST', ON_AIR, 'Op complete: ota.example/N9CALL/3'], 'live'],
  [['>HOST', ON_AIR, 'Op complete: ota.example/ops/3'], 'ended'],
  // What was on its way when the next op began.
  [['>HOST', ON_AIR, '>DONE', '>HOST', 'Op complete: 3 QSOs', ON_AIR], 'live'],
  [['>INFO', '>HOST', 'INFO! N0CALL NIL', ON_AIR], 'live'],
])('%j is %s', (lines, status) => expect(session(...lines)?.status).toBe(status));

test('a HOST that met a running op leaves the earlier one standing', () => {
  const running = session('>HOST by the lake', ON_AIR, '>HOST again', 'You already have an op');
  // The second HOST, at minute 2, was refused because an op was running, so the comment and start
  // still come from the one at minute 0.
  expect([running?.comment, running?.startedAt, running?.status]).toEqual(['by the lake', 0, 'live']);
});

test('the session holds the calls, the time left and what nothing else has read', () => {
  const live = session(
    '>@N5CALL hello',
    '>HOST',
    ON_AIR,
    'DE N1CALL FN42 hi',
    'DE N5CALL QSL tnx',
    'BLAST N1CALL on N0CALL: lunch',
    'BLAST N1CALL on N7CALL: not here',
    '1 chasing, off the air in 50 min',
    'You are at the 2-hour max',
    'Happy holidays',
  )!;
  expect(live.contacts.map(({ callsign, grid, message }) => [callsign, grid, message])).toEqual([
    ['N1CALL', 'FN42', 'hi'],
  ]);
  expect(live.blasts.map(({ message }) => message)).toEqual(['lunch']);
  expect([live.statedMinutesLeft, live.statedAt, live.atMaxReply]).toEqual([
    50,
    7 * MINUTE,
    'You are at the 2-hour max',
  ]);
  // The reply about the maximum is listed here although atMaxReply holds it too.
  expect(live.unreadBotLines.map(({ text }) => text)).toEqual(['You are at the 2-hour max', 'Happy holidays']);
});

test('an op that runs without a HOST is picked up, also after one of ours', () => {
  expect(session('N0CALL on air, 40 min left')).toMatchObject({ adopted: true, status: 'live', statedMinutesLeft: 40 });
  expect(session('N1CALL on air, 40 min left')).toBeNull();
  // The five fillers take minutes 4 to 8, so an on-air notice added after them starts its op at
  // minute 9.
  const ended = ['>HOST', ON_AIR, '>DONE', 'Op complete', '', '', '', '', ''];
  const current = (...more: readonly string[]) => deriveCurrentOtaSession(botTalk(...ended, ...more), { ownCall });
  expect(current()).toMatchObject({ adopted: false, status: 'ended', endedBy: 'done' });
  expect(current(ON_AIR)).toMatchObject({ adopted: true, status: 'live', startedAt: 9 * MINUTE });
});

// With no word from the bot, an op begun at minute 0 stays live until 125 but is then recorded as
// ended at 120, the two-hour limit. Once the bot has said that there is no op, the end is the
// minute of that reply, with no extra wait.
test.each([
  [['>HOST', ON_AIR], 125, 120],
  [[ON_AIR, "You aren't hosting an op"], 1, 1],
])('after %j without a summary the op runs for %i minutes at the most', (lines, lastMinute, endedAt) => {
  const running = session(...lines)!;
  expect(endOverdue(running, lastMinute * MINUTE).status).toBe('live');
  expect(endOverdue(running, lastMinute * MINUTE + 1)).toMatchObject({ status: 'ended', endedAt: endedAt * MINUTE });
});

test('a second call stands in the place of the first one unless that got its QSL', () => {
  const talk = (state: Message['state']) => {
    const lines = botTalk('>HOST', ON_AIR, 'DE N1CALL hi', '>QSL N1CALL tnx', 'DE N1CALL hi again');
    return contacts(lines.map((line) => (line.text.startsWith('QSL') ? { ...line, state } : line)));
  };
  // The QSL from minute 3 lies between the calls at 2 and 4, so it belongs to the first.
  // Acknowledged, it closes that call; failed, it leaves it open for the call with id 4 to
  // replace.
  expect(talk('acked').map(({ qslMessage, supersededBy }) => [qslMessage, supersededBy])).toEqual([
    ['tnx', null],
    [null, null],
  ]);
  expect(talk('failed')[0]?.supersededBy).toBe('4');
});

// The gap has to be longer than 8000 ms. Up to that the refusal stands and the QSL is still
// outstanding; beyond it the refusal is taken to answer a copy of a QSL already logged.
test.each([
  [8000, false],
  [8001, true],
])('a refusal %i ms after the QSL was acknowledged counts as a repeat: %s', (gap, isRepeat) => {
  const [host, onAir, call, qsl] = botTalk('>HOST', ON_AIR, 'DE N1CALL-7 hi', '>QSL N1CALL-7');
  const resolvedAt = qsl!.createdAt + 5000;
  const refusal = storedMessage({ text: 'No chase from N1CALL to confirm', createdAt: resolvedAt + gap });
  const [contact] = contacts([host!, onAir!, call!, { ...qsl!, state: 'acked', resolvedAt }, refusal]);
  expect([contact?.qslRepeat, contact?.qslRefusal === null, qslOutstanding(contact!)]).toEqual([
    isRepeat,
    isRepeat,
    !isRepeat,
  ]);
});

test('a refusal answers the QSL that was on the air by then, and not the next one', () => {
  const talk = botTalk(
    '>HOST',
    ON_AIR,
    'DE N1CALL hi',
    '>QSL N1CALL',
    'No chase from N1CALL to confirm',
    '>QSL N1CALL',
  );
  // The first one went out once more after it had been refused.
  const again = talk.slice(0, 5).map((line, minute) => (minute === 3 ? { ...line, transmittedAt: 5 * MINUTE } : line));
  // In the first talk the QSL was written at minute 3 and repeated at 5, so the refusal at 4 falls
  // on it through its writing time. In the second the call's QSL is the one written at 5, which a
  // refusal from minute 4 can't concern.
  expect([again, talk].map((lines) => qslOutstanding(contacts(lines)[0]!))).toEqual([true, false]);
});

test('an op lasts an hour, a while after each contact, and never more than two', () => {
  const limits = { sessionMs: 60 * MINUTE, qsoWindowMs: 15 * MINUTE, maxSessionMs: 120 * MINUTE };
  const live = session('>HOST', ON_AIR)!;
  const after = (minutes: number) => {
    const qsl = storedMessage({ state: 'acked', resolvedAt: minutes * MINUTE });
    const contact = { qsl, qslRefusal: null, supersededBy: null } as OtaContact;
    return sessionExpiry({ ...live, contacts: [contact] }, limits).expiresAt / MINUTE;
  };
  // A contact at minute 10 gives only 25, so the hour stands; 50 + 15 gives 65; 110 + 15 would be
  // 125 and is cut to 120.
  expect([after(10), after(50), after(110)]).toEqual([60, 65, 120]);
  // Zero minutes left is a real statement by the bot and mustn't be treated as a missing one.
  expect(sessionExpiry({ ...live, statedAt: 7, statedMinutesLeft: 0 }, limits)).toEqual({ expiresAt: 7, stated: true });
});

// A question about another station is no check of our own, and a reply about N1CALL is passed over
// while the answer is awaited.
test.each([
  [['>INFO N1CALL', "N1CALL isn't hosting"], null],
  [['>INFO!'], { kind: 'waiting', askedAt: 0 }],
  [['>INFO N0CALL-5', 'N1CALL on air', "N0CALL isn't hosting an op"], { kind: 'not-hosting', at: 2 * MINUTE }],
  [['>info', 'INFO! N0CALL FN42 30 2'], { kind: 'hosting', at: MINUTE }],
])('%j answers whether the station is hosting: %j', (lines, check) =>
  expect(deriveHostingCheck(botTalk(...lines), ownCall)).toEqual(check),
);

test('the history has every op with the lines that belong to it', () => {
  const talk = botTalk(
    '>HOST nobody heard this',
    '>HOST by the lake',
    ON_AIR,
    'DE N1CALL FN42 hi',
    '>QSL N1CALL tnx',
    '>@N5CALL hello',
    "You're now chasing N5CALL. ota.example/N5CALL/8",
    '>@N6CALL',
    '>CHASE N5CALL',
    'DE N5CALL FM19 QSL 73',
    '>DONE',
    'Op complete! 12 QSOs, 40 pts. ota.example/N0CALL/3',
    "N6CALL isn't on the air",
    '>CQ!',
    'CQ! 1/1 1 N5CALL FM19 42',
  );
  const history = deriveOtaHistory(talk, { ownCall });
  // Newest first, each key made of the kind and the id of the command that began the op; the HOST
  // at 0 gets no entry. The QSL at minute 9 counts for both chases of N5CALL, but the link came at
  // 6, before the second one began.
  expect(history.map((op) => [op.key, describeOtaOp(op), op.url])).toEqual([
    ['chase:8', 'Worked: QSL received', null],
    ['chase:7', 'Refused by the bot', null],
    ['chase:5', 'Worked: QSL received', 'https://ota.example/N5CALL/8'],
    ['host:1', '12 QSOs · 40 pts', 'https://ota.example/N0CALL/3'],
  ]);
  const hosted = findOtaOp(talk, 'host:1', { ownCall }) as OtaHostedOp;
  expect(hosted).toMatchObject({ station: 'N0CALL-7', from: 'Anytown', confirmed: 1, unread: 3 });
  // The chases sent while the op ran leave no events here.
  expect(hosted.events.map(({ kind }) => kind)).toEqual(['host', 'on-air', 'contact', 'qsl', 'done', 'complete']);
});

test('what was refused shows which line refused it', () => {
  const [chase] = deriveOtaHistory(botTalk('>@N2CALL 73', "N2CALL isn't on the air"), { ownCall });
  expect([describeOtaOp(chase!), chase?.events.length]).toEqual(['Refused by the bot', 2]);
  const [op] = deriveOtaHistory(botTalk('>HOST', 'HOST must transmit via RF'), { ownCall });
  expect([describeOtaOp(op!), op?.events.map(({ kind }) => kind)]).toEqual(['HOST refused', ['host', 'host-refused']]);
});

test('calls to one host within two hours are one chase', () => {
  const at = (minutes: number) => storedMessage({ direction: 'out', text: '@N1CALL', createdAt: minutes * MINUTE });
  // The two hours run from the first call of a chase: minute 119 joins the one from 0, but 121
  // starts another although it comes only two minutes after the last call.
  const starts = deriveOtaHistory([at(0), at(119), at(121)], { ownCall }).map(({ startedAt }) => startedAt / MINUTE);
  expect(starts).toEqual([121, 0]);
});

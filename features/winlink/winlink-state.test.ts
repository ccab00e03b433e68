/*
 * Checks how a conversation with the Winlink bot is turned into state, and the helpers that act on
 * that state: login answers, filing of mail, the wait before a command is repeated, and the beacon
 * word. Most talks are written as plain lines, where `>` marks what the station sent. `botTalk`
 * makes messages of them, one minute apart from time 0, with their index as id, and
 * `deriveWinlinkState` replays them in order. Expected times and ids therefore follow from the
 * place of a line in its talk, and a line put in between shifts those after it.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../storage';
import { botTalk } from '../../test/bot-talk';
import { awaitingAnswer } from './login/awaiting-answer';
import { autoLogin, loginResponse } from './login/login-answer';
import { hasMailAlert, withMailAlert } from './mailbox/mail-alert';
import { earlierReads, mailToFile, nextSettleAt, readForEntry } from './mailbox/read-mail';
import { deriveWinlinkState, type WinlinkLogin } from './winlink-state';
import { joinWrapped } from './wrapped-lines';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** What a talk has come to when its next line would be due. */
const stateOf = (...talk: readonly string[]) => deriveWinlinkState(botTalk(...talk), talk.length * MINUTE);

test('the login follows what Winlink says, and keeps the command that it held back', () => {
  // `>L` is unanswered when the check arrives, so the dialogue hands it to the login as the
  // blocked command. Any other reply in between, like `Hm?` below, uses it up, and nothing is left
  // to resend.
  const asked = ['>L', 'Login [425]:'];
  const blocked = { text: 'L', at: 0 };
  const challenged = {
    kind: 'challenged',
    positions: [4, 2, 5],
    at: MINUTE,
    attemptsRemaining: null,
    answeredAt: null,
  };
  const hello = 'Hello N1CALL. Login valid for ~2 hours';
  // The greeting is the fourth line, so it came at minute 3 and the login ends two hours after
  // that. `resend` is the old `>L`, until another command goes out.
  const isIn = { kind: 'in', at: 3 * MINUTE, until: 3 * MINUTE + 2 * HOUR, resend: blocked };
  // The same digits again keep the earlier answer and the blocked command, while `426` after `425`
  // is a new check that has neither. A check for place 0, as in `405`, is not taken for one.
  const cases: readonly (readonly [readonly string[], Partial<WinlinkLogin>])[] = [
    [['Login [405]:'], { kind: 'unknown' }],
    [asked, { ...challenged, blocked } as Partial<WinlinkLogin>],
    [['>L', 'Hm?', 'Login [425]:'], { kind: 'challenged', blocked: null }],
    [['>L', 'LOGIN[425]'], { ...challenged, blocked } as Partial<WinlinkLogin>],
    [
      [...asked, '>abcdef', 'Login [425]:'],
      { ...challenged, answeredAt: 2 * MINUTE, blocked } as Partial<WinlinkLogin>,
    ],
    [[...asked, '>abcdef', 'Login [426]:'], { kind: 'challenged', challenge: '426', answeredAt: null, blocked: null }],
    [
      [...asked, '>abcdef', 'Invalid login challenge response -- 1 attempt remaining'],
      { kind: 'challenged', attemptsRemaining: 1, answeredAt: null },
    ],
    [[...asked, '>abcdef', hello], isIn as Partial<WinlinkLogin>],
    [[...asked, '>abcdef', hello, '>L'], { ...isIn, resend: null } as Partial<WinlinkLogin>],
    [['Too many login attempts -- try again later (~2H).'], { kind: 'locked', until: 2 * HOUR }],
    [['Callsign account (n1call) does not exist'], { kind: 'no-account', callsign: 'N1CALL' }],
    [['Not logged in'], { kind: 'out' }],
  ];
  for (const [talk, login] of cases) expect(stateOf(...talk).login).toMatchObject(login);

  // Gives all lines the same delivery state, because an acknowledged answer starts a shorter wait
  // than one that was only transmitted.
  const later = (talk: readonly string[], now: number, state: Message['state'] = 'acked') =>
    deriveWinlinkState(
      botTalk(...talk).map((line) => ({ ...line, state })),
      now,
    ).login.kind;
  expect(later(asked, 2 * HOUR)).toBe('challenged');
  // The check came at minute 1, so it is exactly two hours old here and no longer stands.
  expect(later(asked, 2 * HOUR + MINUTE)).toBe('unknown');
  expect(later([hello], 2 * HOUR)).toBe('expired');
  // The greeting got lost.
  expect(later([...asked, '>abcdef'], 6 * MINUTE)).toBe('challenged');
  // The answer went out at minute 2 and was acknowledged. Five minutes later, at minute 7, the
  // check is given up.
  expect(later([...asked, '>abcdef'], 7 * MINUTE)).toBe('unknown');
  // Without an acknowledgement Winlink may not have the answer yet, so the same five minutes don't
  // end the check.
  expect(later([...asked, '>abcdef'], 7 * MINUTE, 'transmitted')).toBe('challenged');
  // The answer is from minute 2 and `>L` from minute 9. Taken for a second answer, that command
  // would keep the check open at minute 10.
  expect(later([...asked, '>abcdef', 'Login [425]:', ...Array(5).fill('Hm?'), '>L'], 10 * MINUTE)).toBe('unknown');
  // A command that is still on its way there is no answer that Winlink waits for.
  const talk = botTalk(...asked, '>abcdef', '>L').map(
    (line): Message => ({ ...line, state: line.text === 'abcdef' ? 'acked' : 'transmitted' }),
  );
  expect(deriveWinlinkState(talk, 4 * MINUTE).login).toMatchObject({ hasAnswer: true });
});

test('mail that looks like a line of the bot’s help is mail, unless somebody has asked for help', () => {
  // `Food:` and `Subject:` have the shape of a help line. `Dialogue.heard` asks `mailbox.expects`
  // about such lines, telling it whether a command is still unanswered, and `>?` is what makes the
  // last line an answer here.
  const { reads, lastReply } = stateOf(
    '>R1',
    'Re: I will be late Fm:N2CALL Msg:Start without me.',
    'Food: A cake is in the car.',
    'Subject: that is all.',
    '>?',
    'Read message #: R#1',
  );
  const body = 'Start without me. Food: A cake is in the car. Subject: that is all.';
  expect(reads).toMatchObject([{ subject: 'Re: I will be late', body }]);
  expect(lastReply?.text).toBe('Read message #: R#1');
  // The mail that was asked for before has never come.
  expect(stateOf('>R1', '>?', 'Read message #: R#1').reads).toEqual([]);
});

test('the names that Winlink has saved are no part of the mail that was read before', () => {
  // The answer to `>AL` comes while the mail could still go on, so it has to end up in `lastReply`
  // and not in the body.
  const { reads, lastReply } = stateOf('>R1', 'Picnic Fm:N2CALL Msg:Bring the tent.', '>AL', 'sam=sam@example.com');
  expect(reads).toMatchObject([{ body: 'Bring the tent.' }]);
  expect(lastReply?.text).toBe('sam=sam@example.com');
});

test('a mail whose subject and sender fill more than a message is no part of the one that was read before', () => {
  // These 49 characters and the 18 of ` Fm:SMTP:sam@examp` fill the 67 that an APRS message can
  // hold, so the sender is cut inside its address.
  const subject = 'Re: A question about the next meeting of the club';
  // Mail 1 is left open when `>R2` goes out, so each line that follows could be its continuation
  // or the beginning of mail 2. The list before it supplies the subjects to tell them apart.
  const read = (...lines: readonly string[]) =>
    stateOf(
      '>L',
      '1) 05/04/2026 18:30:00 Picnic 20 bytes',
      `2) 05/04/2026 18:31:00 ${subject} 5 bytes`,
      '>R1',
      'Picnic Fm:N2CALL Msg:Please bring',
      '>R2',
      ...lines,
    ).reads;
  // Newest first, as `reads` is ordered, so mail 2 stands before mail 1.
  const both = [
    { number: 2, subject, from: 'SMTP:sam@example.com', body: 'When?' },
    { number: 1, subject: 'Picnic', body: 'Please bring' },
  ];
  // The same beginning, broken inside the sender and then inside the subject. Neither first half
  // may be added to `Please bring`.
  expect(read(`${subject} Fm:SMTP:sam@examp`, 'le.com Msg:When?')).toMatchObject(both);
  expect(read('Re: A question about', 'the next meeting of the club Fm:SMTP:sam@example.com Msg:When?')).toMatchObject(
    both,
  );
  // The rest of the first one was long on its way.
  const late = read('the tent.', `${subject} Fm:SMTP:sam@example.com Msg:When?`);
  // `the tent.` came after `>R2`, but it doesn't begin mail 2 and so still completes mail 1.
  expect(late).toMatchObject([both[0], { number: 1, body: 'Please bring the tent.' }]);
  // No answer came for a while, so it was asked for again, and then for something else.
  const long = [`${subject} Fm:SMTP:sam@examp`, 'le.com Msg:When?'];
  // Both copies of the answer arrive, and they must make one mail, not two or a body with the text
  // twice.
  expect(read('>R2', '>PR', ...long, ...long)).toMatchObject(both);
  // Only its first half came at first.
  expect(read(long[0]!, '>R2', ...long)[0]).toMatchObject(both[0]!);
  // Two requests are open and both answers follow. The second reading of mail 1 brings another
  // text, so it stands as a read of its own beside the older `Please bring`.
  const inOneGo = read('>R1', `${subject} Fm:SMTP:sam@examp`, 'le.com Msg:When?', 'Picnic Fm:N2CALL Msg:Hello');
  expect(inOneGo).toMatchObject([{ number: 1, body: 'Hello' }, both[0], both[1]]);
  // Its sender fills the message to the end, where the blank gets lost.
  const from = `SMTP:${'sam@example.com'.padStart(52, 'm')}`;
  // `Picnic Fm:` takes 10 characters and the sender 57, five for `SMTP:` and 52 padded. That makes
  // 67, and the blank before `Msg:` would have been the 68th.
  expect(stateOf('>R1', `Picnic Fm:${from}`, 'Msg:When?').reads).toMatchObject([{ from, body: 'When?' }]);
  // The end of the list got lost.
  const listed = ['1) 05/04/2026 18:30:00 Picnic 20 bytes', '2) 05/04/2026 18:31:00 Re: A question about the next'];
  const asked = ['>R1', 'Picnic Fm:N2CALL Msg:Please bring', '>R2', `${subject} Fm:SMTP:sam@examp`, 'le.com Msg:When?'];
  // Entry 2 has only part of its subject and no byte count. The read still gets its number from
  // the list and its full subject from the mail itself.
  expect(stateOf(...listed, ...asked).reads).toMatchObject(both);
  const nameless = ['1) 05/04/2026 18:32:00 5 bytes', '>R1', 'Fm:SMTP:someone@mail.example.com', 'Msg:When?'];
  // `slice(1)` drops the list line, so the same mail is asked for and read twice from one list. It
  // has to stay one read, and must not be added to the `Picnic` mail before it.
  const { reads } = stateOf('Picnic Fm:N2CALL Msg:Hello', ...nameless, ...nameless.slice(1));
  expect(reads).toMatchObject([{ number: 1, subject: '', body: 'When?' }, { body: 'Hello' }]);
});

test('a subject that was broken at one place in the list and at another in the mail is still the same', () => {
  // The list breaks inside the subject and again between `12` and `bytes`, the mail just before
  // `Fm:`. The 12 has to become the size of the entry and not a part of its subject, or the two
  // subjects would differ.
  const { inbox, reads } = stateOf(
    '>L',
    '1) 05/04/2026 18:30:00 Automatic reply: I am out of the',
    'office until Monday 12',
    'bytes',
    '>R1',
    'Automatic reply: I am out of the office until Monday',
    'Fm:N2CALL Msg:Back soon.',
  );
  expect(inbox?.entries).toMatchObject([{ bytes: 12, complete: true }]);
  expect(reads).toMatchObject([{ from: 'N2CALL', body: 'Back soon.' }]);
  expect(readForEntry(inbox!.entries[0]!, inbox!.at, reads)).toBe(reads[0]);
});

test('a mail is whole also when its beginning comes last', () => {
  const listed = '1) 05/04/2026 18:30:00 Picnic 15 bytes';
  // A line with no sender comes first after `>R1`. It has to wait for the beginning and then go
  // behind it, although it was heard earlier.
  const { reads } = stateOf(listed, '>R1', ' ropes.', 'Picnic Fm:N2CALL Msg:Please bring');
  expect(reads).toMatchObject([{ from: 'N2CALL', body: 'Please bring ropes.' }]);
  // It never came, and the mail was read once more.
  const again = stateOf(listed, '>R1', ' ropes.', '>R1', 'Picnic Fm:N2CALL Msg:Please bring', ' ropes.');
  expect(again.reads[0]).toMatchObject({ from: 'N2CALL', body: 'Please bring ropes.' });
});

test('a mail that is read once more is the same, with the text that came last', () => {
  const listed = '1) 05/04/2026 18:30:00 Picnic 15 bytes';
  const beginning = 'Picnic Fm:N2CALL Msg:Please bring';
  // The end of another mail has got into it.
  const talk = [listed, '>R1', beginning, 'the tent.', 'See you!', '>L', listed, '>R1', beginning];
  // The id stays that of the first reading, message 2, while the time is that of the second,
  // minute 8. A new id would make the same mail look like another one.
  const mail = { id: '2', at: 8 * MINUTE };
  // The shorter text replaces the longer one: `Please bring` ends well below 67 characters, so the
  // message had room for more and nothing is known to be missing.
  expect(stateOf(...talk).reads).toEqual([expect.objectContaining({ ...mail, body: 'Please bring' })]);
  expect(stateOf(...talk, 'the tent.').reads).toEqual([
    expect.objectContaining({ ...mail, body: 'Please bring the tent.' }),
  ]);
  // What had no room in a message is not lost while it is on its way again, or when it doesn't come.
  for (const length of [61, 67]) {
    // `Thanks!` has 7 characters, so 61 is the shortest beginning that leaves no room for it: 61 +
    // 7 = 68, one more than a message holds. The old ending is then kept.
    const full = beginning.padEnd(length, '.');
    const { reads } = stateOf(listed, '>R1', full, 'Thanks!', '>R1', full);
    expect(reads).toMatchObject([{ body: expect.stringMatching(/Thanks!$/) }]);
  }
});

test('a mailbox is read from lines that were broken anywhere', () => {
  const { inbox, reads, waiting, lastReply } = stateOf(
    'You have 2 Winlink mail messages pending',
    '>L',
    '1) 05/04/2026 18:30:00 Picnic 120 bytes',
    '2) 05/04/2026 18:31:00 Plans for the',
    'Weekend 340 bytes',
    '>R2',
    'Plans for the Weekend Fm:SMTP:sam@example.com Msg:We walk up,',
    'then down to the lake',
    '>R1',
    'Picnic Fm:N2CALL Msg:Bring the tent.',
    'Message 1 Deleted',
  );
  // The first line of the list clears the notice, since the list itself now shows what is there.
  expect(waiting).toBeNull();
  expect(lastReply?.text).toBe('Message 1 Deleted');
  // The list is dated by its first line, at index 2. Dates are written month first, and `Date.UTC`
  // counts months from 0, so `05/04` is May 4.
  expect(inbox).toEqual({
    at: 2 * MINUTE,
    entries: [
      expect.objectContaining({
        number: 1,
        at: Date.UTC(2026, 4, 4, 18, 30),
        subject: 'Picnic',
        bytes: 120,
        deleted: true,
      }),
      expect.objectContaining({ number: 2, subject: 'Plans for the Weekend', bytes: 340, complete: true }),
    ],
  });
  const plans = { number: 2, from: 'SMTP:sam@example.com', body: 'We walk up, then down to the lake' };
  expect(reads).toMatchObject([{ subject: 'Picnic', deleted: true }, plans]);
  // A deleted entry has no read to open, though its text is still in `reads`.
  expect(readForEntry(inbox!.entries[0]!, inbox!.at, reads)).toBeNull();
  expect(readForEntry(inbox!.entries[1]!, inbox!.at, reads)).toBe(reads[1]);
  // Plans is in the list and Picnic is deleted, so nothing is left over. Without a list, Plans
  // counts as an earlier read and Picnic still doesn't.
  expect(earlierReads(inbox, reads)).toEqual([]);
  expect(earlierReads(null, reads)).toEqual([reads[1]]);
  // A number that comes again begins a new list.
  expect(stateOf('1) 05/04/2026 18:30:00 A 1 bytes', '1) 05/04/2026 18:30:00 B 2 bytes').inbox?.entries).toHaveLength(
    1,
  );
  // An empty mailbox is a list without entries. Null would mean that no list has come yet.
  expect(stateOf('05/04/2026 18:30:00 No messages').inbox?.entries).toEqual([]);
});

test('a list whose lines overtake each other, or come twice, stays whole', () => {
  const line = (number: number, subject: string) => `${number}) 05/04/2026 18:3${number}:00 ${subject} 9 bytes`;
  const numbersIn = (...lines: readonly string[]) => stateOf(...lines).inbox?.entries.map(({ number }) => number);
  expect(numbersIn(line(1, 'A'), line(3, 'C'), line(2, 'B'), line(3, 'C'))).toEqual([1, 2, 3]);
  expect(numbersIn(line(1, 'A'), line(2, 'B'), line(3, 'C'), '>L', line(1, 'A'), line(2, 'C'))).toEqual([1, 2]);
  expect(numbersIn(line(1, 'A'), line(2, 'B'), line(3, 'C'), '>L', line(2, 'C'))).toEqual([2]);
  expect(numbersIn(line(1, 'A'), line(2, 'B'), '>L', line(2, 'B'), line(1, 'A'), line(1, 'A'))).toEqual([1, 2]);
  const cut = ['1) 05/04/2026 18:31:00 All that the club has planned for the rest of', 'the summer 9 bytes'];
  // The second copy of the cut line repeats its ending too. `the summer 9 bytes` must be
  // recognised as that, and not be shown as a reply.
  expect(stateOf(...cut, ...cut)).toMatchObject({ inbox: { entries: [{ complete: true }] }, lastReply: null });
});

test('word of waiting mail breaks nothing off that it comes in the middle of', () => {
  const waiting = 'You have 2 Winlink mail messages pending';
  const { login, reads } = stateOf(
    '>R1',
    waiting,
    'Login [425]:',
    '>abcdef',
    'Hello N1CALL. Login valid for ~2 hours',
    'Picnic Fm:N2CALL Msg:Please bring',
    waiting,
    'the tent.',
  );
  // `heard` returns on such a notice before it clears the unanswered command or interrupts the
  // mailbox. So `R1` is still there to be blocked by the check, and `the tent.` still finds its
  // mail open.
  expect(login).toMatchObject({ kind: 'in', resend: { text: 'R1' } });
  expect(reads[0]?.body).toBe('Please bring the tent.');
});

test('mails about the same are told apart by their numbers, and in later lists by their dates', () => {
  const talk = [
    '1) 05/04/2026 18:30:00 Re: Trip 20 bytes',
    '2) 05/04/2026 18:35:00 Re: Trip 30 bytes',
    '>R2',
    'Re: Trip Fm:N3CALL Msg:At nine',
  ];
  // Gives the sender of the read that belongs to each entry, in list order, or null where none
  // does.
  const sendersIn = (...lines: readonly string[]) => {
    const { inbox, reads } = stateOf(...lines);
    return inbox?.entries.map((entry) => readForEntry(entry, inbox.at, reads)?.from ?? null);
  };
  // Both entries have the same subject, so only the 2 in `>R2` tells whose text this is.
  expect(sendersIn(...talk)).toEqual([null, 'N3CALL']);
  const later = ['1) 05/04/2026 18:35:00 Re: Trip 30 bytes', '2) 05/05/2026 07:00:00 Re: Trip 40 bytes'];
  // In the new list the mail from 18:35 has moved from number 2 to number 1. Its date finds it,
  // where its old number would point at a mail that was never read.
  expect(sendersIn(...talk, '>L', ...later)).toEqual(['N3CALL', null]);
  // Read as number 2 and deleted as number 1, the mail must not turn up again among the earlier
  // reads.
  const { inbox, reads } = stateOf(...talk, '>L', ...later, '>K1', 'Message 1 Deleted');
  expect(earlierReads(inbox, reads)).toEqual([]);
  // Both were asked for before the first one came.
  const both = ['>R1', '>R2', 'Re: Trip Fm:N2CALL Msg:At eight', 'Re: Trip Fm:N3CALL Msg:At nine'];
  // Nothing in the two answers names a number, so they are given out in the order of the requests.
  expect(sendersIn(...talk.slice(0, 2), ...both)).toEqual(['N2CALL', 'N3CALL']);
});

// Each row has the end of one message, the beginning of the next and whether a blank goes between.
// A full 67 characters run on without one, while 66 and a blank keep it. Digits on both sides
// join, so `at 14` and `5.050` give `at 145.050`.
test.each([
  ['x'.repeat(67), 'the', false],
  [`${'x'.repeat(66)} `, 'end', true],
  ['near the', 'weather', false],
  ['one word', 'the', true],
  ['at 14', '5.050', false],
  ['Meet', '3 of us', true],
  ['and', 'Bob', true],
  ['sam@', 'example.com', false],
  ['well', ', then', false],
  ['so;', 'on', true],
])('"%s" and "%s" are parted by a blank: %s', (line, next, hasBlank) => {
  // The line is trimmed in the expected text because a blank at its end must come out once, not
  // twice.
  expect(joinWrapped(line, line, next)).toBe(`${line.trim()}${hasBlank ? ' ' : ''}${next}`);
});

test('an open message, gateways and plain answers', () => {
  const open = ['>SP N2CALL Hello', 'New message to: N2CALL. Send /EX when complete.'];
  expect(stateOf(...open).draft).toEqual({ to: 'N2CALL', at: MINUTE });
  // Once the bot confirms the sending, its lines are commands again, so the draft has to go.
  expect(stateOf(...open, 'Message sent to: N2CALL').draft).toBeNull();
  const long = 'SMTP:firstname.lastname@department.university.example';
  // The break falls inside `Send`, and the ` Se` before it must not become part of the address.
  expect(stateOf('>Y1', `Reply to: ${long} Se`, 'nd /EX when done.').draft?.to).toBe(long);
  // Opened at minute 1, the draft is two hours old here. `standAt` drops it by its age, without
  // any further word from the bot.
  expect(deriveWinlinkState(botTalk(...open), 2 * HOUR + MINUTE).draft).toBeNull();
  const mail = stateOf(...open, '>A picnic on Sunday?', '>/EX', 'Message sent to: N2CALL', '>A sam=sam@example.com');
  // Only the picnic line counts. `>SP` came before the draft was open, `/EX` is excluded by its
  // pattern, and `>A sam=…` follows the confirmation that closed the draft.
  expect(mail.mailLines.size).toBe(1);
  const gateway = 'Gateway: n1gw-10 FN42 4 miles -90 deg, 145.050 1200b';
  // The repeated line adds no second entry. `>G` asks anew, so the next gateway replaces the list,
  // dated by its own line at index 4.
  const { gateways } = stateOf('>G3', gateway, gateway, '>G', gateway.replace('n1gw', 'N2GW'));
  expect(gateways).toEqual({
    at: 4 * MINUTE,
    list: [{ callsign: 'N2GW-10', grid: 'FN42', miles: 4, bearing: -90, frequency: '145.050', speed: '1200b' }],
  });
  // Without having asked for a message, only what looks like mail is taken for it.
  expect(stateOf('Something new')).toMatchObject({ reads: [], lastReply: { text: 'Something new' } });
  expect(stateOf('>R1', 'Something new')).toMatchObject({ reads: [{ body: 'Something new', subject: null }] });
});

test('an answer to the login check hides three characters of the password among others', () => {
  const first = () => 0;
  // Places 4, 2 and 5 of `correct` are `r`, `o` and `e`. A random source that gives 0 fixes the
  // fillers and the order, so the answer can be compared whole.
  expect(loginResponse('correct horse', [4, 2, 5], first)).toEqual({ ok: true, response: 'oeAAAr', from: 'password' });
  // Exactly three characters are taken as the ones asked for, in the order of the check, and give
  // the same answer.
  expect(loginResponse('roe', [4, 2, 5], first)).toEqual({ ok: true, response: 'oeAAAr', from: 'characters' });
  // `core` has four characters, so it lacks the fifth place, and it is too long to be the three
  // characters themselves.
  expect(loginResponse('core', [4, 2, 5])).toEqual({ ok: false, reason: 'short', position: 5 });
  expect(loginResponse('co|rect', [4, 3, 5])).toEqual({ ok: false, reason: 'unsendable', position: 3 });
  // Places 2 and 3 are blanks. One at either end could get lost on its way, so a filler or the `a`
  // has to stand there. The order is random, hence the many rounds.
  for (let i = 0; i < 100; i++) expect(loginResponse('a  b', [1, 2, 3])).toMatchObject({ response: /^\S.{4}\S$/ });
});

test('the station answers each login check once, and only with a whole password', () => {
  const { login } = stateOf('>L', 'Login [425]:');
  // The digits alone could come again in a later check, so the key also has the time of this one.
  const key = `425:${MINUTE}`;
  expect(autoLogin(login, 'correct horse', null)).toMatchObject({ kind: 'answer', key });
  expect(autoLogin(login, null, null).kind).toBe('wait');
  // Three characters would fit this check, but as a saved password they can't answer another one.
  expect(autoLogin(login, 'roe', null).kind).toBe('refused');
  expect(autoLogin(login, 'correct horse', { key, wasWrong: false }).kind).toBe('wait');
  // The next check may have come right behind the refusal.
  expect(autoLogin(login, 'correct horse', { key: 'earlier', wasWrong: true }).kind).toBe('refused');
  // An answer has already gone out by hand, and a second line would be taken for something else.
  expect(autoLogin(stateOf('Login [425]:', '>abcdef').login, 'correct horse', null).kind).toBe('wait');
});

test('mail goes to its conversation when nothing more of it comes', () => {
  const talk = botTalk('>R1', 'Hi Fm:smtp:sam@example.com Msg:Hello', 'More to come');
  const { reads } = deriveWinlinkState(talk, 0);
  // The wait of eight seconds counts from the last line, at minute 2, and not from the beginning
  // of the mail. Each further line puts off the filing.
  const lastAt = 2 * MINUTE;
  expect(mailToFile(reads, talk, lastAt + 7999, 0)).toEqual([]);
  expect(nextSettleAt(reads, talk, lastAt + 7999, 0)).toBe(lastAt + 8000);
  const filed = { address: 'sam@example.com', text: 'Hi\nHello More to come', preview: 'Hi · Hello More to come' };
  // The filed text has the subject on its first line and the sender without `smtp:`. It is dated
  // by the line that began the mail, minute 1.
  expect(mailToFile(reads, talk, lastAt + 8000, 0)).toMatchObject([{ ...filed, at: MINUTE }]);
  // A line that was long in coming is filed too.
  expect(mailToFile(reads, talk, lastAt + 8000, MINUTE)).toMatchObject([filed]);
  // The last argument is compared with the last line, which must be later. At minute 1 the mail is
  // still filed, at minute 2 it no longer is.
  expect(mailToFile(reads, talk, lastAt + 8000, lastAt)).toEqual([]);
  // An hour has passed, so it isn't the wait that holds this back: mail from `SERVICE` goes to no
  // conversation.
  expect(mailToFile(stateOf('Hi Fm:SERVICE Msg:Welcome').reads, [], HOUR, 0)).toEqual([]);
});

test('a command is not sent again while its answer may come', () => {
  const talk = botTalk('Hello', '>L');
  const [, sent] = talk;
  expect(awaitingAnswer(sent!, talk, MINUTE + 89_999)).toBe(true);
  // The command went out at minute 1, and the wait ends exactly 90 seconds later.
  expect(awaitingAnswer(sent!, talk, MINUTE + 90_000)).toBe(false);
  expect(awaitingAnswer({ ...sent!, state: 'failed' }, talk, MINUTE)).toBe(false);
  // Any reply after the command ends the wait, even `Hm?`, which is no answer to it.
  expect(awaitingAnswer(sent!, botTalk('Hello', '>L', 'Hm?'), MINUTE)).toBe(false);
});

test('the word in the beacon that asks for mail alerts', () => {
  expect(['QRV winlink 145.5', 'WINLINKED', ''].map(hasMailAlert)).toEqual([true, false, false]);
  expect(withMailAlert('', true)).toBe('WINLINK');
  expect(withMailAlert('On  the hill', true)).toBe('On  the hill WINLINK');
  // Removal takes out the word wherever it stands, in any case, and closes up the blanks. Adding
  // it leaves the rest of the text as it was, double blank included.
  expect(withMailAlert('Winlink  on the WINLINK hill', false)).toBe('on the hill');
});

/*
 * Checks how a mail job moves through its steps, by feeding it made-up talk with the bot and
 * looking at the job that comes back. Jobs are plain records and the time waited is a number
 * passed in, so no test really waits or sends. Progress lies in the job handed from one call to
 * the next; some tests set fields such as `index` or `restarts` by hand to begin in the middle.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../storage';
import { botTalk } from '../../test/bot-talk';
import { acceptListJob, advanceJob, bodyLines, jobSent, messageJob, replyJob, type WinlinkJob } from './winlink-job';

const MINUTE = 60_000;
const OPENED = 'New message to: N2CALL. Send /EX when complete.';

/** A job after its current step was sent at 0, with what has been said since. */
function after(job: WinlinkJob, talk: readonly Message[], now = 5 * MINUTE): WinlinkJob {
  // A job that was already sent keeps its time. The default wait is exactly the limit, which only
  // a longer one exceeds, so it causes no timeout.
  return advanceJob(job.sentAt === null ? jobSent(job, 0) : job, talk, now).job;
}

test('lines that are commands to the bot are no longer commands, and long ones are cut at a blank', () => {
  // The empty line drops out. In "SP 5" the point replaces the blank, so the line grows no longer.
  expect(bodyLines('Hello\r\n\n/EX\np\nSP 5 is closed')).toEqual(['Hello', '/EX.', 'p.', 'SP.5 is closed']);
  // Thirteen words take 64 characters, a fourteenth would need 69. Both "word" and "end" end in d,
  // so a cut inside a word or a blank left at the end would show.
  const lines = bodyLines(`${'word '.repeat(20)}end`);
  expect(lines.every((line) => line.length <= 67 && line.endsWith('d'))).toBe(true);
  expect(lines.join(' ')).toBe(`${'word '.repeat(20)}end`);
});

test('each step waits for the one before', () => {
  let job = messageJob('SP N2CALL Hi', 'N2CALL', 'Hello', 0);
  // A call that moves the job on sends nothing itself; the next call gives the text.
  expect(advanceJob(job, [], 0).send).toBe('SP N2CALL Hi');
  job = after(job, botTalk('>SP N2CALL Hi', OPENED));
  expect(advanceJob(job, [], 0).send).toBe('Hello');
  const [line] = botTalk('>Hello');
  // For a line of the body the delivery state decides, not a reply: transmitted waits, rejected
  // fails, acked moves on.
  expect(after(job, [{ ...line!, state: 'transmitted' }])).toMatchObject({ index: 1, status: 'running' });
  expect(after(job, [{ ...line!, state: 'rejected' }]).failure).toEqual({ kind: 'undelivered' });
  job = after(job, [{ ...line!, state: 'acked' }]);
  expect(advanceJob(job, [], 0).send).toBe('/EX');
  expect(after(job, botTalk('>/EX', 'Message sent to: N2CALL')).status).toBe('done');
});

test('a login in the middle begins the job anew, and waiting for it takes any time', () => {
  const job = { ...messageJob('SP N2CALL Hi', 'N2CALL', 'Hello', 0), index: 1 };
  const talk = ['>Hello', 'Login [425]:', 'Unknown request. Send ? for help'];
  // Nothing was sent after the check, so even an hour is no timeout.
  const waiting = after(job, botTalk(...talk), 60 * MINUTE);
  expect(waiting.status).toBe('login');
  expect(after(waiting, botTalk(...talk), 90 * MINUTE)).toBe(waiting);
  // Here an answer went out but isn't acked, so the limit still doesn't count.
  const sending = botTalk('>Hello', 'Login [425]:', '>abcdef', 'Login [425]:');
  expect(after(job, sending, 60 * MINUTE).status).toBe('login');
  const answered = sending.map((line) => ({ ...line, state: 'acked' as const }));
  // Once the answer is acked and only another check follows, the limit counts, to the millisecond.
  expect(after(job, answered, 5 * MINUTE).status).toBe('login');
  expect(after(job, answered, 5 * MINUTE + 1).failure).toEqual({ kind: 'timeout' });
  const again = after(waiting, botTalk(...talk, '>abcdef', 'Hello N1CALL. Login valid for ~2 hours'));
  expect(again).toMatchObject({ status: 'running', index: 0, sentAt: null });
  // Three restarts are used up, so the next check fails the job instead of waiting for a login.
  const fourth = after({ ...again, restarts: 3 }, botTalk(...talk));
  expect(fourth.failure).toEqual({ kind: 'refused', line: 'Login [425]:' });
});

test('an answer goes no further when its number has come to mean the mail of another', () => {
  const job = replyJob('Y2', 'sam@example.com', 'At nine, my dear', 0);
  const opened = (to: string) => after(job, botTalk('>Y2', `Reply to: ${to} Send /EX when done.`));
  expect(opened('SMTP:Sam@example.com')).toMatchObject({ status: 'running', index: 1 });
  expect(opened('boss@example.com')).toMatchObject({ status: 'failed', index: 0 });
  // After "Reply to: SMTP:" only 52 of the address's 59 characters fit. A cut address counts as
  // the same when it holds an "@" and the wanted one begins with it.
  const long = { ...job, to: 'firstname.lastname@department.of.a.large.university.example' };
  expect(after(long, botTalk('>Y2', `Reply to: SMTP:${long.to}`.slice(0, 67)))).toMatchObject({ index: 1 });
});

test('what Winlink says late of an earlier mail to somebody else moves no mail on', () => {
  const earlier = botTalk('>SP N2CALL Hi', 'Hm?');
  const job = jobSent({ ...messageJob('SP mom Hello', 'mom', 'Hello', 2 * MINUTE), index: 0 }, 2 * MINUTE);
  // The blanks take the first two places, so that what is kept falls after the job's start at two
  // minutes and `earlier` before it.
  const opened = (to: string) => botTalk('', '', '>SP mom Hello', `New message to: ${to}. Send /EX wh`).slice(2);
  const late = advanceJob(job, [...earlier, ...opened('N2CALL')], 4 * MINUTE).job;
  expect(late).toMatchObject({ status: 'failed', index: 0 });
  // No earlier mail went to this address, so it is taken for what "mom" stands for.
  expect(advanceJob(job, [...earlier, ...opened('mom@example.com')], 4 * MINUTE).job.index).toBe(1);

  const finishing = { ...job, index: 2 };
  const sent = (to: string) => botTalk('', '', '>/EX', `Message sent to: ${to}`).slice(2);
  expect(advanceJob(finishing, [...earlier, ...sent('N2CALL')], 4 * MINUTE).job).toBe(finishing);
  expect(advanceJob(finishing, [...earlier, ...sent('mom@example.com')], 4 * MINUTE).job.status).toBe('done');

  // The line is full before such an address ends.
  const long = 'firstname.lastname@department.university.example';
  // 45 of the 48 characters fit. The same line also stands before "/EX", but a matching recipient
  // settles it before any earlier mail is looked for.
  const line = `Message sent to: SMTP:${long}`.slice(0, 67);
  expect(advanceJob({ ...finishing, to: long }, botTalk('', line, '>/EX', line), 4 * MINUTE).job.status).toBe('done');

  const closed = botTalk('>SP N2CALL Hi', 'Message sent to: N2CALL');
  // The mail to N2CALL is closed, so its late "opened" is passed over rather than failing the job.
  // A callsign can't be a short name for another.
  const toCall = { ...job, to: 'N3CALL' };
  expect(advanceJob(toCall, [...closed, ...opened('N2CALL')], 4 * MINUTE).job).toBe(toCall);
  // "mom2" may be a short name for N2CALL, so here the job moves on.
  expect(advanceJob({ ...job, to: 'mom2' }, [...closed, ...opened('N2CALL')], 4 * MINUTE).job.index).toBe(1);
  const finishingToCall = { ...finishing, to: 'N3CALL' };
  expect(advanceJob(finishingToCall, [...closed, ...sent('N2CALL')], 4 * MINUTE).job).toBe(finishingToCall);
});

test('a job fails when the bot refuses it, or says nothing for five minutes', () => {
  const job = acceptListJob('SP SYSTEM ACCEPTLIST', 'accept', ' sam@example.com\n', 0);
  expect(job.steps[1]?.text).toBe('ACCEPT: sam@example.com');
  const line = 'Missing subject and/or address';
  expect(after(job, botTalk('>SP', line)).failure).toEqual({ kind: 'refused', line });
  const unasked = 'Invalid login challenge response -- 2 attempts remaining';
  // A failed login check that this job never saw begin ends it like any refusal, with the bot's
  // line kept.
  expect(after(job, botTalk('>SP', unasked)).failure).toEqual({ kind: 'refused', line: unasked });
  expect(after(job, [], 5 * MINUTE).status).toBe('running');
  expect(after(job, [], 5 * MINUTE + 1).failure).toEqual({ kind: 'timeout' });
});

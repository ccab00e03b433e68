/*
 * Plays whole conversations between a station and a Winlink bot, and checks what the runner sends,
 * files, stores and gives up. Each test gets its parts from `start`, lets the station's time go
 * by, and then compares the packets on the APRS-IS link, the stored conversations and the
 * published job or password state. Where a reply has to come at a certain moment or not at all,
 * the test stops the fake bot and speaks through `bots.say` itself. Tests of a restart hand the
 * first station's database to a second one.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readAppLog } from '../../foundation/logs/app-log';
import { dataFolder } from '../../native/data-folder';
import { secureStore } from '../../native/secure-store/index.node';
import type { DrivenStation, DrivenStationOptions } from '../../test/driven-station';
import { FakeBots } from '../../test/fake-bots';
import { startConnectedStation } from '../../test/start-station';
import { winlinkService } from './winlink-runner';
import type { WinlinkRun, WinlinkService } from './winlink-service';

/**
 * Characters 4, 2 and 5 are r, o and e, which is what the check "Login [425]:" asks for. The tests
 * that log in by hand send them as "roeabc", since an answer has six characters.
 */
const PASSWORD = 'correct horse';

interface Winlink {
  readonly station: DrivenStation;
  readonly service: WinlinkService;
  readonly bots: FakeBots;
  send(text: string): Promise<void>;
  /** Lets the station's time go by until it is so. */
  until(isSo: () => unknown, step?: number): Promise<void>;
}

/** A station whose Winlink bot answers over its APRS-IS link. */
async function start(options: DrivenStationOptions = {}): Promise<Winlink> {
  const station = await startConnectedStation({ ...options });
  const bots = new FakeBots(station.internet);
  onTestFinished(() => bots.stop());
  const service = winlinkService(station.engine.holdings);
  return {
    station,
    service,
    bots,
    send: (text) => station.app.send('WLNK', text),
    async until(isSo, step = 200) {
      // The condition is awaited, so it may read storage. After each failed try the station's
      // clock moves by `step`, and 10 ms of real time pass for work that does not hang on that
      // clock. With the default step it gives up after about 200 seconds of station time, with
      // 5000 after about 83 minutes.
      for (let tries = 0; !(await isSo()); tries++) {
        if (tries > 1000) throw new Error(`waited in vain for ${isSo}`);
        await station.time.advance(step);
        await wait(10);
      }
    },
  };
}

const job = ({ run }: WinlinkService): WinlinkRun['job'] => run.get().job;
/**
 * Takes the text of each message to WLNK or WLNK-1 and cuts it before the "{" of the message
 * number, so "::WLNK-1   :L{07" gives "L". Acknowledgements are left out. Repeats stay in the
 * list, which is how the tests notice that something was sent twice.
 */
const commands = ({ internet }: DrivenStation) =>
  internet.packets.flatMap((packet) => /::WLNK(?:-1)? +:((?!ack)[^{]*)/.exec(packet)?.[1] ?? []);

test('the station logs in by itself, sends again what was held back, and files what was read', async () => {
  const { station, service, bots, send, until } = await start();
  await service.savePassword(PASSWORD);
  await send('SMS N2CALL On my way');
  await until(() => bots.winlink.sent.length === 1);
  // The bot answers the first command with a login check, so the command goes out once more after
  // the six characters of the answer.
  expect(commands(station)).toEqual(['SMS N2CALL On my way', expect.stringMatching(/^.{6}$/), 'SMS N2CALL On my way']);
  // The clock was ahead, and all that Winlink has said so far is still to come.
  station.time.setClock(-3_600_000);
  await send('R1');
  const mail = () => station.app.messagesFor('email:N2CALL');
  await until(async () => (await mail()).length > 0);
  expect(await mail()).toMatchObject([
    {
      direction: 'in',
      text: 'Picnic\nBring the tent and the long ropes, please. We meet at the old mill at nine.',
    },
  ]);
});

test('the login for what another device has asked is left to that one first, and to send it again to it alone', async () => {
  const { station, service, bots, send, until } = await start();
  await service.savePassword(PASSWORD);
  await send('SP N2CALL Hello');
  const talk = () => station.app.messagesFor('service:WLNK-1');
  const [asked] = await talk();
  // From here on the command counts as one that another device has asked for, though this station
  // has it in its conversation too.
  station.engine.holdings.modules.relays.noteSent('out:other:1:relay', asked!.id);
  await until(async () => (await talk()).some(({ text }) => text.startsWith('Login ')));
  await station.time.advance(15_000);
  await station.shown();
  // Fifteen seconds after the check arrived, the command is still the one packet from here: the
  // other device gets this time to answer first.
  expect(commands(station)).toHaveLength(1);
  await until(async () => (await talk()).some(({ text }) => text.startsWith('Hello ')));
  await station.time.advance(20_000);
  await station.shown();
  // As the other device stays silent, this station does answer in the end. Twenty seconds after
  // the greeting the held-back command has still not been repeated from here, because that is up
  // to the device that asked.
  expect(commands(station)).toEqual(['SP N2CALL Hello', expect.stringMatching(/^.{6}$/)]);

  // The clock was ahead, and the next check comes at a time that is still to come.
  station.time.setClock(-3_600_000);
  await send('L');
  station.engine.holdings.modules.relays.noteSent('out:other:2:relay', (await talk()).at(-1)!.id);
  bots.say('WLNK-1', 'Q0OWN', 'Login [139]:');
  // Two more packets than before: the new "L" and the answer to the check. With the clock an hour
  // back, a wait measured against the stored times alone would not end within the tries of
  // `until`.
  await until(() => commands(station).length === 4);
});

test('the login of another station of the same operator is not answered from here', async () => {
  const { station, service, bots, send } = await start({
    config: { extraIdentities: [{ callsign: 'Q0OWN-7', ack: false }] },
  });
  // The bot is silent, so the one login check in this test is the line heard on the air for
  // Q0OWN-7.
  bots.stop();
  await service.savePassword(PASSWORD);
  await send('L');
  await station.hearOnAir('WLNK-1>APRS::Q0OWN-7  :Login [425]:{07');
  for (let second = 0; second < 5; second++) {
    await station.time.advance(1000);
    await station.shown();
  }
  // The saved password and the open "L" would be enough to answer a check meant for Q0OWN. This
  // one is addressed to the operator's other callsign, so five seconds later nothing but the "L"
  // has gone out.
  expect(commands(station)).toEqual(['L']);
});

test('a long mail starts again after the login, and its conversation tells how far it has come', async () => {
  const { station, service, bots, until } = await start();
  await service.savePassword(PASSWORD);
  // Two lines of the body would mean something to Winlink on their own: "/ex" completes a message,
  // whatever its case. They travel as "/ex." and "P.", while the stored conversation keeps them as
  // they were written.
  const mail = { address: 'sam@example.com', subject: 'Hello', body: 'First line\n/ex\nP' };
  expect(await service.sendMail(mail)).toBeNull();
  // One job runs at a time. The second call is turned down with "busy" and leaves the first as it
  // is.
  expect(await service.sendMail(mail)).toBe('busy');
  await until(() => job(service)?.status === 'done');
  expect(bots.winlink.sent).toEqual([{ to: 'sam@example.com', subject: 'Hello', lines: ['First line', '/ex.', 'P.'] }]);
  const kept = () => station.app.messagesFor('email:sam@example.com');
  await until(async () => (await kept())[0]?.state === 'acked');
  expect(await kept()).toMatchObject([{ direction: 'out', text: 'Hello\nFirst line\n/ex\nP' }]);
  await service.dismissJob();
  station.time.setClock(-3_600_000);
  expect(await service.sendMail({ address: 'kim@example.com', subject: '', body: 'Short' })).toBeNull();
  await until(() => job(service)?.status === 'done');
  expect(bots.winlink.sent[1]).toEqual({ to: 'kim@example.com', subject: '', lines: ['Short'] });
  const [short] = await station.app.messagesFor('email:kim@example.com');
  // The mail is stored by the clock as it stands now, an hour back, and not by the later times of
  // the conversation before it.
  expect(short?.createdAt).toBeLessThan(station.time.now());
  // "Short" went without a subject because it fits into one line. This body has three lines, so it
  // needs a subject, and the refusal comes back as text for the user.
  expect(await service.sendMail({ ...mail, subject: '' })).toBe('Subject is required.');
  await station.app.updateConfig(() => ({ messageIdMode: 'none' }));
  const [first] = await kept();
  await service.sendMail(mail);
  await until(() => bots.winlink.sent.length === 3);
  // The same mail sent twice makes two entries. The first keeps its id, also now that messages go
  // out without numbers to tell them apart.
  expect(await kept()).toMatchObject([{ id: first?.id }, { direction: 'out' }]);
});

test('a command that Winlink did not hear is not repeated into a mail', async () => {
  const { station, service, bots, send, until } = await start();
  bots.stop();
  await send('L');
  await until(() => commands(station).length === 1);
  await service.sendMail({ address: 'N2CALL', subject: 'Hello', body: 'At ten.' });
  // The second packet is the beginning of the mail. From then on Winlink may have a message open,
  // and a repeated "L" would become a line of it.
  await until(() => commands(station).length === 2);
  for (let minute = 0; minute < 5; minute++) {
    await station.time.advance(60_000);
    await station.shown();
  }
  expect(commands(station).filter((command) => command === 'L')).toHaveLength(1);
});

test('a mail that was stopped is not repeated on the air', async () => {
  const { station, service, bots, until } = await start();
  bots.stop();
  await service.sendMail({ address: 'N2CALL', subject: '', body: 'Never mind' });
  await until(() => commands(station).length === 1);
  await service.stopJob();
  // The beginning of the mail is the first line in this conversation. Once it is marked as
  // cancelled, five minutes must pass without a second packet, although nobody has acknowledged
  // the first.
  await until(async () => (await station.app.messagesFor('service:WLNK-1'))[0]?.cancelledAt);
  await station.time.advance(300_000);
  expect(commands(station)).toHaveLength(1);
});

test('a mail that is stopped ends the line that another device sends for this one', async () => {
  const { station, service, bots, until } = await start();
  bots.stop();
  const { store, modules } = station.engine.holdings;
  const lines = () => station.app.messagesFor('service:WLNK-1');
  await station.app.send('WLNK', 'L');
  await service.sendMail({ address: 'N2CALL', subject: '', body: 'Never mind' });
  await until(() => commands(station).length === 2);
  // Makes both lines look as if they had come from another device. The note below then marks the
  // second as one that the other device sends on behalf of this installation, told by `installId`.
  await store.db.execute("UPDATE messages SET origin = 'sync'");
  modules.relays.noteSent(`out:${store.installId}:1:relay`, (await lines())[1]!.id);
  await service.stopJob();
  await until(async () => (await lines())[1]!.cancelledAt !== null);
  // Stopping reaches the line of the mail although its origin is another device. The "L" before it
  // does not belong to the job and stays uncancelled.
  expect(await lines()).toMatchObject([{ text: 'L', cancelledAt: null }, { origin: 'sync' }]);
});

test('no line of a mail goes out under another callsign than its beginning', async () => {
  const { station, service, until } = await start();
  await service.savePassword(PASSWORD);
  // Nine lines leave enough to send after the change of callsign, which comes when the job's index
  // has passed 2.
  await service.sendMail({ address: 'N2CALL', subject: 'Trip', body: 'We leave at nine.\n'.repeat(9) });
  await until(() => (job(service)?.index ?? 0) > 2);
  await station.app.updateConfig({ callsign: 'Q0OWN-7' });
  await until(() => job(service)?.status === 'failed');
  await station.time.advance(60_000);
  // Winlink knows the open message by the callsign that began it. The job therefore fails at the
  // change, and a minute later no packet of any kind has left under the new one.
  expect(station.internet.packets.filter((packet) => packet.startsWith('Q0OWN-7>'))).toEqual([]);
});

test('a mail that was stopped at the login check is not sent by the login', async () => {
  const { station, service, bots, send, until } = await start();
  // Without a saved password the station can't answer the check by itself, so the job stays at
  // "login" until the characters are sent by hand.
  await service.forgetPassword();
  await service.sendMail({ address: 'N2CALL', subject: '', body: 'Never mind' });
  await until(() => job(service)?.status === 'login');
  await service.stopJob();
  await send('roeabc');
  await until(async () => (await station.app.messagesFor('service:WLNK-1')).at(-1)?.text.startsWith('Hello'));
  await station.time.advance(20_000);
  // The login by hand succeeds, and that is when a waiting job would begin again. This one was
  // stopped before, so twenty seconds later Winlink still has no mail.
  expect(bots.winlink.sent).toEqual([]);
});

test('a mail that is written while Winlink asks for the password waits for the login', async () => {
  const { station, service, bots, send, until } = await start();
  await service.forgetPassword();
  await send('L');
  // Two lines are the "L" and the check that answers it. The mail is written while that check is
  // open: it is accepted, but has to wait, since its first line would count as a wrong answer.
  await until(async () => (await station.app.messagesFor('service:WLNK-1')).length === 2);
  expect(await service.sendMail({ address: 'N2CALL', subject: '', body: 'At nine.' })).toBeNull();
  await until(() => job(service)?.status === 'login');
  await send('roeabc');
  await until(() => job(service)?.status === 'done');
  expect(bots.winlink.sent).toEqual([{ to: 'N2CALL', subject: '', lines: ['At nine.'] }]);
});

test('a mail does not end as a line of one that was begun before', async () => {
  const { service, bots, send, until } = await start();
  await service.savePassword(PASSWORD);
  const mail = { address: 'N2CALL', subject: 'Trip', body: 'We leave at nine.\n'.repeat(20) };
  await service.sendMail(mail);
  await until(() => (job(service)?.index ?? 0) > 2);
  await service.stopJob();
  // The stopped mail was never completed, so Winlink would add the new lines to it. The service
  // refuses by naming the open message, and accepts again once "/EX" has closed it.
  expect(await service.sendMail({ ...mail, body: 'At ten.' })).toBe('A message to N2CALL is open on Winlink');
  await send('/EX');
  await until(() => bots.winlink.sent.length === 1);
  // Each try really sends: the first call that returns null has started the job, and the loop ends
  // there, so the mail goes out once.
  await until(async () => (await service.sendMail({ ...mail, body: 'At ten.' })) === null);
  await until(() => bots.winlink.sent.length === 2);
  expect(bots.winlink.sent[1]?.lines).toEqual(['At ten.']);
});

// Each row gives what Winlink says after the first line of the body, and the status the job must
// take. After a new check it can wait for the login; after a refused answer it is over.
test.each([
  ['Login [139]:', 'login'],
  // The check itself got lost, and the line counted as an answer.
  ['Invalid login challenge response -- 2 attempts remaining', 'failed'],
])('no line of a mail is a wrong answer when the login ends in the middle: "%s"', async (said, status) => {
  const { station, service, bots, send, until } = await start();
  await service.savePassword(PASSWORD);
  await send('L');
  const talk = () => station.app.messagesFor('service:WLNK-1');
  await until(async () => (await talk()).at(-1)?.text.startsWith('2)'));
  // This is 1 hour, 59 minutes and 30 seconds, half a minute short of the two hours a login lasts.
  // The mail starts without a check, and the login can end before its last line.
  await station.time.advance(7_170_000);
  await service.sendMail({ address: 'N2CALL', subject: 'Trip', body: 'We leave\nat nine' });
  await until(() => job(service)?.index === 1);
  bots.stop();
  await until(() => commands(station).includes('We leave'));
  // Winlink acknowledges the line before it asks.
  bots.say('WLNK', 'Q0OWN', `ack${(await talk()).at(-1)!.wireId}`);
  await until(async () => (await talk()).at(-1)?.state === 'acked');
  bots.say('WLNK', 'Q0OWN', said);
  await until(() => job(service)?.status === status);
  // Winlink would take the next line as an answer to its check and use up an attempt, so it has to
  // be held back in both cases.
  expect(commands(station)).not.toContain('at nine');
});

test('a login check that comes once more in the middle of a mail is not answered into it', async () => {
  const { service, bots, until } = await start();
  await service.savePassword(PASSWORD);
  await service.sendMail({ address: 'N2CALL', subject: 'Trip', body: 'We leave\nat nine\nfrom the mill' });
  await until(() => job(service)?.index === 2);
  // The mail is open and the login is valid, so this check is a late copy. Six characters sent in
  // reply would show up between the lines of the mail.
  bots.say('WLNK', 'Q0OWN', 'Login [425]:');
  await until(() => job(service)?.status === 'done');
  expect(bots.winlink.sent[0]?.lines).toEqual(['We leave', 'at nine', 'from the mill']);
});

test('a mail goes on when Winlink hears the answer to its login check long after it has asked again', async () => {
  const { station, service, bots, until } = await start();
  bots.stop();
  await service.savePassword(PASSWORD);
  await service.sendMail({ address: 'N2CALL', subject: 'Trip', body: 'At nine.' });
  const talk = () => station.app.messagesFor('service:WLNK-1');
  // The conversation grows to the command, the first check and the answer to it, which makes three
  // lines, and then the second check as the fourth. The answer is therefore at index 2 below.
  for (const length of [1, 3]) {
    await until(async () => (await talk()).length === length);
    bots.say('WLNK', 'Q0OWN', 'Login [425]:');
  }
  await until(async () => (await talk()).length === 4);
  await station.time.advance(400_000);
  bots.say('WLNK', 'Q0OWN', `ack${(await talk())[2]!.wireId}`);
  await until(async () => (await talk())[2]!.state === 'acked');
  bots.say('WLNK', 'Q0OWN', 'Hello Q0OWN. Login valid for ~2 hours');
  // The late acknowledgement and the greeting still count after 400 seconds: the mail begins anew
  // once instead of failing.
  await until(() => job(service)?.restarts === 1);
});

test('whoever speaks in the name of Winlink does not get to know the password', async () => {
  const { station, service, bots, send } = await start();
  bots.stop();
  await service.savePassword(PASSWORD);
  // A check with one digit three times asks for a single character, so going through the digits
  // would spell out the password place by place. The five steps of a second give the station time
  // to answer.
  const ask = async (digit: number) => {
    bots.say('WLNK-1', 'Q0OWN', `Login [${digit}${digit}${digit}]:`);
    for (let step = 0; step < 5; step++) {
      await wait(20);
      await station.time.advance(1000);
    }
  };
  for (let digit = 1; digit <= 5; digit++) await ask(digit);
  // The station has asked Winlink for nothing yet, so no check has a command it could belong to,
  // and none is answered.
  expect(commands(station)).toEqual([]);
  await send('L');
  for (let digit = 1; digit <= 9; digit++) {
    await ask(digit);
    bots.say('WLNK-1', 'Q0OWN', 'Hello Q0OWN. Login valid for ~2 hours');
  }
  const answers = new Set(commands(station).filter((command) => command !== 'L'));
  // A set counts equal answers once. Nine checks after a single "L" may bring at most three
  // different answers, even though each check is followed by a greeting.
  expect(answers.size).toBeLessThan(4);
});

test('a password that Winlink takes at the second of two checks is not called refused', async () => {
  const { station, service, bots, send, until } = await start();
  bots.stop();
  await service.savePassword(PASSWORD);
  await send('L');
  for (const [place, digits] of ['425', '139'].entries()) {
    bots.say('WLNK-1', 'Q0OWN', `Login [${digits}]:`);
    // The "L" is the first packet, so the answer to the check at place 0 makes two and the one at
    // place 1 makes three.
    await until(() => commands(station).length === place + 2);
  }
  bots.say('WLNK-1', 'Q0OWN', 'Invalid login challenge response -- 2 attempts remaining');
  await until(() => service.run.get().password === 'refused');
  bots.say('WLNK-1', 'Q0OWN', 'Hello Q0OWN. Login valid for ~2 hours');
  await until(() => service.run.get().password === 'saved');
  // A further line makes the runner read the whole conversation again, with the refusal still in
  // it. The greeting after that refusal has to win each time.
  bots.say('WLNK-1', 'Q0OWN', 'You have 2 messages');
  await until(async () => (await station.app.messagesFor('service:WLNK-1')).at(-1)?.text.startsWith('You'));
  for (let second = 0; second < 5; second++) {
    await station.time.advance(1000);
    await station.shown();
  }
  expect(service.run.get().password).toBe('saved');
});

test('a wrong password is tried once, and not again after a restart', async () => {
  const first = await start();
  await first.service.savePassword('wrong password');
  await first.send('L');
  await first.until(() => first.service.run.get().password === 'refused');
  expect(commands(first.station)).toHaveLength(2);

  await first.station.stop();
  const { station, service, send, until } = await start({ database: first.station.database, time: first.station.time });
  await until(() => service.run.get().password === 'refused');
  // Three hours are longer than a login lasts, so the next "L" brings a new check. The saved
  // password is known to be wrong, and the check stays unanswered.
  await station.time.advance(3 * 3_600_000);
  await send('L');
  await until(async () => (await station.app.messagesFor('service:WLNK-1')).at(-1)?.direction === 'in');
  await station.time.advance(20_000);
  expect(commands(station)).toEqual(['L']);
  // What the user types is saved once Winlink has taken it, also when the screen has told sooner than the station has read
  // that the one before was wrong.
  await service.rememberOnHello('wrong again');
  const reading = vi.spyOn(station.engine.holdings.modules.threads, 'messagesFor');
  // A reading that doesn't end keeps the runner from seeing new lines. The acknowledgement below
  // shows that the station has received the refusal nonetheless, so the next password is typed
  // before the runner knows of it.
  reading.mockReturnValue(new Promise(() => {}));
  const acks = () => station.internet.packets.filter((packet) => packet.includes(':ack')).length;
  const before = acks();
  await send('abcdef');
  await until(() => acks() > before);
  await service.rememberOnHello(PASSWORD);
  reading.mockRestore();
  // The refusal belongs to "wrong again". It must not throw away the password that was handed over
  // after it, which still waits for its greeting.
  expect(service.run.get()).toMatchObject({ password: 'refused', savePending: true });
  await send('roeabc');
  await until(() => service.run.get().password === 'saved');
});

test('a gateway that does not answer fails the mail in the end, and a restart in the middle does so at once', async () => {
  const first = await start();
  first.bots.stop();
  const mail = { address: 'N2CALL', subject: 'Hello', body: 'Anybody there?' };
  await first.service.sendMail(mail);
  const hasFailed = () => {
    // It says so again and again, and that is no answer.
    first.bots.say('WLNK-1', 'Q0OWN', 'You have 2 Winlink mail messages pending');
    return job(first.service)?.status === 'failed';
  };
  await first.until(hasFailed, 5000);
  // The notices about pending mail came at each try and did not put off the timeout.
  expect(job(first.service)?.failure).toEqual({ kind: 'timeout' });
  await first.service.sendMail({ ...mail, subject: 'Again' });
  await first.until(async () => (await first.station.app.messagesFor('email:N2CALL')).at(-1)?.state === 'transmitted');

  await first.station.stop();
  const second = await start({ database: first.station.database, time: first.station.time });
  const states = async () => (await second.station.app.messagesFor('email:N2CALL')).map(({ state }) => state);
  // The first mail had failed before the restart. The second was on its way, and the new station
  // can't go on with it, so it is marked as failed at the start and no job is shown.
  await second.until(async () => (await states()).every((state) => state === 'failed'));
  expect(job(second.service)).toBeNull();
  // What is called failed must not reach anybody later.
  for (let minute = 0; minute < 5; minute++) {
    await second.station.time.advance(60_000);
    await wait(50);
  }
  expect(commands(second.station)).toEqual([]);
});

test('the password lies in one file for the owner alone, and one from an earlier version moves there', async () => {
  await secureStore.delete('winlink.password');
  const { station, service, until } = await start({ config: { winlinkAddress: 'WLNK-1' } });
  // The address in the config was the earlier default, and the start moves it over by itself.
  await until(() => station.app.config.winlinkAddress === 'WLNK');
  const plain = { callsign: 'q0own', password: PASSWORD };
  await station.app.writeStoredJson('winlink.password', plain);
  await station.stop();
  const again = await start({ database: station.database });
  await again.until(() => again.service.run.get().password === 'saved');
  // The password went from the plain preferences into the secure store, and the old entry was
  // removed. "gone" is the fallback that is returned when there is nothing to read.
  expect(await again.station.app.readStoredJson('winlink.password', 'gone')).toBe('gone');
  // The added word marks the new password, so the search through the files below can't be misled
  // by traces of the earlier one.
  await service.savePassword(`${PASSWORD} staple`);

  const files = readdirSync(dataFolder(), { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  const holding = files
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((file) => readFileSync(file).includes('staple'));
  expect(holding).toHaveLength(1);
  // The mask picks the rights of group and others: a mode of 0o600 gives 0, while 0o644 would
  // leave 0o044.
  expect(statSync(holding[0]!).mode & 0o077).toBe(0);
  expect(readAppLog().join('\n')).not.toContain(PASSWORD);
  expect(JSON.stringify(await again.station.app.exportBackup())).not.toContain(PASSWORD);
  await again.service.forgetPassword();
  expect(await secureStore.read('winlink.password')).toBeNull();
});

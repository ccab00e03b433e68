/*
 * Runs the updater of the desktop application and the bundler of its scripts against one fake
 * host. A test puts the host's replies into `answers`, moves the clock or asks for a check, and
 * then compares the published state with `asked`, the commands in their order, and `log`.
 * Downloads are the exception: they stay open until the test calls `finish`, so the states in
 * between can be seen. All of this is set anew before each test, and the objects under test have
 * to be made after that.
 */
import { beforeEach, expect, test } from 'vitest';
import type { EventHandler } from '../../foundation/desktop';
import { DrivenTime, settled } from '../../test/driven-time';
import { DesktopBundler } from './desktop-bundler';
import { DesktopUpdater } from './desktop-updater';
import type { HostUpdateDeps } from './host-updates';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** A desktop host that can replace itself. An answer that is an error, the command fails with. */
let answers: Record<string, unknown>;
let asked: unknown[];
let log: string[];
let time: DrivenTime;
/**
 * The listener for download progress, null when nobody listens.
 */
let progress: EventHandler | null;
let deps: HostUpdateDeps;
/** Ends the download that is under way. */
let finish: (answer?: unknown) => void;

beforeEach(() => {
  [answers, asked, log, time, progress] = [{}, [], [], new DrivenTime(), null];
  deps = {
    baseUrl: 'https://back.end',
    timing: time,
    // Entries with a time of their own, as those from the host's journal have, show it in front.
    note: (text, at) => log.push(at === undefined ? text : `${at} ${text}`),
    makeWay: async (replace) => {
      // Recorded before the replacement runs, so the order in `asked` proves that way was made
      // first.
      asked.push('database closed');
      await replace();
    },
    host: {
      async invoke(command, args) {
        // Journal commands are left out, as they'd turn up around every check. A command with
        // arguments is recorded as an object, one without as its bare name.
        if (!/journal/.test(command)) asked.push(Object.keys(args).length > 0 ? { [command]: args } : command);
        // Never answers by itself, and doesn't look into `answers`.
        if (/download$/.test(command)) return new Promise((resolve) => (finish = resolve));
        // A command without an answer gives undefined. The updater takes that for 'nothing newer',
        // while the bundler takes it for a failure.
        const answer = answers[command];
        if (answer instanceof Error) throw answer;
        return answer;
      },
      async listen(event, handler) {
        progress = handler;
        return () => {
          progress = null;
          asked.push(`${event} ended`);
        };
      },
    },
  };
});

test('a newer application is found, downloaded in sight of the user, and installed when they say so', async () => {
  answers.update_journal_take = [{ text: 'looked into the cellar', at: 5 }];
  answers.update_check = { version: '2.1', currentVersion: '2.0', held: false };
  const updater = new DesktopUpdater(deps);
  await updater.start();
  // One millisecond short of the first check, so only the question of the start has been asked.
  await time.advance(MINUTE - 1);
  expect(asked).toEqual(['update_held']);
  await time.advance(1);
  expect(updater.state.get()).toEqual({ stage: 'downloading', version: '2.1', fraction: null });
  // 50 of 200 is 0.25, and 300 of 200 is held at 1. A total of 0 or a count that is no number
  // gives no share at all.
  const shares = [
    [50, 200],
    [300, 200],
    [50, 0],
    ['half', 200],
  ].map(([received, total]) => {
    progress!({ received, total });
    return updater.state.get();
  });
  expect(shares).toMatchObject([{ fraction: 0.25 }, { fraction: 1 }, { fraction: null }, { fraction: null }]);

  // Asked for in the middle of the download. It must wait rather than fail, and goes on once
  // `finish` is called.
  const installed = updater.install();
  finish();
  await installed;
  expect(updater.state.get()).toEqual({ stage: 'ready', version: '2.1', notes: null });
  // Leaves out `update_held`, which was checked above.
  expect(asked.slice(1)).toEqual([
    { update_check: { baseUrl: 'https://back.end' } },
    'update_download',
    'update-progress ended',
    'database closed',
    'update_install',
  ]);
  // The journal entry appears twice because it is taken at the start and after the check, and this
  // host gives the same answer each time.
  expect(log).toEqual([
    '5 desktop update: looked into the cellar',
    'desktop update: 2.1 found (running 2.0), downloading',
    '5 desktop update: looked into the cellar',
    'desktop update: restart to install 2.1 chosen in About',
  ]);
});

test('what the host holds stays ready while nobody can be asked, and is gone when there is nothing newer', async () => {
  answers.update_held = { version: '2.1', notes: 'Faster.' };
  answers.update_check = new Error('offline');
  const updater = new DesktopUpdater(deps);
  await updater.start();
  const held = { stage: 'ready', version: '2.1', notes: 'Faster.' };
  // Twice, so that the same failure comes two times in a row; the log below must hold it once.
  for (let n = 0; n < 2; n++) {
    await updater.checkNow();
    expect(updater.state.get()).toEqual(held);
  }
  // The same version without notes: the state keeps the notes it had.
  answers.update_check = { version: '2.1', held: true };
  await updater.checkNow();
  expect(updater.state.get()).toEqual(held);

  answers.update_check = null;
  await updater.checkNow();
  expect(updater.state.get()).toEqual({ stage: 'current', checkedAt: time.now() });
  await expect(updater.install()).rejects.toThrow('No update has been downloaded.');

  answers.update_check = { nothing: 'of use' };
  await updater.checkNow();
  expect(updater.state.get()).toMatchObject({ stage: 'failed', message: 'the host named no version' });
  // The failure that came twice stands in the log once.
  expect(log).toEqual([
    'desktop update: check failed, 2.1 is still waiting: offline',
    'desktop update: check failed: the host named no version',
  ]);
});

test('checks never overlap, and the next one comes six hours after the last', async () => {
  const updater = new DesktopUpdater(deps);
  await updater.start();
  // Half a minute in, the first planned check is still to come.
  await time.advance(MINUTE / 2);
  expect(updater.checkNow()).toBe(updater.checkNow());
  await settled();
  // A single wait is left: the check just made has replaced the one planned for the first minute,
  // and the six hours count from its end.
  expect(time.waits).toEqual([6 * HOUR]);
  await time.advance(6 * HOUR);
  expect(asked.filter((call) => typeof call === 'object')).toHaveLength(2);
});

/**
 * Has no `download` field, which is read as false, so the bundle is there already.
 */
const WAITING = { enabled: true, waiting: { id: 'b1', notes: 'Faster.' } };

function bundler(guards = { radioConnected: () => false, busy: () => false }) {
  return new DesktopBundler({ ...deps, guards });
}

test('a bundle that waits is taken into use when no radio is connected, nothing is sent and no window shows', async () => {
  const holds = { radio: true, busy: true };
  answers.bundle_state = WAITING;
  // Keeps the check that falls into the first five minutes from changing the waiting bundle.
  answers.bundle_check = new Error('offline');
  const updater = bundler({ radioConnected: () => holds.radio, busy: () => holds.busy });
  await updater.start();
  expect(updater.state.get()).toEqual({ stage: 'ready', notes: 'Faster.', builtIn: false });

  const applied = async () => {
    asked = [];
    // Exactly the time between two attempts, so each call sees one attempt.
    await time.advance(5 * MINUTE);
    return asked.filter((call) => !/check|confirm/.test(JSON.stringify(call)));
  };
  // While a radio is connected or something is sent, the host isn't even asked about its window.
  expect(await applied()).toEqual([]);
  holds.radio = false;
  expect(await applied()).toEqual([]);
  holds.busy = false;
  // The question has no answer yet, and only a plain `true` counts as hidden, so nothing is
  // restarted.
  expect(await applied()).toEqual(['bundle_window_hidden']);
  answers.bundle_window_hidden = true;
  answers.bundle_apply = new Error('no such bundle');
  const restart = ['bundle_window_hidden', 'database closed', { bundle_apply: { by: 'idle' } }];
  expect(await applied()).toEqual(restart);
  expect(log.at(-1)).toBe('desktop update: reload onto the waiting bundle failed: no such bundle');
  // A failed attempt plans the next one, which goes the same way.
  expect(await applied()).toEqual(restart);

  // A radio is connected again, yet the user's own request goes through without a look at the
  // guards or the window.
  [holds.radio, answers.bundle_apply, asked] = [true, undefined, []];
  await updater.reload();
  expect(asked).toEqual(['database closed', { bundle_apply: { by: 'operator' } }]);
});

test('a newer bundle takes the place of the one that waits, unless its download fails', async () => {
  // A waiting bundle without an id is the one that came with the application.
  answers.bundle_state = { enabled: true, waiting: { id: null } };
  answers.bundle_check = { enabled: true, download: true };
  const updater = bundler();
  await updater.start();
  const builtIn = { stage: 'ready', notes: null, builtIn: true };
  const check = async (answer: unknown) => {
    const checked = updater.checkNow();
    await settled();
    expect(updater.state.get()).toEqual({ stage: 'downloading', fraction: null });
    finish(answer);
    await checked;
    return updater.state.get();
  };
  // An answer that can't be read counts as a failed download, and the bundle that was ready before
  // is offered again.
  expect(await check('damaged')).toEqual(builtIn);
  expect(await check(WAITING)).toMatchObject({ stage: 'ready', notes: 'Faster.' });
  expect(log).toEqual(['desktop update: bundle download failed: the host told nothing of its bundles']);
  expect(await check({ enabled: true })).toEqual({ stage: 'idle' });
  // The same failure with nothing waiting: the state tells that a newer bundle was missed.
  expect(await check('damaged')).toEqual({ stage: 'idle', missed: true });
});

test('a host that takes no bundles is not asked again by itself, but whenever the user asks', async () => {
  answers.bundle_state = { enabled: false, waiting: WAITING.waiting };
  const updater = bundler();
  await updater.start();
  // The bundle that waits is still shown, but neither a check nor a restart is planned.
  expect([updater.state.get().stage, time.waits]).toEqual(['ready', []]);
  answers.bundle_check = { enabled: false };
  await updater.checkNow();
  expect([updater.state.get().stage, time.waits]).toEqual(['ready', []]);
  answers.bundle_check = { enabled: true };
  await updater.checkNow();
  // Once the host takes bundles again, its answer counts: none is waiting, and the rounds start
  // over.
  expect([updater.state.get().stage, time.waits]).toEqual(['idle', [6 * HOUR]]);
  await expect(updater.reload()).rejects.toThrow('No update is waiting.');
});

/*
 * Checks when the app may restart onto downloaded scripts, first through the pure rules and then
 * through a whole updater that runs on driven time. The fakes share module variables that are set
 * anew before each test: `seen` and `state` are what the updater reads, `station` is what it is
 * told, and `done` records what it did. A test moves the app with `go` or the clock with
 * `time.advance`, then compares `done`, the cover and the last log line.
 */
import { beforeEach, expect, test } from 'vitest';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import type { ScriptUpdateState } from '../../native/script-updates/api';
import { NO_SCRIPT_UPDATES, NOTHING } from '../../native/script-updates/none';
import { DrivenTime, settled } from '../../test/driven-time';
import { applyAutoRestartSwitch } from './auto-restart-switch';
import { AutoUpdater, type AutoUpdaterDeps } from './auto-updater';
import { quietMoment, type RestartFacts, restartDecision, updateWaiting } from './restart-policy';

/**
 * The one set of facts with no objection in it. Tests spread it and spoil single fields, so a new
 * fact needs its harmless value here.
 */
const QUIET: RestartFacts = {
  updatePending: true,
  serverAllows: true,
  foreground: true,
  engineReady: true,
  onboardingCompleted: true,
  carConnected: false,
  emergencyActive: false,
  beaconSending: false,
  outbound: null,
  transferring: false,
  typing: false,
  moment: 'idle',
};

test('the app restarts when nothing speaks against it, and tells the gravest reason when something does', () => {
  expect(restartDecision(QUIET)).toEqual({ restart: true, moment: 'idle' });
  // Each of these holds it back also when all later ones do.
  const reasons: [Partial<RestartFacts>, string][] = [
    [{ updatePending: false }, 'no-update'],
    [{ serverAllows: false }, 'switched-off'],
    [{ foreground: false }, 'background'],
    [{ engineReady: false }, 'starting'],
    [{ onboardingCompleted: false }, 'onboarding'],
    [{ carConnected: true }, 'car'],
    [{ emergencyActive: true }, 'emergency'],
    [{ beaconSending: true }, 'beacon-sending'],
    [{ outbound: 'awaiting-ack' }, 'awaiting-ack'],
    [{ transferring: true }, 'transferring'],
    [{ typing: true }, 'typing'],
    [{ moment: null }, 'in-use'],
  ];
  // Goes from the last reason to the first and keeps the earlier ones in place, so each reason has
  // to win over all that follow it in the list. The second round, for example, has both `typing:
  // true` and `moment: null`, and must answer 'typing'.
  let facts = QUIET;
  for (const [reason, blocker] of reasons.toReversed()) {
    facts = { ...facts, ...reason };
    expect(restartDecision(facts)).toEqual({ restart: false, blocker });
  }
});

const NOW = 1_000_000;

// Both limits are inclusive: 5000 ms after a return still counts and 5001 doesn't, 180,000 ms
// untouched is idle and 179,999 isn't. A touch in the same millisecond as the return already
// spoils it.
test.each([
  ['just back', { returnedAt: NOW - 5000 }, 'return'],
  ['back for longer', { returnedAt: NOW - 5001, activeSince: NOW - 5001 }, null],
  ['touched when it came back', { returnedAt: NOW, lastTouchAt: NOW }, null],
  ['touched before it was left', { returnedAt: NOW, lastTouchAt: NOW - 1 }, 'return'],
  ['back, with the keyboard up', { returnedAt: NOW, keyboardVisible: true }, null],
  ['untouched for three minutes', { lastTouchAt: NOW - 180_000 }, 'idle'],
  ['untouched for less', { lastTouchAt: NOW - 179_999 }, null],
  ['in front for less', { activeSince: NOW - 179_999 }, null],
])('%s is a moment: %o', (_, handling, moment) => {
  // With `activeSince` at 0 the app has been in front for 1,000,000 ms, long enough to be idle.
  // That is why the row 'back for longer' sets `activeSince` too: otherwise it would answer 'idle'
  // instead of null.
  const nobody = { now: NOW, returnedAt: null, activeSince: 0, lastTouchAt: null, keyboardVisible: false };
  expect(quietMoment({ ...nobody, ...handling })).toBe(moment);
});

// Ids are compared without regard to case, and a missing id on either side counts as different.
// Without a pending update the ids don't matter.
test.each([
  [true, 'ABC', 'abc', false],
  [true, 'abc', 'def', true],
  [true, null, 'abc', true],
  [true, 'abc', null, true],
  [false, 'abc', 'def', false],
])('pending %s, %s over %s waits: %s', (isUpdatePending, downloadedId, runningId, waits) => {
  expect(updateWaiting({ isUpdatePending, downloadedId, runningId })).toBe(waits);
});

const HOUR = 3_600_000;

let time: DrivenTime;
/**
 * 'glanced away' is neither in front nor behind, so coming back from it is no return.
 */
let seen: 'in front' | 'glanced away' | 'behind';
let frontChanged: (inFront: boolean) => void;
let state: ScriptUpdateState;
let station: Omit<RestartFacts, 'updatePending' | 'serverAllows' | 'foreground' | 'moment'>;
let done: string[];
let restarts: () => Promise<void>;
let phone: AutoUpdater;

beforeEach(() => {
  clearAppLog();
  // QUIET carries more fields than a station answers. They do no harm, as the updater lays its own
  // values over them.
  [time, seen, state, station, done] = [new DrivenTime(), 'in front', NOTHING, QUIET, []];
  restarts = async () => {};
  const deps: AutoUpdaterDeps = {
    timing: time,
    front: {
      isInFront: () => seen === 'in front',
      isBehind: () => seen === 'behind',
      watch(changed) {
        frontChanged = changed;
        return () => {};
      },
    },
    scripts: {
      running: { ...NO_SCRIPT_UPDATES.running, id: 'old' },
      async check() {
        done.push('checked');
        return true;
      },
      async fetch() {
        done.push('fetched');
        // From here on an update is waiting, which also keeps the updater from checking again.
        state = { ...NOTHING, isPending: true, downloadedId: 'new' };
      },
    },
    updateState: () => state,
    station: async () => station,
    async restart() {
      done.push('restarted');
      await restarts();
    },
  };
  phone = new AutoUpdater(deps);
  phone.start();
});

async function go(place: typeof seen): Promise<void> {
  // Has to be set before the call below, because the updater asks `isBehind` while it handles the
  // change.
  seen = place;
  frontChanged(place === 'in front');
  await settled();
}

const lastLine = () => readAppLog().at(-1);

test('who comes back finds the newest: it is looked for once an hour, and taken up before they touch the app', async () => {
  await go('behind');
  await go('in front');
  expect(done).toEqual(['checked', 'fetched']);
  await go('glanced away');
  await go('in front');
  // The regular decision falls due here with an update waiting, but the return is more than 5 s
  // old and the app was in front again only 15 s ago, so no moment is found.
  await time.advance(15_000);
  expect(done).toEqual(['checked', 'fetched']);

  await go('behind');
  await go('in front');
  expect([phone.covers.get(), lastLine()]).toEqual([
    true,
    expect.stringContaining('restarting onto update new from old (just back in front)'),
  ]);
  await time.advance(800);
  expect(done).toEqual(['checked', 'fetched', 'restarted']);
});

test('it is looked for again after an hour', async () => {
  const back = async () => {
    await go('behind');
    await go('in front');
    // Takes the fetched update away again, so that only the hour can hold back the next check.
    state = NOTHING;
  };
  await back();
  await time.advance(HOUR - 1);
  await back();
  await time.advance(1);
  await back();
  expect(done.filter((step) => step === 'checked')).toHaveLength(2);
});

test('an app that lies there restarts after three minutes, unless something begins in the last moment', async () => {
  state = { ...NOTHING, isPending: true };
  await time.advance(60_000);
  phone.touched();
  // The touch came at 60 s and it is now 239 s. The last decision, at 225 s, saw only 165 s
  // without a touch; the one at 240 s sees exactly 180.
  await time.advance(179_000);
  expect(phone.covers.get()).toBe(false);
  await time.advance(1000);
  expect(phone.covers.get()).toBe(true);
  // Begins while the cover is already up, in the 800 ms before the restart, where the facts are
  // asked for once more.
  station = { ...QUIET, beaconSending: true };
  await time.advance(800);
  expect([phone.covers.get(), done]).toEqual([false, []]);

  station = QUIET;
  restarts = async () => {
    throw new Error('no');
  };
  // The next decision, 15 s on, covers the app and tries the restart, which fails. All the later
  // ones in this hour must do nothing.
  await time.advance(HOUR);
  // It isn't tried twice.
  expect([phone.covers.get(), done]).toEqual([false, ['restarted']]);
  expect(lastLine()).toContain('restart onto the update failed; it applies at the next start');
});

test('the back-end can forbid it', async () => {
  state = { ...NOTHING, isPending: true };
  applyAutoRestartSwitch(false);
  await time.advance(HOUR);
  expect(done).toEqual([]);
  // The switch isn't part of the updater that is built anew for each test, so this also puts it
  // back.
  applyAutoRestartSwitch(true);
  // The next decision comes after 15 s and the restart 800 ms later, so 16 s are enough.
  await time.advance(16_000);
  expect(done).toEqual(['restarted']);
});

/*
 * Covers the sideload path from the announcement to the installer: parsing, the choice of feed,
 * putting off, the schedule of checks, and download with verification. The offers talk to a fake
 * back end over its own address while a driven clock moves their timers, so tests advance time by
 * hand but poll for answers. The updater runs against a fake phone that holds at most one file.
 * App log, stored state and back end are fresh for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearAppLog, readAppLog } from '../../../foundation/logs/app-log';
import { deleteState } from '../../../foundation/state/state-file';
import type { SideloadApk } from '../../../native/sideload-apk/api';
import { DrivenTime } from '../../../test/driven-time';
import { type BackEndReply, FakeBackEnd } from '../../../test/fake-back-end';
import { ApkOffers } from './apk-offers';
import { ApkUpdater, type ApkUpdateState, apkProgress } from './apk-updater';
import { feedOf, parseRelease, promptShown, type SideloadRelease } from './release';

/**
 * vi.mock is hoisted above the imports, so the object its factory uses has to be hoisted too. The
 * factory fills and returns this same object, which lets beforeEach change the address after the
 * modules have loaded.
 */
const settings = vi.hoisted(() => ({ API_BASE_URL: '' }));
vi.mock('../../../foundation/build-settings', async (original) =>
  Object.assign(settings, { ...(await original<object>()) }),
);

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * 64 hex digits, as many as a SHA-256 has. The letter in it makes upper and lower case differ,
 * which the tests of case rely on.
 */
const DIGEST = '0a'.repeat(32);

/**
 * Untidy on purpose: padded strings, a fractional size, a digest in capitals, and a `required`
 * that isn't a boolean.
 */
const ANNOUNCED = {
  feed: 'beta',
  version: ' 2.5 ',
  versionCode: 25,
  size: 1000.7,
  sha256: ` ${DIGEST.toUpperCase()}\n`,
  notes: ' Faster. ',
  required: 'yes',
  url: 'http://files.example/25.apk',
};
const RELEASE = parseRelease(ANNOUNCED)!;

// Only a real `true` makes a release required, so 'yes' becomes false and can't lock anybody out
// of the app. The size is cut, not rounded: 1000.7 gives 1000.
test('an announced release is taken as it is meant, and not at all where that can’t be told', () => {
  expect(RELEASE).toEqual({
    ...ANNOUNCED,
    version: '2.5',
    size: 1000,
    sha256: DIGEST,
    notes: 'Faster.',
    required: false,
  });
  // Size and notes are only for display or progress, so a wrong type there falls back to 0 or ''
  // and the release is kept.
  expect(parseRelease({ ...ANNOUNCED, size: '1000', notes: 5 })).toMatchObject({ size: 0, notes: '' });
  // Each entry spoils one field that a release can't do without. The digest loses a digit and has
  // 63.
  const faults = [
    { feed: 'Beta' },
    { version: ' ' },
    { versionCode: 2.5 },
    { versionCode: 0 },
    { sha256: DIGEST.slice(1) },
    { url: 'ftp://files.example/25.apk' },
    { url: 'https://files.example/2 5.apk' },
  ];
  expect([null, [], ...faults.map((fault) => ({ ...ANNOUNCED, ...fault }))].map(parseRelease)).toEqual(
    Array(faults.length + 2).fill(null),
  );
});

// An empty string is a real answer, the line of versions without a suffix. Null means that the
// version belongs to no line, so the two mustn't be merged by a truthiness check.
test.each([
  ['2.4.0', ''],
  ['2.4.0-beta.1', 'beta.1'],
  ['2.4.0-Beta', null],
  ['2.4.0-beta..1', null],
  ['2.4.0-', null],
  ['v2.4', null],
  [null, null],
])('version %s is one of line %o', (version, feed) => {
  expect(feedOf(version)).toBe(feed);
});

test('who puts a release off is asked again a day later, or for the next one', () => {
  const later = { laterCode: 25, laterAt: 5 * DAY };
  const shown = (now: number, release: SideloadRelease | null = RELEASE) => promptShown(release, later, now);
  // Put off on day 5, it stays away until just before day 6. A clock that stands before the moment
  // of putting off prompts again, so setting the clock back can't silence it for long.
  expect([shown(6 * DAY - 1), shown(6 * DAY), shown(5 * DAY - 1)]).toEqual([false, true, true]);
  // Code 26 is above the 25 that was put off, so it is shown at once. With no release there is
  // nothing to show at any time.
  expect([shown(5 * DAY, { ...RELEASE, versionCode: 26 }), shown(9 * DAY, null)]).toEqual([true, false]);
});

/**
 * Drops what the log puts before the text, so that the expectations don't depend on the time of a
 * line.
 */
const logged = () => readAppLog().map((line) => line.replace(/^.* update +/, ''));

let backEnd: FakeBackEnd;
let time: DrivenTime;
let comeBack: (inFront: boolean) => void;

// The stored file has to go before any ApkOffers is built, or a release put off in one test would
// still be put off in the next. The address is known only once the back end has started.
beforeEach(async () => {
  clearAppLog();
  deleteState('sideload-update.json');
  [backEnd, time] = [new FakeBackEnd(), new DrivenTime()];
  await backEnd.start();
  settings.API_BASE_URL = backEnd.url;
});
afterEach(() => backEnd.stop());

function offersFor(versionName = '2.4-beta', versionCode = '24'): ApkOffers {
  // Keeps the callback, so a test can play the app's return to the front by calling comeBack.
  const watch = (changed: typeof comeBack) => {
    comeBack = changed;
    return () => {};
  };
  return new ApkOffers({ timing: time, front: { watch }, build: { versionName, versionCode } });
}

const asked = () => backEnd.to('/api/sideload/update').map(({ query }) => query);

test('an offer holds until an answer takes it back', async () => {
  const offers = offersFor();
  const answer = async (reply: BackEndReply) => {
    backEnd.reply('/api/sideload/update', reply);
    const answered = await offers.checkForApk();
    const { release, outcome } = offers.offer.get();
    return [answered, release?.version, outcome];
  };
  expect(await answer({ status: 204 })).toEqual([true, undefined, 'current']);
  expect(await answer({ body: ANNOUNCED })).toEqual([true, '2.5', 'offered']);
  // Each of these counts as a failed check and leaves 2.5 on offer: an error status, a code that
  // isn't above the installed 24, a release of another feed, and a broken reply. Only the 204
  // withdraws an offer.
  for (const reply of [
    { status: 500 },
    { body: { ...ANNOUNCED, versionCode: 24 } },
    { body: { ...ANNOUNCED, feed: '' } },
    'break',
  ] as const) {
    expect(await answer(reply)).toEqual([false, '2.5', 'failed']);
  }
  expect(await answer({ body: { ...ANNOUNCED, required: true } })).toEqual([true, '2.5', 'offered']);
  expect(await answer({ status: 204 })).toEqual([true, undefined, 'current']);
  expect(asked()[0]).toEqual({ feed: 'beta', versionCode: '24' });
  // The log holds changes, not answers. The first 204 adds no line, nor do the three failures
  // after the HTTP 500; the same version is logged again when it becomes required.
  expect(logged()).toEqual([
    'feed beta offers 2.5 (25)',
    'check failed: HTTP 500',
    'feed beta offers 2.5 (25), required',
    'nothing newer on feed beta than 24',
  ]);
});

test('it asks soon after the start, every six hours, and when somebody comes back after one', async () => {
  backEnd.reply('/api/sideload/update', { status: 204 });
  const offers = offersFor();
  const end = offers.startApkChecks();
  // Time is driven but the request is not, so the answer has to be polled for after each step.
  const answered = () => expect.poll(() => offers.offer.get().checkedAt).toBe(time.now());
  await time.advance(15_000);
  await answered();
  // One millisecond short of an hour after the first answer, coming back asks nothing; at the full
  // hour it does. The last step reaches six hours after the start, which makes the third request.
  await time.advance(HOUR - 1);
  comeBack(true);
  await time.advance(1);
  comeBack(true);
  await answered();
  await time.advance(5 * HOUR - 15_000);
  await answered();
  expect(asked()).toHaveLength(3);
  end();
  expect(time.waits).toEqual([]);

  // For this version name no wait is set, so such a build never begins to ask.
  offersFor('2.4-dev build').startApkChecks();
  expect(time.waits).toEqual([]);
});

test('"Later" is remembered over a restart', () => {
  offersFor().putOff(RELEASE);
  // The second instance shares nothing with the first but the stored file.
  expect(offersFor().offer.get().later).toEqual({ laterCode: 25, laterAt: time.now() });
});

/** A phone whose file has the digest that it is given. */
class FakePhone implements SideloadApk {
  kept: { readonly size: number; readonly digest: string } | null = null;
  served = { size: 1000, digest: DIGEST };
  installs = 0;
  installer: () => Promise<void> = async () => {};
  offline = false;

  existingBytes = () => this.kept?.size ?? null;
  async hash() {
    return this.kept!.digest;
  }
  async download(_url: string, onProgress: (received: number, total: number) => void) {
    // Totals of 0 and -1 stand for an unknown size. The last step reports fewer bytes than the one
    // before, and a total at last.
    for (const [received, total] of [
      [250, 0],
      [500, -1],
      [400, 2000],
    ] as const)
      onProgress(received, total);
    // Fails after the progress and before the file is kept, like a connection that breaks off
    // midway.
    if (this.offline) throw new Error('offline');
    this.kept = this.served;
  }
  discard() {
    this.kept = null;
  }
  async install() {
    this.installs++;
    await this.installer();
  }
}

function updaterOn(phone: FakePhone) {
  const updater = new ApkUpdater(phone, () => {});
  const states: ApkUpdateState[] = [];
  // Records changes only, so the idle state at the beginning isn't in the list.
  updater.state.subscribe(() => states.push(updater.state.get()));
  return { updater, states };
}

test('a release is downloaded in sight of the user, checked, and handed to the installer', async () => {
  const phone = new FakePhone();
  const { updater, states } = updaterOn(phone);
  // The second call joins the first: the list below has one download and one installation.
  await Promise.all([updater.run(RELEASE), updater.run(RELEASE)]);
  // `??` keeps a share of 0, which `||` would replace with the stage. The 0.25 after 0.5 is 500 of
  // 2000: the received bytes don't go back to 400, but the total grows.
  expect(states.map((state) => apkProgress(state, 1000) ?? state.stage)).toEqual([
    0,
    0.25,
    0.5,
    // Fewer bytes than before, but now the size is known.
    0.25,
    'checking',
    'ready',
    'installing',
    'ready',
  ]);
  // The file is already checked, so this run goes to the installer again without a download.
  // slice(8) skips the eight states above.
  await updater.run(RELEASE);
  expect([phone.installs, states.slice(8).map(({ stage }) => stage)]).toEqual([2, ['installing', 'ready']]);
});

test('nothing but the announced file reaches the installer', async () => {
  const phone = new FakePhone();
  const { updater } = updaterOn(phone);
  phone.served = { size: 1000, digest: 'ff'.repeat(32) };
  await updater.run(RELEASE);
  expect([updater.state.get(), phone.kept]).toEqual([{ stage: 'failed', reason: 'damaged' }, null]);

  // A file of the right size from an earlier start, which somebody has changed.
  phone.kept = phone.served;
  // Being offline tells the two paths apart: the failure 'download' shows that the changed file
  // was turned down and fetched anew, not installed.
  phone.offline = true;
  await updater.run(RELEASE);
  expect([updater.state.get(), phone.installs]).toEqual([{ stage: 'failed', reason: 'download' }, 0]);

  // The phone is still offline, so reaching the installer proves that the kept file was used, and
  // that the case of its digest doesn't matter. The count rises before the installer throws, hence
  // 1.
  phone.kept = { size: 1000, digest: DIGEST.toUpperCase() };
  phone.installer = async () => {
    throw new Error('not allowed');
  };
  await updater.run(RELEASE);
  expect([updater.state.get(), phone.installs]).toEqual([{ stage: 'failed', reason: 'install' }, 1]);
});

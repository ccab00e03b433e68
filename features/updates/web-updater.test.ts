/*
 * Runs the web updater against a make-believe tab and site, with time that moves when a test moves
 * it. Module variables play the running page, the site's document, the tab's visibility and its
 * memory; openPage reads them through closures, so a test changes the world by assigning to them,
 * even after the updater has started. Calling openPage again plays the page after a reload: the
 * new updater shares the memory and the log with the one before it. The last tests cover how
 * script names are found in a document and matched with those that run.
 */
import { beforeEach, expect, test } from 'vitest';
import { DrivenTime, settled } from '../../test/driven-time';
import { newerBundle, pageBundles } from './script-names';
import { WebUpdater } from './web-updater';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const SCRIPTS = 'https://aprs.example/station/_expo/static/js/web';
/**
 * script('entry', 'a') gives "entry-aaaaaaaa.js". The length of the hash matters: the shorter one
 * in "short-abc123.js" further down isn't taken for a bundle.
 */
const script = (name: string, hash: string) => `${name}-${hash.repeat(8)}.js`;
const [OLD, NEW, NEWEST] = ['a', 'b', 'c'].map((hash) => script('entry', hash)) as [string, string, string];

let time: DrivenTime;
/** Null while developing. */
let running: string | null;
/** What the site's document names; null while nobody answers. */
let site: string | null;
let hidden: boolean;
let radioConnected: boolean;
let busy: boolean;
/** The tab's memory; undefined where it keeps nothing. */
let kept: string | null | undefined;
let fetched: string[];
let reloads: number;
let log: string[];

beforeEach(() => {
  time = new DrivenTime();
  // The page and its site begin with the same build, so there is no update until a test changes
  // one of them. Null in kept is a working memory with nothing in it yet.
  [running, site, hidden, radioConnected, busy, kept] = [OLD, OLD, false, false, false, null];
  [fetched, reloads, log] = [[], 0, []];
});

function openPage(): WebUpdater {
  const updater = new WebUpdater({
    timing: time,
    // The empty address comes first, so the updater has to go past it to find one that leads to
    // its site. The station bundle is not named by the document below, and that alone must not
    // count as an update.
    scripts: () =>
      running === null
        ? ['http://localhost:8081/index.bundle?platform=web']
        : ['', `${SCRIPTS}/${running}`, `${SCRIPTS}/${script('station', 'd')}`],
    async fetchPage(address) {
      // Recorded before the failure, so an attempt that finds the site offline is counted as well.
      fetched.push(address);
      if (site === null) throw new Error('offline');
      return `<script src="/station/_expo/static/js/web/${site}" defer></script>`;
    },
    hidden: () => hidden,
    guards: { radioConnected: () => radioConnected, busy: () => busy },
    // Only counts. The old updater lives on, and a test that needs the page after the reload opens
    // one itself.
    async reload() {
      reloads++;
    },
    memory: {
      read: () => kept ?? null,
      write(text) {
        // False tells the updater that its record wasn't kept, and it then leaves reloading to the
        // user.
        if (kept === undefined) return false;
        kept = text;
        return true;
      },
    },
    // Puts a fixed word in place of each time stamp, so that whole log lines can be compared.
    note: (text) => log.push(text.replaceAll(/\d{4}-\S+ \S+\d{3}/g, '(time)')),
  });
  updater.start();
  return updater;
}

test('a page follows its site: after three minutes, every six hours, and when somebody comes back to it after one', async () => {
  const updater = openPage();
  // The first check falls due after 180,000 ms. It asks for the page above the "_expo" folder, not
  // for the address of a script.
  await time.advance(3 * MINUTE);
  expect(fetched).toEqual(['https://aprs.example/station/']);
  site = null;
  // This check fails because the site is offline. The updater takes that as nothing found and
  // stays idle.
  await time.advance(6 * HOUR);
  expect(fetched).toHaveLength(2);
  site = NEW;
  // Stops one millisecond short of an hour after the last check, where coming back asks nothing.
  // One millisecond later the hour is full, and the same call starts a check that finds the new
  // build.
  await time.advance(HOUR - 1);
  updater.visibilityChanged();
  await time.advance(1);
  expect(updater.state.get()).toEqual({ stage: 'idle' });
  updater.visibilityChanged();
  await settled();
  expect(updater.state.get()).toEqual({ stage: 'ready', running: OLD, found: NEW });
  // The page is in view, so finding the build must not reload it.
  expect(reloads).toBe(0);
});

test('it reloads by itself once nobody looks, no radio is connected and nothing is sent or typed', async () => {
  site = NEW;
  [radioConnected, busy] = [true, true];
  const updater = openPage();
  await updater.checkNow();
  // The obstacles go one at a time, and each failed try plans the next one ten minutes later.
  // Hiding the page meets the connected radio, the try after that meets the station being busy,
  // and the third one reloads.
  hidden = true;
  updater.visibilityChanged();
  radioConnected = false;
  await time.advance(10 * MINUTE);
  expect(reloads).toBe(0);
  busy = false;
  await time.advance(10 * MINUTE);
  expect(reloads).toBe(1);
  // The user presses the button at the same moment.
  await updater.reload();
  // The reload that the page did on its own has already marked it as leaving, so the user's call
  // returns without a second one.
  expect(reloads).toBe(1);

  // Plays the page after the reload, now on the new build. It is opened twice because the first
  // marks the record as noted: the second must add no line to the log.
  running = NEW;
  openPage();
  openPage();
  expect(log).toEqual([
    'a newer bundle is on the site (running aaaaaaaa, site bbbbbbbb)',
    'reloaded on its own at (time) (was aaaaaaaa, the site named bbbbbbbb, now running bbbbbbbb)',
  ]);
});

test.each([
  [
    'the reload brought the old build again',
    OLD,
    NEW,
    0,
    0,
    /^not reloading on its own again, .* still runs aaaaaaaa; About/,
  ],
  ['another build comes soon after', NEW, NEWEST, 10, 0, /^not reloading on its own yet/],
  ['another build comes later', NEW, NEWEST, 15, 1, /^a newer/],
])('when %s', async (_, runs, named, minutes, expected, line) => {
  // The first page is hidden and reloads for NEW, which leaves a record in the tab's memory. The
  // page opened further down finds that record and has to decide by it.
  [site, hidden] = [NEW, true];
  await openPage().checkNow();
  // A page that reloaded waits 15 minutes before it does so for another build. Ten minutes is too
  // soon and fifteen is enough, so only the last row reloads without being asked.
  time.sleep(minutes * MINUTE);
  [running, site, reloads] = [runs, named, 0];
  const updater = openPage();
  await updater.checkNow();
  expect([reloads, log.at(-1)]).toEqual([expected, expect.stringMatching(line)]);
  // Twenty minutes after the first reload the wait is over, and the planned retry reloads the
  // page. The user's call below then adds nothing, and the count is 1 in this row as in the
  // others.
  if (minutes === 10) await time.advance(10 * MINUTE);
  // What may never happen by itself still happens when the user wants it.
  await updater.reload();
  expect(reloads).toBe(1);
});

test('a tab that keeps nothing could reload for ever, so it leaves that to the user', async () => {
  [site, hidden, kept] = [NEW, true, undefined];
  await openPage().checkNow();
  expect([reloads, log.at(-1)]).toEqual([0, expect.stringContaining('no session storage')]);
});

test('a page that the bundler serves never asks its site', async () => {
  // The record stems from a page that ran a built bundle. It is still reported at the start,
  // though no bundle runs now, and the log line says so.
  [running, kept] = [null, JSON.stringify({ at: 0, running: OLD, found: NEW })];
  const updater = openPage();
  expect([time.waits, log]).toEqual([[], [expect.stringMatching(/now running no hashed bundle\)$/)]]);
  // Even a check asked for outright fetches nothing, as none of the page's scripts leads to a
  // site.
  await updater.checkNow();
  updater.visibilityChanged();
  expect(fetched).toEqual([]);
});

test('the scripts of a document are told apart from all else in it', () => {
  const folder = '/_expo/static/js/web/';
  // Only "one" and "two" count here. Passed over are an address inside code, one in data-src, one
  // outside the folder, a name with a short hash, and a tag whose name merely begins with
  // "script". Upper case, the kind of quotes or their absence, spaces around the equals sign and a
  // query make no difference, and a name that occurs twice is given once.
  const document = `
    <script>let src = "${folder}${script('inline', 'a')}";</script>
    <SCRIPT defer src = '${folder}${script('one', 'a')}?x=1'></SCRIPT>
    <script src=${folder}${script('two', 'b')}></script><script src="${folder}${script('two', 'b')}"></script>
    <script data-src="${folder}${script('three', 'c')}" src="/elsewhere/${script('three', 'c')}"></script>
    <script src="${folder}short-abc123.js"></script><scripts src="${folder}${script('four', 'd')}">`;
  expect(pageBundles(document)).toEqual([script('one', 'a'), script('two', 'b')]);
});

// The same name with another hash is an update, as from b1 to b2. A site that names a bundle the
// page doesn't have counts as well, and a1 is then reported as the running one beside c1. A site
// that merely names fewer bundles, or none, offers nothing, and neither does a page that runs
// none.
test.each([
  [['a1', 'b1'], ['a1', 'b2'], 'b1 b2'],
  [['a1', 'b1'], ['a1', 'c1'], 'a1 c1'],
  [['a1', 'b1'], ['b1'], undefined],
  [['a1'], [], undefined],
  [[], ['a1'], undefined],
])('running %o, with %o on the site', (runs, named, expected) => {
  // Takes the two characters apart: "b1" becomes "b-11111111.js", so the letter is the bundle's
  // name and the digit its build.
  const full = ([name = '', digit = '']: string) => script(name, digit);
  const newer = newerBundle(runs.map(full), named.map(full));
  // Where the table says undefined, the right side becomes null, which is what newerBundle has to
  // return when nothing is newer.
  expect(newer && `${newer.running} ${newer.found}`).toEqual(expected?.split(' ').map(full).join(' ') ?? null);
});

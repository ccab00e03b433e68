/*
 * Checks the pure functions of own-op against short made-up talks with the bot. The hosting helper
 * turns lines into a session through the real deriveOtaSession, so the tests also lean on how that
 * reads bot lines. The entry and site helpers supply the site's side. Expected values depend on
 * the minute at which a line falls: HOST at 0, the on-air line at 1, the first extra line at 2,
 * and so on.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { deriveOtaSession, type OtaSession } from '../bot/session';
import type { OtaLogbookEntry, OtaOpPage, OtaPage } from '../site/site-pages';
import {
  listContacts,
  opPeople,
  opTimeLeft,
  reachedCalls,
  repeatOf,
  siteOnlyCalls,
  siteWord,
  withSiteWord,
} from './own-op';

const MINUTE = 60_000;
const ownCall = 'N0CALL';
const ON_AIR = 'N0CALL-7 is on the air from Anytown.';

/** A minute between two lines; every QSL is acknowledged with the second one. */
function hosting(...lines: readonly string[]): OtaSession {
  // A leading > marks a line that the user sent and isn't part of the text, so the QSLs are found
  // by their bare beginning. A QSL sent at minute 4 is acknowledged at minute 5.
  const talk = botTalk('>HOST', ON_AIR, ...lines).map((message) =>
    message.text.startsWith('QSL')
      ? { ...message, state: 'acked' as const, resolvedAt: message.createdAt + MINUTE }
      : message,
  );
  return deriveOtaSession(talk, { ownCall })!;
}

/**
 * Complete unless changed, with everything else unknown. A test names only the fields that it is
 * about.
 */
function entry(callsign: string, changes: Partial<OtaLogbookEntry> = {}): OtaLogbookEntry {
  const empty = { startedAt: null, endedAt: null, grid: null, country: null, message: null, points: null };
  return { callsign, complete: true, ...empty, ...changes };
}

/**
 * The cast lets a test give just part of a page, so the compiler won't notice a field that a new
 * check comes to need.
 */
function site(fetchedAt: number, changes: Partial<OtaOpPage>): OtaPage<OtaOpPage> {
  const page = { status: 'on_air', deadline: null, startedAt: null, grid: null, logbook: [], ...changes } as OtaOpPage;
  return { fetchedAt, stale: false, positions: [], page };
}

// The bot's 20 minutes, told at minute 2, end at 22. A QSL acknowledged at minute 5 keeps the op
// up until 20: too early to matter against 22, but later than the 3 that one minute gives. The
// site's deadline of 90 wins when its page was fetched at minute 3, and loses the tie at minute 2.
test('the time left follows the newest word about it, and every contact after that', () => {
  const minutes = (session: OtaSession, page: OtaPage<OtaOpPage> | null = null, now = 0) => {
    const { ms, stated } = opTimeLeft(session, page, now * MINUTE);
    return [ms / MINUTE, stated];
  };
  expect(minutes(hosting(), null, 10)).toEqual([50, false]);
  expect(minutes(hosting(), null, 61)).toEqual([0, false]);
  const told = '1 chasing, off the air in 20 min';
  expect(minutes(hosting(told))).toEqual([22, true]);
  expect(minutes(hosting(told, 'DE N1CALL hi', '>QSL N1CALL'))).toEqual([22, true]);
  expect(minutes(hosting('1 chasing, off the air in 1 min', 'DE N1CALL hi', '>QSL N1CALL'))).toEqual([20, true]);
  expect(minutes(hosting(told), site(3 * MINUTE, { deadline: 90 * MINUTE }))).toEqual([90, true]);
  expect(minutes(hosting(told), site(2 * MINUTE, { deadline: 90 * MINUTE }))).toEqual([22, true]);
});

// The call comes at minute 2. Another suffix is still the same station, while an entry that ended
// at 1 ms belongs to an earlier contact and can't vouch for this one. With a single contact, one
// settled row means that nothing is waiting.
test('a QSL refused as a copy of one that the site has logged is as good as taken', () => {
  const { contacts } = hosting('DE N1CALL hi', '>QSL N1CALL', 'No chase from N1CALL to confirm');
  const settledBy = (...logbook: readonly OtaLogbookEntry[]) => {
    const corrected = withSiteWord(contacts, site(0, { logbook }).page);
    return listContacts(corrected, []).settled.length === 1;
  };
  expect(settledBy(entry('N1CALL-9'))).toBe(true);
  expect(settledBy(entry('N1CALL', { endedAt: 1 }))).toBe(false);
  expect(settledBy(entry('N1CALL', { complete: false }))).toBe(false);
  expect(settledBy()).toBe(false);
});

// N2CALL stands last as its QSL was refused. The first call of N3CALL is superseded by the second,
// so it counts as settled but not as a repeat; N1CALL was worked at minute 2, which is what its
// new call reports.
test('those who wait come first, the newest call on top, and a station that calls again is told apart', () => {
  const { contacts } = hosting(
    'DE N1CALL hi',
    '>QSL N1CALL',
    'DE N2CALL hi',
    '>QSL N2CALL',
    'No chase from N2CALL to confirm',
    'DE N3CALL hi',
    'DE N3CALL hello?',
    'DE N1CALL once more',
  );
  const { waiting, settled } = listContacts(contacts, [{ id: 'b', at: 0, sender: 'N0CALL', message: 'lunch' }]);
  expect(waiting.map(({ message }) => message)).toEqual(['once more', 'hello?', 'hi']);
  expect(settled.map((row) => (row.kind === 'blast' ? 'blast' : row.contact.callsign))).toEqual([
    'N3CALL',
    'N1CALL',
    'blast',
  ]);
  expect(waiting.map((contact) => repeatOf(contact, contacts))).toEqual([2 * MINUTE, null, null]);
});

// N2CALL is reached through the site's complete entry alone, and the second call of N1CALL adds
// nothing. The site may have begun up to 30 minutes before the session: at -30 its people join the
// list, at -31 the page counts as another op and they drop out.
test('the map shows those whom the bot has passed on and those whom only the site knows', () => {
  const session = hosting('DE N1CALL hi', '>QSL N1CALL', 'DE N2CALL hi', 'DE N1CALL again');
  const logbook = [entry('N2CALL'), entry('N3CALL', { complete: false })];
  const { page } = site(0, { logbook });
  expect(siteOnlyCalls(page, session.contacts).map(({ callsign }) => callsign)).toEqual(['N3CALL']);
  expect(reachedCalls(session.contacts, page)).toEqual(['N1CALL', 'N2CALL']);
  const roles = (startedAt: number) =>
    opPeople('N0CALL-7', session, site(0, { logbook, startedAt })).map(({ callsign, role }) => `${callsign} ${role}`);
  const heard = ['N0CALL-7 host', 'N1CALL worked', 'N2CALL chasing', 'N1CALL chasing'];
  expect(roles(-30 * MINUTE)).toEqual([...heard, 'N2CALL worked', 'N3CALL called']);
  expect(roles(-31 * MINUTE)).toEqual(heard);
});

// The QSL goes out at minute 3, so the wait lasts through minute 18, that one included. What
// counts is when the page was fetched, not the present time.
test('the site has a quarter of an hour to log a QSL', () => {
  const [contact] = hosting('DE N1CALL hi', '>QSL N1CALL').contacts;
  const word = (minute: number, changes: Partial<OtaLogbookEntry>) =>
    siteWord(contact!, site(minute * MINUTE, { logbook: [entry('N1CALL', changes)] }))?.kind;
  expect(word(18, { complete: false })).toBe('pending');
  expect(word(19, { complete: false })).toBe('missing');
  expect(word(19, {})).toBe('logged');
});

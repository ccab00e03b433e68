/*
 * Answers requests about nets and group rooms with made-up data. The constructor gives the
 * back-end a handler for each path, and the handlers read `checkedIn` and `posts` when they run,
 * so entries that a test adds later show up in later replies. Session times are reckoned from the
 * `now` that the constructor got. Replies about nets share one envelope, while pages of a room
 * have a shape of their own.
 */
import { DAY_MS, HOUR_MS } from '../foundation/time/durations';
import type { BackEndRequest, FakeBackEnd } from './fake-back-end';

interface HeardCheckIn {
  readonly callsign: string;
  readonly at: number;
  readonly words: string;
}

/** The nets and group rooms of a back-end: one net that is on, one that comes, one without a time, and a room's last days. */
export class FakeNets {
  /** Who has checked in to the net that is on. */
  readonly checkedIn: HeardCheckIn[] = [];
  /** The posts of every room. */
  readonly posts: { readonly at: number; readonly from: string; readonly text: string }[] = [];
  private readonly now: number;

  constructor(backEnd: FakeBackEnd, now: number) {
    this.now = now;
    backEnd.reply('/api/nets', () => this.answer({ site: 'https://nets.example', nets: this.nets() }));
    for (const slug of ['hikers', 'aprsthursday', 'harbour-watch', 'repeater-talk']) {
      const on = slug === 'hikers';
      // Only the net that is on has a roster. The spread comes first, so that the ISO time
      // replaces the number in `at`.
      const lines = () => (on ? this.checkedIn : []).map((line) => ({ ...line, at: iso(line.at) }));
      backEnd.reply(`/api/nets/${slug}/roster`, () => this.answer({ lines: lines(), count: lines().length }));
      backEnd.reply(`/api/nets/${slug}/summary`, () => this.answer(this.summary(on ? this.checkedIn.length : 34)));
      backEnd.reply(`/api/nets/${slug}/trends`, () => this.answer({ sessions: this.trend() }));
      // The call that was asked for counts only at the net that is on; the others leave the query
      // unread.
      backEnd.reply(`/api/nets/${slug}/check`, ({ query }) => this.answer(this.check(on ? (query.call ?? '') : '')));
    }
    // Both rooms serve the same `posts`, whichever of them is asked.
    for (const group of ['HIKERS', 'HOTG']) backEnd.reply(`/api/rooms/${group}/posts`, (request) => this.page(request));
  }

  /**
   * `fetchedAt` follows `Date.now()` and not the `now` of the constructor, so the two differ once
   * the clock has moved on.
   */
  private answer(data: unknown) {
    return { body: { fetchedAt: iso(Date.now()), cacheSeconds: 30, source: 'https://nets.example', data } };
  }

  private nets(): readonly object[] {
    const { now } = this;
    const session = (start: number, hours: number) => ({
      key: iso(start).slice(0, 10),
      start: iso(start),
      end: iso(start + hours * HOUR_MS),
    });
    const group = (name: string) => ({ kind: 'group', to: 'ANSRVR', group: name });
    // The epoch began on a Thursday, so whole multiples of seven days are Thursdays at 0000 UTC.
    // This picks the first one not before `now`: on day 10 it is ceil(3 / 7) * 7 + 7 = 14. At
    // exactly 0000 on a Thursday it is that same moment, and later that day it is a week on.
    const thursday = Math.ceil((now - 7 * DAY_MS) / (7 * DAY_MS)) * 7 * DAY_MS + 7 * DAY_MS;
    return [
      {
        slug: 'hikers',
        name: 'Hikers on the air',
        summary: 'Whoever is out walking checks in with a summit, a hut or a bench with a view.',
        about: 'Whoever is out walking checks in with a summit, a hut or a bench with a view.\n\nEverybody is welcome.',
        runBy: 'N2CALL',
        on: true,
        count: this.checkedIn.length,
        session: session(now - HOUR_MS, 3),
        upcoming: [session(now + DAY_MS, 3), session(now + 2 * DAY_MS, 3)],
        doors: [
          group('HIKERS'),
          { kind: 'keyword', to: 'NETBOT', send: 'NET', note: 'Reaches the log, not the group.' },
        ],
        howToNote: 'Say where you are.',
      },
      {
        slug: 'aprsthursday',
        name: '#APRSThursday',
        summary: 'The weekly text net, every Thursday from 0000 to 2359 UTC.',
        next: session(thursday, 24),
        upcoming: [session(thursday, 24), session(thursday + 7 * DAY_MS, 24)],
        last: { key: 'before', start: iso(now - 3 * DAY_MS), count: 412 },
        doors: [group('HOTG')],
      },
      {
        slug: 'harbour-watch',
        name: 'Harbour watch',
        summary: 'Boats tell where they lie for the night.',
        next: session(now + 5 * HOUR_MS, 1),
        last: { key: 'before', start: iso(now - DAY_MS), count: 34 },
        counting: { arrival: 'radio' },
        doors: [{ kind: 'keyword', to: 'HARBOR', send: 'IN' }],
      },
      { slug: 'repeater-talk', name: 'Repeater talk', summary: 'Meets when somebody calls it.' },
    ];
  }

  /**
   * The shares are rounded, so the countries need not add up to all operators: 34 give 17, 8 and
   * 5, with 14 by radio.
   */
  private summary(operators: number): object {
    const countries = [
      { name: 'United States', operators: Math.ceil(operators / 2) },
      { name: 'Germany', operators: Math.floor(operators / 4) },
      { name: 'Malaysia', operators: Math.floor(operators / 6) },
    ];
    const byRadio = Math.round(operators * 0.4);
    return { numbers: { operators, checkins: operators + 3, operatorsByRadio: byRadio }, countries };
  }

  private trend(): readonly object[] {
    // Oldest first and a week apart: index 0 lies eight weeks back and index 7 one week.
    return [18, 22, 20, 27, 31, 24, 29, 34].map((operators, index) => {
      const start = iso(this.now - (8 - index) * 7 * DAY_MS);
      return {
        session: { key: start.slice(0, 10), start },
        numbers: { operators, checkins: operators + 4 },
        countries: 6,
      };
    });
  }

  private check(callsign: string): object {
    const heard = this.checkedIn.some((line) => line.callsign === callsign);
    const session = { key: 'now', start: iso(this.now - HOUR_MS), end: iso(this.now + 2 * HOUR_MS) };
    // Spreading `false` adds nothing, so `session` is there only for a call that was heard. Its
    // end, two hours from `now`, agrees with the three-hour session in `nets` that began an hour
    // ago.
    return { kind: heard ? 'yes' : 'nothing', callsign: callsign || 'N0CALL', ...(heard && { session }) };
  }

  private page({ query }: BackEndRequest) {
    const before = Number(query.before ?? Number.POSITIVE_INFINITY);
    // `filter` makes a new array, so sorting leaves the order of `posts` alone. Without `before`,
    // every post counts as earlier.
    const earlier = this.posts.filter(({ at }) => at < before).sort((a, b) => a.at - b.at);
    // The newest of the earlier posts, still oldest first: of five with a limit of 2, the last
    // two, and `more` is true. A missing limit becomes NaN, which `slice` takes as 0, so all of
    // them come.
    const posts = earlier.slice(-Number(query.limit));
    const more = posts.length < earlier.length;
    return { body: { status: 'ok', now: Date.now(), reach: this.now - 7 * DAY_MS, more, posts } };
  }
}

function iso(time: number): string {
  return new Date(time).toISOString();
}

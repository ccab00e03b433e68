/*
 * Serves the pages of an on-the-air programme through a back-end. The constructor builds one log
 * of contacts and registers a handler per path; the station's profile and its points are both cut
 * from that log, while the totals beside them are fixed numbers. All times hang on the `now` that
 * was passed in, so replies stay the same however long a test runs.
 */
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../foundation/time/durations';
import type { FakeBackEnd } from './fake-back-end';

/** The on-the-air programme's site behind a back-end: two ops on the air, and the record of one station. */
export class FakeOnTheAir {
  /** The station's contacts, newest first: one every other day, in turn on an op of its own and with a host. */
  readonly log: readonly { readonly at: string; readonly points: number }[];
  private readonly now: number;
  private readonly call: string;

  constructor(backEnd: FakeBackEnd, now: number, call: string) {
    // Has to be set before `onAir` is called below, which reckons its start times from it.
    this.now = now;
    this.call = call;
    // Index 0 is an hour old and each further one two days older. The ten calls repeat, so the
    // oldest ten, from index 30, are the first contacts with each. Index 39 is the first with the
    // United States and 36 the first with Canada.
    this.log = Array.from({ length: 40 }, (_, index) => ({
      at: iso(now - HOUR_MS - index * 2 * DAY_MS),
      points: 1 + (index % 3),
      role: index % 2 === 0 ? 'host' : 'chaser',
      other: `N${index % 10}CALL`,
      country: index % 4 === 0 ? 'Canada' : 'United States',
      newStation: index >= 30,
      newCountry: index === 39 || index === 36,
    }));
    backEnd.reply('/api/ota/now', () => ({ body: { fetchedAt: iso(now), cacheSeconds: 60, onAir: this.onAir() } }));
    backEnd.reply(`/api/ota/station/${call}`, () => this.page(this.profile()));
    backEnd.reply(`/api/ota/points/${call}`, ({ query }) => this.page(this.points(query.since ?? '')));
    // Each op gets its page under the bare call, without the `-7` that its `station` has.
    for (const op of this.onAir()) {
      backEnd.reply(`/api/ota/op/${op.call}/${op.opNumber}`, () => this.page({ ...op, ...this.details() }));
    }
  }

  private page(page: object) {
    return { body: { fetchedAt: iso(this.now), page, positions: [] } };
  }

  private onAir() {
    // `more` holds what differs between ops: one tells its contacts, the other its chasers.
    const op = (call: string, opNumber: number, more: object) => ({
      station: `${call}-7`,
      call,
      opNumber,
      url: `https://ota.example/${call}/${opNumber}`,
      startedAt: iso(this.now - 20 * MINUTE_MS),
      ...more,
    });
    return [
      op('N1CALL', 12, {
        grid: 'FN42',
        country: 'United States',
        description: 'By the lake',
        qsos: 3,
        minutesLeft: 40,
      }),
      op('N2CALL', 3, { grid: 'FN31', country: 'United States', description: 'Town park', chasers: 1, minutesLeft: 8 }),
    ];
  }

  private details() {
    const entry = {
      callsign: 'N5CALL',
      startedAt: iso(this.now - 10 * MINUTE_MS),
      grid: 'FM19',
      country: 'United States',
    };
    return { status: 'on_air', countries: 1, logbook: [{ ...entry, complete: true, points: 2, message: 'Hello' }] };
  }

  private profile() {
    const standing = {
      month: { value: 9, rank: 41 },
      year: { value: 80, rank: 1204 },
      allTime: { value: 80, rank: 2300 },
    };
    return {
      call: this.call,
      url: `https://ota.example/${this.call}`,
      points: 80,
      qsos: 40,
      hostedOps: 6,
      scoreboard: [{ measure: 'Points', ...standing }],
      recentQsos: this.log.slice(0, 5).map((contact) => ({ ...contact, callsign: 'N1CALL' })),
    };
  }

  private points(since: string) {
    return {
      call: this.call,
      points: 80,
      qsos: 40,
      opsHosted: 6,
      since,
      complete: true,
      countriesComplete: true,
      log: this.log.filter(({ at }) => at >= since),
      ops: [{ at: iso(this.now - 2 * HOUR_MS), qsos: 4, points: 9 }].filter(({ at }) => at >= since),
    };
  }
}

function iso(at: number): string {
  return new Date(at).toISOString();
}

/*
 * Turns the dashboard's totals into the finished texts of a tile. tileView first rules out tiles
 * that the filter leaves nothing and on-the-air tiles without a log, then looks up the tile's
 * function, a filtered one before the general one. That function is handed a Wording, made anew
 * for each call, which holds the numbers, period, units and translator and offers the forms that
 * recur. Which days the totals cover is the caller's choice: the same code words a whole period or
 * a single bar.
 */
import { groupedNumber, type UnitSet } from '../../foundation/locale/format-measure';
import type { t } from '../../foundation/locale/language';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { CountedMetric, DashboardNumbers } from './numbers';
import type { DashboardPeriod } from './periods';
import { type DashboardFilter, isOtaTile, type OtaMetric, type TileId, tileSeries } from './tile-specs';

/**
 * Stands where there is no figure to give and a zero would say something else.
 */
export const NO_VALUE = '–';

export interface TileFigures {
  readonly value: string;
  /**
   * Null also where the value has its units in its own text, as a duration does.
   */
  readonly unit: string | null;
  /** The line under the value. */
  readonly detail: string | null;
  /** The two shares of the value, in the order of the tile's series. */
  readonly parts?: readonly [string, string];
}

/** What a tile says in figures; null where the filter leaves it nothing. */
export function tileView(
  id: TileId,
  numbers: DashboardNumbers,
  period: DashboardPeriod,
  units: UnitSet,
  translate: typeof t,
  filter: DashboardFilter = 'all',
): TileFigures | null {
  // tileContent derives its rfOnly from the same series, so null figures and that flag agree.
  if (!tileSeries(id, filter)) return null;
  const { state, log } = numbers.ota;
  if (isOtaTile(id) && !log) {
    // 'waiting' has no text in WITHOUT_POINTS and has to be caught first: the tile then shows the
    // dash with nothing under it, and gives a reason in the other states.
    return { value: NO_VALUE, unit: null, detail: state === 'waiting' ? null : translate(WITHOUT_POINTS[state]) };
  }
  // Under 'rf', 'heard' gives its count for that path alone. A tile without an entry for the
  // filter keeps its general figures, and one in neither map ends as null.
  const figures = (filter !== 'all' && FILTERED[filter].get(id)) || FIGURES.get(id);
  return figures?.(new Wording(numbers, period, units, translate)) ?? null;
}

/**
 * The maps are built once, when the module loads, so numbers and language may come in only through
 * the argument.
 */
type Figures = (say: Wording) => TileFigures;

/**
 * Where an entry departs from a form, it spreads the form first and overrides after it, as later
 * keys win. 'airMiles' fills the empty detail with its legs; 'otaPoints' keeps both shares but
 * takes its value from its own total, not from their sum. 'otaCountries' tells of new ones only
 * once the log's countries are complete.
 */
const FIGURES: ReadonlyMap<TileId, Figures> = new Map<TileId, Figures>([
  ['beacons', (say) => say.count('beacons')],
  ['beaconDistance', (say) => say.distance('beaconM')],
  ['airMiles', (say) => ({ ...say.distance('airM'), detail: say.legs() })],
  ['reach', (say) => say.farthest('reachM', say.numbers.farthestCarrier)],
  ['heardBy', (say) => say.stations(say.numbers.carried)],
  ['digipeated', (say) => say.count('digipeated')],
  ['gated', (say) => say.shares(['gatedRf', 'dashboard.part.toRf'], ['gatedIs', 'dashboard.part.toInternet'])],
  ['heard', (say) => say.shares(['heardRf', 'dashboard.part.rf'], ['heardIs', 'dashboard.part.internet'])],
  [
    'stations',
    (say) => {
      // With 40 heard, 12 of them on RF and 3 new, the value is 40 and the detail joins the 12 and
      // the 3. If none are new, the 12 stands alone.
      const { heard, heardRf } = say.numbers;
      const onRf = say.translate('dashboard.detail.onRf', { count: whole(heardRf.seen) });
      const { value, unit, detail } = say.stations(heard);
      return { value, unit, detail: joined(onRf, detail) };
    },
  ],
  ['dx', (say) => say.farthest('dxM', say.numbers.farthestHeard)],
  ['messages', (say) => say.messages('messagesSent', 'messagesReceived')],
  ['sent', (say) => say.shares(['txRf', 'dashboard.part.rf'], ['txIs', 'dashboard.part.internet'])],
  [
    'uptime',
    (say) => ({
      value: say.duration('runningMs'),
      unit: null,
      detail: say.translate('dashboard.detail.connected', { time: say.duration('connectedMs') }),
    }),
  ],
  [
    'otaPoints',
    (say) => ({
      ...say.shares(['otaPointsHost', 'dashboard.part.hosting'], ['otaPointsChase', 'dashboard.part.chasing']),
      value: say.count('otaPoints').value,
    }),
  ],
  ['otaChases', (say) => say.countWith('otaChases', 'otaHostsChased', 'dashboard.detail.hosts')],
  ['otaOps', (say) => say.countWith('otaOps', 'otaOpQsos', 'dashboard.detail.qsos')],
  ['otaHosted', (say) => say.countWith('otaHosted', 'otaChasers', 'dashboard.detail.chasers')],
  ['otaStations', (say) => say.stations(say.otaRoster('otaStations', 'otaNewStations'))],
  [
    'otaCountries',
    (say) =>
      say.numbers.ota.log?.countriesComplete
        ? say.stations(say.otaRoster('otaCountries', 'otaNewCountries'))
        : { ...say.count('otaCountries'), detail: say.translate('dashboard.ota.stillCounting') },
  ],
]);

/** Why there are no figures of the on-the-air programme. */
const WITHOUT_POINTS = {
  'no-call': 'dashboard.ota.noCall',
  'not-found': 'dashboard.ota.notFound',
  unreachable: 'dashboard.ota.unreachable',
} as const;

/** The tiles that say something else under a filter. */
const FILTERED: Readonly<Record<Exclude<DashboardFilter, 'all'>, ReadonlyMap<TileId, Figures>>> = {
  rf: new Map<TileId, Figures>([
    ['beacons', (say) => say.count('beaconsRf')],
    ['heard', (say) => say.count('heardRf')],
    ['stations', (say) => say.stations(say.numbers.heardRf)],
    ['messages', (say) => say.messages('messagesSentRf', 'messagesReceivedRf')],
    ['sent', (say) => say.count('txRf')],
  ]),
  is: new Map<TileId, Figures>([
    ['beacons', (say) => say.count('beaconsIs')],
    ['heard', (say) => say.count('heardIs')],
    [
      'stations',
      ({ numbers: { heard, heardRf } }) => ({
        value: whole(Math.max(0, heard.seen - heardRf.seen)),
        unit: null,
        detail: null,
      }),
    ],
    ['messages', (say) => say.messages('messagesSentIs', 'messagesReceivedIs')],
    ['sent', (say) => say.count('txIs')],
  ]),
};

/**
 * A total and the text that words it. The text has to make do with a count, as shares passes it
 * nothing else.
 */
type Share = readonly [
  metric: CountedMetric,
  text:
    | 'dashboard.part.rf'
    | 'dashboard.part.internet'
    | 'dashboard.part.toRf'
    | 'dashboard.part.toInternet'
    | 'dashboard.part.sent'
    | 'dashboard.part.received'
    | 'dashboard.part.hosting'
    | 'dashboard.part.chasing',
];

/** The forms that figures take. */
class Wording {
  /**
   * Public, like the translator, because entries of the maps read both directly. Period and units
   * matter to the forms alone.
   */
  readonly numbers: DashboardNumbers;
  readonly translate: typeof t;
  private readonly period: DashboardPeriod;
  private readonly units: UnitSet;

  constructor(numbers: DashboardNumbers, period: DashboardPeriod, units: UnitSet, translate: typeof t) {
    this.numbers = numbers;
    this.period = period;
    this.units = units;
    this.translate = translate;
  }

  count(metric: CountedMetric): TileFigures {
    return { value: whole(this.numbers.totals[metric]), unit: null, detail: null };
  }

  /** A count, and under it how many others stand behind it. */
  countWith(
    metric: CountedMetric,
    others: CountedMetric,
    text: 'dashboard.detail.hosts' | 'dashboard.detail.qsos' | 'dashboard.detail.chasers',
  ): TileFigures {
    // Five chases with three hosts put the 3 under the 5. At a count of zero the detail is
    // dropped, whatever the other total is.
    const { totals } = this.numbers;
    const detail = totals[metric] === 0 ? null : this.translate(text, { count: totals[others] });
    return { ...this.count(metric), detail };
  }

  /**
   * Gives two totals the form of a heard roster, so that stations can word them by its own rule
   * for new ones.
   */
  otaRoster(seen: OtaMetric, fresh: OtaMetric): DashboardNumbers['heard'] {
    return { seen: this.numbers.totals[seen], fresh: this.numbers.totals[fresh] };
  }

  distance(metric: CountedMetric): TileFigures {
    // The totals are in metres. The bound of 100 for whole numbers is in kilometres whatever units
    // are shown: 99,950 m stays below it, 100,000 m reaches it.
    const km = this.numbers.totals[metric] / 1000;
    const text = this.units.distance(km, { whole: km >= 100 });
    // The last space is the one before the unit, as the number may hold spaces of its own: "1 234
    // km" gives "1 234" and "km". The text must contain one; at -1 the value would lose its last
    // character and the unit would be the whole text.
    const end = text.lastIndexOf(' ');
    return { value: text.slice(0, end), unit: text.slice(end + 1), detail: null };
  }

  /**
   * A total of zero becomes the dash instead of a distance of 0. The call is shown in either case,
   * if there is a station.
   */
  farthest(metric: CountedMetric, station: { readonly call: string } | null): TileFigures {
    const figures = this.numbers.totals[metric] > 0 ? this.distance(metric) : { value: NO_VALUE, unit: null };
    return { ...figures, detail: station?.call ?? null };
  }

  /** Of all time, every station is new. */
  stations({ seen, fresh }: DashboardNumbers['heard']): TileFigures {
    // A picked bar is worded with the period 'today', so its new stations are told even while the
    // board shows all time.
    const isTold = this.period !== 'all' && fresh > 0;
    const detail = isTold ? this.translate('dashboard.detail.new', { count: whole(fresh) }) : null;
    return { value: whole(seen), unit: null, detail };
  }

  shares(...shares: readonly [Share, Share]): TileFigures {
    const { totals } = this.numbers;
    // Both shares are written even at zero, so the face finds two parts for its two colours: 30
    // and 0 give a value of 30 with both below. Mapping loses the length of the tuple, hence the
    // assertions on first and second.
    const [first, second] = shares.map(([metric, text]) => this.translate(text, { count: whole(totals[metric]) }));
    const sum = shares.reduce((total, [metric]) => total + totals[metric], 0);
    return { value: whole(sum), unit: null, detail: joined(first!, second!), parts: [first!, second!] };
  }

  messages(sent: CountedMetric, received: CountedMetric): TileFigures {
    return this.shares([sent, 'dashboard.part.sent'], [received, 'dashboard.part.received']);
  }

  legs(): string | null {
    // Null at zero takes the line under the distance away.
    const count = this.numbers.totals.airLegs;
    return count === 0 ? null : this.translate('dashboard.detail.legs', { count });
  }

  /**
   * Everything is rounded down, and the smaller unit is what remains: 125 minutes are 2 hours and
   * 5 minutes. From 48 hours on minutes are dropped, so 2,945 minutes, or 49 hours, become 2 days
   * and 1 hour.
   */
  duration(metric: CountedMetric): string {
    const minutes = Math.floor(this.numbers.totals[metric] / MINUTE_MS);
    const hours = Math.floor(minutes / 60);
    if (hours === 0) return this.translate('dashboard.duration.minutes', { minutes });
    if (hours < 48) return this.translate('dashboard.duration.hours', { hours, minutes: minutes % 60 });
    return this.translate('dashboard.duration.days', { days: Math.floor(hours / 24), hours: hours % 24 });
  }
}

/**
 * Rounds before grouping, so 1234.6 is grouped as 1235.
 */
function whole(value: number): string {
  return groupedNumber(Math.round(value), 0);
}

/**
 * Leaves no dangling separator when there is no second text.
 */
function joined(first: string, second: string | null): string {
  return second === null ? first : `${first} · ${second}`;
}

import { STAT_METRICS, type StatMetric } from '../../storage/statistics/stats-metrics';

/** How the values of several days become one. */
export type Fold = 'sum' | 'max' | 'distinct';

/** Numbers of the on-the-air programme, read from its points log. */
const OTA_METRICS = {
  otaPoints: 'sum',
  otaQsos: 'sum',
  otaPointsHost: 'sum',
  otaPointsChase: 'sum',
  otaChases: 'sum',
  otaHostsChased: 'distinct',
  otaOps: 'sum',
  otaOpQsos: 'sum',
  otaHosted: 'sum',
  otaChasers: 'distinct',
  otaStations: 'distinct',
  otaNewStations: 'sum',
  otaCountries: 'distinct',
  otaNewCountries: 'sum',
} as const satisfies Record<string, Fold>;

export type OtaMetric = keyof typeof OTA_METRICS;
export type Metric = StatMetric | OtaMetric;

export function isOtaMetric(metric: string): metric is OtaMetric {
  return Object.hasOwn(OTA_METRICS, metric);
}

export function foldOf(metric: Metric): Fold {
  return isOtaMetric(metric) ? OTA_METRICS[metric] : STAT_METRICS[metric];
}

/** What a tile counts: the metrics of its bars, and others that its figures show for a chosen bar. */
export interface TileVariant {
  readonly series: readonly Metric[];
  readonly day?: readonly Metric[];
  /** Taken off the first metric, day by day. */
  readonly less?: Metric;
}

export interface TileSpec extends TileVariant {
  /** What is left under a traffic filter; null where that is nothing. Without it every filter shows the same. */
  readonly paths?: { readonly rf: TileVariant | null; readonly is: TileVariant | null };
}

/** In the order in which tiles are offered. */
export const TILE_SPECS = {
  beacons: { series: ['beacons'], paths: { rf: { series: ['beaconsRf'] }, is: { series: ['beaconsIs'] } } },
  beaconDistance: { series: ['beaconM'] },
  airMiles: { series: ['airM'], day: ['airLegs'], paths: { rf: { series: ['airM'], day: ['airLegs'] }, is: null } },
  reach: { series: ['reachM'], paths: { rf: { series: ['reachM'] }, is: null } },
  heardBy: { series: ['carriers'], paths: { rf: { series: ['carriers'] }, is: null } },
  digipeated: { series: ['digipeated'], paths: { rf: { series: ['digipeated'] }, is: null } },
  gated: { series: ['gatedRf', 'gatedIs'] },
  heard: { series: ['heardRf', 'heardIs'], paths: { rf: { series: ['heardRf'] }, is: { series: ['heardIs'] } } },
  stations: {
    series: ['stations'],
    day: ['stationsRf'],
    paths: { rf: { series: ['stationsRf'] }, is: { series: ['stations'], less: 'stationsRf' } },
  },
  dx: { series: ['dxM'], paths: { rf: { series: ['dxM'] }, is: null } },
  messages: {
    series: ['messagesSent', 'messagesReceived'],
    paths: {
      rf: { series: ['messagesSentRf', 'messagesReceivedRf'] },
      is: { series: ['messagesSentIs', 'messagesReceivedIs'] },
    },
  },
  sent: { series: ['txRf', 'txIs'], paths: { rf: { series: ['txRf'] }, is: { series: ['txIs'] } } },
  uptime: { series: ['runningMs'], day: ['connectedMs'] },
  otaPoints: { series: ['otaPointsHost', 'otaPointsChase'], day: ['otaPoints', 'otaQsos'] },
  otaChases: { series: ['otaChases'], day: ['otaHostsChased'] },
  otaOps: { series: ['otaOps'], day: ['otaOpQsos'] },
  otaHosted: { series: ['otaHosted'], day: ['otaChasers'] },
  otaStations: { series: ['otaStations'], day: ['otaNewStations'] },
  otaCountries: { series: ['otaCountries'], day: ['otaNewCountries'] },
  issPass: { series: [] },
} as const satisfies Record<string, TileSpec>;

export type TileId = keyof typeof TILE_SPECS;
export const TILE_IDS = Object.keys(TILE_SPECS) as readonly TileId[];

export function isTileId(value: unknown): value is TileId {
  return typeof value === 'string' && Object.hasOwn(TILE_SPECS, value);
}

export function isOtaTile(id: TileId): boolean {
  const { series }: TileSpec = TILE_SPECS[id];
  return series.some(isOtaMetric);
}

export function isIssTile(id: TileId): boolean {
  return id === 'issPass';
}

export const DASHBOARD_FILTERS = ['all', 'rf', 'is'] as const;
export type DashboardFilter = (typeof DASHBOARD_FILTERS)[number];

/** What a tile counts under a filter, or null where the filter leaves it nothing. */
export function tileSeries(id: TileId, filter: DashboardFilter): TileVariant | null {
  const spec: TileSpec = TILE_SPECS[id];
  return filter === 'all' || !spec.paths ? spec : spec.paths[filter];
}

/** How a day's values of a metric become one: added, the largest kept, or callsigns that were new on that day. */
export type Fold = 'sum' | 'max' | 'distinct';

/** What the station counts, day by day. */
export const STAT_METRICS = {
  heardRf: 'sum',
  heardIs: 'sum',
  stations: 'distinct',
  stationsRf: 'distinct',
  txRf: 'sum',
  txIs: 'sum',
  beacons: 'sum',
  beaconsRf: 'sum',
  beaconsIs: 'sum',
  beaconM: 'sum',
  messagesSent: 'sum',
  messagesSentRf: 'sum',
  messagesSentIs: 'sum',
  messagesReceived: 'sum',
  messagesReceivedRf: 'sum',
  messagesReceivedIs: 'sum',
  digipeated: 'sum',
  gatedIs: 'sum',
  gatedRf: 'sum',
  airM: 'sum',
  airLegs: 'sum',
  reachM: 'max',
  carriers: 'distinct',
  dxM: 'max',
  runningMs: 'sum',
  connectedMs: 'sum',
} as const satisfies Record<string, Fold>;

export type StatMetric = keyof typeof STAT_METRICS;
/** Metrics that can be totalled over a period: a station heard on two days is still one station. */
export type TotalMetric = {
  [Metric in StatMetric]: (typeof STAT_METRICS)[Metric] extends 'distinct' ? never : Metric;
}[StatMetric];

export type RosterKind = 'heard' | 'heard-rf' | 'carried';

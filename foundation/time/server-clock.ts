/** A longer round trip says too little about when the server read its clock. */
const MAX_CLOCK_TRIP_MS = 4000;

/** How far the server's clock is ahead of this one, by the time in its answer; null when that can't be told. */
export function serverClockAhead(serverTime: number, sentAt: number, answeredAt: number): number | null {
  const trip = answeredAt - sentAt;
  if (trip < 0 || trip > MAX_CLOCK_TRIP_MS) return null;
  return Math.round(serverTime - (sentAt + answeredAt) / 2);
}

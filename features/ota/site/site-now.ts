import { MINUTE_MS } from '../../../foundation/time/durations';
import { baseOf, sameStation } from '../bot/calls';
import { type HostListFacts, hostRange, type OtaHostRow, rangedFirst } from '../bot/host-list';
import type { OtaLogbookEntry, OtaNow, OtaOp, OtaOpPage } from './site-pages';

/** The op that a station has on the air, by its base call. */
export function currentOpFor(now: OtaNow | null, call: string): OtaOp | null {
  return now?.onAir.find(({ station }) => sameStation(station, call)) ?? null;
}

export function opStartedAtFor(now: OtaNow | null, call: string): number | null {
  return currentOpFor(now, call)?.startedAt ?? null;
}

/** The minutes that an op has left by now. */
export function liveMinutesLeft({ minutesLeft }: Pick<OtaOp, 'minutesLeft'>, fetchedAt: number, now: number) {
  return minutesLeft === null ? null : Math.max(0, Math.round(minutesLeft - (now - fetchedAt) / MINUTE_MS));
}

export function logbookEntryFor(page: OtaOpPage | null, call: string): OtaLogbookEntry | null {
  return page?.logbook.find(({ callsign }) => sameStation(callsign, call)) ?? null;
}

/** The ops on the air as rows of the host list, without the station's own. */
export function hostsFromNow(
  { onAir, fetchedAt }: OtaNow,
  { stations, home, ownCall, units }: Omit<HostListFacts, 'now'>,
): readonly OtaHostRow[] {
  const byCall = new Map(stations.map((station) => [station.callsign, station]));
  const byBase = new Map(stations.toReversed().map((station) => [baseOf(station.callsign), station]));
  const rows = onAir
    .filter((op) => !sameStation(op.station, ownCall))
    .map((op): OtaHostRow => {
      const heard = byCall.get(op.station) ?? byBase.get(baseOf(op.station)) ?? null;
      return {
        callsign: op.station,
        location: op.description,
        announcedAt: fetchedAt,
        range: hostRange(home, heard, units),
        station: heard,
        grid: op.grid,
        minutesLeft: null,
        op,
      };
    });
  return rows.sort(rangedFirst);
}

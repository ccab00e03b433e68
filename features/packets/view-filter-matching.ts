import { viaIss } from '../../core';
import type { StationKind, ViewFilter } from '../../engine/view-filter';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { AprsObject, Station, StoredPacket } from '../../storage';

/** Symbols of things that move, on the primary table. */
const MOBILE_PRIMARY_CODES: ReadonlySet<string> = new Set("><=UX^'OsYjkuvb[$)*CfagPReF");
const MOBILE_ALTERNATE_CODES: ReadonlySet<string> = new Set('>kuvs');

export function classifyStation({
  symbol,
  isWeather,
  speed,
}: Pick<Station, 'symbol' | 'isWeather' | 'speed'>): StationKind {
  const code = symbol?.code ?? '';
  if (code === '#') return 'digi';
  if (code === '&') return 'igate';
  if (isWeather || code === '_') return 'weather';
  const mobileCodes = symbol?.table === '/' ? MOBILE_PRIMARY_CODES : MOBILE_ALTERNATE_CODES;
  return mobileCodes.has(code) || (speed ?? 0) > 0 ? 'mobile' : 'fixed';
}

type AskCallsign = (callsign: string) => boolean;

const NEVER: AskCallsign = () => false;

export function stationMatches(filter: ViewFilter, station: Station, now: number, heardViaIss = NEVER): boolean {
  return (
    (!filter.viaIssOnly || heardViaIss(station.callsign)) &&
    heardAsWanted(filter, station, now) &&
    (filter.kinds === null || filter.kinds.includes(classifyStation(station))) &&
    (!filter.pinnedOnly || station.pinned)
  );
}

/** Objects have no kind, can't be pinned and don't tell their path, so asking for any of these hides them all. */
export function objectMatches(filter: ViewFilter, object: AprsObject, now: number): boolean {
  const asksMore = filter.kinds !== null || filter.pinnedOnly || filter.viaIssOnly;
  return !asksMore && heardAsWanted(filter, object, now);
}

export function packetMatches(
  filter: ViewFilter,
  packet: StoredPacket,
  kindOf: (source: string) => StationKind | undefined,
  now: number,
  isPinned = NEVER,
): boolean {
  const { receivedAt, isLocalRF, onInternet, transportId, sentVia = [], source, path } = packet;
  const heard = {
    lastHeardAt: receivedAt,
    heardRF: isLocalRF,
    heardInternet: onInternet,
    heardOn: [transportId, ...sentVia],
  };
  if (!heardAsWanted(filter, heard, now)) return false;
  if (filter.kinds !== null) {
    const kind = kindOf(source);
    if (!kind || !filter.kinds.includes(kind)) return false;
  }
  return (!filter.pinnedOnly || isPinned(source)) && (!filter.viaIssOnly || viaIss(path));
}

type Heard = Pick<Station, 'lastHeardAt' | 'heardRF' | 'heardInternet' | 'heardOn'>;

function heardAsWanted({ maxAgeMin, origin, channels }: ViewFilter, heard: Heard, now: number): boolean {
  if (maxAgeMin !== null && now - heard.lastHeardAt > maxAgeMin * MINUTE_MS) return false;
  if (origin === 'rf' && !heard.heardRF) return false;
  if (origin === 'is' && !heard.heardInternet) return false;
  return channels === null || heard.heardOn.some((id) => channels.includes(id));
}

import { t } from '../../../foundation/locale/language';
import type { Message } from '../../../storage';
import { type BotSearch, pairWithReplies, saysNoLocation } from './bot-requests';

/** A question to WXNOW for the readings of the weather stations nearby. */
export interface WxSearch extends BotSearch {
  /** As it was written. */
  readonly count: string | null;
  /** In the order in which they answered. */
  readonly stations: readonly WxStation[];
}

/** What a station measures, as the bot wrote it. It comes in two messages, of which one may stay away. */
export interface WxStation {
  readonly callsign: string;
  /** Month and day with the time in UTC. */
  readonly observedAt: string | null;
  readonly distance: string | null;
  readonly direction: string | null;
  readonly temperature: string | null;
  readonly temperatureScale: string | null;
  readonly humidity: string | null;
  readonly pressure: string | null;
  readonly windDirection: string | null;
  readonly windSpeed: string | null;
  readonly rain1h: string | null;
  readonly rain24h: string | null;
  readonly raw: readonly string[];
}

/** Oldest first. */
export function deriveWxSearches(messages: readonly Message[]): readonly WxSearch[] {
  return pairWithReplies(messages, parseRequest).map(({ request, lines, ...asked }) => {
    const stations = new Map<string, WxStation>();
    const notes: string[] = [];
    for (const line of lines) {
      const measured = parseReadings(line) ?? parseWind(line);
      if (!measured) {
        notes.push(line);
        continue;
      }
      const station = stations.get(measured.callsign) ?? NOTHING_MEASURED;
      stations.set(measured.callsign, { ...station, ...measured, raw: [...station.raw, line] });
    }
    return { ...asked, ...request, stations: [...stations.values()], notes, needsBeacon: saysNoLocation(notes) };
  });
}

/** What the clipboard gets. */
export function wxSearchAsText({ stations, notes }: WxSearch): string {
  const lines = [...stations.flatMap(({ raw }) => raw), ...notes];
  return lines.join('\n') || t('bot.copy.noReply', { asked: 'WXNOW' });
}

const NOTHING_MEASURED: Omit<WxStation, 'callsign'> = {
  observedAt: null,
  distance: null,
  direction: null,
  temperature: null,
  temperatureScale: null,
  humidity: null,
  pressure: null,
  windDirection: null,
  windSpeed: null,
  rain1h: null,
  rain24h: null,
  raw: [],
};

type Measured = Partial<WxStation> & Pick<WxStation, 'callsign'>;

function parseRequest(text: string): Pick<WxSearch, 'count'> | null {
  const match = /^(?:nearest|n)\s*(\d{1,2})?$/i.exec(text);
  return match && { count: match[1] ?? null };
}

/** As in "N0CALL 06/14 18:05 4.1 mi SW 72.5F 65% 1013.2 mb". */
const READINGS =
  /^([a-z0-9]{3,9}(?:-\d{1,2})?)\s+(\d\d\/\d\d\s+\d\d:\d\d)\s+([\d.]+\s?(?:mi|km))\s+([NSEW]{1,3})\s+(-?[\d.]+)([FC])\s+(\d+)%\s+([\d.]+\s?(?:mbar|mb|hPa))$/i;

function parseReadings(line: string): Measured | null {
  const match = READINGS.exec(line);
  if (!match) return null;
  const [, callsign = '', observedAt, distance = '', direction = '', temperature, scale = '', humidity, pressure = ''] =
    match;
  return {
    callsign: callsign.toUpperCase(),
    observedAt,
    distance: distance.replace(/\s/, ''),
    direction: direction.toUpperCase(),
    temperature,
    temperatureScale: scale.toUpperCase(),
    humidity,
    pressure: pressure.replace(/\s/, ' '),
  };
}

/** As in "N0CALL Wind 270@5 Rain1h 0.00 Rain24h 0.12". */
const WIND = /^([a-z0-9]{3,9}(?:-\d{1,2})?)\s+Wind\s+(\d{1,3})@([\d.]+)\s+Rain1h\s+([\d.]+)\s+Rain24h\s+([\d.]+)$/i;

function parseWind(line: string): Measured | null {
  const match = WIND.exec(line);
  if (!match) return null;
  const [, callsign = '', windDirection, windSpeed, rain1h, rain24h] = match;
  return { callsign: callsign.toUpperCase(), windDirection, windSpeed, rain1h, rain24h };
}

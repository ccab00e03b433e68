/*
 * Gathers the values that the fill-ins of a message are replaced with, from the user's place, the
 * station at the other end and earlier WHO-IS answers. The user's place gives the grid and town;
 * the two places together give the distance, and the other's longitude gives the part of the day
 * there. Anything that can't be worked out is null. The results are memoized, as they feed one
 * another's dependency lists.
 */
import { useCallback, useMemo } from 'react';
import { useEngineValue, useStationsValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { compassPoint } from '../../../foundation/locale/format-measure';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { useSnapshot } from '../../../seam/use-snapshot';
import type { Message, Station } from '../../../storage';
import { useUnits } from '../../../ui';
import { toGrid } from '../../grid/maidenhead';
import { usePlaceName } from '../../grid/place-name';
import { heardPlace } from '../../iss/heard-place';
import { deriveWhoisLookups, lastLookupFor, parseWhoisAnswer, WHOIS_THREAD } from '../../services/bots/whois-lookups';
import { useAnswer } from '../../stations/use-answer';
import { baseOf } from '../bot/calls';
import { type DayPart, greetingPart, type OtaPlace, type OtaReach, placeOf, reachBetween } from '../people/places';
import type { OtaFillValues } from './fill-ins';
import { firstName } from './first-name';

/** The station at the other end of a contact. */
export interface OtaOtherStation {
  readonly callsign: string;
  readonly station: Station | null;
  readonly grid: string | null;
  readonly country: string | null;
}

/** Where the user is: where their station was heard, or else where this device is. */
export function useOwnPlace(): OtaPlace | null {
  const call = useEngineValue(({ identity }) => identity.call);
  const { measured, home } = useSnapshot(useStation().location.place);
  const heard = useStationsValue(({ stations }) => heardPlace(stations, call));
  // The place where the station was heard goes before the measured one, and home comes last.
  const known = heard ?? measured ?? home;
  const { latitude = null, longitude = null } = known ?? {};
  // The memo hangs on the two numbers, so a new source object with the same coordinates gives the
  // same place and doesn't set off the memo in useOtaFillValues.
  return useMemo(() => placeOf({ latitude, longitude }, null), [latitude, longitude]);
}

/** Says how far away something is and in which direction: "120 km NE". */
export function useReachWords(): (reach: OtaReach | null) => string | null {
  const units = useUnits();
  return useCallback(
    (reach) => reach && `${units.distance(reach.km, { whole: true })} ${compassPoint(reach.bearing)}`,
    [units],
  );
}

export function useDayPartWords(): (part: DayPart) => string {
  const t = useT();
  return useCallback((part) => t(`ota.there.${part}`), [t]);
}

const NO_MESSAGES: readonly Message[] = [];

/** Tells the first name of a station, as far as WHO-IS has ever told it. */
export function useKnownNames(): (callsign: string) => string | null {
  const t = useT();
  const messagesFor = useEngineValue((engine) => engine.messagesFor);
  const messages = useAnswer('ota.names', () => messagesFor(WHOIS_THREAD), [messagesFor], NO_MESSAGES);
  const lookups = useMemo(() => deriveWhoisLookups(messages), [messages]);
  return useCallback(
    (callsign) => {
      const lookup = lastLookupFor(lookups, baseOf(callsign));
      if (!lookup || lookup.answer === null || lookup.notFound) return null;
      // The field is found by its label in the current language, so a new `t` has to make a new
      // function.
      const name = parseWhoisAnswer(lookup.answer).find(({ label }) => label === t('whois.field.name'));
      return name ? firstName(name.value) : null;
    },
    [lookups, t],
  );
}

/**
 * Hooks must run on every render, so usePlaceName gets this when the user's place isn't known.
 */
const NOWHERE = { latitude: null, longitude: null };

/** What the fill-ins of a message stand for; without another station, only what is known of the user. */
export function useOtaFillValues(other: OtaOtherStation | null): OtaFillValues {
  const t = useT();
  const units = useUnits();
  const own = useOwnPlace();
  const nameOf = useKnownNames();
  // Only the part before the first comma is kept: "Springfield, Ohio" becomes "Springfield".
  const town =
    usePlaceName(own?.point ?? NOWHERE)
      ?.split(',')[0]
      ?.trim() ?? null;
  // Taken apart so that the memo below depends on the fields; a caller may pass a new object on
  // each render.
  const { callsign = null, station = null, grid = null, country = null } = other ?? {};
  return useMemo(() => {
    const known = { grid: own && toGrid(own.point.latitude, own.point.longitude, 4), town };
    // Here name, timeofday, distance and country are absent, not null.
    if (callsign === null) return known;
    const there = placeOf(station, grid);
    const reach = reachBetween(own, there);
    return {
      ...known,
      name: nameOf(callsign),
      timeofday: there && t(`ota.fill.${greetingPart(there.point.longitude, timeOfDay())}`),
      distance: reach && units.distance(reach.km, { whole: true }),
      country,
    };
  }, [own, town, callsign, station, grid, country, nameOf, units, t]);
}

import { useRouter } from 'expo-router';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { formatCallsign } from '../../../core';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Station } from '../../../storage';
import { useUnits } from '../../../ui';
import { countedContacts, type OtaContact, type OtaSession, qslOutstanding } from '../bot/session';
import { openOtaMapFocus, refreshOtaMapFocus } from '../people/map-focus';
import { exactPlaces } from '../people/op-places';
import {
  distanceFigure,
  type OtaDistanceFigure,
  type OtaOpDistance,
  type OtaPerson,
  type OtaPlacedPerson,
  opDistance,
} from '../people/placed-people';
import { useSaveOpPlaces } from '../people/use-op-places';
import { usePlacedPeople, useUnchanged } from '../people/use-placed-people';
import type { OtaLogbookEntry, OtaOpPage, OtaPage } from '../site/site-pages';
import {
  farthestKm,
  freshPage,
  type OpTimeLeft,
  opPeople,
  opTimeLeft,
  reachedCalls,
  siteOnlyCalls,
  withSiteWord,
} from './own-op';

/** The user's own op with everybody on it. */
export interface OwnOp {
  /** Its contacts are as the site corrects them. */
  readonly session: OtaSession;
  /** How many calls count, and how many of those have their QSL. */
  readonly counted: number;
  readonly confirmed: number;
  readonly timeLeft: OpTimeLeft;
  /** The op's page as it was read last, and the same while it is new enough to speak of now. */
  readonly page: OtaPage<OtaOpPage> | null;
  readonly fresh: OtaPage<OtaOpPage> | null;
  readonly siteOnly: readonly OtaLogbookEntry[];
  readonly placed: readonly OtaPlacedPerson[];
  readonly distance: OtaOpDistance | null;
  readonly farthest: OtaDistanceFigure | null;
  openMap(): void;
}

interface OwnOpFacts {
  readonly session: OtaSession | null;
  readonly page: OtaPage<OtaOpPage> | null;
  readonly now: number;
  readonly stations: readonly Station[];
}

const NOBODY: readonly OtaPerson[] = [];
const NO_CONTACTS: readonly OtaContact[] = [];

export function useOwnOp({ session: told, page, now, stations }: OwnOpFacts): OwnOp | null {
  const units = useUnits();
  const own = useEngineValue(({ identity }) => formatCallsign(identity));
  const fresh = freshPage(page, now);
  const session = useMemo(
    () => told && { ...told, contacts: withSiteWord(told.contacts, fresh?.page ?? null) },
    [told, fresh],
  );
  const people = useUnchanged(useMemo(() => (session ? opPeople(own, session, page) : NOBODY), [own, session, page]));
  const placed = usePlacedPeople(people, { own, stations });
  const openMap = useOpMap(own, people, page?.page ?? null);
  const live = session?.status === 'live' ? session : null;
  useRememberedPlaces(live?.startedAt ?? null, placed);
  useWatchedChasers(live?.contacts ?? NO_CONTACTS);
  if (!session) return null;

  const counted = countedContacts(session.contacts);
  const farthest = farthestKm(placed);
  return {
    session,
    counted: counted.length,
    confirmed: counted.filter((contact) => !qslOutstanding(contact)).length,
    timeLeft: opTimeLeft(session, fresh, now),
    page,
    fresh,
    siteOnly: siteOnlyCalls(page?.page ?? null, session.contacts),
    placed,
    distance: opDistance(placed, reachedCalls(session.contacts, page?.page ?? null)),
    farthest: farthest === null ? null : distanceFigure(farthest, units.system),
    openMap,
  };
}

/** Opens the large map with the people of the op, and keeps it up to date from then on. */
function useOpMap(own: string, people: readonly OtaPerson[], page: OtaOpPage | null): () => void {
  const t = useT();
  const router = useRouter();
  const [token, setToken] = useState<string | null>(null);
  useEffect(() => {
    // A map that is still open keeps the people of an op that the user has put aside.
    if (token !== null && people.length > 0) refreshOtaMapFocus(token, people);
  }, [token, people]);
  const op = page?.status === 'on_air' ? page.opNumber : null;
  return useCallback(() => {
    const title = op === null ? own : t('ota.map.title', { callsign: own, op });
    const ota = openOtaMapFocus(title, people);
    setToken(ota);
    router.push({ pathname: '/ota-map', params: { ota } });
  }, [own, op, people, router, t]);
}

function useRememberedPlaces(startedAt: number | null, placed: readonly OtaPlacedPerson[]): void {
  const save = useSaveOpPlaces();
  const latest = useRef(save);
  latest.current = save;
  const ready = useEngineValue((engine) => engine.ready);
  useEffect(() => {
    if (startedAt !== null && ready && placed.length > 0) latest.current(startedAt, exactPlaces(placed));
  }, [startedAt, ready, placed]);
}

/** Asks the APRS-IS servers for the positions of those who call, once for each of them. */
function useWatchedChasers(contacts: readonly OtaContact[]): void {
  const watchStations = useEngineValue((engine) => engine.watchStations);
  const watched = useRef<ReadonlySet<string>>(new Set());
  useEffect(() => {
    const calls = new Set(contacts.map(({ callsign }) => callsign.toUpperCase()));
    const added = [...calls].filter((callsign) => !watched.current.has(callsign));
    watched.current = calls;
    if (added.length > 0) detached('ota.watchChasers', watchStations(added, 'chaser'));
  }, [contacts, watchStations]);
}

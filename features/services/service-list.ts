/*
 * Builds the directory's list as plain data, for a view to draw. Fixed screen rows and the
 * services found by the registry become entries of one type, which are then split into favourites,
 * screens and categories. A service with a screen gets no row of its own, so both sources must
 * agree on service ids. The same entry ids tell favourites apart and help to find the row that is
 * open. Nothing here keeps state: the query, favourites and open service come in as arguments.
 */
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { APRS_THURSDAY_GROUP } from '../../messaging/groups/thursday-net';
import { SCREEN_FAVORITE_PREFIX, splitFavorites } from './favourites';
import type { ServiceManifest } from './manifest';
import type { ServiceRegistry } from './service-directory';
import { CATEGORY_ORDER } from './service-directory';
import { WINLINK_SERVICE } from './winlink-address';

/** A screen that the station has for a service, or for several. */
export interface BotScreenRow {
  /**
   * Opens the screen and also identifies it in `isOpen`. For a row without services it is part of
   * the favourite's key too, so changing it there would orphan stars already saved.
   */
  readonly route: string;
  /**
   * A plain string is shown as it is in every language; a key is translated when the entry is
   * made.
   */
  readonly title: string | { readonly key: MessageKey };
  /** The callsign in the row. */
  readonly pill: string;
  /** The first is the one that the row stands for; none has a row of its own. */
  readonly services: readonly string[];
  /** Whose unread messages the row counts. */
  readonly unreadCallsign: string | null;
  readonly description: MessageKey;
}

/**
 * The order here is the order on the screen. Each id under `services` is taken out of the
 * categories, so `apspot` and `aprs2sota` share one row, whose id is `apspot`.
 */
export const BOT_SCREEN_ROWS: readonly BotScreenRow[] = [
  {
    route: '/ota',
    title: 'Quorvik',
    pill: 'OTA',
    services: ['quorvik'],
    unreadCallsign: 'OTA',
    description: 'services.ota.detail',
  },
  {
    route: '/groups',
    title: { key: 'services.groups.title' },
    pill: 'ANSRVR',
    services: [],
    unreadCallsign: null,
    description: 'services.groups.detail',
  },
  {
    route: '/whois',
    title: 'WHO-IS',
    pill: 'WHO-IS',
    services: ['whois'],
    unreadCallsign: 'WHO-IS',
    description: 'services.whois.detail',
  },
  {
    route: '/qrx',
    title: { key: 'services.qrx.title' },
    pill: 'QRX',
    services: ['qrx'],
    unreadCallsign: 'QRX',
    description: 'services.qrx.detail',
  },
  {
    route: '/winlink',
    title: 'Winlink',
    pill: 'WLNK-1',
    services: [WINLINK_SERVICE],
    unreadCallsign: 'WLNK-1',
    description: 'services.winlink.detail',
  },
  {
    route: '/repeat',
    title: 'REPEAT',
    pill: 'REPEAT',
    services: ['repeat'],
    unreadCallsign: null,
    description: 'services.repeat.detail',
  },
  {
    route: '/wxnow',
    title: 'WXNOW',
    pill: 'WXNOW',
    services: ['wxnow'],
    unreadCallsign: null,
    description: 'services.wxnow.detail',
  },
  {
    route: '/spots',
    title: { key: 'services.spots.title' },
    pill: 'APSPOT',
    services: ['apspot', 'aprs2sota'],
    unreadCallsign: 'APSPOT',
    description: 'services.spots.detail',
  },
];

/** Nets among the services: their rows open the room of the group. */
export const NET_SERVICE_GROUPS: ReadonlyMap<string, string> = new Map([['aprsthursday', APRS_THURSDAY_GROUP]]);

/** The id is also the key of the entry among the favourites. */
export type ServiceListEntry =
  | {
      /**
       * Title and description are already translated in this variant, which lets the search match
       * the words that the user reads.
       */
      readonly kind: 'screen';
      readonly id: string;
      readonly row: BotScreenRow;
      readonly title: string;
      readonly pill: string;
      readonly description: string;
    }
  | { readonly kind: 'service'; readonly id: string; readonly service: ServiceManifest };

interface ServiceSection {
  readonly key: string;
  /** Null where the rows stand without a heading. */
  readonly heading: string | null;
  readonly entries: readonly ServiceListEntry[];
}

interface ServiceListFacts {
  /** As typed into the search field. */
  readonly query: string;
  readonly services: Pick<ServiceRegistry, 'search'>;
  /** Oldest first. */
  readonly favorites: readonly string[];
  /**
   * Null leaves the pill of the Winlink row as the table has it.
   */
  readonly winlinkAddress: string | null;
  readonly screens?: readonly BotScreenRow[];
}

/** The sections of the directory; none when nothing matches. */
export function listServices(facts: ServiceListFacts, t: Translate): readonly ServiceSection[] {
  const { query, services, favorites, screens = BOT_SCREEN_ROWS } = facts;
  // Collected from all screens before the search narrows them. Otherwise a service whose screen
  // doesn't match the query could come back as an ordinary row.
  const withScreen = new Set(screens.flatMap(({ services }) => services));
  // Used for the screens only: ` WhoIs ` becomes `whois` and is looked for anywhere in title, pill
  // and description. A blank query becomes the empty string, which every text includes, so all
  // screens stay. The registry gets the query as typed and does its own matching.
  const wanted = query.trim().toLowerCase();
  const entries: readonly ServiceListEntry[] = [
    ...screens
      .map((row) => screenEntry(row, facts, t))
      .filter(({ title, pill, description }) => `${title} ${pill} ${description}`.toLowerCase().includes(wanted)),
    ...services
      .search(query)
      .filter(({ id }) => !withScreen.has(id))
      .map((service) => ({ kind: 'service', id: service.id, service }) as const),
  ];

  // The key must be the entry's id, since that is what the star saves. The sections after the
  // favourites draw on `rest` alone.
  const { starred, rest } = splitFavorites(favorites, entries, ({ id }) => id);
  // The screens need a heading only when favourites stand above them; with none starred they open
  // the list without one.
  const sections: readonly ServiceSection[] = [
    { key: 'favorites', heading: t('services.favorites'), entries: starred },
    {
      key: 'screens',
      heading: starred.length > 0 ? t('services.more') : null,
      entries: rest.filter(({ kind }) => kind === 'screen'),
    },
    ...CATEGORY_ORDER.map((category) => ({
      key: category,
      heading: t(`services.category.${category}`),
      entries: rest.filter((entry) => entry.kind === 'service' && entry.service.category === category),
    })),
  ];
  // No heading is left over an empty group. When every section goes, the empty result is the
  // caller's sign that nothing matched.
  return sections.filter((section) => section.entries.length > 0);
}

/**
 * The first service gives the id, so `/ota` becomes `quorvik`. `/groups` has none and gets the
 * prefix followed by `groups`. Stars are saved under these ids, so reordering `services` would
 * lose them. The user's Winlink address replaces the pill only in the row that includes that
 * service, and only when it isn't empty.
 */
function screenEntry(row: BotScreenRow, { winlinkAddress }: ServiceListFacts, t: Translate) {
  const isWinlink = row.services.includes(WINLINK_SERVICE);
  return {
    kind: 'screen',
    id: row.services[0] ?? SCREEN_FAVORITE_PREFIX + row.route.slice(1),
    row,
    title: typeof row.title === 'string' ? row.title : t(row.title.key),
    pill: (isWinlink && winlinkAddress) || row.pill,
    description: t(row.description),
  } as const;
}

/** What stands open beside the list. */
export interface OpenService {
  /**
   * A route from the screen table, not the path of the page.
   */
  readonly route: string | null;
  readonly service: string | null;
  readonly net: string | null;
}

/**
 * No entry has null as its route or id, so this selects no row.
 */
export const NOTHING_OPEN: OpenService = { route: null, service: null, net: null };

/**
 * Says whether a row stands for what is open, whichever way it was opened. A screen's row matches
 * by its route or by its first service: the service page of `whois` also selects the `/whois` row.
 */
export function isOpen(entry: ServiceListEntry, { route, service, net }: OpenService): boolean {
  if (entry.kind === 'screen')
    return entry.row.route === route || (service !== null && entry.row.services[0] === service);
  // A net opens the room of its group, not a service page, so `aprsthursday` is selected by its
  // group as well as by its id.
  return entry.id === service || (net !== null && NET_SERVICE_GROUPS.get(entry.id) === net);
}

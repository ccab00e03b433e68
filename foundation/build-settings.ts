/**
 * Every value that a build sets. The page's and the phones' are written into their bundles, which is why each variable
 * stands here by its full name; the desktop host reads its own when it starts. Two more, from where phones get newer
 * scripts, belong to their native projects: `scripts/phone-updates.cjs` reads them.
 */

/** The back-end's base address. A build without one works by itself. */
export const API_BASE_URL: string = process.env.EXPO_PUBLIC_API_BASE_URL ?? '';

/** Without one, nobody receives what users write to the makers. */
export const HAS_BACK_END: boolean = API_BASE_URL !== '';

/**
 * The public key with which releases of the desktop host are signed: the middle line of its PEM file. A build without one
 * doesn't update itself.
 */
export const RELEASE_KEY: string = process.env.EXPO_PUBLIC_RELEASE_KEY ?? '';

/** Where usage statistics go; empty where none are collected. */
export const ANALYTICS_ENDPOINT: string = process.env.EXPO_PUBLIC_ANALYTICS_ENDPOINT ?? '';

/** The documentation site, without a slash at the end. A build without one shows no links into it. */
export const DOCS_BASE_URL: string = process.env.EXPO_PUBLIC_DOCS_BASE_URL ?? '';

/** The user forum: scheme and host. */
export const FORUM_ORIGIN: string = process.env.EXPO_PUBLIC_FORUM_ORIGIN ?? '';

/** Our web site, without a slash at the end. The privacy policy, the terms of use and the designs of cards lie below it. */
export const WEB_SITE: string = process.env.EXPO_PUBLIC_WEB_SITE ?? '';

/** The invitation to the users' chat on Discord. */
export const COMMUNITY_CHAT: string = process.env.EXPO_PUBLIC_COMMUNITY_CHAT ?? '';

/** The page of our other apps. */
export const OTHER_APPS_SITE: string = process.env.EXPO_PUBLIC_OTHER_APPS_SITE ?? '';

export const SUPPORT_EMAIL: string = process.env.EXPO_PUBLIC_SUPPORT_EMAIL ?? '';

/** Web sites that tell more about a station: one that knows licence holders, and one that watches APRS. */
export const CALLSIGN_DATABASE: string = process.env.EXPO_PUBLIC_CALLSIGN_DATABASE ?? 'https://www.qrz.com';
export const APRS_LOOKUP_SITE: string = process.env.EXPO_PUBLIC_APRS_LOOKUP_SITE ?? '';

/** The site of the on-the-air programme, without a slash at the end. */
export const ON_THE_AIR_SITE: string = process.env.EXPO_PUBLIC_ON_THE_AIR_SITE ?? '';

/** The site that lists the nets, for links into it: scheme and host. */
export const NETS_SITE: string = process.env.EXPO_PUBLIC_NETS_SITE ?? '';

/** The callsign and SSID of the all-in-one bot, which one operator runs. A build that names none leaves the bot out. */
export const UTILITY_BOT: string = process.env.EXPO_PUBLIC_UTILITY_BOT ?? '';

/** Who tells the orbit of the space station, without a slash at the end. */
export const ORBIT_SERVICE_URL: string = process.env.EXPO_PUBLIC_ORBIT_SERVICE_URL ?? 'https://celestrak.org';

/** Where the map files are listed that there are: a whole address. A back-end has such a list. */
export const MAP_MANIFEST_URL: string =
  process.env.EXPO_PUBLIC_MAP_MANIFEST_URL ??
  (HAS_BACK_END ? `${API_BASE_URL.replace(/\/+$/, '')}/api/map-manifest` : '');

/** The host of the map files that this version knows from the start, without a slash at the end. */
export const MAP_FILES_URL: string = process.env.EXPO_PUBLIC_MAP_FILES_URL ?? '';

/** The map of the whole world that everybody may read: one file of vector tiles, of which a map takes the pieces it needs. */
export const PUBLIC_PLANET_URL = 'https://data.source.coop/protomaps/openstreetmap/v4.pmtiles';

/** The one that this build draws, unless the host of map files has its own. An empty text stands for none. */
export const PLANET_URL: string = process.env.EXPO_PUBLIC_PLANET_URL ?? PUBLIC_PLANET_URL;

/** A service that draws the map while the map file can't be reached: the address of its TileJSON, with the key in it. */
export const HOSTED_MAP_URL: string = process.env.EXPO_PUBLIC_HOSTED_MAP_URL ?? '';

/** Without any of them, the map draws coasts, borders, towns and the files that the user adds. */
export const HAS_ONLINE_MAP: boolean = [MAP_MANIFEST_URL, MAP_FILES_URL, PLANET_URL, HOSTED_MAP_URL].some(Boolean);

/** The host of the weather radar's tiles, without a slash at the end. */
export const RADAR_TILES_URL: string = process.env.EXPO_PUBLIC_RADAR_TILES_URL ?? '';

/** "1" in a phone build that people install without a store, as they do until there is a build for one. */
export const SIDELOAD_SETTING: string = process.env.EXPO_PUBLIC_SIDELOAD ?? '1';

export const IS_DEVELOPMENT: boolean = process.env.NODE_ENV === 'development';

/** How comments on the air say what sent them: by the address of our web site, or by name in a build without one. */
export const SITE_ON_AIR: string = process.env.EXPO_PUBLIC_SITE_ON_AIR || 'Quilvane';

/** The domains of our own web sites, with blanks between them: these may learn that a visitor came from the app. */
export const OWN_SITES: readonly string[] = (process.env.EXPO_PUBLIC_OWN_SITES ?? '').split(' ').filter(Boolean);

/**
 * Features that are off until a back-end switches them on, and that are whole in this version: without a back-end
 * nobody else would ever do it.
 */
export const FLAGS_WITHOUT_BACK_END: Readonly<Record<string, boolean>> = HAS_BACK_END
  ? {}
  : { packet: true, files: true, cw: true, 'hf-packet': true };

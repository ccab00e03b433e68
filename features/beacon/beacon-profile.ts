import {
  formatCallsign,
  ISS_PATH,
  isIssPath,
  METRES_PER_FOOT,
  parseCallsign,
  parseRfCallsign,
  truncateUtf8,
} from '../../core';
import { SITE_ON_AIR } from '../../foundation/build-settings';
import type { LatLon } from '../../foundation/great-circle';
import { isRecord } from '../../foundation/json';
import type { UnitSystem } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import { isFiniteNumber, oneOf, textsOf } from '../../foundation/state/stored-values';
import type { Channel } from '../../links/channels/channel';
import { AMBIGUITY_WIDTHS, ambiguityLevel } from './ambiguity';
import { DEFAULT_SMART_BEACON, type SmartBeaconSettings } from './smart-beaconing';
import { readStoredDecimal } from './typed-numbers';

/**
 * One beacon of the station. The first profile is always the station's own: its path, symbol and comment are the
 * station's for everything it sends.
 */
export interface BeaconProfile {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly kind: 'position' | 'object';
  /** Whom the profile transmits as; empty for the station's callsign. */
  readonly callsign: string;
  readonly objectName: string;
  readonly symbolTable: string;
  readonly symbolCode: string;
  readonly comment: string;
  readonly source: 'gps' | 'fixed';
  readonly fixedLatitude: number | null;
  readonly fixedLongitude: number | null;
  readonly rateMode: 'smart' | 'fixed';
  readonly intervalSeconds: number;
  readonly smart: SmartBeaconSettings;
  readonly path: readonly string[];
  /** Older versions chose the links by this; `sendVia` does now. A beacon sent by hand may still narrow it. */
  readonly route: BeaconRoute;
  /** Channel ids; empty for every link that can transmit. */
  readonly sendVia: readonly string[];
  readonly includeCourseSpeed: boolean;
  readonly positionAmbiguity: number;
  /** The voice frequency in MHz, the tone in Hz and the offset in kHz stay as they were typed. */
  readonly frequency: string;
  readonly tone: string;
  readonly offsetKhz: string;
  /** Power, height, gain and direction of a fixed antenna as four digits, or empty. */
  readonly phg: string;
  readonly format: 'standard' | 'mice';
  readonly micEStatus: MicEBeaconStatus;
}

export type BeaconRoute = 'all' | 'rf' | 'is';
type MicEBeaconStatus = (typeof MICE_BEACON_STATUSES)[number];

/** "Emergency" is not among them: only the emergency beacon sends it. */
export const MICE_BEACON_STATUSES = [
  'Off Duty',
  'En Route',
  'In Service',
  'Returning',
  'Committed',
  'Special',
  'Priority',
] as const;

export const PRIMARY_BEACON_ID = 'primary';
const PRIMARY_BEACON_NAME = 'Station beacon';
const DEFAULT_BEACON_COMMENT = `via ${SITE_ON_AIR}`;
export const MAX_BEACON_AMBIGUITY = AMBIGUITY_WIDTHS.length - 1;
const ISS_BEACON_NAME = 'ISS beacon';
export const ISS_BEACON_INTERVAL_SECONDS = 60;

/** What the station's symbol and path were before it had beacon profiles. */
interface StationLook {
  readonly symbolTable: string;
  readonly symbolCode: string;
  readonly path: readonly string[];
}

const DEFAULT_LOOK: StationLook = { symbolTable: '/', symbolCode: '-', path: ['WIDE1-1', 'WIDE2-1'] };

export function isPrimaryBeacon(profile: BeaconProfile): boolean {
  return profile.id === PRIMARY_BEACON_ID;
}

/** What the user calls it. The station's own can't be renamed, so it has a name in every language. */
export function beaconName(profile: BeaconProfile): string {
  return isPrimaryBeacon(profile) ? t('beacon.station') : profile.name;
}

export function defaultBeaconProfile({ symbolTable, symbolCode, path }: StationLook): BeaconProfile {
  return {
    id: PRIMARY_BEACON_ID,
    name: PRIMARY_BEACON_NAME,
    enabled: true,
    kind: 'position',
    callsign: '',
    objectName: '',
    symbolTable,
    symbolCode,
    comment: DEFAULT_BEACON_COMMENT,
    source: 'gps',
    fixedLatitude: null,
    fixedLongitude: null,
    rateMode: 'smart',
    intervalSeconds: 600,
    smart: DEFAULT_SMART_BEACON,
    path,
    route: 'all',
    sendVia: [],
    includeCourseSpeed: true,
    positionAmbiguity: 0,
    frequency: '',
    tone: '',
    offsetKhz: '',
    phg: '',
    format: 'standard',
    micEStatus: 'Off Duty',
  };
}

/** The list with the station's own beacon first. A list that held only others gains it switched off. */
export function withPrimaryBeacon(beacons: readonly BeaconProfile[], look: StationLook): readonly BeaconProfile[] {
  const primary = beacons.find(isPrimaryBeacon) ?? { ...defaultBeaconProfile(look), enabled: beacons.length === 0 };
  return [primary, ...beacons.filter((profile) => !isPrimaryBeacon(profile))];
}

export function activeBeaconProfiles(beacons: readonly BeaconProfile[]): readonly BeaconProfile[] {
  return beacons.filter((profile) => profile.enabled);
}

/** The path of everything that the station sends. */
export function stationPath(config: {
  readonly beacons: readonly BeaconProfile[];
  readonly path: readonly string[];
}): readonly string[] {
  return config.beacons.find(isPrimaryBeacon)?.path ?? config.path;
}

/** Where a beacon says it is, unless its position comes from a receiver. */
export function fixedPosition({ source, fixedLatitude, fixedLongitude }: BeaconProfile): LatLon | null {
  if (source !== 'fixed' || fixedLatitude === null || fixedLongitude === null) return null;
  return { latitude: fixedLatitude, longitude: fixedLongitude };
}

export function stationFixedPosition(beacons: readonly BeaconProfile[]): LatLon | null {
  const station = beacons.find(isPrimaryBeacon);
  return station ? fixedPosition(station) : null;
}

export function withStationFixedAt(beacons: readonly BeaconProfile[], point: LatLon): readonly BeaconProfile[] {
  return beacons.map((profile) => (isPrimaryBeacon(profile) ? { ...profile, ...fixedAt(point) } : profile));
}

function fixedAt({ latitude, longitude }: LatLon) {
  const rounded = (degrees: number) => Number(degrees.toFixed(5));
  return { source: 'fixed', fixedLatitude: rounded(latitude), fixedLongitude: rounded(longitude) } as const;
}

// New profiles

export function newBeaconProfile(beacons: readonly BeaconProfile[]): BeaconProfile {
  return numberedProfile(beacons, 'Beacon');
}

/** A beacon for a place that was pressed on the map. */
export function newBeaconProfileAt(
  beacons: readonly BeaconProfile[],
  point: LatLon,
  kind: BeaconProfile['kind'],
): BeaconProfile {
  return {
    ...numberedProfile(beacons, kind === 'object' ? 'Object' : 'Beacon'),
    ...fixedAt(point),
    kind,
    includeCourseSpeed: false,
    rateMode: 'fixed',
    intervalSeconds: 1800,
  };
}

export function newIssBeaconProfile(beacons: readonly BeaconProfile[], channels: readonly Channel[]): BeaconProfile {
  return {
    ...newBeaconProfile(beacons),
    name: ISS_BEACON_NAME,
    path: ISS_PATH,
    rateMode: 'fixed',
    intervalSeconds: ISS_BEACON_INTERVAL_SECONDS,
    sendVia: channelIds(channels, 'rf'),
  };
}

export function findIssBeaconProfile(beacons: readonly BeaconProfile[]): BeaconProfile | undefined {
  return beacons.find((profile) => isIssPath(profile.path));
}

function numberedProfile(beacons: readonly BeaconProfile[], name: string): BeaconProfile {
  const taken = new Set(beacons.map((profile) => profile.id));
  let number = beacons.length + 1;
  while (taken.has(`beacon-${number}`)) number += 1;
  return { ...defaultBeaconProfile(DEFAULT_LOOK), id: `beacon-${number}`, name: `${name} ${number}`, enabled: false };
}

function channelIds(channels: readonly Channel[], route: 'rf' | 'is'): readonly string[] {
  return channels.filter((channel) => (channel.type === 'aprs-is') === (route === 'is')).map((channel) => channel.id);
}

// Stored profiles

/** A whole profile out of whatever was stored. Members that this version doesn't know pass through. */
export function normalizeBeaconProfile(stored: unknown): BeaconProfile {
  const record = isRecord(stored) ? stored : {};
  const smart = isRecord(record.smart) ? record.smart : {};
  const profile: BeaconProfile = {
    ...record,
    ...withTypesOf(defaultBeaconProfile(DEFAULT_LOOK), record),
    kind: oneOf(record.kind, ['position', 'object'], 'position'),
    source: oneOf(record.source, ['gps', 'fixed'], 'gps'),
    fixedLatitude: isFiniteNumber(record.fixedLatitude) ? record.fixedLatitude : null,
    fixedLongitude: isFiniteNumber(record.fixedLongitude) ? record.fixedLongitude : null,
    rateMode: oneOf(record.rateMode, ['smart', 'fixed'], 'smart'),
    smart: { ...smart, ...withTypesOf(DEFAULT_SMART_BEACON, smart) },
    path: Array.isArray(record.path) ? textsOf(record.path) : DEFAULT_LOOK.path,
    route: oneOf(record.route, ['all', 'rf', 'is'], 'all'),
    sendVia: [...new Set(textsOf(record.sendVia))],
    positionAmbiguity: ambiguityLevel(record.positionAmbiguity),
    format: oneOf(record.format, ['standard', 'mice'], 'standard'),
    micEStatus: oneOf(record.micEStatus, MICE_BEACON_STATUSES, 'Off Duty'),
  };
  if (!isPrimaryBeacon(profile)) return profile;
  return { ...profile, name: PRIMARY_BEACON_NAME, kind: 'position', callsign: '', objectName: '' };
}

/** The members of a default record, each replaced by the stored one where that is of the same type. */
function withTypesOf<Defaults extends object>(defaults: Defaults, stored: Record<string, unknown>): Defaults {
  const kept = Object.entries(stored).filter(([key, value]) => {
    const standard: unknown = Object.hasOwn(defaults, key) ? defaults[key as keyof Defaults] : undefined;
    return typeof standard === 'number' ? isFiniteNumber(value) : standard !== null && typeof value === typeof standard;
  });
  return { ...defaults, ...Object.fromEntries(kept.filter(([key]) => Object.hasOwn(defaults, key))) };
}

const DEFAULT_CHANNEL_IDS = { rf: 'bt-tnc', is: 'aprs-is' } as const;

/** Names the channels that an older profile chose by its route. */
export function migrateBeaconRoute(profile: BeaconProfile, channels: readonly Channel[]): BeaconProfile {
  const { route } = profile;
  if (route === 'all') return profile;
  if (profile.sendVia.length > 0) return { ...profile, route: 'all' };
  const ids = channelIds(channels, route);
  return { ...profile, route: 'all', sendVia: ids.length > 0 ? ids : [DEFAULT_CHANNEL_IDS[route]] };
}

// Checks and descriptions

export const SHORTEST_INTERVAL_SECONDS = 10;

/** What keeps a profile off the air, in the user's language, or null. */
export function beaconProfileProblem(profile: BeaconProfile): string | null {
  const { kind, objectName, source, fixedLatitude, fixedLongitude, callsign, phg, frequency } = profile;
  if (kind === 'object' && objectName.trim() === '') return t('beacon.error.objectNeedsName');
  if (source === 'fixed' && (fixedLatitude === null || fixedLongitude === null)) {
    return t('beacon.error.setFixedLocation');
  }
  if (profile.rateMode === 'fixed' && !(profile.intervalSeconds >= SHORTEST_INTERVAL_SECONDS)) {
    return t('beacon.error.intervalTooShort');
  }
  if (callsign.trim() !== '' && parseRfCallsign(callsign) === null) return t('beacon.error.invalidCallsign');
  if (phg !== '' && !isPhg(phg)) return t('beacon.error.phgDigits');
  if (frequency.trim() !== '' && !Number.isFinite(readStoredDecimal(frequency))) {
    return t('beacon.error.frequencyInvalid');
  }
  return null;
}

/** One line for lists: "position · smart rate · GPS". */
export function describeBeaconProfile(profile: BeaconProfile, units: UnitSystem): string {
  const isObject = profile.kind === 'object';
  const parts = [
    profile.callsign.trim(),
    isObject ? t('beacon.describe.object', { name: profile.objectName || '?' }) : t('beacon.describe.position'),
    describeRate(profile),
    profile.source === 'fixed' ? t('beacon.describe.fixed') : 'GPS',
    beaconPrecisionLevel(profile, units).summary,
    describeLinks(profile),
    !isObject && profile.format === 'mice' ? `Mic-E · ${profile.micEStatus}` : null,
    profile.frequency.trim() === '' ? null : `${profile.frequency.trim()} MHz`,
  ];
  return parts.filter(Boolean).join(' · ');
}

function describeRate({ rateMode, intervalSeconds }: BeaconProfile): string {
  if (rateMode === 'smart') return t('beacon.describe.smart');
  return intervalSeconds % 60 === 0
    ? t('beaconNow.interval.minutes', { count: intervalSeconds / 60 })
    : t('beaconNow.interval.seconds', { count: intervalSeconds });
}

function describeLinks({ sendVia, route }: BeaconProfile): string | null {
  if (sendVia.length > 0) return t('beacon.describe.channels', { count: sendVia.length });
  if (route === 'all') return null;
  return route === 'rf' ? t('beacon.describe.rfOnly') : t('beacon.describe.isOnly');
}

/** One choice of how exactly the station says where it is. */
export interface PrecisionLevel {
  readonly ambiguity: number;
  readonly label: string;
  readonly detail: string;
  /** For one-line descriptions; the exact position needs none. */
  readonly summary: string | null;
}

const BLURRED_DETAILS = [
  'beacon.precision.1.detail',
  'beacon.precision.2.detail',
  'beacon.precision.3.detail',
  'beacon.precision.4.detail',
] as const;

export function beaconPrecisionLevels(units: UnitSystem): readonly PrecisionLevel[] {
  const exact = {
    ambiguity: 0,
    label: t('beacon.precision.exact'),
    detail: t('beacon.precision.exact.detail', { width: units === 'metric' ? '18 m' : '60 ft' }),
    summary: null,
  };
  const blurred = BLURRED_DETAILS.map((detail, index) => {
    const width = AMBIGUITY_WIDTHS[index + 1]?.[units] ?? '';
    const summary = t('beacon.precision.summary', { width });
    return { ambiguity: index + 1, label: width.toUpperCase(), detail: t(detail, { width }), summary };
  });
  return [exact, ...blurred];
}

export function beaconPrecisionLevel(profile: BeaconProfile, units: UnitSystem): PrecisionLevel {
  const levels = beaconPrecisionLevels(units);
  return levels[beaconAmbiguity(profile)] ?? levels[0]!;
}

export function beaconAmbiguity(profile: BeaconProfile): number {
  return ambiguityLevel(profile.positionAmbiguity);
}

/** "5132" as "25 W · 20 ft · 3 dBi · 90°"; null when it isn't four digits. */
export function describePhg(phg: string, units: UnitSystem): string | null {
  if (!isPhg(phg)) return null;
  const [power = 0, height = 0, gain = 0, direction = 0] = [...phg].map(Number);
  const feet = 10 * 2 ** height;
  return [
    `${power * power} W`,
    units === 'metric' ? `${Math.round(feet * METRES_PER_FOOT)} m` : `${feet} ft`,
    `${gain} dBi`,
    direction % 8 === 0 ? t('beacon.phg.omni') : `${direction * 45}°`,
  ].join(' · ');
}

function isPhg(text: string): boolean {
  return /^\d{4}$/.test(text);
}

// The comment

/** Radios read the hundreds of MHz above 1 GHz as a letter. */
export const FREQUENCY_BAND_LETTERS: ReadonlyMap<number, string> = new Map([
  [12, 'A'],
  [23, 'B'],
  [24, 'C'],
  [34, 'D'],
  [56, 'E'],
  [57, 'F'],
  [58, 'G'],
  [101, 'H'],
  [102, 'I'],
  [103, 'J'],
  [104, 'K'],
  [105, 'L'],
  [240, 'M'],
  [241, 'N'],
  [242, 'O'],
]);

/** The voice frequency as radios read it off a comment, such as "146.940MHz T100 -060 ", or an empty text. */
export function frequencyCommentPrefix(profile: BeaconProfile): string {
  const frequency = writtenFrequency(readStoredDecimal(profile.frequency));
  if (frequency === null) return '';
  const tone = readStoredDecimal(profile.tone);
  const offset = readStoredDecimal(profile.offsetKhz);
  const toneText = Number.isFinite(tone) && tone > 0 ? ` T${threeDigits(Math.trunc(tone))}` : '';
  const hasOffset = Number.isFinite(offset) && offset !== 0;
  const offsetText = hasOffset ? ` ${offset < 0 ? '-' : '+'}${threeDigits(Math.round(Math.abs(offset) / 10))}` : '';
  return `${frequency}${toneText}${offsetText} `;
}

function writtenFrequency(megahertz: number): string | null {
  if (!(Number.isFinite(megahertz) && megahertz > 0)) return null;
  const kilohertz = Math.round(megahertz * 1000);
  const whole = Math.floor(kilohertz / 1000);
  const fraction = threeDigits(kilohertz % 1000);
  if (whole < 1000) return `${threeDigits(whole)}.${fraction}MHz`;
  const letter = FREQUENCY_BAND_LETTERS.get(Math.floor(whole / 100));
  if (letter !== undefined) return `${letter}${String(whole % 100).padStart(2, '0')}.${fraction}MHz`;
  const gigahertz = (whole / 1000).toFixed(3);
  return gigahertz.length > 7 ? null : `${gigahertz.padStart(7, '_')}GHz`;
}

function threeDigits(value: number): string {
  return String(value).padStart(3, '0');
}

/** In a packet of 256 bytes, an object with its course, altitude and frequency leaves the comment so many. */
const COMMENT_BYTES = 180;

/** What of a comment goes on the air. */
export function cutComment(comment: string): string {
  return truncateUtf8(comment, COMMENT_BYTES);
}

/** The comment as it is transmitted. */
export function beaconCommentText(profile: BeaconProfile): string {
  return `${frequencyCommentPrefix(profile)}${cutComment(profile.comment)}`.trimEnd();
}

// Identities: two beacons of one station or one object would contradict each other on the air.

export function beaconIdentityKey(profile: BeaconProfile, stationCallsign: string): string {
  if (profile.kind === 'object') return `object:${profile.objectName.trim().toUpperCase()}`;
  const text = (profile.callsign.trim() || stationCallsign.trim()).toUpperCase();
  const callsign = parseCallsign(text);
  return `station:${callsign === null ? text : formatCallsign(callsign)}`;
}

/** The first other profile on the air that says it is the same station or object. */
export function beaconConflict(
  profile: BeaconProfile,
  beacons: readonly BeaconProfile[],
  stationCallsign: string,
): BeaconProfile | undefined {
  if (!profile.enabled) return undefined;
  const key = beaconIdentityKey(profile, stationCallsign);
  return beacons.find(
    (other) => other.enabled && other.id !== profile.id && beaconIdentityKey(other, stationCallsign) === key,
  );
}

/** Switches a profile on, and every other of the same identity off. */
export function enableBeaconProfile(
  beacons: readonly BeaconProfile[],
  id: string,
  stationCallsign: string,
): readonly BeaconProfile[] {
  const chosen = beacons.find((profile) => profile.id === id);
  if (chosen === undefined) return beacons;
  const key = beaconIdentityKey(chosen, stationCallsign);
  return beacons.map((profile) => {
    if (profile.id === id) return { ...profile, enabled: true };
    const gives = profile.enabled && beaconIdentityKey(profile, stationCallsign) === key;
    return gives ? { ...profile, enabled: false } : profile;
  });
}

// The notice that invites to switch beaconing on

export function shouldShowBeaconNotice(config: {
  readonly onboardingCompleted: boolean;
  readonly callsign: string;
  readonly beaconing: boolean;
  readonly beaconNoticeDismissed: boolean;
  readonly emergencyActive: boolean;
}): boolean {
  const { onboardingCompleted, callsign, beaconing, beaconNoticeDismissed, emergencyActive } = config;
  // An emergency sends the position without it.
  return onboardingCompleted && callsign.trim() !== '' && !beaconing && !beaconNoticeDismissed && !emergencyActive;
}

/** A notice dismissed earlier shows again when beaconing is later switched off. */
export function beaconingOnPatch() {
  return { beaconing: true, beaconNoticeDismissed: false } as const;
}

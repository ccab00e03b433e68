import type { Channel } from '../channels/channel';

export const DEFAULT_FILTER_RANGE_KM = 150;

/** Own positions in the range filter are rounded to this, so that small moves don't change the filter. */
const IS_FILTER_QUANTUM_DEG = 0.1;

/** A circle around a place; the server sends what is heard inside it. */
export interface FilterRange {
  readonly latitude: number;
  readonly longitude: number;
  readonly km: number;
}

/** Puts together the terms of a server filter, in the order of the calls. An empty term is left out. */
export class FilterBuilder {
  private readonly terms: string[] = [];

  range(latitude: number, longitude: number, km: number): this {
    return this.raw(`r/${latitude.toFixed(4)}/${longitude.toFixed(4)}/${Math.round(km)}`);
  }

  /** Around the place the station itself last reported. */
  myRange(km: number): this {
    return this.raw(`m/${Math.round(km)}`);
  }

  /** Packets of these stations. */
  budlist(...calls: string[]): this {
    return this.list('b', calls);
  }

  /** Messages to these addressees. */
  group(...names: string[]): this {
    return this.list('g', names);
  }

  prefix(...prefixes: string[]): this {
    return this.list('p', prefixes);
  }

  types(types: string): this {
    return this.list('t', types === '' ? [] : [types]);
  }

  /** Packets that entered APRS-IS through these gates. */
  entry(...calls: string[]): this {
    return this.list('e', calls);
  }

  raw(term: string): this {
    if (term !== '') this.terms.push(term);
    return this;
  }

  build(): string {
    return this.terms.join(' ');
  }

  private list(letter: string, items: readonly string[]): this {
    return items.length === 0 ? this : this.raw(`${letter}/${items.join('/')}`);
  }
}

/** What a station wants to hear when nothing else was said: its own calls, messages to them, and its surroundings. */
export function defaultFilter(
  callsign: string,
  position?: { readonly latitude: number; readonly longitude: number; readonly rangeKm?: number } | null,
  identities: readonly string[] = [],
): string {
  const { calls, addressees } = ownTraffic(callsign, identities);
  const filter = new FilterBuilder().budlist(...calls).group(...addressees);
  if (!position) return filter.myRange(DEFAULT_FILTER_RANGE_KM).build();
  return filter.range(position.latitude, position.longitude, position.rangeKm ?? DEFAULT_FILTER_RANGE_KM).build();
}

/** What the station's own traffic is known by: patterns of its calls, and the names that messages to it carry. */
interface OwnTraffic {
  readonly calls: readonly string[];
  readonly addressees: readonly string[];
}

export function ownTraffic(callsign: string, identities: readonly string[] = []): OwnTraffic {
  const own = callPattern(callsign);
  const known = identities.map((text) => text.trim().toUpperCase()).filter((identity) => callPattern(identity) !== '');
  const others = known.map(callPattern).filter((pattern) => pattern !== own.toUpperCase());
  return {
    calls: [...new Set([own, ...others])].filter((pattern) => pattern !== ''),
    addressees: [...new Set(known.flatMap(identityAddressees))],
  };
}

/** Whom messages for an identity are addressed to: "N0CALL-*" stands for the bare call and every SSID. */
export function identityAddressees(pattern: string): readonly string[] {
  const identity = pattern.trim().toUpperCase();
  if (identity === '') return [];
  if (!identity.endsWith('-*')) return [identity];
  const call = identity.slice(0, -2);
  return call === '' ? [] : [call, identity];
}

export function quantiseFilterDegrees(degrees: number): number {
  const stepsPerDegree = 1 / IS_FILTER_QUANTUM_DEG;
  return Math.round(degrees * stepsPerDegree) / stepsPerDegree;
}

export function ownFilterRange(
  position: { readonly latitude: number; readonly longitude: number },
  km: number,
): FilterRange {
  return {
    latitude: quantiseFilterDegrees(position.latitude),
    longitude: quantiseFilterDegrees(position.longitude),
    km,
  };
}

/** Every SSID of a call. Without a call it would be "*", which asks the server for every station in the world. */
function callPattern(callsign: string): string {
  const [call] = callsign.split('-', 1);
  return call ? `${call}*` : '';
}

/** The server filter of an APRS-IS channel: its own, or else one made for the station. */
export function resolveChannelFilter(
  channel: Channel,
  callsign: string,
  position?: { readonly latitude: number; readonly longitude: number } | null,
  extraIdentities: readonly string[] = [],
): string {
  const own = channel.isFilter.trim();
  if (own !== '') return own;
  const { isRangeKm: rangeKm } = channel;
  return defaultFilter(callsign, position ? { ...position, rangeKm } : null, extraIdentities);
}

/** What a link asks its server for: the filter of its channel and more terms, on one line whatever was typed. */
export function filterForLogin(
  typed: string,
  added: readonly string[],
  { callsign, login }: { readonly callsign: string; readonly login: string },
): string {
  const own = callsign.trim().toUpperCase();
  const isOwnName = login.toUpperCase() === own;
  // To the server "my range" is around the login name, which never tells where it is: ask around the callsign.
  const aroundOwn = (term: string) => (/^m\/[0-9]+$/.test(term) ? `f/${own}/${term.slice(2)}` : term);
  const terms = typed.split(/\s+/);
  const asked = isOwnName ? terms : [...terms.map(aroundOwn), `g/${own}`];
  return [...asked, ...added].filter((term) => term !== '').join(' ');
}

export function rangeTerm(range: FilterRange | null): string {
  if (range === null) return '';
  return `r/${range.latitude.toFixed(2)}/${range.longitude.toFixed(2)}/${Math.round(range.km)}`;
}

export function namesTerm(letter: string, names: readonly string[]): string {
  const listed = new Set(names.map((name) => name.trim().toUpperCase()).filter((name) => name !== ''));
  return listed.size === 0 ? '' : `${letter}/${[...listed].join('/')}`;
}

/** Whether a filter brings something that the other one doesn't, in whatever order they name their stations. */
export function asksForMore(filter: string, other: string): boolean {
  const known = new Set(wishesOf(other));
  return wishesOf(filter).some((wish) => !known.has(wish));
}

function wishesOf(filter: string): readonly string[] {
  return filter.split(' ').flatMap((term) => {
    const [letter, ...names] = term.split('/');
    return letter === 'b' || letter === 'g' ? names.map((name) => `${letter}/${name}`) : [term];
  });
}

import type { LatLon } from '../../../foundation/great-circle';
import { t } from '../../../foundation/locale/language';
import { FilterBuilder, ownTraffic } from '../../../links/aprs-is/aprs-is-filter';
import { readCoordinate, readStoredDecimal } from '../../beacon/typed-numbers';

/** A server filter as the builder edits it. Texts stand as they were typed. */
export interface IsFilterModel {
  /** Everything to or from the station, whatever its SSID, and its other identities. */
  readonly ownTraffic: boolean;
  /** Around the place where the server last heard the station's beacon, around a given one, or nowhere. */
  readonly rangeMode: 'me' | 'point' | 'none';
  readonly rangeKm: number;
  readonly pointLat: string;
  readonly pointLon: string;
  /** Callsigns to hear wherever they are. */
  readonly watch: string;
  readonly prefixes: string;
}

export const DEFAULT_MODEL: IsFilterModel = {
  ownTraffic: true,
  rangeMode: 'me',
  rangeKm: 150,
  pointLat: '',
  pointLon: '',
  watch: '',
  prefixes: '',
};

/** A filter is one line of terms; whatever stands between them when it is typed, the server gets a blank. */
export function tidyFilter(text: string): string {
  return termsOf(text).join(' ');
}

function termsOf(text: string): readonly string[] {
  return text.split(/\s+/).filter((term) => term !== '');
}

export function buildFilter(model: IsFilterModel, callsign: string, identities: readonly string[] = []): string {
  const filter = new FilterBuilder();
  const { calls, addressees } = ownTraffic(callsign, identities);
  if (model.ownTraffic && hasCall(callsign)) filter.budlist(...calls).group(...addressees);
  const point = pointOf(model);
  if (model.rangeMode === 'me') filter.myRange(model.rangeKm);
  if (model.rangeMode === 'point' && point) filter.range(point.latitude, point.longitude, model.rangeKm);
  return filter
    .budlist(...listed(model.watch))
    .prefix(...listed(model.prefixes).flatMap(prefixOf))
    .build();
}

/** Servers know no star in a prefix and drop the whole term for it, where "Watch callsigns" asks for one. */
function prefixOf(typed: string): readonly string[] {
  const prefix = typed.replace(/\*+$/, '');
  return prefix === '' ? [] : [prefix];
}

/** Null while a coordinate is missing. */
export function pointOf({ pointLat, pointLon }: IsFilterModel): LatLon | null {
  const [latitude, longitude] = [degreesOf(pointLat, 'latitude'), degreesOf(pointLon, 'longitude')];
  return Number.isFinite(latitude) && Number.isFinite(longitude) ? { latitude, longitude } : null;
}

/** "33.87 S" lies in the south. */
function degreesOf(text: string, axis: 'latitude' | 'longitude'): number {
  const typed = readCoordinate(text, axis);
  return typed.kind === 'value' ? typed.value : readStoredDecimal(text);
}

function hasCall(callsign: string): boolean {
  return callsign.split('-', 1)[0] !== '';
}

function listed(typed: string): readonly string[] {
  return typed
    .toUpperCase()
    .split(/[\s,]+/)
    .filter((entry) => entry !== '');
}

/** The model of a filter, or null when it holds a term that the builder has nothing for. */
export function parseFilter(
  filter: string,
  callsign: string,
  identities: readonly string[] = [],
): IsFilterModel | null {
  const own = ownTraffic(callsign.toUpperCase(), identities);
  const watch: string[] = [];
  const prefixes: string[] = [];
  let model: IsFilterModel = { ...DEFAULT_MODEL, ownTraffic: false, rangeMode: 'none' };

  for (const term of termsOf(filter)) {
    const entries = term
      .slice(2)
      .split('/')
      .filter((entry) => entry !== '');
    const myRange = /^m\/(\d+)$/.exec(term);
    const range = /^r\/(-?[\d.]+)\/(-?[\d.]+)\/(\d+)$/.exec(term);
    if (term.startsWith('b/')) {
      const others = entries.filter((entry) => !own.calls.includes(entry.toUpperCase()));
      if (others.length < entries.length) model = { ...model, ownTraffic: true };
      watch.push(...others);
    } else if (term.startsWith('g/')) {
      const areOwn = entries.every((entry) => own.addressees.includes(entry.toUpperCase()));
      if (entries.length === 0 || !areOwn) return null;
      model = { ...model, ownTraffic: true };
    } else if (term.startsWith('p/')) {
      prefixes.push(...entries);
    } else if (myRange) {
      model = { ...model, rangeMode: 'me', rangeKm: Number(myRange[1]) };
    } else if (range) {
      const [, pointLat = '', pointLon = '', km] = range;
      model = { ...model, rangeMode: 'point', pointLat, pointLon, rangeKm: Number(km) };
    } else {
      return null;
    }
  }
  return { ...model, watch: watch.join(', '), prefixes: prefixes.join(', ') };
}

export interface FilterWarning {
  readonly severity: 'note' | 'danger';
  readonly message: string;
}

/** What a filter would bring that its author may not expect. */
export function filterWarnings(filter: string): readonly FilterWarning[] {
  const terms = termsOf(filter);
  if (terms.length === 0) return [note(t('isFilter.warn.empty'))];
  const warnings = terms.flatMap((term): readonly FilterWarning[] => {
    if (term.startsWith('t/')) return [{ severity: 'danger', message: t('isFilter.warn.typeTerm', { term }) }];
    return /^(?:[a-z]\/|-)/.test(term) ? [] : [note(t('isFilter.warn.unparseable', { term }))];
  });
  const hasCallsigns = terms.some((term) => term.startsWith('b/'));
  return hasCallsigns ? warnings : [...warnings, note(t('isFilter.warn.noOwnCallsign'))];
}

function note(message: string): FilterWarning {
  return { severity: 'note', message };
}

import { isRecord } from '../../foundation/json';
import { oneOf, textOr } from '../../foundation/state/stored-values';
import type { MessageKey } from '../../i18n/catalog';

export const PAYLOAD_TYPES = [
  'position',
  'status',
  'object',
  'item',
  'weather',
  'message',
  'telemetry',
  'definitions',
  'query',
  'custom',
] as const;
export type PayloadType = (typeof PAYLOAD_TYPES)[number];

/** What the templates of a new packet are called, what they say they are for, and the short names of the types. */
export const TEMPLATE_LABEL = keysByType((type) => `composer.template.${type}`);
export const TEMPLATE_DETAIL = keysByType((type) => `composer.template.${type}.detail`);
export const TYPE_CHIP = keysByType((type) => `composer.type.${type}`);

function keysByType(keyOf: (type: PayloadType) => MessageKey) {
  return Object.fromEntries(PAYLOAD_TYPES.map((type) => [type, keyOf(type)])) as Readonly<
    Record<PayloadType, MessageKey>
  >;
}

export const DEFINITION_KINDS = ['PARM', 'UNIT', 'EQNS', 'BITS'] as const;
export const GENERAL_QUERIES = ['APRS', 'IGATE', 'WX'] as const;
export const ANALOG_COUNT = 5;
export const BIT_COUNT = 8;
export const DEFINITION_NAME_COUNT = ANALOG_COUNT + BIT_COUNT;
export const EQUATION_COUNT = ANALOG_COUNT * 3;

/**
 * The fields of every payload type in one record, as they were typed. A type reads its own and leaves the rest, so that
 * switching the type loses nothing.
 */
export interface PayloadForm {
  readonly type: PayloadType;
  /** Decimal degrees, north and east positive. */
  readonly latitude: string;
  readonly longitude: string;
  readonly symbolTable: string;
  readonly symbolCode: string;
  readonly comment: string;
  /** The station takes messages. */
  readonly messaging: boolean;
  readonly name: string;
  /** Off takes the object off the map. */
  readonly live: boolean;
  readonly text: string;
  readonly to: string;
  readonly messageId: string;
  /** Degrees, miles per hour, Fahrenheit, inches, percent and millibars. */
  readonly windDirection: string;
  readonly windSpeed: string;
  readonly windGust: string;
  readonly temperature: string;
  readonly rain1h: string;
  readonly rain24h: string;
  readonly rainMidnight: string;
  readonly humidity: string;
  readonly pressure: string;
  readonly sequence: string;
  readonly analog: readonly string[];
  /** Eight digits, the first bit first. */
  readonly bits: string;
  readonly kind: (typeof DEFINITION_KINDS)[number];
  /** The station whose telemetry is defined. */
  readonly definitionsFor: string;
  /** Of the five readings, then of the eight bits. */
  readonly names: readonly string[];
  /** Three coefficients a reading. */
  readonly equations: readonly string[];
  readonly title: string;
  readonly query: (typeof GENERAL_QUERIES)[number];
  readonly payload: string;
}

export const EMPTY_FORM: PayloadForm = {
  type: 'custom',
  latitude: '',
  longitude: '',
  symbolTable: '/',
  symbolCode: '-',
  comment: '',
  messaging: true,
  name: '',
  live: true,
  text: '',
  to: '',
  messageId: '',
  windDirection: '',
  windSpeed: '',
  windGust: '',
  temperature: '',
  rain1h: '',
  rain24h: '',
  rainMidnight: '',
  humidity: '',
  pressure: '',
  sequence: '1',
  analog: Array.from({ length: ANALOG_COUNT }, () => '0'),
  bits: '0'.repeat(BIT_COUNT),
  kind: 'PARM',
  definitionsFor: '',
  names: Array.from({ length: DEFINITION_NAME_COUNT }, () => ''),
  equations: Array.from({ length: EQUATION_COUNT }, (_, index) => (index % 3 === 1 ? '1' : '0')),
  title: '',
  query: 'APRS',
  payload: '',
};

/** A whole form out of a stored one, or null where it names no payload type. */
export function normalizePayloadForm(stored: unknown): PayloadForm | null {
  if (!isRecord(stored)) return null;
  const type = PAYLOAD_TYPES.find((known) => known === stored.type);
  if (type === undefined) return null;
  const entries = Object.entries(EMPTY_FORM).map(([field, standard]) => [field, likeStandard(stored[field], standard)]);
  return {
    ...(Object.fromEntries(entries) as unknown as PayloadForm),
    type,
    kind: oneOf(stored.kind, DEFINITION_KINDS, EMPTY_FORM.kind),
    query: oneOf(stored.query, GENERAL_QUERIES, EMPTY_FORM.query),
  };
}

function likeStandard(value: unknown, standard: unknown): unknown {
  if (Array.isArray(standard)) {
    const list: readonly unknown[] = Array.isArray(value) ? value : [];
    return standard.map((entry: string, index) => textOr(list[index], entry));
  }
  return typeof value === typeof standard ? value : standard;
}

interface FormContext {
  readonly callsign: string;
  readonly position: { readonly latitude: number; readonly longitude: number } | null;
  readonly symbol?: { readonly table: string; readonly code: string };
}

/** The form that a new packet of a type starts from. */
export function defaultForm(type: PayloadType, { callsign, position, symbol }: FormContext): PayloadForm {
  return {
    ...EMPTY_FORM,
    ...(position && { latitude: position.latitude.toFixed(5), longitude: position.longitude.toFixed(5) }),
    ...(symbol && type === 'position' && { symbolTable: symbol.table, symbolCode: symbol.code }),
    type,
    definitionsFor: callsign.toUpperCase(),
  };
}

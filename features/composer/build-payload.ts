import { encodeLatitude, encodeLongitude, formatAddressee, utf8Length } from '../../core';
import type { MessageParams } from '../../foundation/locale/language';
import type { MessageKey } from '../../i18n/catalog';
import { ANALOG_COUNT, BIT_COUNT, DEFINITION_NAME_COUNT, EQUATION_COUNT, type PayloadForm } from './payload-form';

/** What is wrong with one field. Problems never stop the building: the preview shows what there is. */
export interface FormProblem {
  readonly field: keyof PayloadForm;
  readonly code: FormProblemCode;
  /** The entry of a list. */
  readonly index?: number;
  /** The length of a message that is too long. */
  readonly bytes?: number;
}

type FormProblemCode =
  | 'latitude'
  | 'longitude'
  | 'objectName'
  | 'itemName'
  | 'addressee'
  | 'messageText'
  | 'messageId'
  | 'number'
  | 'bits'
  | 'sequence'
  | 'windDirection'
  | 'humidity';

export const MAX_MESSAGE_BYTES = 67;

export function formProblemText(
  { code, bytes = 0 }: FormProblem,
  t: (key: MessageKey, params?: MessageParams) => string,
): string {
  return t(`composer.form.problem.${code}`, { bytes, max: MAX_MESSAGE_BYTES });
}

interface BuildOptions {
  /** Milliseconds since the epoch. */
  readonly now: number;
  /** In place of the time now. */
  readonly timestamp?: string;
}

interface BuiltPayload {
  readonly payload: string;
  readonly problems: readonly FormProblem[];
}

type Report = (field: FormProblem['field'], code: FormProblemCode, more?: Pick<FormProblem, 'index' | 'bytes'>) => void;

/** The payload exactly as it goes on the air. */
export function buildPayload(form: PayloadForm, options: BuildOptions): BuiltPayload {
  const problems: FormProblem[] = [];
  const report: Report = (field, code, more) => problems.push({ field, code, ...more });
  const timestamp = () => options.timestamp ?? dhmTimestamp(options.now);
  return { payload: payloadOf(form, timestamp, report), problems };
}

function payloadOf(form: PayloadForm, timestamp: () => string, report: Report): string {
  switch (form.type) {
    case 'custom':
      return form.payload;
    case 'status':
      return `>${form.text}`;
    case 'position':
      return (form.messaging ? '=' : '!') + position(form, report) + form.comment;
    case 'object':
      if (!isObjectName(form.name)) report('name', 'objectName');
      return `;${form.name.slice(0, 9).padEnd(9)}${form.live ? '*' : '_'}${timestamp()}${position(form, report)}${form.comment}`;
    case 'item':
      if (!/^[ "-^`-~]{3,9}$/.test(form.name)) report('name', 'itemName');
      return `)${form.name}${form.live ? '!' : '_'}${position(form, report)}${form.comment}`;
    case 'weather':
      return `@${timestamp()}${position({ ...form, symbolTable: '/', symbolCode: '_' }, report)}${weather(form, report)}${form.comment}`;
    case 'message':
      return message(form, report);
    case 'telemetry':
      return telemetry(form, report);
    case 'definitions':
      return `:${addressee(form, 'definitionsFor', report)}:${form.kind}.${definitionList(form, report)}`;
    case 'query':
      return `?${form.query}?`;
  }
}

/** Day, hour and minute in universal time. */
export function dhmTimestamp(now: number): string {
  const date = new Date(now);
  const parts = [date.getUTCDate(), date.getUTCHours(), date.getUTCMinutes()];
  return `${parts.map((part) => String(part).padStart(2, '0')).join('')}z`;
}

/** A plain decimal number: no exponent, no comma, no blanks inside. */
function plainNumber(typed: string): number | null {
  const text = typed.trim();
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : null;
}

// Text in place of a position that is missing: whoever sends the packet is told to replace it.
const NO_LATITUDE = 'DDMM.mmN';
const NO_LONGITUDE = 'DDDMM.mmW';

function position(form: PayloadForm, report: Report): string {
  const { symbolTable, symbolCode } = form;
  const coordinate = (axis: 'latitude' | 'longitude', limit: number) => {
    const degrees = plainNumber(form[axis]);
    if (degrees !== null && Math.abs(degrees) <= limit) return degrees;
    report(axis, axis);
    return null;
  };
  const latitude = coordinate('latitude', 90);
  const longitude = coordinate('longitude', 180);
  const hasSymbol = symbolTable.length === 1 && symbolCode.length === 1;
  return [
    latitude === null ? NO_LATITUDE : encodeLatitude(latitude),
    hasSymbol ? symbolTable : '/',
    longitude === null ? NO_LONGITUDE : encodeLongitude(longitude),
    hasSymbol ? symbolCode : '-',
  ].join('');
}

/** Blanks at the end fill the field anyway. */
function isObjectName(name: string): boolean {
  return name.trim() !== '' && /^[ -~]{1,9}$/.test(name.trimEnd());
}

function message(form: PayloadForm, report: Report): string {
  const to = addressee(form, 'to', report);
  const bytes = utf8Length(form.text);
  if (bytes > MAX_MESSAGE_BYTES) report('text', 'messageText', { bytes });
  const id = form.messageId.trim();
  if (id !== '' && !/^[A-Za-z0-9]{1,5}$/.test(id)) report('messageId', 'messageId');
  return `:${to}:${form.text}${id === '' ? '' : `{${id}`}`;
}

function addressee(form: PayloadForm, field: 'to' | 'definitionsFor', report: Report): string {
  const station = form[field].trim().toUpperCase();
  if (!/^[A-Z0-9-]{1,9}$/.test(station)) report(field, 'addressee');
  return formatAddressee(station);
}

function telemetry(form: PayloadForm, report: Report): string {
  const typed = form.sequence.trim();
  const sequence = /^-?\d+$/.test(typed) ? Number(typed) : -1;
  const isInRange = sequence >= 0 && sequence <= 999;
  if (!isInRange) report('sequence', 'sequence');
  const readings = form.analog.slice(0, ANALOG_COUNT).map((reading) => reading.trim());
  reportNumbers(readings, 'analog', report);
  const number = isInRange ? String(sequence).padStart(3, '0') : typed;
  return `T#${number},${readings.join(',')},${bits(form, report)}${form.comment}`;
}

function reportNumbers(entries: readonly string[], field: 'analog' | 'equations', report: Report): void {
  for (const [index, entry] of entries.entries()) if (plainNumber(entry) === null) report(field, 'number', { index });
}

function bits(form: PayloadForm, report: Report): string {
  if (form.bits.length !== BIT_COUNT || /[^01]/.test(form.bits)) report('bits', 'bits');
  return form.bits;
}

function definitionList(form: PayloadForm, report: Report): string {
  if (form.kind === 'BITS') return bits(form, report) + (form.title === '' ? '' : `,${form.title}`);
  if (form.kind !== 'EQNS') return filledPart(form.names.slice(0, DEFINITION_NAME_COUNT));
  const coefficients = form.equations.slice(0, EQUATION_COUNT).map((coefficient) => coefficient.trim());
  // An empty one in the middle keeps its place, so only what was filled in has to be a number.
  reportNumbers(
    coefficients.map((coefficient) => coefficient || '0'),
    'equations',
    report,
  );
  return filledPart(coefficients);
}

function filledPart(entries: readonly string[]): string {
  return entries.slice(0, entries.findLastIndex((entry) => entry !== '') + 1).join(',');
}

// Weather

interface WeatherField {
  readonly field: keyof PayloadForm & ('windDirection' | 'windSpeed' | 'windGust' | 'temperature' | RareWeatherField);
  readonly letter: string;
  readonly width: number;
  readonly scale: number;
  readonly lowest: number;
  readonly highest: number;
  /** Stands in every report, with dots where nothing was measured. */
  readonly isFixed: boolean;
  readonly code: FormProblemCode;
}

type RareWeatherField = 'rain1h' | 'rain24h' | 'rainMidnight' | 'humidity' | 'pressure';

const FIXED = { width: 3, scale: 1, lowest: 0, highest: 999, isFixed: true, code: 'number' } as const;
const RAIN = { width: 3, scale: 100, lowest: 0, highest: 999, isFixed: false, code: 'number' } as const;

const WEATHER_FIELDS: readonly WeatherField[] = [
  { ...FIXED, field: 'windDirection', letter: '', highest: 360, code: 'windDirection' },
  { ...FIXED, field: 'windSpeed', letter: '/' },
  { ...FIXED, field: 'windGust', letter: 'g' },
  { ...FIXED, field: 'temperature', letter: 't', lowest: -99 },
  { ...RAIN, field: 'rain1h', letter: 'r' },
  { ...RAIN, field: 'rain24h', letter: 'p' },
  { ...RAIN, field: 'rainMidnight', letter: 'P' },
  { ...RAIN, field: 'humidity', letter: 'h', width: 2, scale: 1, lowest: 1, highest: 99, code: 'humidity' },
  { ...RAIN, field: 'pressure', letter: 'b', width: 5, scale: 10, highest: 99999 },
];

function weather(form: PayloadForm, report: Report): string {
  return WEATHER_FIELDS.map((field) => weatherField(form, field, report)).join('');
}

function weatherField(form: PayloadForm, rule: WeatherField, report: Report): string {
  const { field, letter, width } = rule;
  const typed = form[field].trim();
  const nothing = letter + '.'.repeat(width);
  if (typed === '') return rule.isFixed ? nothing : '';
  // Two digits are all there is, so a hundred percent is written as none.
  if (field === 'humidity' && typed === '100') return `${letter}00`;
  const number = plainNumber(typed);
  const value = number === null ? Number.NaN : Math.round(number * rule.scale);
  if (value >= rule.lowest && value <= rule.highest) {
    return letter + (value < 0 ? `-${String(-value).padStart(width - 1, '0')}` : String(value).padStart(width, '0'));
  }
  report(field, rule.code);
  return nothing;
}

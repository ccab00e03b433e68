/*
 * Turns a payload line back into the form that would write it. The first pattern that matches
 * hands its named groups to a reader, which returns form fields and, for objects and weather, the
 * timestamp; helpers turn coordinates, digits and lists into the text that the fields hold. The
 * fields are laid over a base form and the result is built into a payload again. It counts only if
 * it comes out identical and without problems; otherwise formForPayload keeps the line as a custom
 * payload.
 */
import { buildPayload } from './build-payload';
import { DEFINITION_NAME_COUNT, EMPTY_FORM, EQUATION_COUNT, GENERAL_QUERIES, type PayloadForm } from './payload-form';

type Fields = Partial<PayloadForm>;

interface Reading {
  readonly fields: Fields;
  /**
   * Not a form field, so it travels beside the fields to the rebuild.
   */
  readonly timestamp?: string;
}

/**
 * Spliced into the position, object and item patterns. placeOf reads these group names, so the two
 * must change together.
 */
const PLACE = String.raw`(?<latitude>\d{4}\.\d{2}[NS])(?<table>.)(?<longitude>\d{5}\.\d{2}[EW])(?<code>.)`;

/** The shapes that a form can write, in the order in which they are tried. Payloads are single lines. */
const SHAPES: readonly (readonly [RegExp, (groups: Record<string, string>) => Reading])[] = [
  [/^>(?<text>.*)$/s, ({ text }) => ({ fields: { type: 'status', text } })],
  [
    new RegExp(`^(?<kind>[!=])${PLACE}(?<comment>.*)$`, 's'),
    (groups) => ({ fields: { ...placeOf(groups), type: 'position', messaging: groups.kind === '=' } }),
  ],
  [
    new RegExp(String.raw`^;(?<name>.{9})(?<live>[*_])(?<timestamp>\d{6}z)${PLACE}(?<comment>.*)$`, 's'),
    (groups) => ({
      fields: { ...placeOf(groups), type: 'object', name: groups.name?.trimEnd(), live: groups.live === '*' },
      timestamp: groups.timestamp,
    }),
  ],
  [
    new RegExp(String.raw`^\)(?<name>[^!_]{3,9})(?<live>[!_])${PLACE}(?<comment>.*)$`, 's'),
    (groups) => ({ fields: { ...placeOf(groups), type: 'item', name: groups.name, live: groups.live === '!' } }),
  ],
  [
    /^@(?<timestamp>\d{6}z)(?<latitude>\d{4}\.\d{2}[NS])\/(?<longitude>\d{5}\.\d{2}[EW])_(?<windDirection>\d{3}|\.{3})\/(?<windSpeed>\d{3}|\.{3})g(?<windGust>\d{3}|\.{3})t(?<temperature>\d{3}|-\d{2}|\.{3})(?:r(?<rain1h>\d{3}))?(?:p(?<rain24h>\d{3}))?(?:P(?<rainMidnight>\d{3}))?(?:h(?<humidity>\d{2}))?(?:b(?<pressure>\d{5}))?(?<comment>.*)$/s,
    (groups) => ({ fields: weatherOf(groups), timestamp: groups.timestamp }),
  ],
  [
    /^:(?<to>.{9}):(?<kind>PARM|UNIT|EQNS|BITS)\.(?<list>.*)$/s,
    ({ to = '', kind, list = '' }) => ({
      fields: {
        type: 'definitions',
        definitionsFor: to.trimEnd(),
        ...definitionsOf(kind as PayloadForm['kind'], list),
      },
    }),
  ],
  [
    /^:(?<to>.{9}):(?<text>.*?)(?:\{(?<messageId>[A-Za-z0-9]{1,5}))?$/s,
    ({ to = '', text, messageId = '' }) => ({ fields: { type: 'message', to: to.trimEnd(), text, messageId } }),
  ],
  [
    /^T#(?<sequence>\d{3}),(?<analog>(?:[^,]*,){5})(?<bits>[01]{8})(?<comment>.*)$/s,
    ({ sequence, analog = '', bits, comment }) => ({
      fields: { type: 'telemetry', sequence: plain(sequence), analog: analog.split(',').slice(0, -1), bits, comment },
    }),
  ],
  [
    new RegExp(String.raw`^\?(?<query>${GENERAL_QUERIES.join('|')})\?$`),
    ({ query }) => ({ fields: { type: 'query', query: query as PayloadForm['query'] } }),
  ],
];

/** The form that writes this very payload, byte for byte, or null. */
export function formFromPayload(payload: string, base: PayloadForm = EMPTY_FORM): PayloadForm | null {
  for (const [shape, read] of SHAPES) {
    const match = shape.exec(payload);
    if (!match) continue;
    const { fields, timestamp } = read({ ...match.groups });
    const form: PayloadForm = { ...base, ...fields };
    // The payload's own timestamp goes back in, so that an object or weather report can match
    // whatever the present time is.
    const built = buildPayload(form, { now: 0, timestamp });
    // The first shape that matches decides. A definitions line that fails here gives null and is
    // not tried as a message, though the message pattern would fit it too.
    return built.problems.length === 0 && built.payload === payload ? form : null;
  }
  return null;
}

export function formForPayload(payload: string, base: PayloadForm = EMPTY_FORM): PayloadForm {
  return formFromPayload(payload, base) ?? { ...base, type: 'custom', payload };
}

function placeOf({ latitude = '', table, longitude = '', code, comment }: Record<string, string>): Fields {
  return {
    latitude: decimalDegrees(latitude),
    longitude: decimalDegrees(longitude),
    symbolTable: table,
    symbolCode: code,
    comment,
  };
}

/** "4903.50N" as degrees; a longitude has a digit more. */
function decimalDegrees(text: string): string {
  // The last six characters are the minutes and the hemisphere. 4903.50N splits at 2 into 49 and
  // 03.50, so 49 + 3.5 / 60 gives 49.05833; 07201.75W splits at 3 and, being west, gives
  // -72.02917.
  const minutesAt = text.length - 6;
  const size = Number(text.slice(0, minutesAt)) + Number(text.slice(minutesAt, -1)) / 60;
  return (/[SW]$/.test(text) ? -size : size).toFixed(5);
}

function weatherOf(groups: Record<string, string>): Fields {
  // Absent digits leave the field empty instead of 0. Rain of 025 over 100 becomes 0.25, and a
  // pressure of 10132 over 10 becomes 1013.2.
  const scaled = (digits: string | undefined, divisor: number) => (digits ? String(Number(digits) / divisor) : '');
  // The weather pattern matches its two symbol characters literally, without groups, so they are
  // supplied here. A humidity of 00 is read as 100.
  return {
    ...placeOf({ ...groups, table: '/', code: '_' }),
    type: 'weather',
    windDirection: plain(groups.windDirection),
    windSpeed: plain(groups.windSpeed),
    windGust: plain(groups.windGust),
    temperature: plain(groups.temperature),
    rain1h: scaled(groups.rain1h, 100),
    rain24h: scaled(groups.rain24h, 100),
    rainMidnight: scaled(groups.rainMidnight, 100),
    humidity: groups.humidity === '00' ? '100' : plain(groups.humidity),
    pressure: scaled(groups.pressure, 10),
  };
}

/** Digits without leading zeros; nothing for dots. */
function plain(digits: string | undefined): string {
  // 007 becomes 7, -05 becomes -5 and 000 stays a real 0.
  return digits === undefined || digits.startsWith('.') ? '' : String(Number(digits));
}

function definitionsOf(kind: PayloadForm['kind'], list: string): Fields {
  const pieces = list.split(',');
  // A short list is padded with empty text up to the count, and pieces beyond it are dropped.
  const filled = (count: number) => Array.from({ length: count }, (_, index) => pieces[index] ?? '');
  // The title may contain commas, so all after the first piece is joined again: 11111111,A,B gives
  // the title A,B.
  if (kind === 'BITS') return { kind, bits: pieces[0], title: pieces.slice(1).join(',') };
  return kind === 'EQNS' ? { kind, equations: filled(EQUATION_COUNT) } : { kind, names: filled(DEFINITION_NAME_COUNT) };
}

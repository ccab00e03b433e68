import { type Callsign, formatCallsign, parseCallsign } from './callsign';
import type { Frame, ParseFailure, ParseResult } from './frame';

/** What a line from APRS-IS says about how the packet came there. */
export interface Tnc2Routing {
  /** How the packet entered the internet, for example "qAR". */
  readonly qConstruct?: string;
  /** The station that took it there. */
  readonly igate?: string;
}

export interface Tnc2Line {
  readonly frame: Frame;
  readonly routing: Tnc2Routing;
}

const Q_CONSTRUCT = /^q[A-Z]{2}$/;
const NO_ROUTING: Tnc2Routing = {};

/** Reads the text form SOURCE>DESTINATION,PATH:payload. */
export function parseTnc2(line: string): ParseResult<Tnc2Line> {
  const raw = withoutLineEnd(line);
  if (raw === '') return failure(raw, 'empty line');
  if (isServerComment(raw)) return failure(raw, 'APRS-IS server comment, not a frame');

  const sourceEnd = raw.indexOf('>');
  if (sourceEnd <= 0) return failure(raw, 'missing source/destination separator ">"');
  const headerEnd = raw.indexOf(':', sourceEnd + 1);
  if (headerEnd < 0) return failure(raw, 'missing payload separator ":"');

  const sourceText = raw.slice(0, sourceEnd);
  const source = parseCallsign(sourceText);
  if (!source) return failure(raw, `unparseable source address "${sourceText}"`);

  const addresses = splitAtCommas(raw.slice(sourceEnd + 1, headerEnd));
  const destinationText = addresses[0]!;
  if (destinationText === '') return failure(raw, 'missing destination address');
  const destination = parseCallsign(destinationText);
  if (!destination) return failure(raw, `unparseable destination address "${destinationText}"`);

  const { path, routing } = readPath(addresses);
  return { ok: true, value: { frame: { source, destination, path, payload: raw.slice(headerEnd + 1), raw }, routing } };
}

export function formatTnc2(frame: Omit<Frame, 'raw'>): string {
  let line = `${formatCallsign(frame.source)}>${formatCallsign(frame.destination)}`;
  for (const hop of frame.path) line += `,${formatCallsign(hop, true)}`;
  return `${line}:${frame.payload}`;
}

/** A packet as a line to be sent. Many radios and programs end theirs with a line break, which is no part of it. */
export function toTnc2Line(frame: Omit<Frame, 'raw'>): string {
  return formatTnc2(frame).replace(/[\r\n]+$/, '');
}

/** APRS-IS servers send remarks of their own between the packets. */
export function isServerComment(line: string): boolean {
  return line.startsWith('#');
}

function withoutLineEnd(line: string): string {
  if (!line.endsWith('\n')) return line;
  return line.slice(0, line.endsWith('\r\n') ? -2 : -1);
}

/** As `split(',')`, which takes three times as long. */
function splitAtCommas(text: string): string[] {
  const elements: string[] = [];
  let start = 0;
  for (let comma = text.indexOf(','); comma >= 0; comma = text.indexOf(',', start)) {
    elements.push(text.slice(start, comma));
    start = comma + 1;
  }
  elements.push(text.slice(start));
  return elements;
}

/** The path stands behind the destination. */
function readPath(addresses: readonly string[]): { path: Callsign[]; routing: Tnc2Routing } {
  const path: Callsign[] = [];
  let routing = NO_ROUTING;
  let lastUsed = -1;
  for (let i = 1; i < addresses.length; i++) {
    const text = addresses[i]!;
    if (text === '') continue;
    if (Q_CONSTRUCT.test(text)) {
      const gate = addresses[i + 1];
      if (gate) {
        routing = { qConstruct: text, igate: gate.endsWith('*') ? gate.slice(0, -1) : gate };
        i++;
      } else {
        routing = { ...routing, qConstruct: text };
      }
      continue;
    }
    const hop = parseCallsign(text);
    if (!hop) continue;
    if (hop.used) lastUsed = path.length;
    path.push(hop);
  }
  // Text marks only the last digipeater that repeated the frame; those before it have repeated it as well.
  for (let i = 0; i < lastUsed; i++) {
    const { call, ssid, used } = path[i]!;
    if (!used) path[i] = { call, ssid, used: true };
  }
  return { path, routing };
}

function failure(raw: string, error: string): ParseFailure {
  return { ok: false, error, raw };
}

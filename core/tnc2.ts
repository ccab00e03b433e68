import { type Callsign, formatCallsign, parseCallsign } from './callsign';
import type { Frame, ParseResult } from './frame';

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
  const fail = (error: string) => ({ ok: false, error, raw }) as const;
  if (raw === '') return fail('empty line');
  if (isServerComment(raw)) return fail('APRS-IS server comment, not a frame');

  const sourceEnd = raw.indexOf('>');
  if (sourceEnd <= 0) return fail('missing source/destination separator ">"');
  const headerEnd = raw.indexOf(':', sourceEnd + 1);
  if (headerEnd < 0) return fail('missing payload separator ":"');

  const sourceText = raw.slice(0, sourceEnd);
  const source = parseCallsign(sourceText);
  if (!source) return fail(`unparseable source address "${sourceText}"`);

  const [destinationText = '', ...hops] = raw.slice(sourceEnd + 1, headerEnd).split(',');
  if (destinationText === '') return fail('missing destination address');
  const destination = parseCallsign(destinationText);
  if (!destination) return fail(`unparseable destination address "${destinationText}"`);

  const { path, routing } = readPath(hops);
  return { ok: true, value: { frame: { source, destination, path, payload: raw.slice(headerEnd + 1), raw }, routing } };
}

export function formatTnc2(frame: Omit<Frame, 'raw'>): string {
  let line = `${formatCallsign(frame.source)}>${formatCallsign(frame.destination)}`;
  for (const hop of frame.path) line += `,${formatCallsign(hop, true)}`;
  return `${line}:${frame.payload}`;
}

/** APRS-IS servers send remarks of their own between the packets. */
export function isServerComment(line: string): boolean {
  return line.startsWith('#');
}

function withoutLineEnd(line: string): string {
  if (!line.endsWith('\n')) return line;
  return line.slice(0, line.endsWith('\r\n') ? -2 : -1);
}

function readPath(hops: readonly string[]): { path: Callsign[]; routing: Tnc2Routing } {
  const path: Callsign[] = [];
  let routing = NO_ROUTING;
  let lastUsed = -1;
  for (let i = 0; i < hops.length; i++) {
    const text = hops[i]!;
    if (text === '') continue;
    if (Q_CONSTRUCT.test(text)) {
      const gate = hops[i + 1];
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
  for (let i = 0; i < lastUsed; i++) path[i] = { ...path[i]!, used: true };
  return { path, routing };
}

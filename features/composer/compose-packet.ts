import {
  type Callsign,
  decodeWireText,
  type Frame,
  formatCallsign,
  formatTnc2,
  isAx25Address,
  isInternetBlocker,
  MAX_DIGIPEATERS,
  type Packet,
  parseCallsign,
  parsePacket,
  parseRfCallsign,
  parseTnc2,
  sameBaseCallsign,
  utf8Encode,
  utf8Length,
} from '../../core';
import type { MessageParams } from '../../foundation/locale/language';
import { timeOfDay } from '../../foundation/time/timing';
import type { MessageKey } from '../../i18n/catalog';

/** A packet as the operator wrote it. */
export interface PacketDraft {
  /** Empty for the station's callsign. */
  readonly source: string;
  readonly path: readonly string[];
  readonly payload: string;
  /** Channel ids; empty for every channel. */
  readonly sendVia: readonly string[];
}

export interface ComposeContext {
  readonly stationCallsign: string;
  /** The destination call, by which receivers know the software. */
  readonly tocall: string;
  readonly now?: number;
}

export interface ComposeResult {
  /** What can be transmitted; null while anything blocks it. */
  readonly frame: Frame | null;
  /** The preview, also of a packet that can't be sent yet. */
  readonly line: string | null;
  readonly payloadBytes: number;
  readonly hops: number;
  /** How a receiver reads it. */
  readonly decoded: Packet | null;
  readonly issues: readonly ComposeIssue[];
}

export type ComposeIssue =
  | {
      readonly code:
        | 'no-station'
        | 'path-too-long'
        | 'payload-empty'
        | 'payload-control'
        | 'third-party'
        | 'mic-e'
        | 'placeholder'
        | 'message-once';
    }
  | { readonly code: 'source-invalid'; readonly source: string }
  | { readonly code: 'source-not-yours'; readonly source: string; readonly station: string }
  | { readonly code: 'path-invalid' | 'path-used' | 'path-internet'; readonly hop: string }
  | { readonly code: 'payload-long'; readonly bytes: number }
  | { readonly code: 'wide-path'; readonly hops: number }
  | { readonly code: 'decode'; readonly error: string };

export const MAX_PAYLOAD_BYTES = 256;
/** A path that asks for so many hops loads the whole region, so it is asked for once more. */
export const WIDE_PATH_HOPS = 3;

const ISSUE_KEYS = {
  'no-station': 'composer.issue.noStation',
  'source-invalid': 'composer.issue.sourceInvalid',
  'source-not-yours': 'composer.issue.sourceNotYours',
  'path-invalid': 'composer.issue.pathInvalid',
  'path-used': 'composer.issue.pathUsed',
  'path-internet': 'composer.issue.pathInternet',
  'path-too-long': 'composer.issue.pathTooLong',
  'payload-empty': 'composer.issue.payloadEmpty',
  'payload-control': 'composer.issue.payloadControl',
  'payload-long': 'composer.issue.payloadLong',
  'third-party': 'composer.issue.thirdParty',
  'mic-e': 'composer.issue.micE',
  placeholder: 'composer.issue.placeholder',
  'wide-path': 'composer.issue.widePath',
  'message-once': 'composer.issue.messageOnce',
  decode: 'composer.issue.decode',
} as const satisfies Record<ComposeIssue['code'], MessageKey>;

const HINTS: readonly ComposeIssue['code'][] = ['source-not-yours', 'wide-path', 'message-once', 'decode'];

export function isBlocking(issue: ComposeIssue): boolean {
  return !HINTS.includes(issue.code);
}

export function issueText(issue: ComposeIssue, t: (key: MessageKey, params?: MessageParams) => string): string {
  const { code, ...details } = issue;
  return t(ISSUE_KEYS[code], { ...details, max: MAX_PAYLOAD_BYTES });
}

/** Checks a packet against the station's callsign and the rules of the air, and builds what can be built of it. */
export function composePacket(
  draft: Pick<PacketDraft, 'source' | 'path' | 'payload'>,
  context: ComposeContext,
): ComposeResult {
  const sender = senderOf(draft.source, context.stationCallsign);
  const path = checkPath(draft.path);
  const payloadBytes = utf8Length(draft.payload);
  const hops = requestedHops(path.hops);
  const frame =
    sender.source && draft.payload !== '' ? buildFrame(sender.source, path.hops, draft.payload, context) : null;
  const decoded = frame && parsePacket(frame, context.now ?? timeOfDay());
  const issues = [
    ...sender.issues,
    ...path.issues,
    ...payloadIssues(draft.payload, payloadBytes),
    ...(hops >= WIDE_PATH_HOPS ? [{ code: 'wide-path', hops } as const] : []),
    ...receiverIssues(decoded),
  ];
  return {
    frame: issues.some(isBlocking) ? null : frame,
    line: frame?.raw ?? null,
    payloadBytes,
    hops,
    decoded,
    issues,
  };
}

interface Sender {
  readonly source: Callsign | null;
  readonly issues: readonly ComposeIssue[];
}

function senderOf(typed: string, stationCallsign: string): Sender {
  const station = parseRfCallsign(stationCallsign);
  if (station === null || !isAx25Address(station)) return { source: station, issues: [{ code: 'no-station' }] };
  const text = typed.trim().toUpperCase();
  if (text === '') return { source: station, issues: [] };
  const source = airCallsign(text);
  if (source === null || source.used) return { source: station, issues: [{ code: 'source-invalid', source: text }] };
  if (sameBaseCallsign(source, station)) return { source, issues: [] };
  return { source, issues: [{ code: 'source-not-yours', source: formatCallsign(source), station: station.call }] };
}

function airCallsign(text: string): Callsign | null {
  const callsign = parseRfCallsign(text);
  return callsign !== null && isAx25Address(callsign) ? callsign : null;
}

const INTERNET_HOP = /^(?:TCPIP\*?|TCPXX\*?|Q[A-Z]{2})$/;

/** The hops that a radio can send, and what is wrong with the others. */
export function checkPath(typed: readonly string[]): {
  readonly hops: readonly Callsign[];
  readonly issues: readonly ComposeIssue[];
} {
  const hops: Callsign[] = [];
  const issues: ComposeIssue[] = [];
  for (const hop of typed.map((text) => text.trim().toUpperCase()).filter(Boolean)) {
    const callsign = airCallsign(hop);
    if (INTERNET_HOP.test(hop)) issues.push({ code: 'path-internet', hop });
    else if (callsign === null) issues.push({ code: 'path-invalid', hop });
    else if (callsign.used) issues.push({ code: 'path-used', hop });
    else hops.push(callsign);
  }
  if (hops.length > MAX_DIGIPEATERS) issues.push({ code: 'path-too-long' });
  return { hops, issues };
}

/** How many digipeaters a path asks to repeat the packet. */
export function requestedHops(path: readonly Callsign[]): number {
  return path.reduce((sum, { call, ssid }) => {
    if (/^(?:WIDE|TRACE)[1-7]$/.test(call)) return sum + ssid;
    return isInternetBlocker(call) ? sum : sum + 1;
  }, 0);
}

function payloadIssues(payload: string, bytes: number): readonly ComposeIssue[] {
  if (payload === '') return [{ code: 'payload-empty' }];
  const issues: ComposeIssue[] = [];
  if (/[\u0000-\u001f\u007f]/.test(payload)) issues.push({ code: 'payload-control' });
  if (bytes > MAX_PAYLOAD_BYTES) issues.push({ code: 'payload-long', bytes });
  if (payload.startsWith('}')) issues.push({ code: 'third-party' });
  if (/^[`']/.test(payload)) issues.push({ code: 'mic-e' });
  if (payload.includes('DDMM.mm')) issues.push({ code: 'placeholder' });
  return issues;
}

function receiverIssues(decoded: Packet | null): readonly ComposeIssue[] {
  if (decoded === null) return [];
  const isMessage = decoded.type === 'message' && decoded.message?.kind === 'message';
  return [
    ...(isMessage ? [{ code: 'message-once' } as const] : []),
    ...decoded.errors.map((error) => ({ code: 'decode', error }) as const),
  ];
}

function buildFrame(source: Callsign, path: readonly Callsign[], payload: string, { tocall }: ComposeContext): Frame {
  const destination = parseRfCallsign(tocall) ?? { call: tocall, ssid: 0 };
  const frame = { source, destination, path, payload: utf8Encode(payload), raw: '' };
  return { ...frame, raw: formatTnc2(frame) };
}

export function parsePathText(text: string): readonly string[] {
  return text
    .toUpperCase()
    .split(/[\s,]+/)
    .filter(Boolean);
}

// Logged packets

/** Only what the station's own callsign sent can be opened in the composer. */
export function isOwnPacketSource(source: string, stationCallsign: string): boolean {
  const [sender, station] = [parseCallsign(source), parseRfCallsign(stationCallsign)];
  return sender !== null && station !== null && sameBaseCallsign(sender, station);
}

/** The editable fields of a logged line, or null where another station sent it. */
export function fieldsFromLine(
  line: string,
  stationCallsign: string,
  fallbackPath: readonly string[],
): Pick<PacketDraft, 'source' | 'path' | 'payload'> | null {
  const parsed = parseTnc2(line.replace(/[\r\n]+$/, ''));
  const station = parseRfCallsign(stationCallsign);
  if (!parsed.ok || station === null) return null;
  const { frame, routing } = parsed.value;
  if (!sameBaseCallsign(frame.source, station)) return null;
  const isAsSent = (hop: Callsign) => !hop.used && isAx25Address(hop) && !INTERNET_HOP.test(hop.call);
  const keepsPath = routing.qConstruct === undefined && frame.path.every(isAsSent);
  return {
    source: isAx25Address(frame.source) ? formatCallsign(frame.source) : '',
    path: keepsPath ? frame.path.map((hop) => formatCallsign(hop)) : [...fallbackPath],
    payload: decodeWireText(frame.payload),
  };
}

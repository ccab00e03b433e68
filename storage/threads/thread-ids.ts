import { type Callsign, formatCallsign, type PacketMessage, parseCallsign } from '../../core';
import { fnv1a32 } from '../../foundation/fnv-hash';

/** A conversation's id begins with its kind and a colon; the other side's name follows. */
export const THREAD_KINDS = ['direct', 'service', 'bulletin', 'sms', 'net', 'app', 'email', 'group', 'packet'] as const;
export type ThreadKind = (typeof THREAD_KINDS)[number];

export const APP_THREAD_PREFIX = 'app:';
export const GROUP_THREAD_PREFIX = 'group:';
const SMS_THREAD_PREFIX = 'sms:';
const NET_THREAD_PREFIX = 'net:';
const EMAIL_THREAD_PREFIX = 'email:';
const PACKET_THREAD_PREFIX = 'packet:';

export function parseThreadId(threadId: string): { readonly kind: ThreadKind; readonly peer: string } | null {
  const colon = threadId.indexOf(':');
  if (colon < 0) return null;
  const kind = THREAD_KINDS.find((known) => known === threadId.slice(0, colon));
  const rest = threadId.slice(colon + 1);
  return kind ? { kind, peer: kind === 'direct' ? beforeFirst(rest, '@') : rest } : null;
}

/** `own` is the identity that a conversation is held under, when it is kept apart from the station's own ones. */
export function directThreadId(peer: Callsign, own: Callsign | null): string {
  return `direct:${formatCallsign(peer)}${own ? `@${formatCallsign(own)}` : ''}`;
}

export function threadOwn(threadId: string): string | null {
  const at = threadId.startsWith('direct:') ? threadId.indexOf('@') : -1;
  return at < 0 ? null : threadId.slice(at + 1) || null;
}

export function netThreadId(name: string): string {
  return NET_THREAD_PREFIX + name.toUpperCase();
}

export function netThreadGroup(threadId: string): string | null {
  return afterPrefix(threadId, NET_THREAD_PREFIX);
}

export function groupThreadId(name: string): string {
  return GROUP_THREAD_PREFIX + name.toUpperCase();
}

export function groupThreadName(threadId: string): string | null {
  return afterPrefix(threadId, GROUP_THREAD_PREFIX);
}

export function appThreadId(name: string): string {
  return APP_THREAD_PREFIX + name;
}

export function appMailThread(threadId: string): 'support' | 'news' | null {
  const name = afterPrefix(threadId, APP_THREAD_PREFIX);
  return name === 'support' || name === 'news' ? name : null;
}

/** Addresses of the radio mail network are callsigns, in capitals; all others are internet addresses. */
export function emailThreadId(address: string): string {
  return EMAIL_THREAD_PREFIX + emailAddressKey(address);
}

export function emailAddressKey(address: string): string {
  const trimmed = address.trim();
  return trimmed.includes('@') ? trimmed.toLowerCase() : trimmed.toUpperCase();
}

export function emailThreadAddress(threadId: string): string | null {
  return afterPrefix(threadId, EMAIL_THREAD_PREFIX);
}

export function packetThreadId(station: string): string {
  return PACKET_THREAD_PREFIX + station.trim().toUpperCase();
}

export function packetThreadStation(threadId: string): string | null {
  return afterPrefix(threadId, PACKET_THREAD_PREFIX);
}

export function smsThreadId(who: string): string {
  return SMS_THREAD_PREFIX + who;
}

export function smsThreadWho(threadId: string): string | null {
  return afterPrefix(threadId, SMS_THREAD_PREFIX);
}

export function smsThreadIdFor(addressee: string, text: string): string | null {
  const sms = smsRouting(addressee, text);
  return sms && smsThreadId(sms.who);
}

/** The station on the other side, in conversations that have one. */
export function threadPeerCallsign(thread: { readonly kind: ThreadKind; readonly peer: string }): Callsign | null {
  return thread.kind === 'direct' || thread.kind === 'service' || thread.kind === 'packet'
    ? parseCallsign(thread.peer)
    : null;
}

// ---- Services: robots on the air, whose answers are filed by service and not by callsign.

export const KNOWN_SERVICE_CALLSIGNS: ReadonlySet<string> = new Set([
  'ANSRVR',
  'CQSRVR',
  'WHO-IS',
  'WXBOT',
  'SMS',
  'EMAIL-2',
  'EMAIL',
  'WLNK-1',
  'APSPOT',
  'OTA',
  'SOTA',
  'APRSTT',
]);

export const KNOWN_SERVICE_ALIASES: ReadonlyMap<string, string> = new Map([['WLNK', 'WLNK-1']]);

let registeredNames: ReadonlySet<string> = new Set();
let registeredAliases: ReadonlyMap<string, string> = new Map();

/** Replaces the names that the service directory added. */
export function registerServiceCallsigns(names: Iterable<string>): void {
  registeredNames = new Set([...names].map(nameKey).filter((name) => name !== ''));
}

/** Replaces the directory's other names of services; each pair is the alias and the service that it stands for. */
export function registerServiceAliases(pairs: Iterable<readonly [string, string]>): void {
  registeredAliases = new Map(
    [...pairs]
      .map(([alias, service]) => [nameKey(alias), nameKey(service)] as const)
      .filter(([alias, service]) => alias !== '' && service !== '' && alias !== service),
  );
}

export function isServiceName(text: string): boolean {
  const name = nameKey(text);
  if (name === '') return false;
  const base = beforeFirst(name, '-');
  return (
    [KNOWN_SERVICE_CALLSIGNS, registeredNames].some((names) => names.has(name) || names.has(base)) ||
    KNOWN_SERVICE_ALIASES.has(name) ||
    registeredAliases.has(name)
  );
}

export function isServiceCallsign(callsign: Callsign): boolean {
  return isServiceName(formatCallsign(callsign));
}

export function serviceThreadName(text: string): string {
  const name = nameKey(text);
  return registeredAliases.get(name) ?? KNOWN_SERVICE_ALIASES.get(name) ?? name;
}

// ---- Texts that name the one they are for.

const NET_SERVERS: ReadonlySet<string> = new Set(['ANSRVR', 'CQSRVR']);

/** The person behind a text to or from the SMS gateway. */
export function smsRouting(callsign: string, text: string): { readonly who: string; readonly body: string } | null {
  return callsign.trim().toUpperCase() === 'SMS' ? parseSmsBody(text) : null;
}

/** The net that a text is for. Posts go out through a net's server and come in from their writer's own callsign. */
export function netRouting(callsign: Callsign, text: string, outbound: boolean): NetPost | null {
  if (outbound) return NET_SERVERS.has(callsign.call.toUpperCase()) ? parseNetSend(text) : null;
  return isServiceCallsign(callsign) ? null : parseNetRelay(text);
}

/** "@15551234 text": the SMS gateway's form, both ways. */
export function parseSmsBody(text: string): { readonly who: string; readonly body: string } | null {
  const parts = /^@([A-Za-z0-9+]{2,15})\s+(.+)$/s.exec(text.trim());
  return parts && { who: parts[1]!.toLowerCase(), body: parts[2]!.trim() };
}

/** "N:NET text": a post to a net as its members receive it. */
export function parseNetRelay(text: string): NetPost | null {
  return netPost(/^N:([A-Z0-9]{2,20})\s+(.+)$/s.exec(text.trim()));
}

/** "CQ NET text": a post to a net as it is sent to the net's server. */
export function parseNetSend(text: string): NetPost | null {
  return netPost(/^CQ\s+([A-Z0-9]{2,20})\s+(.+)$/is.exec(text.trim()));
}

export interface NetPost {
  readonly group: string;
  readonly body: string;
}

function netPost(parts: RegExpExecArray | null): NetPost | null {
  return parts && { group: parts[1]!.toUpperCase(), body: parts[2]!.trim() };
}

/** What goes on the air for a stored message: SMS and net messages are stored without their address. */
export function wireTextFor(message: {
  readonly direction: 'in' | 'out';
  readonly threadId: string;
  readonly text: string;
}): string {
  if (message.direction === 'in') return message.text;
  const who = smsThreadWho(message.threadId);
  if (who) return `@${who} ${message.text}`;
  const net = netThreadGroup(message.threadId);
  return net ? `CQ ${net} ${message.text}` : message.text;
}

// ---- Message ids. They carry the install id, so that those of the user's devices never meet.

export function makeMessageId(
  installId: string,
  receivedAt: number,
  source: Callsign,
  message: Pick<PacketMessage, 'messageId' | 'text'>,
  packetId: number | null,
): string {
  if (packetId !== null) return `in:${installId}:p${packetId}`;
  return `in:${installId}:${receivedAt}:${formatCallsign(source)}:${message.messageId ?? textHash(message.text)}`;
}

export function appMailServerId(messageId: string): number | null {
  if (!messageId.startsWith('ain:')) return null;
  const id = Number.parseInt(messageId.slice(messageId.lastIndexOf(':') + 1), 10);
  return Number.isFinite(id) ? id : null;
}

/** In place of a message number, for a message that has none. */
export function textHash(text: string): string {
  return `t${fnv1a32(text).toString(36)}`;
}

export function utf8ByteLength(text: string): number {
  let bytes = 0;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    if (unit < 0x80) bytes += 1;
    else if (unit < 0x800) bytes += 2;
    else if (unit >= 0xd800 && unit <= 0xdbff) {
      bytes += 4;
      i++;
    } else bytes += 3;
  }
  return bytes;
}

function nameKey(text: string): string {
  return text.trim().toUpperCase();
}

function beforeFirst(text: string, separator: string): string {
  const at = text.indexOf(separator);
  return at < 0 ? text : text.slice(0, at);
}

function afterPrefix(text: string, prefix: string): string | null {
  return text.startsWith(prefix) && text.length > prefix.length ? text.slice(prefix.length) : null;
}

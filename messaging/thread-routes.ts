import {
  type OwnThreadReply,
  ownThreadReply,
  type SendAsChoices,
  type StationIdentities,
  sendAsChoices,
} from '../config/identities';
import { formatCallsign, parseCallsign } from '../core';
import {
  appMailThread,
  appThreadId,
  isServiceCallsign,
  type Message,
  netThreadGroup,
  parseThreadId,
  serviceThreadName,
  smsThreadWho,
  type Thread,
  threadOwn,
} from '../storage';

// Which screen shows a conversation, and to whom and as whom a reply in it goes.

/** A conversation as the router takes it. */
interface RoomRoute {
  readonly pathname: '/net/[group]';
  readonly params: { readonly group: string; readonly highlight: string };
}

export interface ThreadRoute {
  readonly pathname: '/thread/[id]';
  readonly params: {
    readonly id: string;
    /** The callsign to write to, when it isn't the one that the conversation is named after. */
    readonly to?: string;
    /** The message to show. */
    readonly highlight?: string;
  };
}

export interface ThreadTarget {
  readonly id: string;
  readonly to: string | null;
}

type ThreadRecord = Pick<Thread, 'kind' | 'peer'>;

/** Services that have screens of their own. */
const SERVICE_SCREENS: ReadonlyMap<string, string> = new Map([
  ['OTA', '/ota'],
  ['WHO-IS', '/whois'],
  ['QRX', '/qrx'],
  ['WLNK-1', '/winlink'],
]);

/** The callsign that all of a station's SSIDs share. A service is one by its whole name. */
export function baseCallsign(text: string): string {
  const callsign = parseCallsign(text);
  if (!callsign) return text.toUpperCase();
  return isServiceCallsign(callsign) ? formatCallsign(callsign) : callsign.call;
}

// ---- Screens.

export function conversationRoute(callsign: string, groupSsids: boolean): ThreadRoute {
  const to = callsign.trim().toUpperCase();
  const service = serviceTarget(to);
  if (service) return threadRoute(service.id, service.to);
  const peer = groupSsids ? baseCallsign(to) : to;
  return threadRoute(`direct:${peer}`, peer === to ? null : to);
}

/** Where a direct conversation with a service belongs; null for any other. */
export function serviceRoute(threadId: string): ThreadTarget | null {
  return threadId.startsWith('direct:') ? serviceTarget(threadId.slice('direct:'.length).trim().toUpperCase()) : null;
}

/** Where a direct conversation belongs when those with one station's SSIDs are joined; null when it is there. */
export function groupedRoute(threadId: string, groupSsids: boolean): ThreadTarget | null {
  const thread = groupSsids ? parseThreadId(threadId) : null;
  if (thread?.kind !== 'direct') return null;
  const base = baseCallsign(thread.peer);
  if (base === thread.peer) return null;
  return { id: `direct:${base}${threadId.slice('direct:'.length + thread.peer.length)}`, to: thread.peer };
}

/** Where a notification leads that names no screen itself. */
export function routeForThread(threadId: string): string {
  const thread = parseThreadId(threadId);
  const screen = thread?.kind === 'service' && SERVICE_SCREENS.get(thread.peer.toUpperCase());
  return screen || threadRowRoute(threadId);
}

/** Where the list of conversations leads: services open as conversations there. */
export function threadRowRoute(threadId: string): string {
  return netRoomRoute(threadId) ?? threadPath(threadId);
}

export function netRoomRoute(threadId: string): string | null {
  const group = netThreadGroup(threadId);
  return group && `/net/${encodeURIComponent(group)}`;
}

/** A conversation, or the room of a net, opened at one of its messages. */
export function messageInThreadHref({ id, threadId }: Pick<Message, 'id' | 'threadId'>): ThreadRoute | RoomRoute {
  const group = netThreadGroup(threadId);
  if (group) return { pathname: '/net/[group]', params: { group, highlight: id } };
  return { pathname: '/thread/[id]', params: { id: threadId, highlight: id } };
}

type AppThread = 'support' | 'news';

type DeveloperThreadRoute =
  | { readonly kind: 'thread'; readonly thread: AppThread }
  | { readonly kind: 'redirect'; readonly href: string; readonly thread: AppThread | null };

/** The makers' conversations. Links from outside name them in any letter case. */
export function developerThreadRoute(threadId: string): DeveloperThreadRoute | null {
  const exact = appMailThread(threadId);
  if (exact) return { kind: 'thread', thread: exact };
  if (threadId.slice(0, 4).toLowerCase() !== 'app:') return null;
  const thread = appMailThread(appThreadId(threadId.slice(4).trim().toLowerCase()));
  return { kind: 'redirect', href: thread ? threadPath(appThreadId(thread)) : '/', thread };
}

export function isDeveloperMail(message: Pick<Message, 'threadId'>): boolean {
  return developerThreadRoute(message.threadId) !== null;
}

// ---- Labels between messages.

export interface RunLabel {
  readonly peer: boolean;
  readonly own: boolean;
}

type MessageEnds = Pick<Message, 'peer' | 'own'>;

/** What has to be named above a message, where a conversation joins several callsigns; null when nothing has changed. */
export function runLabel(
  message: MessageEnds,
  previous: MessageEnds | null,
  thread: {
    readonly direct: boolean;
    readonly peer: string;
    readonly mixedPeer: boolean;
    readonly mixedOwn: boolean;
  },
): RunLabel | null {
  const peer = thread.direct && (thread.mixedPeer || message.peer !== thread.peer);
  const own = thread.mixedOwn;
  const isDue = (peer && previous?.peer !== message.peer) || (own && previous?.own !== message.own);
  return isDue ? { peer, own } : null;
}

// ---- Replies.

/** The callsigns of one station that a reply can go to. */
export interface ReplyTargets {
  readonly choices: readonly string[];
  readonly preferred: string;
}

/** Messages stand oldest first, heard callsigns newest first. Preferred is the callsign that wrote last. */
export function replyTargets(
  peer: string,
  messages: readonly Pick<Message, 'peer' | 'direction'>[],
  heard: readonly string[],
  asked: string | null,
): ReplyTargets {
  const base = baseCallsign(peer);
  const written = messages.map((message) => message.peer).reverse();
  const offered = [...written, ...(asked === null ? [] : [asked]), ...heard, base];
  const isOurs = (callsign: string) => baseCallsign(callsign) === base;
  const lastFrom = (direction: Message['direction']) => messages.findLast((one) => one.direction === direction)?.peer;
  const preferred = lastFrom('in') ?? lastFrom('out') ?? asked ?? base;
  return {
    choices: [...new Set(offered.filter(isOurs).map((callsign) => callsign.toUpperCase()))],
    preferred: isOurs(preferred) ? preferred.toUpperCase() : base,
  };
}

export function replyTarget(peer: string, targets: ReplyTargets | null, picked: string | null): string {
  if (!targets) return peer;
  return picked !== null && targets.choices.includes(picked) ? picked : targets.preferred;
}

/** As whom a reply goes out. */
export interface SendAs {
  /** Null for the station's callsign. */
  readonly sendingAs: string | null;
  /** What to ask for when sending; null to send as the station. */
  readonly extra: string | null;
}

export function replySendAs(reply: {
  /** The identity that the conversation names. */
  readonly own: string | null;
  /** How replies go out in a conversation that is kept apart for an identity. */
  readonly ownReply: OwnThreadReply | null;
  readonly replyAs: SendAsChoices | null;
  readonly picked: string | null;
}): SendAs {
  const { own, ownReply, replyAs, picked } = reply;
  if (ownReply) return { sendingAs: ownReply.callsign, extra: ownReply.as };
  const sendingAs = own ?? pickedIdentity(replyAs, picked);
  return { sendingAs, extra: sendingAs === replyAs?.choices[0] ? null : sendingAs };
}

/** Who gets the text messages of this conversation, through the SMS service. */
export function textRecipient(threadId: string, thread: ThreadRecord | null): string | null {
  return thread?.kind === 'sms' ? thread.peer : smsThreadWho(threadId);
}

export function repliesFromNotification(threadId: string, thread: ThreadRecord | null): boolean {
  return isDirect(threadId) || textRecipient(threadId, thread) !== null;
}

/** The station whose SSIDs a reply in this conversation may go to; null where there is none. */
export function replyStation(threadId: string, thread: ThreadRecord | null): string | null {
  const peer = isDirect(threadId) ? peerOf(threadId, thread) : '';
  return peer === '' ? null : baseCallsign(peer);
}

export type NotificationReply =
  | {
      readonly kind: 'send';
      readonly to: string;
      readonly text: string;
      /** The identity to ask for; null to send as the station. */
      readonly as: string | null;
      readonly recipient: string;
    }
  | { readonly kind: 'none'; readonly why: 'empty' | 'not-a-conversation' };

/** Where a reply goes that was typed into a notification: the same way as from the conversation's own screen. */
export function notificationReply(reply: {
  readonly threadId: string;
  readonly thread: ThreadRecord | null;
  readonly config: StationIdentities;
  readonly groupStationSsids: boolean;
  /** Oldest first. */
  readonly messages: readonly Message[];
  readonly heard: readonly string[];
  readonly text: string;
}): NotificationReply {
  const { threadId, thread, config, groupStationSsids, messages, heard } = reply;
  const text = reply.text.trim();
  if (text === '') return { kind: 'none', why: 'empty' };
  const who = textRecipient(threadId, thread);
  if (who !== null) return { kind: 'send', to: 'SMS', text: `@${who} ${text}`, as: null, recipient: who };
  const peer = isDirect(threadId) ? peerOf(threadId, thread) : '';
  if (peer === '') return { kind: 'none', why: 'not-a-conversation' };

  const to = groupStationSsids ? replyTargets(peer, messages, heard, null).preferred : peer;
  const own = threadOwn(threadId);
  const ownReply = own === null ? null : ownThreadReply(config, own);
  const { extra } = replySendAs({ own: null, ownReply, replyAs: sendAsChoices(config, messages), picked: null });
  return { kind: 'send', to, text, as: extra, recipient: to };
}

function serviceTarget(name: string): ThreadTarget | null {
  const callsign = name.includes('@') ? null : parseCallsign(name);
  if (!callsign || !isServiceCallsign(callsign)) return null;
  const formatted = formatCallsign(callsign);
  const service = serviceThreadName(formatted);
  return { id: `service:${service}`, to: formatted === service ? null : formatted };
}

function threadRoute(id: string, to: string | null): ThreadRoute {
  return { pathname: '/thread/[id]', params: { id, ...(to !== null && { to }) } };
}

function threadPath(threadId: string): string {
  return `/thread/${encodeURIComponent(threadId)}`;
}

function pickedIdentity(replyAs: SendAsChoices | null, picked: string | null): string | null {
  if (!replyAs || replyAs.choices.length < 2) return null;
  return picked !== null && replyAs.choices.includes(picked) ? picked : replyAs.preferred;
}

function isDirect(threadId: string): boolean {
  return threadId.startsWith('direct:');
}

function peerOf(threadId: string, thread: ThreadRecord | null): string {
  return thread?.peer ?? parseThreadId(threadId)?.peer ?? '';
}

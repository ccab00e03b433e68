/*
 * Decides what may cross between the radios and APRS-IS, and answers with the first reason against
 * it, so the order of the checks determines which refusal is reported. Towards the internet a
 * frame is cut to its first line, unwrapped if it carries another packet, and handed back in the
 * form in which it is to be sent. Towards the radio the path is judged first, then the packet goes
 * by either the message rules, which ask the heard list, or the position rules, which ask the
 * roster. Nothing is sent or remembered here.
 */
import {
  type Callsign,
  callsignEquals,
  type Frame,
  formatCallsign,
  parseCallsign,
  pathBlocksInternet,
  type Tnc2Routing,
} from '../../core';
import type { HeardList } from './heard-list';
import { type RosterEntry, rosterMatches } from './roster';
import { isThirdParty, pathCameFromInternet, thirdPartyHeaderPath, unwrapThirdParty } from './third-party';

// From the radio to the internet

type ToInternetRefusal =
  | 'our-own-transmission'
  | 'empty-payload'
  | 'path-forbids'
  | 'generic-query'
  | 'third-party-from-internet'
  | 'third-party-unreadable';

/**
 * The packet can differ from the frame that was heard: cut to one line, or taken out of its
 * wrapping. Send this one, not the original.
 */
type ForInternet =
  { readonly ok: true; readonly packet: Frame } | { readonly ok: false; readonly refusal: ToInternetRefusal };

/** What goes to APRS-IS of a frame that a radio heard. */
export function packetForInternet(frame: Frame, options: { readonly sentByUs: boolean }): ForInternet {
  return options.sentByUs ? { ok: false, refusal: 'our-own-transmission' } : checkForInternet(frame);
}

export function policyAllowsToInternet(
  frame: Frame,
  options: { readonly sentByUs: boolean },
): ToInternetRefusal | null {
  const checked = packetForInternet(frame, options);
  return checked.ok ? null : checked.refusal;
}

/**
 * Bounds the recursion. Three wrappings are taken off; a packet that is still wrapped after that
 * counts as unreadable.
 */
const MOST_LAYERS = 3;

/** A packet inside another one is passed on by itself, unless it came from the internet before. */
export function checkForInternet(frame: Frame, depth = 0): ForInternet {
  const refused = (refusal: ToInternetRefusal): ForInternet => ({ ok: false, refusal });
  // A line break would end the packet early on APRS-IS, which works by lines, so only the text
  // before it counts: "Hi\r\nthere" becomes "Hi", and "\r\n" becomes empty and is refused.
  const payload = firstLine(frame.payload);
  const path = frame.path.map((hop) => formatCallsign(hop));
  const packet = payload === frame.payload ? frame : { ...frame, payload };
  if (payload === '') return refused('empty-payload');
  if (pathBlocksInternet(path) || pathCameFromInternet(path)) return refused('path-forbids');
  if (!isThirdParty(packet)) return payload.startsWith('?') ? refused('generic-query') : { ok: true, packet };

  // The outer path tells only how the carrier travelled. Where the packet inside has been stands
  // in its own header, so that is looked at before unwrapping.
  if (pathCameFromInternet(thirdPartyHeaderPath(packet))) return refused('third-party-from-internet');
  const inner = depth < MOST_LAYERS ? unwrapThirdParty(packet) : null;
  if (inner === null) return refused('third-party-unreadable');
  // A q construct is added by APRS-IS, so a header that has one has been there already.
  if (inner.routing.qConstruct !== undefined) return refused('third-party-from-internet');
  // The inner packet must pass the same checks, since its own path may forbid the internet or it
  // may wrap yet another.
  return checkForInternet(inner.frame, depth + 1);
}

function firstLine(payload: string): string {
  return payload.split(/[\r\n]/, 1)[0] ?? '';
}

/** Tells the network whether this gate can bring an answer back to the station. */
export function qConstructFor(gate: {
  readonly canTransmitToRf: boolean;
  readonly heardDirectly: boolean;
}): 'qAR' | 'qAO' {
  // Both are needed: a gate that can transmit but did not hear the station directly still gives
  // qAO.
  return gate.canTransmitToRf && gate.heardDirectly ? 'qAR' : 'qAO';
}

export function formatForInternet(packet: Frame, gate: Callsign, qConstruct: string): string {
  // Here the used marks are kept, so WIDE1-1* goes out with its star.
  const path = packet.path.map((hop) => formatCallsign(hop, true));
  const route = [formatCallsign(packet.destination), ...path, qConstruct, formatCallsign(gate)].join(',');
  return `${formatCallsign(packet.source)}>${route}:${firstLine(packet.payload)}`;
}

// From the internet to the radio

type ToRfRefusal =
  | 'path-forbids'
  | 'loop'
  | 'bulletin'
  | 'not-gateable'
  | 'not-on-roster'
  | 'positions-disabled'
  | 'messages-disabled'
  | 'addressee-not-heard'
  | 'addressee-on-internet'
  | 'sender-heard-on-rf';

export interface MessageFacts {
  /** To one station: a message, an answer to one, or a question. */
  readonly isDirected: boolean;
  readonly isBulletin: boolean;
  readonly addressee: string;
}

interface ToRfContext {
  readonly gateCallsign: Callsign;
  /** Which APRS-IS tells beside the path. */
  readonly routing: Tnc2Routing;
  readonly heard: HeardList;
  readonly now: number;
  readonly settings: {
    readonly messages: boolean;
    readonly positions: boolean;
    readonly roster: readonly RosterEntry[];
  };
}

/** Air time is scarce: only messages for stations nearby, and positions that the operator asked for, are transmitted. */
export function policyAllowsToRf(
  frame: Frame,
  message: MessageFacts | null,
  hasPosition: boolean,
  context: ToRfContext,
): ToRfRefusal | null {
  const { gateCallsign, routing } = context;
  const { qConstruct = '', igate = '' } = routing;
  // The q construct and the gate that follows it are judged like hops, in capitals, so that one
  // search finds a name in any of these places.
  const way = [...frame.path.map((hop) => formatCallsign(hop)), qConstruct, igate].map((name) => name.toUpperCase());
  // The last two mark a sender whose login was not verified.
  if (pathBlocksInternet(way) || frame.payload === '' || way.includes('QAX') || way.includes('TCPXX')) {
    return 'path-forbids';
  }
  // Our own callsign on the way means that this gate has handled the packet before.
  if (way.includes(formatCallsign(gateCallsign))) return 'loop';
  if (message?.isBulletin) return 'bulletin';
  // Whatever is not directed to one station is judged as a position. The roster binds positions
  // only: a message from a sender who is not on it can still pass.
  return message?.isDirected
    ? messageRefusal(frame, message.addressee, context)
    : positionRefusal(frame, hasPosition, context);
}

function positionRefusal(frame: Frame, hasPosition: boolean, { settings }: ToRfContext): ToRfRefusal | null {
  if (!hasPosition) return 'not-gateable';
  if (!settings.positions) return 'positions-disabled';
  return rosterMatches(settings.roster, frame.source) ? null : 'not-on-roster';
}

/**
 * A message goes on the air only if its addressee was heard directly, is not on the internet as
 * well, and its sender was not heard by radio, where the addressee may have got it already.
 */
function messageRefusal(frame: Frame, text: string, context: ToRfContext): ToRfRefusal | null {
  const { gateCallsign, heard, now, settings } = context;
  if (!settings.messages) return 'messages-disabled';
  const addressee = parseCallsign(text);
  // Text that is no callsign can't have been heard, so it shares that refusal.
  if (addressee === null) return 'addressee-not-heard';
  if (callsignEquals(addressee, gateCallsign)) return 'loop';
  if (!heard.heardDirectly(addressee, now)) return 'addressee-not-heard';
  if (heard.heardOnInternet(addressee, now)) return 'addressee-on-internet';
  return heard.heardOnRf(frame.source, now) ? 'sender-heard-on-rf' : null;
}

/**
 * True for N0CALL-5 and N0CALL-9, false for two equal callsigns.
 */
export function isOwnOtherSsid(a: Callsign, b: Callsign): boolean {
  return a.call === b.call && a.ssid !== b.ssid;
}

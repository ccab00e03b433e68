import { type Callsign, formatCallsign, type RawLinkFrame } from '../../core';
import type { Timing } from '../../foundation/time/timing';
import type { Ax25Link } from '../../links/connected-mode/connected-link';
import {
  Ax25LinkManager,
  type CallEnd,
  type CallEvent,
  type IncomingCall,
} from '../../links/connected-mode/connected-link-manager';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { KissTransport } from '../../links/kiss-transport';
import type { Unsubscribe } from '../../links/listener-set';
import type { FrameMeta, Transport } from '../../links/transport';
import type { TransportHub } from '../../links/transport-hub';
import type { DeliveryState } from '../../storage';
import { packetCallsign, packetPath } from './callsign-texts';
import type {
  PacketCall,
  PacketConnectOptions,
  PacketConnectResult,
  PacketSession,
  PacketTranscript,
} from './packet-session';
import { PacketSessionEntry, stationName } from './packet-session-entry';
import { transcriptOf, worthKeeping } from './transcripts';

export interface PacketChatLine {
  readonly id: string;
  readonly remote: Callsign;
  readonly local: Callsign;
  readonly text: string;
  readonly at: number;
}

export type PacketCallEvent =
  | { readonly kind: 'ringing'; readonly call: PacketCall }
  | { readonly kind: 'ended'; readonly call: PacketCall; readonly why: CallEnd };

export interface PacketTerminalDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  readonly onChange: () => void;
  readonly note: (text: string) => void;
  readonly channelName: (id: string) => string;
  readonly newId: () => string;
  readonly keep: (transcript: PacketTranscript) => void;
  /** Whether a program on the KISS server answers calls to this callsign. */
  readonly heldByProgram: (callsign: string) => boolean;
  readonly onCall: (event: PacketCallEvent) => void;
  readonly chat: {
    readonly received: (line: PacketChatLine) => void;
    readonly sent: (line: PacketChatLine) => void;
    readonly resolved: (id: string, state: Extract<DeliveryState, 'acked' | 'failed'>, at: number) => void;
  };
}

interface RingingCall {
  readonly call: PacketCall;
  /** As the channel's links know it. */
  readonly raw: IncomingCall;
}

const NOT_LISTENING = 'off';
/** Each call covers the screen, and anybody can call under any number of names. Who finds no room calls again. */
const MOST_RINGING = 5;

export type PacketTerminal = Pick<PacketTerminalRuntime, keyof PacketTerminalRuntime>;

/**
 * The station's connected-mode sessions: those it dials, and the calls that ring until the operator has decided. Each
 * radio has links of its own, and one station is spoken to over one radio at a time.
 */
export class PacketTerminalRuntime {
  private readonly deps: PacketTerminalDeps;
  private listening: Callsign | null = null;
  /** What `configure` was last asked for. */
  private asked = NOT_LISTENING;
  private readonly managers = new Map<string, Ax25LinkManager>();
  private readonly sessions = new Map<number, PacketSessionEntry>();
  private readonly ringing = new Map<number, RingingCall>();
  private readonly unlisten = new Map<string, Unsubscribe>();
  private readonly kept = new WeakSet<PacketSessionEntry>();
  /** Callsigns whose calls are a program's business, as the log has told once. */
  private readonly leftToProgram = new Set<string>();
  /** The pairs of stations whose sessions are another device's. */
  private readonly heldElsewhere = new Set<string>();
  private nextId = 1;
  private nextCallId = 1;
  private isStopped = false;

  constructor(deps: PacketTerminalDeps) {
    this.deps = deps;
  }

  get state(): readonly PacketSession[] {
    return [...this.sessions.values()].map((session) => session.view());
  }

  get calls(): readonly PacketCall[] {
    return [...this.ringing.values()].map(({ call }) => call);
  }

  radios(): readonly Transport[] {
    return this.deps.hub.list().filter(isPacketRadio);
  }

  configure({ takeCalls, callsign }: { readonly takeCalls: boolean; readonly callsign: string }): void {
    const given = callsign.trim();
    const asked = takeCalls ? `on ${given.toUpperCase()}` : NOT_LISTENING;
    if (asked === this.asked) return;
    this.asked = asked;
    this.stopListening();
    this.listening = takeCalls ? ownCallsign(given) : null;
    for (const [channelId, manager] of this.managers) this.listenOn(channelId, manager);
    if (this.listening) this.deps.note(`taking calls for ${stationName(this.listening)}`);
    else if (takeCalls) this.deps.note(`not taking calls: ${given || 'no callsign'} cannot be used on the air`);
    else this.deps.note('no longer taking calls');
    this.deps.onChange();
  }

  /** Takes its leave where a session can't go on: under a callsign that was the station's, and on a radio that goes. */
  leave({ callsign, channelIds }: { readonly callsign: string; readonly channelIds: readonly string[] }): void {
    const own = ownCallsign(callsign);
    for (const { opened } of [...this.sessions.values()]) {
      const { link, channelId } = opened;
      if (own && stationName(own) === stationName(link.local) && channelIds.includes(channelId)) continue;
      link.disconnect();
      // Nobody waits for the answer.
      link.abandon();
    }
    for (const { id, channelId } of this.calls) if (!channelIds.includes(channelId)) this.decline(id);
  }

  connect(options: PacketConnectOptions & { readonly local: string }): PacketConnectResult {
    const { channelId } = options;
    const local = ownCallsign(options.local);
    if (!local) return { problem: 'callsign' };
    const remote = packetCallsign(options.remote);
    if (!remote) return { problem: 'remote' };
    const path = packetPath(options.path);
    if (!path) return { problem: 'path' };
    if (this.radio(channelId)?.state !== 'connected') return { problem: 'channel' };
    this.abandonClosed(local, remote);
    if ([...this.managers.values()].some((manager) => hasLink(manager, local, remote))) return { problem: 'busy' };

    const manager = this.managerOf(channelId);
    const ended = manager.get(local, remote);
    for (const [id, { opened }] of this.sessions) if (opened.link === ended) this.sessions.delete(id);
    const incoming = this.findCall(pairKey(local, remote), channelId) !== undefined;
    const link = manager.connect(local, remote, path);
    const session = this.adopt(link, channelId, { chat: options.chat || incoming, incoming });
    if (!incoming) {
      const via = path.length > 0 ? ` via ${namesOf(path)}` : '';
      const radio = this.deps.channelName(channelId);
      this.deps.note(`calling ${stationName(remote)} as ${stationName(local)} on ${radio}${via}`);
    }
    this.deps.onChange();
    return session;
  }

  answer(callId: number): { readonly id: number } | null {
    const rung = this.ringing.get(callId);
    if (!rung) return null;
    const link = this.managers.get(rung.call.channelId)?.answer(rung.raw);
    if (!link) return null;
    const session = this.adopt(link, rung.call.channelId, { chat: true, incoming: true });
    this.deps.onChange();
    return session;
  }

  decline(callId: number): boolean {
    const rung = this.ringing.get(callId);
    return (rung && this.managers.get(rung.call.channelId)?.decline(rung.raw)) ?? false;
  }

  send(sessionId: number, text: string): boolean {
    return this.sessions.get(sessionId)?.send(text) ?? false;
  }

  disconnect(sessionId: number): void {
    this.sessions.get(sessionId)?.opened.link.disconnect();
  }

  close(sessionId: number): void {
    const session = this.sessions.get(sessionId);
    if (!session) return;
    this.keep(session);
    this.sessions.delete(sessionId);
    const { link, channelId } = session.opened;
    const forget = () => this.managers.get(channelId)?.forget(link);
    link.disconnect();
    // One forgotten before the other station has confirmed the end would go on ending, and the next session with it.
    if (link.state === 'disconnected') forget();
    else link.onChange(({ state }) => state === 'disconnected' && forget());
    this.deps.onChange();
  }

  /** Where the other station has gone, a closed session waits for minutes until it confirms the end. */
  private abandonClosed(local: Callsign, remote: Callsign): void {
    const open = new Set([...this.sessions.values()].map(({ opened }) => opened.link));
    for (const manager of this.managers.values()) {
      const link = manager.get(local, remote);
      if (link && !open.has(link)) link.abandon();
    }
  }

  noteLinkFrame(frame: RawLinkFrame, { transportId, isLocalRF, fromCapture }: FrameMeta): void {
    if (!isLocalRF || fromCapture) return;
    if (this.listening && stationName(frame.source) === stationName(this.listening)) this.leaveToOtherDevice(frame);
    const isWanted = this.managers.has(transportId) || (this.listening && this.radio(transportId));
    if (isWanted && this.isFor(transportId, frame)) this.managerOf(transportId).receive(frame.bytes);
  }

  programSpoke(ours: string, theirs: string): void {
    this.dropCall(`${ours}|${theirs}`.toUpperCase());
  }

  stop(): void {
    this.stopListening();
    this.listening = null;
    this.asked = NOT_LISTENING;
    for (const session of this.sessions.values()) {
      this.keep(session);
      session.stop();
    }
    // The links still wait for their last answer, which nobody brings them any more.
    this.isStopped = true;
    this.sessions.clear();
    this.managers.clear();
    this.deps.onChange();
  }

  /** Another device of the station has answered a call, or dials itself. */
  private leaveToOtherDevice({ source, destination, type }: RawLinkFrame): void {
    if ([...this.managers.values()].some((manager) => hasLink(manager, source, destination))) return;
    const pair = pairKey(source, destination);
    // The end of a session of this device's own comes back from digipeaters when the session is over.
    if (type === 'DISC' || type === 'DM' || (type === 'UA' && !this.findCall(pair))) return;
    this.heldElsewhere.add(pair);
    this.dropCall(pair);
  }

  /** Somebody else answers the call of this pair of stations. */
  private dropCall(pair: string): void {
    const rung = this.findCall(pair);
    if (rung) this.managers.get(rung.call.channelId)?.drop(rung.raw);
  }

  /** Whether a frame concerns this radio's links: two radios on one frequency both hear it. */
  private isFor(channelId: string, { destination, source, type }: RawLinkFrame): boolean {
    const manager = this.managers.get(channelId);
    if (manager && hasLink(manager, destination, source)) return true;
    for (const other of this.managers.values()) if (hasLink(other, destination, source)) return false;
    const rung = this.findCall(pairKey(destination, source));
    if (rung && rung.call.channelId !== channelId) return false;
    if (!rung && type !== 'SABM' && this.isOfAnotherDevice({ destination, source, type })) return false;
    if (!rung && type === 'SABM' && this.ringing.size >= MOST_RINGING) return false;
    const called = stationName(destination);
    if (!this.deps.heldByProgram(called)) {
      this.leftToProgram.delete(called);
      return true;
    }
    if (this.listening && stationName(this.listening) === called && !this.leftToProgram.has(called)) {
      this.leftToProgram.add(called);
      this.deps.note(`calls to ${called} are left to the program on the KISS server while it uses that callsign`);
    }
    return false;
  }

  /**
   * Whether a frame belongs to a session of another device that is on the air as this station, or was when it spoke last:
   * this one would answer that there is none.
   */
  private isOfAnotherDevice({
    destination,
    source,
    type,
  }: Pick<RawLinkFrame, 'destination' | 'source' | 'type'>): boolean {
    const pair = pairKey(destination, source);
    const isHeld = this.deps.hub.transmitHeld !== null;
    if (isHeld && this.listening && stationName(this.listening) === stationName(destination))
      this.heldElsewhere.add(pair);
    const isOfAnother = isHeld || this.heldElsewhere.has(pair);
    if (type === 'DISC') this.heldElsewhere.delete(pair);
    return isOfAnother;
  }

  private radio(channelId: string): KissTransport | null {
    const link = this.deps.hub.get(channelId);
    return link && isPacketRadio(link) ? link : null;
  }

  private managerOf(channelId: string): Ax25LinkManager {
    const known = this.managers.get(channelId);
    if (known) return known;
    const transmit = (bytes: Uint8Array) => {
      if (this.isStopped) return;
      this.radio(channelId)
        ?.sendLinkFrame(bytes)
        .catch(() => {
          // The link sends again what nobody confirms.
        });
    };
    const manager = new Ax25LinkManager({ transmit, timing: this.deps.timing });
    manager.onCall((event) => this.callChanged(channelId, event));
    this.managers.set(channelId, manager);
    this.listenOn(channelId, manager);
    return manager;
  }

  private listenOn(channelId: string, manager: Ax25LinkManager): void {
    if (this.listening)
      this.unlisten.set(
        channelId,
        manager.listen(this.listening, () => 'ask'),
      );
  }

  private stopListening(): void {
    for (const unlisten of this.unlisten.values()) unlisten();
    this.unlisten.clear();
  }

  private callChanged(channelId: string, event: CallEvent): void {
    const { local, remote, path } = event.call;
    if (event.kind === 'ringing') {
      const call: PacketCall = {
        id: this.nextCallId++,
        local: formatCallsign(local),
        remote: formatCallsign(remote),
        path: path.map((hop) => formatCallsign(hop)),
        channelId,
        since: this.deps.timing.now(),
      };
      this.ringing.set(call.id, { call, raw: event.call });
      const radio = this.deps.channelName(channelId);
      const via = path.length > 0 ? ` via ${namesOf([...path].reverse())}` : '';
      this.deps.note(
        `${stationName(remote)} is calling ${stationName(local)} on ${radio}${via}: waiting for an answer`,
      );
      this.deps.onCall({ kind: 'ringing', call });
    } else {
      const pair = pairKey(local, remote);
      const rung = this.findCall(pair, channelId);
      if (!rung) return;
      this.ringing.delete(rung.call.id);
      const seconds = Math.round((this.deps.timing.now() - rung.call.since) / 1000);
      const taker = this.heldElsewhere.has(pair) ? 'another device of this station' : 'the program on the KISS server';
      this.deps.note(callEnding(event.why, { remote: stationName(remote), seconds, taker }));
      this.deps.onCall({ kind: 'ended', call: rung.call, why: event.why });
    }
    this.deps.onChange();
  }

  /** The ringing call of a pair of stations, on one radio or on any. */
  private findCall(pair: string, channelId?: string): RingingCall | undefined {
    return [...this.ringing.values()].find(
      ({ call, raw }) => pairKey(raw.local, raw.remote) === pair && (channelId ?? call.channelId) === call.channelId,
    );
  }

  private adopt(
    link: Ax25Link,
    channelId: string,
    kind: { readonly chat: boolean; readonly incoming: boolean },
  ): { readonly id: number } {
    if (kind.chat) this.dropEndedChats(link.remote);
    const id = this.nextId++;
    const { note, newId, chat, onChange, timing } = this.deps;
    const now = () => timing.now();
    const session = new PacketSessionEntry(
      { id, link, channelId, since: now(), ...kind },
      { note, newId, chat, onChange, now, onEnded: () => this.keep(session) },
    );
    this.sessions.set(id, session);
    session.start();
    return { id };
  }

  /** What was said in them stands in the conversation. */
  private dropEndedChats(remote: Callsign): void {
    for (const [id, { opened }] of this.sessions) {
      const { chat, link } = opened;
      if (chat && link.state === 'disconnected' && stationName(link.remote) === stationName(remote)) {
        this.sessions.delete(id);
      }
    }
  }

  /** Each session is kept once, however it ends. */
  private keep(session: PacketSessionEntry): void {
    if (session.opened.chat || this.kept.has(session)) return;
    this.kept.add(session);
    const view = session.view();
    if (!worthKeeping(view.lines)) return;
    this.deps.keep(transcriptOf(view, this.deps.channelName(view.channelId), this.deps.timing.now()));
  }
}

interface EndedCall {
  readonly remote: string;
  readonly seconds: number;
  /** Who answered it in place of this station. */
  readonly taker: string;
}

function callEnding(why: CallEnd, { remote, seconds, taker }: EndedCall): string {
  switch (why) {
    case 'answered':
      return `answered ${remote} after ${seconds} s`;
    case 'declined':
      return `declined the call from ${remote} (DM)`;
    case 'unanswered':
      return `the call from ${remote} was left unanswered after ${seconds} s: nothing sent, its further tries ignored`;
    case 'gave-up':
      return `${remote} stopped calling after ${seconds} s, before it was answered`;
    case 'dropped':
      return `the call from ${remote} was answered by ${taker}`;
  }
}

/** Links that carry lines of text alone know no connected mode. */
function isPacketRadio(link: Transport): link is KissTransport {
  const { isLocalRF, canTransmit } = link.capabilities;
  return isLocalRF && canTransmit && link instanceof KissTransport && link.carriesLinkFrames;
}

function hasLink(manager: Ax25LinkManager, local: Callsign, remote: Callsign): boolean {
  const link = manager.get(local, remote);
  return link !== undefined && link.state !== 'disconnected';
}

/** The station's own callsign, where it may go on the air. */
function ownCallsign(text: string): Callsign | null {
  const callsign = packetCallsign(text);
  return callsign && !transmitCallsignBlock(formatCallsign(callsign)) ? callsign : null;
}

function namesOf(stations: readonly Callsign[]): string {
  return stations.map(stationName).join(',');
}

function pairKey(local: Callsign, remote: Callsign): string {
  return `${stationName(local)}|${stationName(remote)}`;
}

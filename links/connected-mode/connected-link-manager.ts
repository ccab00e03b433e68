import { type Callsign, formatCallsign, MAX_DIGIPEATERS } from '../../core';
import { systemTiming, type TimerHandle, type Timing } from '../../foundation/time/timing';
import { ListenerSet, type Unsubscribe } from '../listener-set';
import { arrived, type LinkFrame, readLinkFrame, replyPath, writeLinkFrame } from './ax25-link-frame';
import { Ax25Link, type Ax25LinkTuning } from './connected-link';

/** Another station calls this one. */
export interface IncomingCall {
  readonly local: Callsign;
  readonly remote: Callsign;
  /** The way back to the caller. */
  readonly path: readonly Callsign[];
}

/**
 * Why a call no longer rings: answered or declined here, "dropped" without an answer because another program took it,
 * "unanswered" for too long, or given up by the caller.
 */
export type CallEnd = 'answered' | 'declined' | 'dropped' | 'unanswered' | 'gave-up';

export type CallEvent =
  | { readonly kind: 'ringing'; readonly call: IncomingCall }
  | { readonly kind: 'ended'; readonly call: IncomingCall; readonly why: CallEnd };

/** Whether to take a call; "ask" lets it ring until the operator has decided. */
type CallDecision = (call: IncomingCall) => boolean | 'ask';

interface Ax25LinkManagerOptions {
  readonly transmit: (bytes: Uint8Array) => void;
  readonly timing?: Timing;
  readonly link?: Ax25LinkTuning;
  /** How long a call rings. */
  readonly ringMs?: number;
}

/** A caller nobody answered keeps calling by itself for a while, and must not ring again all the time. */
const QUIET_AFTER_UNANSWERED_MS = 180_000;

interface RingingCall {
  readonly call: IncomingCall;
  /** The frame to answer: the latest one by which the station called. */
  readonly sabm: LinkFrame;
  readonly timer: TimerHandle;
}

/** The connections of one radio channel, and the calls that come in on it. */
export class Ax25LinkManager {
  private readonly options: Ax25LinkManagerOptions;
  private readonly timing: Timing;
  private readonly links = new Map<string, Ax25Link>();
  private readonly decisions = new Map<string, CallDecision>();
  private readonly ringing = new Map<string, RingingCall>();
  /** When each caller that nobody answered last called. */
  private readonly unanswered = new Map<string, number>();
  private readonly incomingListeners = new ListenerSet<[Ax25Link]>();
  private readonly callListeners = new ListenerSet<[CallEvent]>();

  constructor(options: Ax25LinkManagerOptions) {
    this.options = options;
    this.timing = options.timing ?? systemTiming;
  }

  /** Takes calls to a callsign from now on, until the returned function is called. */
  listen(localCall: Callsign, decide: CallDecision): Unsubscribe {
    const key = stationKey(localCall);
    this.decisions.set(key, decide);
    return () => {
      if (this.decisions.get(key) !== decide) return;
      this.decisions.delete(key);
      for (const call of this.calls()) if (stationKey(call.local) === key) this.ringOut(call);
    };
  }

  /** Hears of every call that was taken, once the caller knows. */
  onIncoming(listener: (link: Ax25Link) => void): Unsubscribe {
    return this.incomingListeners.add(listener);
  }

  onCall(listener: (event: CallEvent) => void): Unsubscribe {
    return this.callListeners.add(listener);
  }

  /** The calls that ring, oldest first. */
  calls(): readonly IncomingCall[] {
    return [...this.ringing.values()].map(({ call }) => call);
  }

  answer(call: IncomingCall): Ax25Link | null {
    const rung = this.stopRinging(call);
    if (rung === null) return null;
    // The caller may have given up long ago, so it has to show that it is still there.
    const link = this.accept(rung.call, rung.sabm, true);
    this.callListeners.tell({ kind: 'ended', call: rung.call, why: 'answered' });
    return link;
  }

  decline(call: IncomingCall): boolean {
    const rung = this.stopRinging(call);
    if (rung === null) return false;
    this.refuse(rung.sabm);
    this.callListeners.tell({ kind: 'ended', call: rung.call, why: 'declined' });
    return true;
  }

  /** Stops the ringing without a word to the caller. */
  drop(call: IncomingCall): boolean {
    const rung = this.stopRinging(call);
    if (rung === null) return false;
    this.callListeners.tell({ kind: 'ended', call: rung.call, why: 'dropped' });
    return true;
  }

  /** The link to a station: the running one, the one it is calling for right now, or a new one. */
  connect(local: Callsign, remote: Callsign, path: readonly Callsign[] = []): Ax25Link {
    const running = this.get(local, remote);
    if (running && running.state !== 'disconnected') return running;
    const answered = this.answer({ local, remote, path });
    if (answered !== null) return answered;
    const link = this.makeLink({ local, remote, path });
    link.connect();
    return link;
  }

  get(local: Callsign, remote: Callsign): Ax25Link | undefined {
    return this.links.get(pairKey(local, remote));
  }

  /** Every link, ended ones included, until it is replaced or forgotten. */
  list(): readonly Ax25Link[] {
    return [...this.links.values()];
  }

  /** For links that have ended: the other side's answers no longer reach a forgotten one. */
  forget(link: Ax25Link): void {
    link.disconnect();
    if (this.get(link.local, link.remote) === link) this.links.delete(pairKey(link.local, link.remote));
  }

  /** Takes an AX.25 frame off the air. False when it is for somebody else. */
  receive(bytes: Uint8Array): boolean {
    const frame = readLinkFrame(bytes);
    if (frame === null || !arrived(frame)) return false;
    const link = this.get(frame.destination, frame.source);
    if (link && link.state !== 'disconnected') {
      link.receive(frame);
      return true;
    }
    const decide = this.decisions.get(stationKey(frame.destination));
    if (decide === undefined && link === undefined) return false;
    // Some stations send over more repeaters than AX.25 allows, and there is no way to answer them.
    if (frame.path.length > MAX_DIGIPEATERS) return true;
    if (frame.type === 'SABM') this.receiveCall(frame, decide);
    else this.receiveWithoutLink(frame);
    return true;
  }

  private receiveCall(sabm: LinkFrame, decide: CallDecision = () => false): void {
    const key = pairKey(sabm.destination, sabm.source);
    const rung = this.ringing.get(key);
    if (rung) {
      this.ringing.set(key, { ...rung, sabm });
      return;
    }
    const lastCalledAt = this.unanswered.get(key);
    const now = this.timing.uptime();
    if (lastCalledAt !== undefined && now - lastCalledAt < QUIET_AFTER_UNANSWERED_MS) {
      this.unanswered.set(key, now);
      return;
    }
    this.unanswered.delete(key);
    const call = { local: sabm.destination, remote: sabm.source, path: replyPath(sabm.path) };
    const decision = decide(call);
    if (decision === 'ask') this.ring(call, sabm);
    else if (decision) this.accept(call, sabm, false);
    else this.refuse(sabm);
  }

  /** Tells stations that believe in a connection that there is none. */
  private receiveWithoutLink(frame: LinkFrame): void {
    const { destination: local, source: remote, type } = frame;
    const rung = type === 'DISC' ? this.stopRinging({ local, remote }) : null;
    if (rung || type === 'SABME' || type === 'DISC' || (frame.command && frame.pollFinal)) this.refuse(frame);
    if (rung) this.callListeners.tell({ kind: 'ended', call: rung.call, why: 'gave-up' });
  }

  private ring(call: IncomingCall, sabm: LinkFrame): void {
    const timer = this.timing.setTimeout(() => this.ringOut(call), this.options.ringMs ?? 60_000);
    this.ringing.set(pairKey(call.local, call.remote), { call, sabm, timer });
    this.callListeners.tell({ kind: 'ringing', call });
  }

  private ringOut(call: IncomingCall): void {
    if (this.stopRinging(call) === null) return;
    const now = this.timing.uptime();
    for (const [key, at] of this.unanswered) if (now - at >= QUIET_AFTER_UNANSWERED_MS) this.unanswered.delete(key);
    this.unanswered.set(pairKey(call.local, call.remote), now);
    this.callListeners.tell({ kind: 'ended', call, why: 'unanswered' });
  }

  private stopRinging({ local, remote }: Pick<IncomingCall, 'local' | 'remote'>): RingingCall | null {
    const key = pairKey(local, remote);
    const rung = this.ringing.get(key);
    if (rung === undefined) return null;
    this.timing.clearTimeout(rung.timer);
    this.ringing.delete(key);
    return rung;
  }

  private accept(call: IncomingCall, sabm: LinkFrame, check: boolean): Ax25Link {
    const link = this.makeLink(call);
    link.acceptCall(sabm, { check });
    this.incomingListeners.tell(link);
    return link;
  }

  private makeLink({ local, remote, path }: IncomingCall): Ax25Link {
    const { link: tuning, transmit } = this.options;
    const link = new Ax25Link({ ...tuning, local, remote, path, transmit, timing: this.timing });
    this.links.set(pairKey(local, remote), link);
    return link;
  }

  private refuse({ source, destination, path, pollFinal }: LinkFrame): void {
    this.options.transmit(
      writeLinkFrame({
        type: 'DM',
        command: false,
        pollFinal,
        destination: source,
        source: destination,
        path: replyPath(path),
      }),
    );
  }
}

function pairKey(local: Callsign, remote: Callsign): string {
  return `${stationKey(local)}|${stationKey(remote)}`;
}

function stationKey(callsign: Callsign): string {
  return formatCallsign(callsign).toUpperCase();
}

import type { Callsign } from '../../core';
import { systemTiming, type TimerHandle, type Timing } from '../../foundation/time/timing';
import { ListenerSet, type Unsubscribe } from '../listener-set';
import { type LinkFrame, type OutgoingLinkFrame, writeLinkFrame } from './ax25-link-frame';
import { ByteQueue } from './byte-queue';

/** "recovery": the other side was asked what it has received, and hasn't answered yet. */
export type Ax25LinkState = 'disconnected' | 'connecting' | 'connected' | 'recovery' | 'disconnecting';

/** Who ended the link; "refused" when the other side didn't take the call, "timeout" when it stopped answering. */
type Ax25LinkEnd = 'local' | 'remote' | 'refused' | 'timeout';

export interface Ax25LinkStatus {
  readonly state: Ax25LinkState;
  /** Null while the link runs, and before it ever ran. */
  readonly ended: Ax25LinkEnd | null;
  /** Frames on their way. */
  readonly unacked: number;
  /** Bytes that wait. */
  readonly queued: number;
  readonly retry: number;
  readonly retries: number;
  readonly peerBusy: boolean;
  /** Bytes that the other side has received since the link was set up. */
  readonly acked: number;
}

/** What one radio channel asks of its links. */
export interface Ax25LinkTuning {
  /** Frames on their way at most, 1 to 7. */
  readonly window?: number;
  /** Bytes in a frame at most. */
  readonly paclen?: number;
  readonly retries?: number;
  /** For estimating how long frames take on the air. */
  readonly baud?: number;
  /** After so much silence the other side is asked whether it is still there. */
  readonly idleCheckMs?: number;
  /** How long received data waits for a frame that takes its acknowledgement along. */
  readonly ackDelayMs?: number;
}

interface Ax25LinkOptions extends Ax25LinkTuning {
  readonly local: Callsign;
  readonly remote: Callsign;
  readonly path?: readonly Callsign[];
  /** Sends one frame. What gets lost is sent again, so nobody waits for it. */
  readonly transmit: (bytes: Uint8Array) => void;
  readonly timing?: Timing;
}

const FRAME_OVERHEAD_BYTES = 24;
/** Keying up, and waiting for a free channel. */
const KEY_UP_MS = 500;
const ROUND_TRIP_PER_HOP_MS = 2000;
const SHORTEST_ROUND_TRIP_MS = 1000;
const LONGEST_WAIT_MS = 60_000;
/** Some stations answer, and yet never take what they are sent, however often: both would go on transmitting. */
const MOST_TRIES_IN_VAIN = 30;
/** A busy station says when it takes data again. Should that get lost, it is asked. */
const BUSY_CHECK_MS = 30_000;

/** One AX.25 connection (version 2.0, modulo 8) between this station and another: bytes both ways, once and in order. */
export class Ax25Link {
  readonly local: Callsign;
  readonly remote: Callsign;
  readonly path: readonly Callsign[];

  private readonly transmit: (bytes: Uint8Array) => void;
  private readonly timing: Timing;
  private readonly window: number;
  private readonly paclen: number;
  private readonly retries: number;
  private readonly baud: number;
  private readonly idleCheckMs: number;
  private readonly ackDelayMs: number;
  private readonly dataListeners = new ListenerSet<[Uint8Array]>();
  private readonly changeListeners = new ListenerSet<[Ax25LinkStatus]>();

  private current: Ax25LinkState = 'disconnected';
  private ended: Ax25LinkEnd | null = null;
  private readonly queue = new ByteQueue();
  /** What the frames on their way carry, oldest first; the first one has the number `oldestUnacked`. */
  private unacked: readonly Uint8Array[] = [];
  private oldestUnacked = 0;
  private nextExpected = 0;
  private framesAcked = 0;
  /** Whether data came since the numbers were last begun anew. */
  private hasHeardData = false;
  private bytesAcked = 0;
  private retry = 0;
  /** How often data was sent again since the other side last took some. */
  private triesInVain = 0;
  private peerBusy = false;
  private rejectSent = false;

  /** Runs while an answer is due. */
  private readonly retryTimer: Alarm;
  /** Runs while there is nothing to wait for. */
  private readonly idleTimer: Alarm;
  private readonly ackTimer: Alarm;
  private roundTripMs: number;
  private waitingSince = 0;
  /** The part of the running wait that the frames themselves take on the air. */
  private burstMs = 0;
  private airtimeSinceWait = 0;

  constructor(options: Ax25LinkOptions) {
    this.local = options.local;
    this.remote = options.remote;
    this.path = options.path ?? [];
    this.transmit = options.transmit;
    this.timing = options.timing ?? systemTiming;
    this.window = Math.min(7, Math.max(1, options.window ?? 4));
    this.paclen = Math.max(1, options.paclen ?? 128);
    this.retries = Math.max(1, options.retries ?? 10);
    this.baud = options.baud ?? 1200;
    this.idleCheckMs = options.idleCheckMs ?? 180_000;
    this.ackDelayMs = options.ackDelayMs ?? 1000;
    this.roundTripMs = ROUND_TRIP_PER_HOP_MS * (1 + this.path.length);
    this.retryTimer = new Alarm(this.timing, () => this.noAnswer());
    this.idleTimer = new Alarm(this.timing, () => this.checkIdlePeer());
    this.ackTimer = new Alarm(this.timing, () => this.sendResponse('RR', false));
  }

  get state(): Ax25LinkState {
    return this.current;
  }

  get status(): Ax25LinkStatus {
    return {
      state: this.current,
      ended: this.ended,
      unacked: this.unacked.length,
      queued: this.queue.length,
      retry: this.retry,
      retries: this.retries,
      peerBusy: this.peerBusy,
      acked: this.bytesAcked,
    };
  }

  onData(listener: (bytes: Uint8Array) => void): Unsubscribe {
    return this.dataListeners.add(listener);
  }

  onChange(listener: (status: Ax25LinkStatus) => void): Unsubscribe {
    return this.changeListeners.add(listener);
  }

  /** Throws when AX.25 can't carry the callsigns or the path; the link then stays disconnected. */
  connect(): void {
    if (this.current !== 'disconnected') return;
    const call = this.encode({ type: 'SABM', command: true, pollFinal: true });
    this.begin();
    this.current = 'connecting';
    this.put(call);
    this.awaitAnswer();
    this.changed();
  }

  /** Answers the frame by which another station calls. With `check`, it counts as connected once it has replied. */
  acceptCall(sabm: LinkFrame, options: { readonly check?: boolean } = {}): void {
    this.begin();
    this.sendResponse('UA', sabm.pollFinal);
    if (options.check) this.enquire();
    else this.becomeConnected();
  }

  send(bytes: Uint8Array): void {
    if (this.current === 'disconnected' || this.current === 'disconnecting') {
      throw new Error('the link is not connected');
    }
    if (bytes.length === 0) return;
    this.queue.add(bytes.slice());
    this.pump();
    this.changed();
  }

  /** What has not been acknowledged by now is dropped. */
  disconnect(): void {
    if (this.current === 'disconnected' || this.current === 'disconnecting') return;
    if (this.current === 'connecting') {
      this.end('local');
      return;
    }
    this.stopTimers();
    this.dropData();
    this.retry = 0;
    this.current = 'disconnecting';
    this.sendCommand('DISC');
    this.awaitAnswer();
    this.changed();
  }

  /** Ends at once, whether or not the other side ever confirms it. */
  abandon(): void {
    if (this.current !== 'disconnected') this.end('local');
  }

  /** Takes a frame that the other side sent on this link. */
  receive(frame: LinkFrame): void {
    switch (this.current) {
      case 'disconnected':
        return;
      case 'connecting':
        this.receiveWhileConnecting(frame);
        return;
      case 'disconnecting':
        this.receiveWhileDisconnecting(frame);
        return;
      case 'connected':
      case 'recovery':
        this.receiveWhileUp(frame);
    }
  }

  private receiveWhileConnecting({ type, pollFinal }: LinkFrame): void {
    switch (type) {
      case 'UA':
        this.answered();
        this.becomeConnected();
        break;
      case 'DM':
        this.end('refused');
        break;
      case 'SABM':
        // Both stations called at once.
        this.sendResponse('UA', pollFinal);
        this.answered();
        this.becomeConnected();
        break;
      case 'DISC':
        this.sendResponse('DM', pollFinal);
        break;
    }
  }

  private receiveWhileDisconnecting({ type, command, pollFinal }: LinkFrame): void {
    if (type === 'UA' || type === 'DM') {
      this.end('local');
    } else if (type === 'DISC') {
      this.sendResponse('UA', pollFinal);
      this.end('local');
    } else if (command && pollFinal) {
      this.sendResponse('DM', true);
    }
  }

  private receiveWhileUp(frame: LinkFrame): void {
    switch (frame.type) {
      case 'I':
        if (frame.command) this.receiveData(frame);
        break;
      case 'RR':
      case 'RNR':
      case 'REJ':
      case 'SREJ':
        this.receiveSupervisory(frame);
        break;
      case 'SABM':
        this.sendResponse('UA', frame.pollFinal);
        // A call repeated while our answer waited for the channel: the caller counts from the first answer.
        if (this.framesAcked === 0 && !this.hasHeardData) break;
        // The other side lost the link and set it up again: what it hasn't acknowledged is sent anew.
        this.startNumberingAnew();
        this.answered();
        this.becomeConnected();
        break;
      case 'DISC':
        this.sendResponse('UA', frame.pollFinal);
        this.end('remote');
        break;
      case 'SABME':
        // A call for modulo 128, which this station doesn't speak.
        this.sendResponse('DM', frame.pollFinal);
        this.end('remote');
        break;
      case 'DM':
        this.end('remote');
        break;
      case 'FRMR':
        this.setUpAgain();
        break;
    }
  }

  private receiveData(frame: LinkFrame): void {
    if (!this.isLate(frame) && !this.takeAcknowledgement(frame)) return;
    if (frame.ns === this.nextExpected) {
      this.nextExpected = (this.nextExpected + 1) & 7;
      this.rejectSent = false;
      this.hasHeardData = true;
      this.dataListeners.tell(frame.info);
      // A listener may have hung up.
      if (!this.isUp) return;
      if (frame.pollFinal) this.sendResponse('RR', true);
      else this.ackTimer.set(this.ackDelayMs);
    } else if (!this.rejectSent) {
      this.rejectSent = true;
      this.sendResponse('REJ', frame.pollFinal);
    } else if (frame.pollFinal) {
      this.sendResponse('RR', true);
    }
    this.goOn(frame);
  }

  private receiveSupervisory(frame: LinkFrame): void {
    const isLate = this.isLate(frame);
    const wasBusy = this.peerBusy;
    if (!isLate) {
      this.peerBusy = frame.type === 'RNR';
      if (!this.takeAcknowledgement(frame)) return;
    }
    if (frame.command && frame.pollFinal) this.sendResponse('RR', true);
    if (isLate) return;
    const isMissing = frame.type === 'REJ' || frame.type === 'SREJ' || (wasBusy && !this.peerBusy);
    if (isMissing && this.current === 'connected' && this.unacked.length > 0) this.sendUnackedAgain();
    this.goOn(frame);
  }

  /** False when the two sides turned out to disagree about what was sent, and the link is being set up again. */
  private takeAcknowledgement(frame: LinkFrame): boolean {
    const count = (frame.nr - this.oldestUnacked) & 7;
    if (count > this.unacked.length) {
      this.setUpAgain();
      return false;
    }
    if (count === 0) return true;
    for (const info of this.unacked.slice(0, count)) this.bytesAcked += info.length;
    this.unacked = this.unacked.slice(count);
    this.framesAcked += count;
    this.oldestUnacked = frame.nr;
    this.triesInVain = 0;
    if (this.current !== 'connected') return true;
    this.measureRoundTrip();
    if (this.unacked.length > 0) {
      this.awaitAnswer();
    } else {
      this.retryTimer.stop();
      this.idleTimer.set(this.idleCheckMs);
    }
    return true;
  }

  /**
   * The frame acknowledges less than an earlier one did: it was overtaken on its way, or heard a second time through a
   * slower digipeater. What it says of the other side is outdated. Taking it for a disagreement and setting the link up
   * again would send data twice.
   */
  private isLate(frame: LinkFrame): boolean {
    const behind = (this.oldestUnacked - frame.nr) & 7;
    const isAhead = ((frame.nr - this.oldestUnacked) & 7) <= this.unacked.length;
    return !isAhead && behind <= Math.min(this.window, this.framesAcked);
  }

  private isAwaitedAnswer({ command, pollFinal }: LinkFrame): boolean {
    return this.current === 'recovery' && !command && pollFinal;
  }

  private goOn(frame: LinkFrame): void {
    if (this.isAwaitedAnswer(frame)) {
      this.answered();
      this.current = 'connected';
      if (this.unacked.length > 0) this.sendUnackedAgain();
      else this.idleTimer.set(this.idleCheckMs);
    } else if (this.idleTimer.isSet && !this.peerBusy) {
      // Whoever is heard needn't be asked whether they are there, but whether they take data again.
      this.idleTimer.set(this.idleCheckMs);
    }
    this.pump();
    this.changed();
  }

  private pump(): void {
    if (this.current !== 'connected' || this.peerBusy) return;
    const before = this.unacked.length;
    while (this.unacked.length < this.window && this.queue.length > 0) {
      const info = this.queue.take(this.paclen);
      this.unacked = [...this.unacked, info];
      this.sendData(info, this.unacked.length - 1);
    }
    if (this.unacked.length > before && !this.retryTimer.isSet) this.awaitAnswer();
  }

  private endsInVain(): boolean {
    if (this.triesInVain++ < MOST_TRIES_IN_VAIN) return false;
    this.sendResponse('DM', false);
    this.end('timeout');
    return true;
  }

  private sendUnackedAgain(): void {
    if (this.peerBusy) {
      this.retryTimer.set(BUSY_CHECK_MS);
      return;
    }
    if (this.endsInVain()) return;
    this.unacked.forEach((info, place) => {
      this.sendData(info, place);
    });
    this.awaitAnswer();
  }

  private becomeConnected(): void {
    this.current = 'connected';
    this.idleTimer.set(this.idleCheckMs);
    this.pump();
    this.changed();
  }

  /** Asks the other side what it has received. */
  private enquire(): void {
    this.current = 'recovery';
    this.sendCommand('RR');
    this.awaitAnswer();
    this.changed();
  }

  private setUpAgain(): void {
    if (this.endsInVain()) return;
    this.stopTimers();
    this.startNumberingAnew();
    this.retry = 0;
    this.current = 'connecting';
    this.sendCommand('SABM');
    this.awaitAnswer();
    this.changed();
  }

  private noAnswer(): void {
    if (this.retry >= this.retries) {
      if (this.isUp) this.sendResponse('DM', false);
      this.end('timeout');
      return;
    }
    this.retry++;
    if (this.isUp) {
      this.enquire();
      return;
    }
    this.sendCommand(this.current === 'connecting' ? 'SABM' : 'DISC');
    this.awaitAnswer();
    this.changed();
  }

  private checkIdlePeer(): void {
    if (this.current !== 'connected') return;
    this.retry = 0;
    this.enquire();
  }

  private answered(): void {
    this.retryTimer.stop();
    this.retry = 0;
  }

  private begin(): void {
    this.ended = null;
    this.retry = 0;
    this.triesInVain = 0;
    this.bytesAcked = 0;
    this.startNumberingAnew();
  }

  private end(reason: Ax25LinkEnd): void {
    this.stopTimers();
    this.dropData();
    this.startNumberingAnew();
    this.current = 'disconnected';
    this.ended = reason;
    this.changed();
  }

  private startNumberingAnew(): void {
    this.queue.putBack(this.unacked);
    this.unacked = [];
    this.oldestUnacked = 0;
    this.nextExpected = 0;
    this.framesAcked = 0;
    this.hasHeardData = false;
    this.peerBusy = false;
    this.rejectSent = false;
  }

  private dropData(): void {
    this.queue.clear();
    this.unacked = [];
  }

  private get isUp(): boolean {
    return this.current === 'connected' || this.current === 'recovery';
  }

  private changed(): void {
    this.changeListeners.tell(this.status);
  }

  /**
   * Starts waiting for an answer. On a slow channel a burst of frames takes longer to send than any answer takes to
   * come, so the time on the air is added to the wait.
   */
  private awaitAnswer(): void {
    const longestBurst = this.airtimeOf(this.paclen) * (this.window + 2);
    this.burstMs = Math.min(this.airtimeSinceWait, longestBurst);
    this.airtimeSinceWait = 0;
    this.waitingSince = this.timing.uptime();
    const patience = Math.min(8, 2 + 2 * this.retry);
    this.retryTimer.set(Math.min(LONGEST_WAIT_MS, patience * this.roundTripMs) + this.burstMs);
    this.idleTimer.stop();
  }

  /** An answer after a retry may belong to either try and says nothing. */
  private measureRoundTrip(): void {
    if (this.retry > 0 || !this.retryTimer.isSet) return;
    const measured = Math.max(SHORTEST_ROUND_TRIP_MS, this.timing.uptime() - this.waitingSince - this.burstMs);
    this.roundTripMs = Math.max(SHORTEST_ROUND_TRIP_MS, (7 * this.roundTripMs + measured) / 8);
  }

  private stopTimers(): void {
    this.retryTimer.stop();
    this.idleTimer.stop();
    this.ackTimer.stop();
  }

  private airtimeOf(infoBytes: number): number {
    const sendingMs = ((infoBytes + FRAME_OVERHEAD_BYTES) * 8 * 1000) / this.baud;
    return (sendingMs + KEY_UP_MS) * (1 + this.path.length);
  }

  private sendData(info: Uint8Array, place: number): void {
    this.ackTimer.stop();
    const ns = (this.oldestUnacked + place) & 7;
    this.put(this.encode({ type: 'I', command: true, ns, nr: this.nextExpected, info }), info.length);
  }

  /** Commands without data ask for an answer at once. */
  private sendCommand(type: 'SABM' | 'DISC' | 'RR'): void {
    if (type === 'RR') this.ackTimer.stop();
    this.put(this.encode({ type, command: true, pollFinal: true, nr: this.nextExpected }));
  }

  private sendResponse(type: 'UA' | 'DM' | 'RR' | 'REJ', pollFinal: boolean): void {
    if (type === 'RR' || type === 'REJ') this.ackTimer.stop();
    this.put(this.encode({ type, command: false, pollFinal, nr: this.nextExpected }));
  }

  private encode(frame: Omit<OutgoingLinkFrame, 'destination' | 'source' | 'path'>): Uint8Array {
    return writeLinkFrame({ ...frame, destination: this.remote, source: this.local, path: this.path });
  }

  private put(bytes: Uint8Array, infoBytes = 0): void {
    this.airtimeSinceWait += this.airtimeOf(infoBytes);
    this.transmit(bytes);
  }
}

/** A timer that is set again and again. */
class Alarm {
  private readonly timing: Timing;
  private readonly ring: () => void;
  private timer: { readonly handle: TimerHandle } | null = null;

  constructor(timing: Timing, ring: () => void) {
    this.timing = timing;
    this.ring = ring;
  }

  get isSet(): boolean {
    return this.timer !== null;
  }

  set(ms: number): void {
    this.stop();
    const handle = this.timing.setTimeout(() => {
      this.timer = null;
      this.ring();
    }, ms);
    this.timer = { handle };
  }

  stop(): void {
    if (this.timer !== null) this.timing.clearTimeout(this.timer.handle);
    this.timer = null;
  }
}

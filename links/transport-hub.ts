import { type Callsign, type Frame, formatCallsign, formatTnc2, frameBlocksInternet, type RawLinkFrame } from '../core';
import { asError } from '../foundation/as-error';
import { systemTiming, type TimerHandle, type Timing } from '../foundation/time/timing';
import { ListenerSet, type Unsubscribe } from './listener-set';
import {
  dedupKey,
  type FrameMeta,
  type LinkFrameListener,
  type Provenance,
  type Transport,
  type TransportState,
} from './transport';

/** A packet that no link has brought before. */
export interface ReceivedFrame {
  readonly frame: Frame;
  readonly provenance: Provenance;
}

/** Another link brought a copy of a packet. */
export interface ProvenanceUpdate {
  /** The first copy. */
  readonly frame: Frame;
  /** Every copy so far, this one last. */
  readonly provenance: Provenance;
  readonly arrival: HeardCopy;
  /** The same copy, when the packet is the station's own and somebody repeated it. */
  readonly echo?: HeardCopy;
}

export interface HeardCopy {
  readonly frame: Frame;
  readonly meta: FrameMeta;
}

/** A link brought a packet again that it had brought before. */
export interface RepeatHeard extends HeardCopy {
  /** The copies recorded so far; this one is not among them. */
  readonly provenance: Provenance;
}

/** A link took a frame of the station. */
export interface SentFrame {
  /** With the path that the link was given; the line is the one that it wrote. */
  readonly frame: Frame;
  /** Every link that has taken it so far. */
  readonly provenance: Provenance;
  readonly sentOn: FrameMeta;
}

/** "internet" goes by radio where there is no internet link; "internet-only" doesn't. */
export type SendTarget = 'all' | 'first' | 'rf' | 'internet' | 'internet-only' | { readonly transportId: string };

export interface SendOptions {
  /** Every link gets the frame's own path. */
  readonly pathAsWritten?: boolean;
  /** Asked of each link that would get the frame. */
  readonly mayUse?: (link: Transport) => boolean;
  /** Return as soon as one link has taken the frame. */
  readonly until?: 'first';
  /** Called once, when every link has answered. */
  readonly onSettled?: (outcome: SendOutcome) => void;
}

export interface SendOutcome {
  /** In the order in which the links took the frame. */
  readonly accepted: readonly string[];
  readonly failed: readonly TransportFailure[];
}

export interface TransportFailure {
  readonly transportId: string;
  readonly error: Error;
}

export interface TransportHubOptions {
  readonly dedupWindowMs?: number;
  readonly ownEchoWindowMs?: number;
  readonly timing?: Timing;
  /** The path a frame is to carry on a link, or null for the frame's own. */
  readonly linkPath?: (transportId: string, frame: Frame) => readonly Callsign[] | null;
  /** What the user calls a link; its id unless given. */
  readonly linkName?: (transportId: string) => string | undefined;
}

/** How often outdated packets are thrown away. Whether one is outdated is decided at each look. */
const PRUNE_EVERY_MS = 1000;
const LONGEST_SEND_MS = 60_000;

/** Where all links meet: copies of one packet become one, and every transmission finds its links. */
export class TransportHub {
  private readonly timing: Timing;
  private readonly dedupWindowMs: number;
  private readonly ownEchoWindowMs: number;
  private readonly linkPath: NonNullable<TransportHubOptions['linkPath']>;
  private readonly linkName: TransportHubOptions['linkName'];
  private readonly links = new Map<string, { readonly transport: Transport; readonly leave: readonly Unsubscribe[] }>();
  private readonly seen = new Map<string, SeenFrame>();
  private prunedAt = 0;
  private transmitHold: string | null = null;
  private isReceivingPaused = false;

  private readonly frames = new ListenerSet<[ReceivedFrame]>();
  private readonly provenanceUpdates = new ListenerSet<[ProvenanceUpdate]>();
  private readonly repeats = new ListenerSet<[RepeatHeard]>();
  private readonly sentFrames = new ListenerSet<[SentFrame]>();
  private readonly otherFrames = new ListenerSet<[Frame, FrameMeta]>();
  private readonly linkFrames = new ListenerSet<[RawLinkFrame, FrameMeta]>();
  private readonly stateChanges = new ListenerSet<[string, TransportState, (Error | null)?]>();

  constructor(options: TransportHubOptions = {}) {
    this.timing = options.timing ?? systemTiming;
    this.dedupWindowMs = options.dedupWindowMs ?? 30_000;
    this.ownEchoWindowMs = options.ownEchoWindowMs ?? 600_000;
    this.linkPath = options.linkPath ?? (() => null);
    this.linkName = options.linkName;
  }

  nameOf(transportId: string): string {
    return this.linkName?.(transportId) || transportId;
  }

  add(transport: Transport): void {
    const { id } = transport;
    if (this.links.has(id)) throw new Error(`transport "${id}" is already registered`);
    const leave = [
      transport.onFrame((frame, meta) => this.ingest(frame, meta)),
      transport.onStateChange((state, error) => this.stateChanges.tell(id, state, error)),
    ];
    if (transport.onLinkFrame) leave.push(transport.onLinkFrame((frame, meta) => this.linkFrames.tell(frame, meta)));
    this.links.set(id, { transport, leave });
    if (this.isReceivingPaused) letWait(transport, true);
  }

  /** Forgets the link. Whoever removes one closes it first. */
  remove(id: string): void {
    for (const leave of this.links.get(id)?.leave ?? []) leave();
    this.links.delete(id);
  }

  get(id: string): Transport | undefined {
    return this.links.get(id)?.transport;
  }

  /** In the order in which they were added, like every list of links here. */
  list(): readonly Transport[] {
    return [...this.links.values()].map(({ transport }) => transport);
  }

  async connectAll(): Promise<readonly TransportFailure[]> {
    const failures: TransportFailure[] = [];
    await Promise.all(
      this.list().map(async (transport) => {
        try {
          await transport.connect();
        } catch (error) {
          failures.push({ transportId: transport.id, error: asError(error) });
        }
      }),
    );
    return failures;
  }

  async closeAll(): Promise<void> {
    await Promise.allSettled(this.list().map(async (transport) => transport.close()));
  }

  /** Lets servers wait, also those still to be added, while more has come in than is filed. */
  pauseReceiving(isPaused: boolean): void {
    this.isReceivingPaused = isPaused;
    for (const transport of this.list()) letWait(transport, isPaused);
  }

  aggregateState(): TransportState {
    const states = this.list().map((transport) => transport.state);
    if (states.length === 0) return 'idle';
    const best = (['connected', 'connecting', 'reconnecting'] as const).find((state) => states.includes(state));
    if (best !== undefined) return best;
    if (states.every((state) => state === 'closed')) return 'closed';
    return states.includes('error') ? 'error' : 'idle';
  }

  /** Why another station of the same operator transmits instead. Kept for those who ask before they transmit. */
  get transmitHeld(): string | null {
    return this.transmitHold;
  }

  setTransmitHold(reason: string | null): void {
    this.transmitHold = reason;
  }

  canTransmit(): boolean {
    return this.hasPathVia();
  }

  transmitBlockedReason(): string | null {
    const links = this.list();
    if (links.length === 0) return 'No transports are configured. Add APRS-IS or a TNC on the Radio tab.';
    const senders = links.filter((link) => link.capabilities.canTransmit);
    if (senders.length === 0) return 'Every configured transport is receive-only.';
    if (senders.some(isReady)) return null;
    const stateOf = ({ isUnanswered, state }: Transport) => (isUnanswered ? 'waiting for its server to answer' : state);
    const states = senders.map((link) => `${this.nameOf(link.id)} is ${stateOf(link)}`).join(', ');
    return `No transmit-capable transport is connected — ${states}.`;
  }

  /** The links with these ids; all links where none are named. */
  allowed(ids: readonly string[] = []): readonly Transport[] {
    return ids.length === 0 ? this.list() : this.list().filter((link) => ids.includes(link.id));
  }

  hasRfPath(ids?: readonly string[]): boolean {
    return this.allowed(ids).some((link) => isReady(link) && link.capabilities.isLocalRF);
  }

  hasInternetPath(ids?: readonly string[]): boolean {
    return this.allowed(ids).some((link) => isReady(link) && !link.capabilities.isLocalRF);
  }

  hasPathVia(ids?: readonly string[]): boolean {
    return this.allowed(ids).some(isReady);
  }

  /** A link that fails stands in the outcome; without any link to send on, the outcome is empty. */
  async send(
    frame: Frame,
    target: SendTarget = 'all',
    allowedIds?: readonly string[],
    options: SendOptions = {},
  ): Promise<SendOutcome> {
    const accepted: string[] = [];
    const failed: TransportFailure[] = [];
    const outcome = (): SendOutcome => ({ accepted: [...accepted], failed: [...failed] });
    const recordSent = this.sentRecorder(frame);

    const sendOn = async (link: Transport): Promise<void> => {
      try {
        const sent = options.pathAsWritten ? frame : this.frameOn(frame, link.id);
        const take = async () => {
          await link.send(sent);
          accepted.push(link.id);
          recordSent(link.id, sent);
        };
        await this.inTime(take());
      } catch (error) {
        failed.push({ transportId: link.id, error: asError(error) });
        throw error;
      }
    };
    const links = this.resolveTargets(target, allowedIds, frame);
    const sends = links.filter((link) => options.mayUse?.(link) ?? true).map(sendOn);
    const settled = Promise.allSettled(sends).then(() => {
      try {
        options.onSettled?.(outcome());
      } catch {
        // The frame is sent all the same.
      }
    });
    const firstAccepted = Promise.any(sends).catch(() => settled);
    await (options.until === 'first' ? firstAccepted : settled);
    return outcome();
  }

  /** A device that has hung leaves a write without an answer, and must not hold up what the other links have taken. */
  async inTime<Answer>(taken: Promise<Answer>, longestMs = LONGEST_SEND_MS): Promise<Answer> {
    let timer: TimerHandle;
    const tooLate = new Promise<never>((_, reject) => {
      timer = this.timing.setTimeout(() => reject(new Error('The link did not take the packet.')), longestMs);
    });
    return Promise.race([taken, tooLate]).finally(() => this.timing.clearTimeout(timer));
  }

  onFrame(listener: (received: ReceivedFrame) => void): Unsubscribe {
    return this.frames.add(listener);
  }

  onProvenance(listener: (update: ProvenanceUpdate) => void): Unsubscribe {
    return this.provenanceUpdates.add(listener);
  }

  onRepeatHeard(listener: (repeat: RepeatHeard) => void): Unsubscribe {
    return this.repeats.add(listener);
  }

  onSent(listener: (sent: SentFrame) => void): Unsubscribe {
    return this.sentFrames.add(listener);
  }

  /** Frames that carry something else than APRS. */
  onOtherFrame(listener: (frame: Frame, meta: FrameMeta) => void): Unsubscribe {
    return this.otherFrames.add(listener);
  }

  /** Frames of connected mode. */
  onLinkFrame(listener: LinkFrameListener): Unsubscribe {
    return this.linkFrames.add(listener);
  }

  onTransportStateChange(
    listener: (transportId: string, state: TransportState, error?: Error | null) => void,
  ): Unsubscribe {
    return this.stateChanges.add(listener);
  }

  private ingest(frame: Frame, meta: FrameMeta): void {
    if (frame.pid !== undefined) {
      if (!meta.fromCapture) this.otherFrames.tell(frame, meta);
      return;
    }
    // A recording brings all its lines, doubles included, and never takes the place of what is heard meanwhile.
    if (meta.fromCapture) {
      this.frames.tell({ frame, provenance: [meta] });
      return;
    }
    const now = this.timing.uptime();
    this.prune(now);
    const key = dedupKey(frame);
    const known = this.seen.get(key);
    if (known === undefined || this.isOutdated(known, now)) {
      this.seen.set(key, { frame, provenance: [meta], firstSeenAt: now, isOwn: false });
      this.frames.tell({ frame, provenance: [meta] });
      return;
    }
    if (known.provenance.some((copy) => copy.transportId === meta.transportId && !copy.sentByUs)) {
      this.repeats.tell({ frame, meta, provenance: [...known.provenance] });
      return;
    }
    known.provenance.push(meta);
    const arrival = { frame, meta };
    const update = { frame: known.frame, provenance: [...known.provenance], arrival };
    this.provenanceUpdates.tell(known.isOwn ? { ...update, echo: arrival } : update);
  }

  /** Notes the links as they take the frame. Every send starts anew, so that echoes belong to the latest one. */
  private sentRecorder(original: Frame): (transportId: string, sent: Frame) => void {
    const provenance: FrameMeta[] = [];
    let record: SeenFrame | null = null;
    return (transportId, sent) => {
      const now = this.timing.uptime();
      const link = this.get(transportId);
      const isLocalRF = link?.capabilities.isLocalRF ?? false;
      const sentOn: FrameMeta = { transportId, isLocalRF, receivedAt: this.timing.now(), sentByUs: true };
      provenance.push(sentOn);
      if (record === null) {
        this.prune(now);
        record = { frame: sent, provenance: [sentOn], firstSeenAt: now, isOwn: true };
        this.seen.set(dedupKey(original), record);
      } else {
        record.provenance.push(sentOn);
      }
      const raw = link?.lineOf?.(sent) ?? sent.raw;
      this.sentFrames.tell({ frame: { ...sent, raw }, provenance: [...provenance], sentOn });
    };
  }

  private prune(now: number): void {
    if (now - this.prunedAt < PRUNE_EVERY_MS) return;
    this.prunedAt = now;
    for (const [key, record] of this.seen) {
      if (this.isOutdated(record, now)) this.seen.delete(key);
    }
  }

  private isOutdated(record: SeenFrame, now: number): boolean {
    return now - record.firstSeenAt > (record.isOwn ? this.ownEchoWindowMs : this.dedupWindowMs);
  }

  private frameOn(frame: Frame, transportId: string): Frame {
    const path = this.linkPath(transportId, frame);
    if (path === null || isSamePath(path, frame.path)) return frame;
    const rerouted = { ...frame, path };
    return { ...rerouted, raw: formatTnc2(rerouted) };
  }

  private resolveTargets(target: SendTarget, allowedIds: readonly string[] | undefined, frame: Frame) {
    const radioOnly = frameBlocksInternet(frame);
    const candidates = this.allowed(allowedIds).filter(
      (link) => isReady(link) && (link.capabilities.isLocalRF || !radioOnly),
    );
    if (typeof target === 'object') return candidates.filter((link) => link.id === target.transportId);
    const internet = candidates.filter((link) => !link.capabilities.isLocalRF);
    switch (target) {
      case 'first':
        return candidates.slice(0, 1);
      case 'rf':
        return candidates.filter((link) => link.capabilities.isLocalRF);
      case 'internet':
        return internet.length > 0 ? internet : candidates;
      case 'internet-only':
        return internet;
      case 'all':
        return candidates;
    }
  }
}

/** A packet that was heard or sent lately, by which further copies of it are known. */
interface SeenFrame {
  /** The first copy. */
  readonly frame: Frame;
  readonly provenance: FrameMeta[];
  readonly firstSeenAt: number;
  readonly isOwn: boolean;
}

/** Sends a frame, and answers as soon as one link has taken it; `settled` resolves when every link has answered. */
export async function sendUntilTaken(
  hub: Pick<TransportHub, 'send'>,
  frame: Frame,
  target: SendTarget = 'all',
  allowedIds: readonly string[] = [],
  mayUse?: SendOptions['mayUse'],
): Promise<{ readonly first: SendOutcome; readonly settled: Promise<SendOutcome> }> {
  let onSettled!: (outcome: SendOutcome) => void;
  const settled = new Promise<SendOutcome>((resolve) => {
    onSettled = resolve;
  });
  return { first: await hub.send(frame, target, allowedIds, { mayUse, until: 'first', onSettled }), settled };
}

/** A radio brings little, and whoever calls for help or needs a digipeater there can't wait for a disk. */
function letWait(link: Transport, isPaused: boolean): void {
  if (!link.capabilities.isLocalRF) link.pauseReceiving?.(isPaused);
}

function isReady(link: Transport): boolean {
  return link.capabilities.canTransmit && link.state === 'connected' && !link.isUnanswered;
}

function isSamePath(one: readonly Callsign[], other: readonly Callsign[]): boolean {
  const written = (hop: Callsign | undefined) => hop && formatCallsign(hop, true);
  return one.length === other.length && one.every((hop, place) => written(hop) === written(other[place]));
}

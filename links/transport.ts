import { type Frame, formatCallsign, type RawLinkFrame } from '../core';
import { ListenerSet, type Unsubscribe } from './listener-set';

/** What every link to the outside is to the rest of the station: an APRS-IS server, a TNC, a modem, a replayed log. */
export interface Transport {
  /** Unique within one hub. A channel's link has the channel's id. */
  readonly id: string;
  readonly kind: TransportKind;
  /** Asked at every decision: a TNC may turn out to be receive-only only once it is connected. */
  readonly capabilities: TransportCapabilities;
  readonly state: TransportState;
  readonly lastError: Error | null;
  /** It is connected, but whoever should be at the other end hasn't said a word yet. */
  readonly isUnanswered?: boolean;
  connect(): Promise<void>;
  close(): Promise<void>;
  /** Rejects when the link doesn't take the frame. */
  send(frame: Frame, options?: LinkSendOptions): Promise<void>;
  /** The line that the link makes of a frame. Without this it is the frame's own. */
  lineOf?(frame: Frame): string;
  onFrame(listener: FrameListener): Unsubscribe;
  onStateChange(listener: StateListener): Unsubscribe;
  /** From now on nothing is transmitted on this link while `refusal` gives a reason, whoever asks. */
  guardTransmit?(refusal: TransmitRefusal): void;
  /** Lets the other side wait with what it sends, until it is told otherwise. */
  pauseReceiving?(isPaused: boolean): void;
  /** AX.25 frames of connected mode; only links that carry whole AX.25 frames have them. */
  onLinkFrame?(listener: LinkFrameListener): Unsubscribe;
}

export interface LinkSendOptions {
  /** A program that has the station for its TNC sends it, under a callsign of its own. The station then needs none. */
  readonly forProgram?: boolean;
}

export type TransportState = 'idle' | 'connecting' | 'connected' | 'reconnecting' | 'error' | 'closed';

export type TransportKind =
  'aprs-is' | 'kiss-tcp' | 'kiss-bt-classic' | 'kiss-ble' | 'kiss-serial' | 'audio' | 'replay' | 'loopback';

export interface TransportCapabilities {
  readonly canTransmit: boolean;
  /** The link is a radio on the air at this station. */
  readonly isLocalRF: boolean;
  /** The link carries a frame's digipeater path. */
  readonly supportsPath: boolean;
}

/** How one copy of a frame arrived or left. */
export interface FrameMeta {
  readonly transportId: string;
  readonly isLocalRF: boolean;
  /** Milliseconds since the epoch. */
  readonly receivedAt: number;
  /** The copy comes from a recording: nobody has sent it just now, and nobody waits for an answer. */
  readonly fromCapture?: boolean;
  /** Somebody is watching the recording, so what it brings is shown like what is heard. */
  readonly watched?: boolean;
  /** How the frame entered APRS-IS, and the gate that took it there. */
  readonly qConstruct?: string;
  readonly igate?: string;
  /** The station's own transmission on that link. */
  readonly sentByUs?: boolean;
}

/** The copies of one frame in the order they were recorded, the first one first. */
export type Provenance = readonly FrameMeta[];

/** All copies of one frame in a single record. */
interface CollapsedProvenance extends FrameMeta {
  readonly onInternet: boolean;
  readonly sentVia: readonly string[];
}

type FrameListener = (frame: Frame, meta: FrameMeta) => void;
export type LinkFrameListener = (frame: RawLinkFrame, meta: FrameMeta) => void;
/** `error` is absent where the change has none to tell of. */
type StateListener = (state: TransportState, error?: Error | null) => void;

/** Why the station may not transmit now, or null when it may. */
type TransmitRefusal = () => string | null;

/** What all links have in common: who they are, their state, and who listens. */
export abstract class BaseTransport implements Transport {
  readonly id: string;
  readonly kind: TransportKind;
  private ownCapabilities: TransportCapabilities;
  private ownState: TransportState = 'idle';
  private ownError: Error | null = null;
  private transmitRefusal: TransmitRefusal = () => null;
  private readonly frameListeners = new ListenerSet<Parameters<FrameListener>>();
  private readonly stateListeners = new ListenerSet<Parameters<StateListener>>();

  constructor(id: string, kind: TransportKind, capabilities: TransportCapabilities) {
    this.id = id;
    this.kind = kind;
    this.ownCapabilities = capabilities;
  }

  get capabilities(): TransportCapabilities {
    return this.ownCapabilities;
  }

  get state(): TransportState {
    return this.ownState;
  }

  get lastError(): Error | null {
    return this.ownError;
  }

  abstract connect(): Promise<void>;
  abstract close(): Promise<void>;
  abstract send(frame: Frame, options?: LinkSendOptions): Promise<void>;

  onFrame(listener: FrameListener): Unsubscribe {
    return this.frameListeners.add(listener);
  }

  onStateChange(listener: StateListener): Unsubscribe {
    return this.stateListeners.add(listener);
  }

  guardTransmit(refusal: TransmitRefusal): void {
    this.transmitRefusal = refusal;
  }

  /** First in everything that puts a frame on the air or on the internet. */
  protected requireTransmitAllowed({ forProgram = false }: LinkSendOptions = {}): void {
    const reason = forProgram ? null : this.transmitRefusal();
    if (reason !== null) throw new Error(reason);
  }

  protected setCapabilities(changed: Partial<TransportCapabilities>): void {
    this.ownCapabilities = { ...this.ownCapabilities, ...changed };
  }

  /** Without an error, the last one stays known until the link is up again or closed; null forgets it. */
  protected setState(state: TransportState, error?: Error | null): void {
    if (state === this.ownState && error === undefined) return;
    this.ownState = state;
    if (error !== undefined) this.ownError = error;
    else if (state === 'connected' || state === 'closed') this.ownError = null;
    this.stateListeners.tell(state, error);
  }

  protected emitFrame(frame: Frame, meta: FrameMeta): void {
    this.frameListeners.tell(frame, meta);
  }

  protected meta(receivedAt: number, extra?: Partial<FrameMeta>): FrameMeta {
    return { transportId: this.id, isLocalRF: this.capabilities.isLocalRF, receivedAt, ...extra };
  }
}

export function requireConnected(transport: Transport): void {
  if (transport.state === 'connected') return;
  throw new Error(`transport "${transport.id}" is ${transport.state}, cannot transmit`);
}

/**
 * What makes two copies the same packet: everything but the path, which every digipeater changes, and the line end that
 * many radios send and gates cut off.
 */
export function dedupKey(frame: Frame): string {
  const payload = frame.payload.replace(/[\r\n]+$/, '');
  return `${formatCallsign(frame.source)}>${formatCallsign(frame.destination)}:${payload}`;
}

export function heardOnRF(provenance: Provenance): boolean {
  return provenance.some((copy) => copy.isLocalRF);
}

export function heardOnInternet(provenance: Provenance): boolean {
  return provenance.some((copy) => !copy.isLocalRF);
}

/** One record for all copies, told from the first one off the air where there is one. */
export function collapseProvenance(provenance: Provenance): CollapsedProvenance | null {
  const told = provenance.find((copy) => copy.isLocalRF) ?? provenance[0];
  if (told === undefined) return null;
  return {
    ...told,
    isLocalRF: heardOnRF(provenance),
    onInternet: heardOnInternet(provenance),
    sentVia: provenance.map((copy) => copy.transportId),
  };
}

export function provenanceLabel(provenance: Provenance): 'both' | 'rf' | 'internet' | 'unknown' {
  const onRF = heardOnRF(provenance);
  const onInternet = heardOnInternet(provenance);
  if (onRF && onInternet) return 'both';
  if (onRF) return 'rf';
  return onInternet ? 'internet' : 'unknown';
}

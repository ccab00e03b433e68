/*
 * Sets the contracts for three gateways, each built by a factory from its deps and then driven
 * through the same start, reconfigure and stop, typed by its own section of AppConfig. Frames are
 * pushed in through the note methods, and each gateway also gets the hub. State comes out as a
 * whole object, readable at `state` and handed to `onChange`. A factory may be null, so it has to
 * be checked before a gateway is built.
 */
import type { AppConfig } from '../../config/app-config';
import { type DigiCounters, type DigipeaterEvent, EMPTY_DIGI_COUNTERS } from '../../config/digipeater-settings';
import { EMPTY_COUNTERS, type IgateCounters, type IgateEvent } from '../../config/igate-settings';
import { EMPTY_KISS_SERVER_STATE, type KissServerState } from '../../config/kiss-server-settings';
import type { Frame, RawLinkFrame } from '../../core';
import type { Timing } from '../../foundation/timing';
import type { Channel } from '../../links/channel';
import type { FrameMeta, Provenance } from '../../links/transport';
import type { HeardCopy, TransportHub } from '../../links/transport-hub';
import type { HandledMark } from '../../storage';

/** Gates packets between the air and the internet. */
export interface IgateRuntime extends GatewayRuntime<AppConfig['igate']> {
  readonly running: boolean;
  readonly state: IgateState;
  noteFrame(frame: Frame, provenance: Provenance): void;
  /**
   * `arrival` is null when no heard copy belongs to the frame, so an implementation can't rely on
   * it.
   */
  noteHeard(frame: Frame, provenance: Provenance, arrival: HeardCopy | null): void;
}

export interface IgateState {
  readonly counters: IgateCounters;
  readonly events: readonly IgateEvent[];
}

export interface IgateDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  readonly tocall: string;
  /**
   * Gets the direction but not the frame, so it can count gated packets but can't tell which one
   * it was.
   */
  readonly meterGated: (direction: 'toInternet' | 'toRf') => void;
  readonly onChange: (state: IgateState) => void;
  /** Answers the packet's id in the log. */
  readonly noteHandled: (frame: Frame, mark: HandledMark, receivedAt: number) => Promise<number | null>;
  readonly logTransmitted: (frame: Frame, at: number) => Promise<number | null>;
}

/** Repeats packets by radio. */
export interface DigipeaterRuntime extends GatewayRuntime<AppConfig['digipeater']> {
  readonly state: DigipeaterState;
  /** Sends the held packets that are due. */
  flush(): void;
  noteFrame(frame: Frame, provenance: Provenance): void;
  noteArrival(frame: Frame, meta: FrameMeta, provenance: Provenance): void;
  noteRepeat(frame: Frame, meta: FrameMeta): void;
}

export interface DigipeaterState {
  readonly counters: DigiCounters;
  readonly events: readonly DigipeaterEvent[];
}

export interface DigipeaterDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  readonly meterDigipeat: () => void;
  readonly isBlocked: (callsign: string) => boolean;
  readonly onChange: (state: DigipeaterState) => void;
  readonly noteHandled: (frame: Frame, mark: HandledMark, receivedAt: number) => Promise<number | null>;
  /**
   * `packetId` may be null, as may the answer of `noteHandled`, so a repeat can be reported even
   * when the log gave no id.
   */
  readonly noteRepeated: (frame: Frame, own: string, at: number, packetId: number | null) => void;
}

/** Lets other programs use the station's radios. */
export interface KissServerRuntime extends GatewayRuntime<AppConfig['kissServer']> {
  readonly state: KissServerState;
  /** The number of programs. */
  readonly connected: number;
  /** Whether a program sends as this callsign. */
  speaksFor(callsign: string): boolean;
  noteFrame(frame: Frame, provenance: Provenance): void;
  noteCopy(frame: Frame, meta: FrameMeta): void;
  noteLinkFrame(frame: RawLinkFrame, meta: FrameMeta): void;
}

export interface KissServerDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  readonly tocall: string;
  readonly onChange: (state: KissServerState) => void;
  readonly note: (text: string) => void;
  readonly onProgramLinkFrame: (own: string, remote: string) => void;
  /**
   * Unlike the function of this name in IgateDeps, it also takes the transports, as a list,
   * because one frame can go out on several; `isLocalRF` tells them apart.
   */
  readonly logTransmitted: (
    frame: Frame,
    at: number,
    transports: readonly { readonly id: string; readonly isLocalRF: boolean }[],
  ) => Promise<number | null>;
}

/** The settings that all three are started and changed with. */
export interface RuntimeOptions<Settings> {
  readonly config: Settings;
  readonly stationCallsign: string;
  readonly channels: readonly Channel[];
}

export interface GatewayRuntime<Settings> {
  start(settings: RuntimeOptions<Settings>): void;
  /**
   * Takes the full options, as `start` does, not a patch: the callsign and channels must be passed
   * again even when only `config` changed.
   */
  reconfigure(settings: RuntimeOptions<Settings>): void;
  stop(): void;
}

/** Null where the platform or the build has none. */
export interface GatewaysFeature {
  readonly igate: ((deps: IgateDeps) => IgateRuntime) | null;
  readonly digipeater: ((deps: DigipeaterDeps) => DigipeaterRuntime) | null;
  readonly kissServer: ((deps: KissServerDeps) => KissServerRuntime) | null;
}

/**
 * With all three null, code that checks a factory before calling it builds no gateway.
 */
export const NO_GATEWAYS: GatewaysFeature = { igate: null, digipeater: null, kissServer: null };

/**
 * `counters` is the imported object itself, not a copy, and readonly holds only at compile time.
 * Build a new state to count; writing into this one would change it for everyone who shares it.
 */
export const IDLE_IGATE: IgateState = { counters: EMPTY_COUNTERS, events: [] };
export const IDLE_DIGIPEATER: DigipeaterState = { counters: EMPTY_DIGI_COUNTERS, events: [] };
/**
 * This is a second name for the same object, so both compare as identical.
 */
export const IDLE_KISS_SERVER: KissServerState = EMPTY_KISS_SERVER_STATE;

/*
 * Passes packets between radios and APRS-IS. Each frame enters by noteFrame, which first updates
 * the list of heard stations and then starts gateUp for radio frames or gateDown for internet
 * ones, without waiting for them. That list ties the two directions together: it decides which
 * radios can reach an addressee, and whether a packet going up is marked as answerable. Several
 * passes may be under way at once, so shared counters, events and limiter entries are updated in
 * single steps between awaits. What changes is told through onChange as a whole new state.
 */
import { type IgateSettings, igateIsChannel, igateRfChannel, rosterEntries } from '../../config/igate-settings';
import {
  type Callsign,
  callsignEquals,
  type Frame,
  type PacketMessage,
  parseCallsign,
  parsePacket,
  wasDigipeated,
} from '../../core';
import { detached } from '../../foundation/detached';
import type { Timing } from '../../foundation/time/timing';
import { AprsIsTransport } from '../../links/aprs-is/aprs-is-transport';
import type { Channel } from '../../links/channels/channel';
import type { FrameMeta, Provenance, Transport } from '../../links/transport';
import type { HeardCopy, TransportHub } from '../../links/transport-hub';
import type { HandledMark } from '../../storage';
import type { GatewayRuntime, RuntimeOptions } from './gateway-links';
import { canSend, isTaken, transmittable, withNewest } from './gateway-links';
import {
  formatForInternet,
  type MessageFacts,
  packetForInternet,
  policyAllowsToRf,
  qConstructFor,
} from './gating-policy';
import { HeardList } from './heard-list';
import { EMPTY_COUNTERS, type IgateCounters, type IgateEvent, type IgateState } from './igate-state';
import type { RosterEntry } from './roster';
import { wrapThirdParty } from './third-party';
import { TxLimiter } from './tx-limiter';

export interface IgateDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  readonly tocall: string;
  readonly meterGated: (direction: 'toInternet' | 'toRf') => void;
  readonly onChange: (state: IgateState) => void;
  /** Answers the packet's id in the log. */
  readonly noteHandled: (frame: Frame, mark: HandledMark, receivedAt: number) => Promise<number | null>;
  readonly logTransmitted: (frame: Frame, at: number) => Promise<number | null>;
}

/** What the gate works by while it runs. */
interface Gate {
  readonly callsign: Callsign;
  readonly settings: IgateSettings;
  readonly channels: readonly Channel[];
  readonly roster: readonly RosterEntry[];
}

/**
 * Picking the public keys leaves the private members out of the type, so a plain object with the
 * same public members fits it too.
 */
export type IgateRuntime = Pick<Igate, keyof Igate>;

/** Passes what the radios hear to APRS-IS, and what stations nearby need from there to the radios. */
export class Igate implements GatewayRuntime<IgateSettings> {
  private readonly deps: IgateDeps;
  private readonly heard = new HeardList();
  private readonly limiter = new TxLimiter();
  /**
   * Null means stopped. It is replaced as a whole and never altered, so a pass that has taken hold
   * of it works by the same settings to its end.
   */
  private gate: Gate | null = null;
  private counters: IgateCounters = EMPTY_COUNTERS;
  private events: readonly IgateEvent[] = [];
  /** How many stations nearby the screens show. */
  private heardAsTold = 0;

  constructor(deps: IgateDeps) {
    this.deps = deps;
  }

  get running(): boolean {
    return this.gate !== null;
  }

  /**
   * The number of heard stations is worked out at each reading, because it shrinks with time
   * alone. The one stored in counters stays 0.
   */
  get state(): IgateState {
    return { counters: { ...this.counters, heard: this.heard.size(this.uptime()) }, events: this.events };
  }

  /**
   * Stopping first forgets the heard stations and the limiter's history. Where the settings can't
   * work, it ends there, with the old events still readable.
   */
  start(settings: RuntimeOptions<IgateSettings>): void {
    this.stop();
    this.gate = gateBy(settings);
    if (!this.gate) return;
    this.events = [];
    this.counters = { ...EMPTY_COUNTERS, startedAt: this.now() };
    this.changed();
  }

  /** Whom it has heard and what it has done stay known. */
  reconfigure(settings: RuntimeOptions<IgateSettings>): void {
    // Falls back to start() in two cases: nothing runs yet, or the new settings can't work, and
    // then start() leaves the gate stopped.
    const gate = gateBy(settings);
    if (!this.gate || !gate) {
      this.start(settings);
      return;
    }
    this.gate = gate;
    this.changed();
  }

  stop(): void {
    this.gate = null;
    this.heard.clear();
    this.limiter.clear();
    // The counts stay as they were; startedAt 0 alone marks the gate as not running.
    this.counters = { ...this.counters, startedAt: 0 };
    this.changed();
  }

  /**
   * The first copy decides the direction. Frames that come from a capture are left out altogether.
   */
  noteFrame(frame: Frame, provenance: Provenance): void {
    const [meta] = provenance;
    if (!meta || meta.fromCapture) return;
    // First of all, so that the packet itself tells where its sender is.
    this.hearCopy(frame, meta);
    if (!meta.isLocalRF) detached('igate.toRf', this.gateDown(frame, meta));
    else if (!meta.sentByUs) detached('igate.toInternet', this.gateUp(frame, meta));
  }

  noteHeard(frame: Frame, provenance: Provenance, arrival: HeardCopy | null): void {
    // Another callsign of the station's own isn't a neighbour because a second radio hears it.
    if (provenance.some(({ sentByUs }) => sentByUs)) return;
    // Without a copy that has just arrived, the first one that came by radio stands for the frame.
    const byRadio = provenance.find(({ isLocalRF }) => isLocalRF);
    if (arrival) this.hearCopy(arrival.frame, arrival.meta);
    else if (byRadio) this.hearCopy(frame, byRadio);
  }

  private hearCopy(frame: Frame, { transportId, isLocalRF, fromCapture, sentByUs }: FrameMeta): void {
    if (fromCapture || sentByUs) return;
    if (this.gate && callsignEquals(frame.source, this.gate.callsign)) return;
    const at = this.uptime();
    // The radio's id is kept along with the station, since answers go out by a radio that heard
    // it.
    if (isLocalRF) this.heard.hear(frame, at, transportId);
    else this.heard.hearInternet(frame, at);
    // Not all that is heard is passed on, and so tells of itself. Whoever has fallen silent never does.
    if (this.gate && this.heard.size(at) !== this.heardAsTold) this.changed();
  }

  private async gateUp(frame: Frame, meta: FrameMeta): Promise<void> {
    // Gate and link are taken before the first await. Without a link ready to send, the packet is
    // dropped, not queued.
    const { gate, deps } = this;
    const server = gate && this.internetTransport(gate);
    if (!gate || !server) return;
    const checked = packetForInternet(frame, { sentByUs: meta.sentByUs === true });
    if (!checked.ok || (gate.settings.directOnly && wasDigipeated(frame))) return;

    const { toRf, messages } = gate.settings;
    // Counts radios that can transmit now. A station heard directly still gets the unanswerable
    // mark while its radio is held.
    const canAnswer = this.radiosFor(checked.packet.source, gate).length > 0;
    const qConstruct = qConstructFor({ canTransmitToRf: toRf && messages, heardDirectly: canAnswer });
    const line = formatForInternet(checked.packet, gate.callsign, qConstruct);
    if (!(await isTaken(server.sendRaw(line)))) return;

    deps.meterGated('toInternet');
    // Comes after the server has taken the line, so a failed send isn't counted. Reading and
    // writing without an await between them loses no count when passes overlap.
    this.counters = { ...this.counters, toInternet: this.counters.toInternet + 1 };
    const packetId = await deps.noteHandled(frame, 'gate-is', meta.receivedAt);
    this.record({ at: this.now(), direction: 'up', summary: line, packetId });
  }

  /**
   * Checks run from policy to radios to limiter, and each one ends the pass. A packet that no
   * radio could carry therefore uses up nothing of the limit.
   */
  private async gateDown(frame: Frame, routing: FrameMeta): Promise<void> {
    const { gate, deps, heard, limiter } = this;
    if (!gate?.settings.toRf) return;
    const { callsign: gateCallsign, settings, roster } = gate;
    const at = this.now();
    const uptime = this.uptime();
    const packet = parsePacket(frame, at);
    const message = packet.message ? factsOf(packet.message) : null;
    const context = { gateCallsign, routing, heard, now: uptime, settings: { ...settings, roster } };
    // Null is the policy's consent; any other answer is a refusal.
    if (policyAllowsToRf(frame, message, packet.position !== undefined, context) !== null) return;

    const carried = wrapThirdParty(frame, { gateCallsign, tocall: deps.tocall, path: pathFor(settings) });
    const addressee = message?.isDirected ? parseCallsign(message.addressee) : null;
    // A directed message goes where its addressee was heard, other traffic to the one radio of the
    // settings.
    const radios = addressee ? this.radiosFor(addressee, gate) : this.rosterRadios(gate);
    if (radios.length === 0) return;
    const refusal = limiter.check(carried, uptime);
    if (refusal !== null) {
      // A repeat is dropped silently. The limited count is for packets held back by the rate.
      if (refusal === 'duplicate') return;
      this.counters = { ...this.counters, limited: this.counters.limited + 1 };
      this.changed();
      return;
    }
    // Has to come before the await below. Of seven messages arriving in one piece, all would
    // otherwise pass the check before the first was recorded.
    limiter.record(carried, uptime);
    let wasTaken = false;
    // Once a radio has taken the frame, ||= skips the send for the rest, so it goes out once.
    for (const radio of radios) wasTaken ||= await isTaken(radio.send(carried));
    if (!wasTaken) {
      // Needs the same uptime that was recorded, as the limiter finds the entry by it.
      limiter.takeBack(carried, uptime);
      return;
    }

    deps.meterGated('toRf');
    const { toRf, messagesToRf } = this.counters;
    this.counters = { ...this.counters, toRf: toRf + 1, messagesToRf: messagesToRf + (addressee ? 1 : 0) };
    const packetId = await deps.logTransmitted(carried, at);
    this.record({ at, direction: 'down', summary: carried.raw, packetId });
  }

  /**
   * Null where no channel is chosen, its link isn't an APRS-IS one, or that link can't send at
   * present.
   */
  private internetTransport({ settings, channels }: Gate): AprsIsTransport | null {
    const channel = igateIsChannel(settings, channels);
    const link = channel && this.deps.hub.get(channel.id);
    return link instanceof AprsIsTransport && canSend(link) ? link : null;
  }

  private rosterRadios({ settings, channels }: Gate): readonly Transport[] {
    const channel = igateRfChannel(settings, channels);
    const radio = channel && transmittable(this.deps.hub, channel.id);
    return radio ? [radio] : [];
  }

  /** The radios by which a station can be answered: one is enough, and the next one serves where it takes nothing. */
  private radiosFor(callsign: Callsign, { settings: { rfChannelId } }: Gate): readonly Transport[] {
    const ids = this.heard.transportsThatHeard(callsign, this.uptime());
    // A radio fixed in the settings narrows the choice to itself, and to none if it hasn't heard
    // the station.
    const allowed = ids.filter((id) => rfChannelId === '' || rfChannelId === id);
    return allowed.flatMap((id) => transmittable(this.deps.hub, id) ?? []);
  }

  private record(event: IgateEvent): void {
    this.events = withNewest(event, this.events);
    this.counters = { ...this.counters, last: event };
    this.changed();
  }

  private changed(): void {
    // Read once, so that heardAsTold is the very number handed to onChange. hearCopy compares with
    // it to notice a change.
    const { state } = this;
    this.heardAsTold = state.counters.heard;
    this.deps.onChange(state);
  }

  private now(): number {
    return this.deps.timing.now();
  }

  /**
   * Measures ages: the heard list, the policy and the limiter go by it, while events and the log
   * carry now(). The two mustn't be mixed.
   */
  private uptime(): number {
    return this.deps.timing.uptime();
  }
}

/** Null where it can't work. The radio side is no reason: without it, the gate still passes to APRS-IS. */
function gateBy({ config, stationCallsign, channels }: RuntimeOptions<IgateSettings>): Gate | null {
  // Needs a readable callsign, the internet direction switched on, and a channel for it that may
  // transmit.
  const callsign = parseCallsign(stationCallsign);
  const canPass = config.toInternet && igateIsChannel(config, channels)?.isTransmit === true;
  return canPass && callsign ? { callsign, settings: config, channels, roster: rosterEntries(config) } : null;
}

/**
 * Acknowledgements, rejections and queries count as directed like messages. A kind named in
 * neither line gets false for both.
 */
function factsOf({ kind, addressee }: PacketMessage): MessageFacts {
  return {
    isDirected: kind === 'message' || kind === 'ack' || kind === 'rej' || kind === 'query',
    isBulletin: kind === 'bulletin' || kind === 'announcement',
    addressee,
  };
}

/**
 * A hop that can't be read is left out, and the others keep their order.
 */
function pathFor({ txPath }: IgateSettings): readonly Callsign[] {
  return txPath.flatMap((text) => {
    const hop = parseCallsign(text);
    return hop ? [{ call: hop.call, ssid: hop.ssid }] : [];
  });
}

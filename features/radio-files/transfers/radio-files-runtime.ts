import { dequal } from 'dequal';
import { type Frame, latin1ToBytes, parseCallsign, sameBaseCallsign } from '../../../core';
import { detached } from '../../../foundation/detached';
import { systemTiming, type TimerHandle, type Timing } from '../../../foundation/time/timing';
import { transmitCallsignBlock } from '../../../links/guarded-hub';
import type { Unsubscribe } from '../../../links/listener-set';
import type { FrameMeta } from '../../../links/transport';
import type { StationFrame } from '../pacsat/pacsat-air';
import { isPacsatPid } from '../pacsat/pacsat-frames';
import { PacsatStation } from '../pacsat/pacsat-station';
import { MAX_FILE_BODY, MAX_UNPACKED } from '../pacsat/pacsat-timing';
import type { PieceCell } from '../pacsat/piece-map';
import type { HoldReason, RadioTransfer, TransferTarget } from '../pacsat/radio-transfer';
import {
  ASSUMED_LINK,
  type ChannelLink,
  type ChannelTransfer,
  type FileChannel,
  type KeptTransfer,
  type SendRefusal,
  type SendResult,
  type StationOnChannel,
} from './channel-transfer';
import { fileChannels, isReady } from './file-channels';
import { describeFileFrame } from './file-frame-text';
import { FrameSender } from './frame-sender';
import { PartialKeeper } from './partial-keeper';
import type { RadioFilesDeps } from './radio-files-deps';
import { holdLogLine, stateLogLine, targetInLog } from './transfer-log';
import { TransferPauses } from './transfer-pauses';

/** How often the station looks whether a radio is back that it waits for. */
const RADIO_POLL_MS = 3000;

const AFTER_FAULT_MS = 3000;
const LINK_REPORT_MS = 60_000;
const LINK_REPORT_CHANGE = 0.25;
const PIECE_CELLS = 240;
/** The longest that a sender is silent in the midst of a file. */
const SAME_FREQUENCY_MS = 60_000;
/** Unfinished files of a trusted station. Anybody can send under its callsign, and mustn't fill the disk. */
const MOST_UNASKED = 5;

interface SendFileRequest {
  readonly channelId: string;
  /** Null for everyone. */
  readonly to: string | null;
  readonly body: Uint8Array;
  readonly name: string;
  readonly mimeType: string;
}

/**
 * Carries files over the station's radio channels, each with a protocol station of its own. It hears the hub's frames,
 * transmits on the links themselves, and has one timer for all.
 */
export class RadioFiles {
  private readonly deps: RadioFilesDeps;
  private readonly timing: Timing;
  private readonly sender: FrameSender;
  private readonly pauses: TransferPauses;
  private readonly keeper: PartialKeeper;
  /** By the id of their channel. */
  private readonly stations = new Map<string, PacsatStation>();
  /** That of the stations. */
  private callsign = '';
  /** What was last seen of each transfer, by its id. */
  private readonly states = new Map<string, RadioTransfer['state']>();
  private readonly holds = new Map<string, HoldReason | null>();
  private readonly linkReports = new Map<string, { readonly bps: number; readonly at: number }>();
  private subscriptions: readonly Unsubscribe[] = [];
  private timer: TimerHandle | null = null;
  /** When the uptime began, by the clock of that moment. */
  private readonly epoch: number;
  private holdsClock = false;
  /** The radios that are taking frames right now. */
  private readonly sending = new Set<string>();
  private isRestoring = false;
  private hasStopped = false;

  constructor(deps: RadioFilesDeps) {
    this.deps = deps;
    this.timing = deps.timing ?? systemTiming;
    this.epoch = this.timing.now() - this.timing.uptime();
    this.sender = new FrameSender(deps);
    this.pauses = new TransferPauses(deps);
    this.keeper = new PartialKeeper(deps);
  }

  /** Called once, with what an earlier run left unfinished. */
  start(kept: readonly KeptTransfer[]): void {
    const { hub, note, dropPartial } = this.deps;
    this.subscriptions = [
      hub.onOtherFrame((frame, meta) => this.hear(frame, meta)),
      hub.onFrame(({ frame, provenance: [meta] }) => meta && this.hearOther(frame, meta)),
      // The internet may have brought it before the radio, or another radio.
      hub.onProvenance(({ arrival: { frame, meta } }) => this.hearOther(frame, meta)),
    ];
    let [incoming, outgoing] = [0, 0];
    const now = this.now();
    this.isRestoring = true;
    for (const { channelId, snapshot } of kept) {
      const station = this.stationFor(channelId);
      const isOutgoing = 'kind' in snapshot;
      const id = isOutgoing ? station?.restoreOutgoing(snapshot, now) : station?.restore(snapshot, now);
      if (!id) dropPartial?.(snapshot.id);
      else if (isOutgoing) outgoing++;
      else incoming++;
    }
    this.isRestoring = false;
    if (incoming > 0) note(`kept ${incoming} part-received file(s) across the restart, stalled until heard`);
    if (outgoing > 0) note(`kept ${outgoing} file(s) being sent across the restart, paused until resumed`);
  }

  stop(): void {
    this.hasStopped = true;
    for (const end of this.subscriptions) end();
    this.stations.clear();
    this.cancelTimer();
    this.holdClock(false);
  }

  /** For the moments at which a phone that sleeps lets the station work. */
  tick(): void {
    if (this.stations.size > 0) this.wake();
  }

  /** The newest one first. */
  transfers(): readonly ChannelTransfer[] {
    return [...this.stations]
      .flatMap(([channelId, station]) =>
        station.transfers().map((one) => this.pauses.rowOf(this.byTheClock(one), channelId)),
      )
      .sort((one, other) => beganAt(other.transfer) - beganAt(one.transfer));
  }

  channels(): readonly FileChannel[] {
    return fileChannels(this.deps.hub);
  }

  linkFor(channelId: string): ChannelLink {
    const link = this.stations.get(channelId)?.link();
    if (link?.measured) return link;
    const bps = this.deps.linkBaud?.(channelId) ?? null;
    return bps === null ? ASSUMED_LINK : { bps, measured: true };
  }

  /** Why a file that takes so many bytes on the air can't be sent on a channel; null when it can. */
  refusal(channelId: string, onAirBytes: number): SendRefusal | null {
    if (transmitCallsignBlock(this.ownCallsign())) return 'callsign';
    if (this.deps.hub.transmitHeld !== null) return 'held';
    if (onAirBytes > MAX_FILE_BODY) return 'too-big';
    return this.channels().some(({ id }) => id === channelId) ? null : 'channel';
  }

  send({ channelId, to, body, name, mimeType }: SendFileRequest): SendResult {
    const refused = this.refusal(channelId, 0) ?? (body.length > MAX_UNPACKED ? 'too-big' : null);
    if (refused) return { refused };
    const station = this.stationFor(channelId);
    if (!station) return { refused: 'callsign' };
    const target = targetOf(to);
    let id: string;
    try {
      id = station.send({ body, name, mimeType, target, now: this.now() });
    } catch {
      return { refused: 'too-big' };
    }
    const transfer = station.transfer(id);
    const onAir = transfer?.compressed ? `, ${transfer.totalBytes} on the air as gzip` : '';
    this.deps.note(
      `offering ${name} (${body.length} bytes${onAir}) to ${targetInLog(target)} on ${this.deps.hub.nameOf(channelId)}`,
    );
    this.wake();
    return { id };
  }

  accept(id: string): void {
    this.operate(id, (station, now) => station.accept(id, now));
  }

  decline(id: string): void {
    this.operate(id, (station, now) => station.decline(id, now));
  }

  pause(id: string): void {
    this.operate(id, (station) => station.pause(id));
  }

  cancel(id: string): void {
    this.operate(id, (station, now) => station.cancel(id, now));
  }

  resume(id: string): void {
    this.pauses.clear(id);
    this.operate(id, (station, now) => station.resume(id, now));
  }

  /** Resumes it, and never again pauses it for the traffic of others. */
  keepSending(id: string): void {
    this.pauses.keepSending(id);
    const name = this.holderOf(id)?.transfer(id)?.name ?? id;
    this.deps.note(`keeping on sending ${name} on a frequency other stations are using`);
    this.resume(id);
  }

  /** Removes a transfer that isn't moving. */
  forget(id: string): void {
    this.holderOf(id)?.forget(id);
    if (this.holderOf(id)) return;
    this.states.delete(id);
    this.holds.delete(id);
    this.pauses.forget(id);
    this.keeper.drop(id);
    this.deps.onChange();
    this.wake();
  }

  pieceMap(id: string, cells = PIECE_CELLS): readonly PieceCell[] {
    return this.holderOf(id)?.pieceMap(id, cells, this.now()) ?? [];
  }

  private operate(id: string, act: (station: PacsatStation, now: number) => void): void {
    const station = this.holderOf(id);
    if (!station) return;
    act(station, this.now());
    this.deps.onChange();
    this.wake();
  }

  private holderOf(id: string): PacsatStation | undefined {
    return [...this.stations.values()].find((station) => station.transfer(id) !== null);
  }

  private ownCallsign(): string {
    return this.deps.callsign().trim().toUpperCase();
  }

  /** The one that speaks on a channel, made when it is first needed; null while the station may not transmit. */
  private stationFor(channelId: string): PacsatStation | null {
    const callsign = this.ownCallsign();
    const myCall = parseCallsign(callsign);
    if (!myCall || transmitCallsignBlock(callsign)) return null;
    // The files name their sender, and their receivers call for them under that name.
    if (callsign !== this.callsign) {
      this.callsign = callsign;
      this.stations.clear();
      this.deps.onChange();
    }
    const known = this.stations.get(channelId);
    if (known) return known;
    const { codec, note, linkBaud, isReceived, onReceived } = this.deps;
    const station: PacsatStation = new PacsatStation({
      myCall,
      baud: linkBaud?.(channelId) ?? ASSUMED_LINK.bps,
      codec,
      onNote: (text) => this.noteOn(channelId, text),
      onChange: (transfer) => this.follow({ station, channelId }, transfer),
      onReceived: (file) => {
        note(`received ${file.name} (${file.body.length} bytes) from ${file.from}, checked`);
        onReceived(file, channelId);
      },
      isElsewhere: (id) => this.isElsewhere(id, channelId),
      isReceived,
    });
    this.stations.set(channelId, station);
    return station;
  }

  /** Two radios on one frequency hear the same file. It stays with the first one for as long as that one hears it. */
  private isElsewhere(id: string, channelId: string): boolean {
    const now = this.now();
    for (const [other, station] of this.stations) {
      const heardAt = other === channelId ? null : station.heardAt(id);
      if (heardAt === null) continue;
      const stillHears = isReady(this.deps.hub.get(other)) && now - heardAt < SAME_FREQUENCY_MS;
      if (stillHears || station.transfer(id)?.state === 'done') return true;
      const partial = station.handOver(id);
      this.isRestoring = true;
      if (partial) this.stations.get(channelId)?.restore(partial, now);
      this.isRestoring = false;
    }
    return false;
  }

  private hear(frame: Frame, { transportId, isLocalRF }: FrameMeta): void {
    const { source, destination, pid = 0, payload } = frame;
    if (!isPacsatPid(pid) || !isLocalRF) return;
    this.deps.noteLink?.(transportId, 'rx', describeFileFrame(frame));
    const station = this.stationFor(transportId);
    if (!station) return;
    station.receive({ source, destination, pid, info: latin1ToBytes(payload) }, this.now());
    this.wake();
  }

  /** An APRS packet: somebody uses the frequency for something else. */
  private hearOther({ source }: Frame, { isLocalRF, transportId: channelId }: FrameMeta): void {
    const station = isLocalRF ? this.stations.get(channelId) : undefined;
    const own = parseCallsign(this.callsign);
    if (!station || (own && sameBaseCallsign(source, own))) return;
    const hasPaused = this.pauses.heardOther({ station, channelId }, source, this.now());
    if (hasPaused) this.deps.onChange();
  }

  /** Called in the midst of whatever has changed the transfer. */
  private follow(on: StationOnChannel, transfer: RadioTransfer): void {
    const { deps, isRestoring } = this;
    const { channelId } = on;
    const { id, state } = transfer;
    const before = this.states.get(id);
    const hasChanged = state !== before;
    if (before === undefined) this.forgetGone();
    this.states.set(id, state);
    const line = hasChanged ? stateLogLine(transfer) : null;
    if (line !== null && !isRestoring) this.noteOn(channelId, line);
    if (transfer.direction === 'out') this.followHold(channelId, transfer.name, id, transfer.held);

    this.keeper.follow(on, transfer, hasChanged, this.now());
    const stations = [...this.stations.values()];
    this.keeper.sweep(new Set(stations.flatMap((one) => [...one.partialIds(), ...one.outgoingIds()])));
    this.reportLink(on);

    if (state === 'offered' && hasChanged) this.takeOffer({ transfer, channelId });
    const hasEnded = state === 'done' || state === 'no-answer' || state === 'declined';
    if (transfer.direction === 'out' && hasEnded && hasChanged && before !== undefined && !isRestoring) {
      deps.onSendOutcome?.({ transfer, channelId }, state);
    }
    deps.onChange();
  }

  /** The stations let go of what others offer without end. */
  private forgetGone(): void {
    for (const id of this.states.keys()) {
      if (this.holderOf(id)) continue;
      this.states.delete(id);
      this.holds.delete(id);
      this.pauses.forget(id);
    }
  }

  private followHold(channelId: string, name: string, id: string, held: HoldReason | null): void {
    if (dequal(held, this.holds.get(id) ?? null)) return;
    this.holds.set(id, held);
    if (!this.isRestoring) this.noteOn(channelId, holdLogLine(name, held));
  }

  private takeOffer(offer: ChannelTransfer): void {
    const { transfer } = offer;
    const { alwaysAccept, note, onAutoAccepted, onOffer } = this.deps;
    if (transfer.direction === 'out') return;
    const { id, name, from } = transfer;
    const unfinished = this.transfers().filter(({ transfer }) => isOnItsWay(transfer, from));
    if (!alwaysAccept(from) || unfinished.length >= MOST_UNASKED) {
      onOffer(offer);
      return;
    }
    note(`accepting ${name} from ${from} by itself: always accepted`);
    onAutoAccepted?.(offer);
    // The station is still telling of the offer.
    queueMicrotask(() => this.accept(id));
  }

  private noteOn(channelId: string, text: string): void {
    this.deps.note(`${text} (${this.deps.hub.nameOf(channelId)})`);
  }

  private reportLink({ station, channelId }: StationOnChannel): void {
    const { bps, measured } = station.link();
    const last = this.linkReports.get(channelId);
    const now = this.now();
    if (!measured) return;
    if (last && (Math.abs(bps - last.bps) < last.bps * LINK_REPORT_CHANGE || now - last.at < LINK_REPORT_MS)) return;
    this.linkReports.set(channelId, { bps, at: now });
    const baud = Math.round(bps);
    this.deps.note(`${this.deps.hub.nameOf(channelId)}: link measured at about ${baud} baud`);
    this.deps.onLinkMeasured?.(channelId, baud);
  }

  /** The transfer with its times as the clock has them now, which is what screens compare them with. */
  private byTheClock(transfer: RadioTransfer): RadioTransfer {
    const set = Math.round((this.timing.now() - this.now()) / 1000) * 1000;
    if (set === 0) return transfer;
    if (transfer.direction === 'out') return { ...transfer, createdAt: transfer.createdAt + set };
    return { ...transfer, offeredAt: transfer.offeredAt + set, offerHeardAt: transfer.offerHeardAt + set };
  }

  /** The time of day as it would be if nobody had set the clock since the station began. */
  private now(): number {
    return this.epoch + this.timing.uptime();
  }

  private wake(): void {
    this.runIn(0);
  }

  private runIn(ms: number): void {
    this.cancelTimer();
    if (this.hasStopped) return;
    this.timer = this.timing.setTimeout(() => {
      this.timer = null;
      detached('files.run', this.run());
    }, ms);
  }

  private cancelTimer(): void {
    if (this.timer !== null) this.timing.clearTimeout(this.timer);
    this.timer = null;
  }

  /** Lets every station do what is due. One whose radio is still busy waits for it, and holds up no other. */
  private async run(): Promise<void> {
    const now = this.now();
    // What a fault broke off is due again at once, and may fail again.
    let rest = AFTER_FAULT_MS;
    try {
      for (const [channelId, station] of [...this.stations]) {
        this.pauses.checkRadio({ station, channelId }, now);
        if (this.sending.has(channelId)) continue;
        const frames = station.tick(now);
        if (frames.length > 0) detached('files.transmit', this.transmit({ station, channelId }, frames));
      }
      rest = 0;
    } finally {
      this.schedule(rest);
    }
  }

  private async transmit({ station, channelId }: StationOnChannel, frames: readonly StationFrame[]): Promise<void> {
    this.sending.add(channelId);
    try {
      const isTaken = await this.sender.send(channelId, frames);
      station.noteTaken(isTaken, this.now());
    } finally {
      this.sending.delete(channelId);
      this.schedule(0);
    }
  }

  private schedule(rest: number): void {
    if (this.hasStopped) return;
    const now = this.now();
    const idle = [...this.stations].filter(([channelId]) => !this.sending.has(channelId));
    const wakes = idle.flatMap(([, station]) => station.nextWakeAt() ?? []);
    if (this.pauses.waitsForRadio(now)) wakes.push(now + RADIO_POLL_MS);
    this.cancelTimer();
    this.holdClock(wakes.length + this.sending.size > 0);
    if (wakes.length > 0) this.runIn(Math.max(rest, Math.min(...wakes) - now));
  }

  /** A phone stops its clock behind the screen where nobody needs it. */
  private holdClock(hold: boolean): void {
    if (hold === this.holdsClock) return;
    this.holdsClock = hold;
    this.deps.holdTimers?.(hold);
    this.deps.note(
      hold
        ? 'keeping the clock running behind while a file is moving'
        : 'nothing moving: the clock may freeze behind again',
    );
  }
}

function beganAt(transfer: RadioTransfer): number {
  return transfer.direction === 'out' ? transfer.createdAt : transfer.offeredAt;
}

function isOnItsWay(transfer: RadioTransfer, from: string): boolean {
  const { direction, state } = transfer;
  return direction === 'in' && transfer.from === from && (state === 'receiving' || state === 'stalled');
}

function targetOf(to: string | null): TransferTarget {
  if (to === null) return { kind: 'all' };
  const callsign = parseCallsign(to);
  if (!callsign) throw new Error(`"${to}" is no callsign that a file could be sent to`);
  return { kind: 'one', to: callsign };
}

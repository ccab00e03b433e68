/*
 * Runs file transfers over several radio channels, with the protocol work left to one
 * PacsatStation per channel. File frames and the operator's calls change a station and then wake
 * the timer, which starts a pass of run; that pass collects the frames that are due, sends them
 * and sets the single timer for the next wake. Stations report back through follow, which logs,
 * keeps snapshots and tells the listeners. Why a transfer is paused, and what of it is stored,
 * lives in notes beside the station, keyed by transfer id. Restoring and subscribing happen in
 * start, and stop is final, as no timer is set after it.
 */
import {
  bytesToLatin1,
  type Callsign,
  type Frame,
  formatCallsign,
  latin1ToBytes,
  parseCallsign,
  sameBaseCallsign,
} from '../../core';
import { detached } from '../../foundation/detached';
import { systemTiming, type TimerHandle, type Timing } from '../../foundation/timing';
import { asError } from '../../links/as-error';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { KissTransport } from '../../links/kiss-transport';
import type { Unsubscribe } from '../../links/listener-set';
import type { FrameMeta, Transport } from '../../links/transport';
import type { ReceivedFrame, TransportHub } from '../../links/transport-hub';
import {
  ASSUMED_LINK,
  type ChannelLink,
  type ChannelTransfer,
  type FileChannel,
  type KeptTransfer,
  type SendOutcome,
  type SendRefusal,
  type SendResult,
  type TransferSnapshot,
} from './channel-transfer';
import { describeFileFrame } from './file-frame-text';
import { isPacsatPid } from './pacsat-frames';
import { PacsatStation, type PieceCell, type ReceivedPacsatFile, type StationFrame } from './pacsat-station';
import { MAX_FILE_BODY, MAX_UNPACKED } from './pacsat-timing';
import type { RadioCodec } from './radio-body';
import type { HoldReason, OutgoingRadioTransfer, RadioTransfer, TransferTarget } from './radio-transfer';
import { holdLogLine, stateLogLine, targetInLog } from './transfer-log';

/** So many packets of other stations within the window pause a file that is being sent. */
export const TRAFFIC_PACKETS = 2;
/**
 * A packet counts while it is younger than this. Packets at 0 s and 119 s make two and pause the
 * file; with 0 s and 120 s the first has just dropped out, and one is left.
 */
export const TRAFFIC_WINDOW_MS = 120_000;
/** Between two times that a transfer is kept while its state stays the same. */
export const KEEP_EVERY_MS = 15_000;
/** A radio that is back within this time goes on with its files by itself. */
export const RADIO_RESUME_MS = 120_000;
/**
 * Nothing here is told when a link comes back, so its state is polled at this pace. It is also the
 * shortest wait after a pass of run that threw.
 */
export const RADIO_POLL_MS = 3000;

const LINK_REPORT_MS = 60_000;
const LINK_REPORT_CHANGE = 0.25;
const PIECE_CELLS = 240;

export interface RadioFilesDeps {
  readonly hub: TransportHub;
  readonly callsign: () => string;
  readonly timing?: Timing;
  /** Whether this station's files come in without a question. */
  readonly alwaysAccept: (callsign: string) => boolean;
  readonly codec?: RadioCodec;
  /** Takes a sentence for the log. */
  readonly note: (text: string) => void;
  readonly noteLink?: (channelId: string, direction: 'rx' | 'tx', text: string) => void;
  /** A file was offered that waits for an answer. */
  readonly onOffer: (offer: ChannelTransfer) => void;
  readonly onAutoAccepted?: (offer: ChannelTransfer) => void;
  readonly onReceived: (file: ReceivedPacsatFile, channelId: string) => void;
  /**
   * Told of a pause for traffic or for a lost radio as well as of an ending. A pause because
   * another device runs the station is only logged.
   */
  readonly onSendOutcome?: (row: ChannelTransfer, outcome: SendOutcome) => void;
  readonly onChange: () => void;
  /** The speed that was measured on a channel before. */
  readonly linkBaud?: (channelId: string) => number | null;
  readonly onLinkMeasured?: (channelId: string, baud: number) => void;
  /**
   * With withBytes false, the bytes of the file were handed over before and only the rest of the
   * snapshot is new.
   */
  readonly keepPartial?: (channelId: string, snapshot: TransferSnapshot, withBytes: boolean) => void;
  readonly dropPartial?: (id: string) => void;
  /** The device's clock has to go on behind the screen. */
  readonly holdTimers?: (hold: boolean) => void;
}

export interface SendFileRequest {
  readonly channelId: string;
  /** Null for everyone. */
  readonly to: string | null;
  readonly body: Uint8Array;
  readonly name: string;
  readonly mimeType: string;
}

/** What is remembered of a transfer besides what its station knows. */
interface TransferNotes {
  /**
   * The state that follow saw last, null before its first call. It tells a change of state from
   * mere progress.
   */
  state: RadioTransfer['state'] | null;
  held: HoldReason | null;
  /**
   * Null means that nothing is stored, so there is nothing to drop either.
   */
  keptAt: number | null;
  /**
   * True once the bytes of an outgoing file are stored; later snapshots then go without them.
   */
  hasKeptFile: boolean;
  traffic: readonly { readonly call: string; readonly at: number }[];
  /** The stations that it was paused for. */
  busyWith: readonly string[];
  keepsSending: boolean;
  /**
   * Set when checkRadio paused the file. Only the reason 'radio' lets it go on by itself; after
   * 'held' it waits for a call of resume.
   */
  stop: { readonly reason: 'radio' | 'held'; readonly at: number; readonly channelId: string } | null;
}

/**
 * Carries files over the station's radio channels, each with a protocol station of its own. It hears the hub's frames and
 * transmits on the links themselves, gives way to others on the frequency, and has one timer for all.
 */
export class RadioFiles {
  private readonly deps: RadioFilesDeps;
  private readonly timing: Timing;
  /** By the id of their channel. */
  private readonly stations = new Map<string, PacsatStation>();
  /** That of the stations. */
  private callsign = '';
  private readonly notes = new Map<string, TransferNotes>();
  private readonly linkReports = new Map<string, { readonly bps: number; readonly at: number }>();
  private readonly lastFailures = new Map<string, string>();
  private subscriptions: readonly Unsubscribe[] = [];
  private timer: TimerHandle | null = null;
  private holdsClock = false;
  private isRunning = false;
  /**
   * Set while start hands back what was kept, so that follow brings the notes up to date without
   * logging old states or reporting outcomes as news.
   */
  private isRestoring = false;
  private hasStopped = false;

  constructor(deps: RadioFilesDeps) {
    this.deps = deps;
    this.timing = deps.timing ?? systemTiming;
  }

  /** Called once, with what an earlier run left unfinished. */
  start(kept: readonly KeptTransfer[]): void {
    const { hub, note, dropPartial } = this.deps;
    this.subscriptions = [
      hub.onOtherFrame((frame, meta) => this.hear(frame, meta)),
      hub.onFrame((received) => this.noteTraffic(received)),
    ];
    const restored = { in: 0, out: 0 };
    const now = this.timing.now();
    this.isRestoring = true;
    for (const { channelId, snapshot } of kept) {
      const station = this.stationFor(channelId);
      // Only the snapshot of an outgoing transfer has a kind, and that alone decides which way it
      // is restored.
      const isOutgoing = 'kind' in snapshot;
      const id = isOutgoing ? station?.restoreOutgoing(snapshot, now) : station?.restore(snapshot, now);
      // No id means that no station took the snapshot, so its stored copy goes too.
      if (!id) {
        dropPartial?.(snapshot.id);
        continue;
      }
      const notes = this.notesOf(id);
      notes.keptAt = now;
      // The bytes of an outgoing file are in storage already, so its next snapshot can leave them
      // out. An incoming one is stored with its bytes each time.
      notes.hasKeptFile = isOutgoing;
      restored[isOutgoing ? 'out' : 'in']++;
    }
    this.isRestoring = false;
    if (restored.in > 0) note(`kept ${restored.in} part-received file(s) across the restart, stalled until heard`);
    if (restored.out > 0) note(`kept ${restored.out} file(s) being sent across the restart, paused until resumed`);
  }

  stop(): void {
    // Comes first because a pass of run may still be waiting for a link. It ends in schedule,
    // which would otherwise set a new timer and hold the clock again.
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
    const rows = [...this.stations].flatMap(([channelId, station]) =>
      station.transfers().map((transfer) => this.rowOf(transfer, channelId)),
    );
    return rows.sort((one, other) => beganAt(other.transfer) - beganAt(one.transfer));
  }

  channels(): readonly FileChannel[] {
    return this.deps.hub
      .list()
      .filter((link) => isReady(link) && carriesFiles(link))
      .map(({ id, kind }) => ({ id, kind }));
  }

  linkFor(channelId: string): ChannelLink {
    const link = this.stations.get(channelId)?.link();
    // What the station measured itself comes first, then the speed remembered from before, which
    // also counts as measured, and last the assumed one.
    if (link?.measured) return link;
    const bps = this.deps.linkBaud?.(channelId) ?? null;
    return bps === null ? ASSUMED_LINK : { bps, measured: true };
  }

  /** Why a file that takes so many bytes on the air can't be sent on a channel; null when it can. */
  refusal(channelId: string, onAirBytes: number): SendRefusal | null {
    // The first reason that applies is the one given, so a blocked callsign hides a file that is
    // too big as well.
    if (transmitCallsignBlock(this.ownCallsign())) return 'callsign';
    if (this.deps.hub.transmitHeld !== null) return 'held';
    if (onAirBytes > MAX_FILE_BODY) return 'too-big';
    return this.channels().some(({ id }) => id === channelId) ? null : 'channel';
  }

  send({ channelId, to, body, name, mimeType }: SendFileRequest): SendResult {
    // The 0 leaves out the limit for the air, as the packed size isn't known yet. The body is held
    // against the unpacked limit here, and whatever station.send throws below is answered as too
    // big.
    const refused = this.refusal(channelId, 0) ?? (body.length > MAX_UNPACKED ? 'too-big' : null);
    if (refused) return { refused };
    const station = this.stationFor(channelId);
    if (!station) return { refused: 'callsign' };
    // Throws when the text is no callsign. It stands outside the try, so the caller gets that
    // error instead of the answer that the file is too big.
    const target = targetOf(to);
    let id: string;
    try {
      id = station.send({ body, name, mimeType, target, now: this.timing.now() });
    } catch {
      return { refused: 'too-big' };
    }
    const transfer = station.transfer(id);
    const onAir = transfer?.compressed ? `, ${transfer.totalBytes} on the air as gzip` : '';
    this.deps.note(`offering ${name} (${body.length} bytes${onAir}) to ${targetInLog(target)} on ${channelId}`);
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
    // The packets heard before have to go as well: while they still counted, a single new one
    // within the window could pause the file again at once.
    Object.assign(this.notesOf(id), { traffic: [], busyWith: [], stop: null });
    this.operate(id, (station, now) => station.resume(id, now));
  }

  /** Resumes it, and never again pauses it for the traffic of others. */
  keepSending(id: string): void {
    // Set before resuming, and it stays for as long as the notes do. noteTraffic then skips this
    // transfer altogether.
    this.notesOf(id).keepsSending = true;
    const name = this.holderOf(id)?.transfer(id)?.name ?? id;
    this.deps.note(`keeping on sending ${name} on a frequency other stations are using`);
    this.resume(id);
  }

  /** Removes a transfer that isn't moving. */
  forget(id: string): void {
    this.holderOf(id)?.forget(id);
    // The station still has it, so it wasn't removed, and its notes and stored copy have to stay.
    if (this.holderOf(id)) return;
    // Read before the notes are deleted, as they alone know whether something is stored.
    const wasKept = (this.notes.get(id)?.keptAt ?? null) !== null;
    this.notes.delete(id);
    if (wasKept) this.deps.dropPartial?.(id);
    this.deps.onChange();
    this.wake();
  }

  /**
   * Gives an empty list for an id that no station holds.
   */
  pieceMap(id: string, cells = PIECE_CELLS): readonly PieceCell[] {
    return this.holderOf(id)?.pieceMap(id, cells, this.timing.now()) ?? [];
  }

  /**
   * The common path of the operator's actions: find the station by the transfer's id, act, tell
   * the listeners, and wake the timer so that frames now due don't wait for the next planned pass.
   * An unknown id is ignored.
   */
  private operate(id: string, act: (station: PacsatStation, now: number) => void): void {
    const station = this.holderOf(id);
    if (!station) return;
    act(station, this.timing.now());
    this.deps.onChange();
    this.wake();
  }

  private holderOf(id: string): PacsatStation | undefined {
    return [...this.stations.values()].find((station) => station.transfer(id) !== null);
  }

  private rowOf(transfer: RadioTransfer, channelId: string): ChannelTransfer {
    const notes = this.notes.get(transfer.id);
    if (transfer.state !== 'paused' || !notes) return { transfer, channelId };
    const { busyWith, stop } = notes;
    // Traffic goes before a stop by the radio. The reasons are given only while the transfer is
    // paused, so old notes don't show on a file that is moving.
    if (busyWith.length > 0) return { transfer, channelId, busyWith, pausedFor: 'traffic' };
    return stop ? { transfer, channelId, pausedFor: stop.reason } : { transfer, channelId };
  }

  private notesOf(id: string): TransferNotes {
    let notes = this.notes.get(id);
    if (!notes) {
      notes = {
        state: null,
        held: null,
        keptAt: null,
        hasKeptFile: false,
        traffic: [],
        busyWith: [],
        keepsSending: false,
        stop: null,
      };
      this.notes.set(id, notes);
    }
    return notes;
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
      // The transfers of the old stations go with them, and each channel gets a new station when
      // one is next needed. The very first call passes here too, with no stations to lose.
      this.stations.clear();
      this.deps.onChange();
    }

    const known = this.stations.get(channelId);
    if (known) return known;
    const { codec, note, linkBaud, onReceived } = this.deps;
    const station: PacsatStation = new PacsatStation({
      myCall,
      baud: linkBaud?.(channelId) ?? ASSUMED_LINK.bps,
      codec,
      onNote: (text) => note(`${text} (${channelId})`),
      onChange: (transfer) => this.follow(channelId, station, transfer),
      onReceived: (file) => {
        note(`received ${file.name} (${file.body.length} bytes) from ${file.from}, checked`);
        onReceived(file, channelId);
      },
    });
    this.stations.set(channelId, station);
    return station;
  }

  private hear(frame: Frame, { transportId, isLocalRF }: FrameMeta): void {
    const { source, destination, pid = 0, payload } = frame;
    // A file frame that didn't come in over this station's own radio is left alone, since an
    // answer on the air might not reach its sender.
    if (!isPacsatPid(pid) || !isLocalRF) return;
    this.deps.noteLink?.(transportId, 'rx', describeFileFrame(frame));
    const station = this.stationFor(transportId);
    if (!station) return;
    station.receive({ source, destination, pid, info: latin1ToBytes(payload) }, this.timing.now());
    this.wake();
  }

  /** A file takes the frequency for minutes, so it gives way to others who use it. */
  private noteTraffic({ frame: { source }, provenance: [first] }: ReceivedFrame): void {
    // Looks the station up without making one, so traffic on a channel that carries no files
    // leaves nothing behind. Packets under the own base callsign don't count as traffic of others.
    const station = first?.isLocalRF ? this.stations.get(first.transportId) : undefined;
    const own = parseCallsign(this.callsign);
    if (!first || !station || (own && sameBaseCallsign(source, own))) return;
    const { transportId: channelId } = first;
    const call = formatCallsign(source).toUpperCase();
    const now = this.timing.now();
    for (const transfer of station.transfers()) {
      // Answers from a receiver of the file are part of the transfer. Without this test, a file
      // would be paused by the very station that asks for its pieces.
      if (transfer.direction === 'in' || transfer.state !== 'sending' || takesPart(source, transfer)) continue;
      const notes = this.notesOf(transfer.id);
      if (notes.keepsSending) continue;
      notes.traffic = [...notes.traffic.filter(({ at }) => now - at < TRAFFIC_WINDOW_MS), { call, at: now }];
      const count = notes.traffic.length;
      if (count < TRAFFIC_PACKETS) continue;
      // Packets are counted, not stations, so two from the same one are enough; the set then names
      // it once. It is filled before the pause, so that rowOf can give the reason to whoever asks
      // from then on.
      notes.busyWith = [...new Set(notes.traffic.map((heard) => heard.call))];
      const others = `other stations on ${channelId} (${notes.busyWith.join(', ')})`;
      this.deps.note(`paused ${transfer.name}: ${others}, so the frequency is in use (${count} packets in 2 min)`);
      station.pause(transfer.id);
      this.tellOutcome(station, transfer.id, channelId, 'paused-traffic');
      this.deps.onChange();
    }
  }

  private tellOutcome(station: PacsatStation, id: string, channelId: string, outcome: SendOutcome): void {
    const transfer = station.transfer(id);
    if (transfer) this.deps.onSendOutcome?.(this.rowOf(transfer, channelId), outcome);
  }

  /** Called in the midst of whatever has changed the transfer. */
  private follow(channelId: string, station: PacsatStation, transfer: RadioTransfer): void {
    const { deps, isRestoring } = this;
    const { id, name, state } = transfer;
    const notes = this.notesOf(id);
    const before = notes.state;
    const hasChanged = state !== before;
    // Stored before anyone is told, so that a call of follow from within this one doesn't take the
    // same change for a new one.
    notes.state = state;
    const line = hasChanged ? stateLogLine(transfer) : null;
    if (line !== null && !isRestoring) deps.note(`${line} (${channelId})`);

    if (transfer.direction === 'out' && holdKey(transfer.held) !== holdKey(notes.held)) {
      notes.held = transfer.held;
      if (!isRestoring) deps.note(`${holdLogLine(name, transfer.held)} (${channelId})`);
    }
    this.keep(channelId, station, transfer, hasChanged);
    this.reportLink(channelId, station);
    if (state === 'offered' && hasChanged) this.takeOffer({ transfer, channelId });
    const hasEnded = state === 'done' || state === 'no-answer' || state === 'declined';
    // A transfer that is first seen in its final state reports no outcome, as nobody saw it under
    // way.
    if (transfer.direction === 'out' && hasChanged && hasEnded && before !== null && !isRestoring) {
      deps.onSendOutcome?.(this.rowOf(transfer, channelId), state);
    }
    deps.onChange();
  }

  private takeOffer(offer: ChannelTransfer): void {
    const { transfer } = offer;
    const { alwaysAccept, note, onAutoAccepted, onOffer } = this.deps;
    if (transfer.direction === 'out') return;
    const { id, name, from } = transfer;
    if (!alwaysAccept(from)) {
      onOffer(offer);
      return;
    }
    note(`accepting ${name} from ${from} by itself: always accepted`);
    onAutoAccepted?.(offer);
    // The station is still telling of the offer.
    queueMicrotask(() => this.accept(id));
  }

  /**
   * Stores a snapshot at each change of state and otherwise at intervals, then drops the stored
   * copies that are no longer needed.
   */
  private keep(channelId: string, station: PacsatStation, transfer: RadioTransfer, hasChanged: boolean): void {
    const { keepPartial, dropPartial } = this.deps;
    const { id, direction } = transfer;
    const notes = this.notesOf(id);
    const now = this.timing.now();
    // After a copy at 0 s, progress at 14 s is not stored and progress at 15 s is. A change of
    // state doesn't wait.
    if (hasChanged || notes.keptAt === null || now - notes.keptAt >= KEEP_EVERY_MS) {
      const snapshot = direction === 'out' ? station.snapshotOutgoing(id) : station.snapshot(id);
      if (snapshot) {
        keepPartial?.(channelId, snapshot, !notes.hasKeptFile);
        notes.keptAt = now;
        // What is being sent stays as it is; of what comes in, there is more each time.
        notes.hasKeptFile = direction === 'out';
      }
    }
    // The notes are shared by all channels, so the stations of all are asked. Looking at this one
    // alone would drop the stored files of the others.
    const unfinished = new Set(
      [...this.stations.values()].flatMap((one) => [...one.partialIds(), ...one.outgoingIds()]),
    );
    for (const [keptId, kept] of this.notes) {
      if (kept.keptAt === null || unfinished.has(keptId)) continue;
      // Cleared before the drop, so that each stored copy is dropped once and not again at every
      // later change.
      kept.keptAt = null;
      kept.hasKeptFile = false;
      dropPartial?.(keptId);
    }
  }

  private reportLink(channelId: string, station: PacsatStation): void {
    const { bps, measured } = station.link();
    const last = this.linkReports.get(channelId);
    const now = this.timing.now();
    if (!measured) return;
    // Both the change and the time have to be large enough. After a report of 1000, a value of
    // 1200 is passed over; 1250 is reported, but not before a minute has gone by.
    if (last && (Math.abs(bps - last.bps) < last.bps * LINK_REPORT_CHANGE || now - last.at < LINK_REPORT_MS)) return;
    this.linkReports.set(channelId, { bps, at: now });
    const baud = Math.round(bps);
    this.deps.note(`${channelId}: link measured at about ${baud} baud`);
    this.deps.onLinkMeasured?.(channelId, baud);
  }

  private wake(): void {
    this.runIn(0);
  }

  private runIn(ms: number): void {
    // The latest request replaces the one before, which keeps it at one timer. A wake thus cuts
    // short a wait of seconds.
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

  /** Lets every station do what is due. */
  private async run(): Promise<void> {
    // The timer can fire while a pass still waits for a link. Nothing is lost by leaving, because
    // the pass under way ends in schedule, which asks the stations afresh for what is due.
    if (this.isRunning) return;
    this.isRunning = true;
    const now = this.timing.now();
    let pause = RADIO_POLL_MS;
    try {
      // Goes over a copy, as stations can be added or cleared while a transmission is awaited.
      for (const [channelId, station] of [...this.stations]) {
        // Before the tick, so that files on a channel that can't transmit are paused before the
        // station is asked for frames.
        this.checkRadio(channelId, station, now);
        const frames = station.tick(now);
        if (frames.length > 0) await this.transmit(channelId, frames);
      }
      pause = 0;
    } finally {
      this.isRunning = false;
      // After a fault the same thing is due again at once.
      this.schedule(pause);
    }
  }

  private schedule(atLeast: number): void {
    const now = this.timing.now();
    // A station with nothing planned adds no time. If none adds one, no timer is set, and the next
    // frame or operator's action starts things again.
    const wakes = [...this.stations.values()].flatMap((station) => station.nextWakeAt() ?? []);
    const waitsForRadio = [...this.notes.values()].some(
      ({ stop }) => stop?.reason === 'radio' && now - stop.at <= RADIO_RESUME_MS,
    );
    // Paused files may plan no wake of their own, so the wait for the radio needs one. It ends
    // once the time for going on by itself has passed.
    if (waitsForRadio) wakes.push(now + RADIO_POLL_MS);
    this.cancelTimer();
    this.holdClock(wakes.length > 0 && !this.hasStopped);
    // A wake that was due 500 ms ago gives 0 after a good pass and 3000 ms after a fault, which
    // keeps a lasting fault from running in a tight loop.
    if (wakes.length > 0) this.runIn(Math.max(atLeast, Math.min(...wakes) - now));
  }

  private holdClock(hold: boolean): void {
    // Only a change gets through, so the host is not told the same thing again and the log has one
    // line for each switch.
    if (hold === this.holdsClock) return;
    this.holdsClock = hold;
    this.deps.holdTimers?.(hold);
    this.deps.note(
      hold
        ? 'keeping the clock running behind while a file is moving'
        : 'nothing moving: the clock may freeze behind again',
    );
  }

  /** Pauses what is being sent while the channel can't transmit, and goes on with it when the radio is soon back. */
  private checkRadio(channelId: string, station: PacsatStation, now: number): void {
    const { hub, note } = this.deps;
    if (hub.transmitHeld === null && isReady(hub.get(channelId))) {
      this.goOnAfterRadio(channelId, station, now);
      return;
    }
    const reason = hub.transmitHeld === null ? 'radio' : 'held';
    for (const transfer of station.transfers()) {
      if (transfer.direction === 'in' || (transfer.state !== 'sending' && transfer.state !== 'offering')) continue;
      const { id, name } = transfer;
      // Noted before the pause, so that the reason is there when the station tells of its new
      // state.
      this.notesOf(id).stop = { reason, at: now, channelId };
      station.pause(id);
      note(
        reason === 'radio'
          ? `paused ${name}: ${channelId} is not connected`
          : `paused ${name}: another device is running this station`,
      );
      if (reason === 'radio') this.tellOutcome(station, id, channelId, 'paused-radio');
    }
  }

  private goOnAfterRadio(channelId: string, station: PacsatStation, now: number): void {
    for (const [id, notes] of this.notes) {
      const { stop } = notes;
      if (stop?.reason !== 'radio' || stop.channelId !== channelId) continue;
      const transfer = station.transfer(id);
      const isPaused = transfer?.state === 'paused';
      // Back after 90 s, the file goes on; after 130 s it stays paused. The stop is left in place
      // there, so the row still says why.
      if (isPaused && now - stop.at > RADIO_RESUME_MS) continue;
      notes.stop = null;
      // Someone has already resumed or ended it, or this station no longer has it, so only the old
      // note had to go.
      if (!isPaused) continue;
      const seconds = Math.round((now - stop.at) / 1000);
      this.deps.note(`${channelId} is connected again after ${seconds} s: carrying on with ${transfer.name}`);
      station.resume(id, now);
    }
  }

  /** What doesn't get through is asked for again by the stations themselves. */
  private async transmit(channelId: string, frames: readonly StationFrame[]): Promise<void> {
    const { hub, noteLink } = this.deps;
    const source = this.transmitCallsign();
    if (!source) return;
    const link = hub.get(channelId);
    // Asked again although checkRadio did so before the tick, as each channel is looked at anew
    // right before its frames go out.
    if (hub.transmitHeld !== null) {
      this.noteFailure(channelId, `another device is running this station: frames for ${channelId} were not sent`);
      return;
    }
    if (!link || !isReady(link)) {
      this.noteFailure(channelId, `${channelId} is not connected: frames for it were not sent`);
      return;
    }
    for (const { destination, pid, info } of frames) {
      // One character stands for each byte, the reverse of what hear does with a payload.
      const frame: Frame = { source, destination, path: [], payload: bytesToLatin1(info), raw: '', pid };
      try {
        await link.send(frame);
      } catch (error) {
        this.noteFailure(channelId, `${channelId} refused a frame: ${asError(error).message}`);
        // The rest of these frames is given up too, and the pass goes on with the next channel.
        return;
      }
      noteLink?.(channelId, 'tx', describeFileFrame(frame));
    }
  }

  private transmitCallsign(): Callsign | null {
    const callsign = this.ownCallsign();
    return transmitCallsignBlock(callsign) ? null : parseCallsign(callsign);
  }

  /** Once, as it would come again with every frame. */
  private noteFailure(channelId: string, text: string): void {
    // Only the last text of a channel is compared, so a different failure is logged, and so is the
    // first one when it comes after that.
    if (this.lastFailures.get(channelId) === text) return;
    this.lastFailures.set(channelId, text);
    this.deps.note(text);
  }
}

function beganAt(transfer: RadioTransfer): number {
  return transfer.direction === 'out' ? transfer.createdAt : transfer.offeredAt;
}

function targetOf(to: string | null): TransferTarget {
  if (to === null) return { kind: 'all' };
  const callsign = parseCallsign(to);
  if (!callsign) throw new Error(`"${to}" is no callsign that a file could be sent to`);
  return { kind: 'one', to: callsign };
}

/**
 * A channel that the hub doesn't know counts as not ready.
 */
function isReady(link: Transport | undefined): boolean {
  return link?.state === 'connected' && link.capabilities.canTransmit;
}

function carriesFiles(link: Transport): boolean {
  if (!link.capabilities.isLocalRF || link.kind === 'aprs-is' || link.kind === 'replay') return false;
  // A KISS link has to say that it carries link frames; other kinds of local radio links are taken
  // without that question.
  return !(link instanceof KissTransport) || link.carriesLinkFrames;
}

/** Whether a station is among those that the file goes to. */
function takesPart(source: Callsign, { target, accepted }: OutgoingRadioTransfer): boolean {
  if (target.kind === 'one' && sameBaseCallsign(source, target.to)) return true;
  // Those who accepted are compared by their whole callsign in capitals, while the one addressee
  // above is matched by base callsign.
  return accepted.includes(formatCallsign(source).toUpperCase());
}

/**
 * Makes reasons comparable by content. Two objects with the same why and the same name or call
 * give one key, so follow logs a hold only when it has really changed.
 */
function holdKey(held: HoldReason | null): string {
  if (!held) return '';
  return `${held.why}:${held.why === 'queue' ? held.name : held.call}`;
}

/*
 * Follows each file that other stations offer, from the first header frame to the verified and
 * unpacked body. Header frames create a transfer and make it an offer; broadcast pieces fill its
 * buffer; `complete` checks the whole and hands it out. Nothing is sent directly from there: `ask`
 * queues at most one request per transfer, and `tick` sends it once the channel has been quiet
 * long enough. `tick` also drives nudges, stalls and planned reports, so it has to be called at
 * the times that `wakeTimes` names. State changes go to `side.onChange` as views.
 */
import { type Callsign, callsignEquals, parseCallsign } from '../../../core';
import { asError } from '../../../foundation/as-error';
import {
  type AnnouncedTransfer,
  destinationOf,
  hasWholeFile,
  type IncomingTransfer,
  incomingCells,
  isAccepted,
  isAnnounced,
  isForEveryone,
  isPartial,
  isWaiting,
  newIncoming,
  type PartialTransfer,
  viewIncoming,
} from './incoming-transfer';
import { callText, type PacsatSide } from './pacsat-air';
import {
  type BroadcastFrame,
  type ByteSpan,
  type DirectoryFrame,
  encodeRequestFrame,
  PID_PACSAT_BROADCAST,
  type RequestCommand,
} from './pacsat-frames';
import { mimeTypeOf, type PacsatFileInfo, parsePacsatHeader, sameBytes, verifyPacsatFile } from './pacsat-header';
import { DIRECT_JITTER_MS, MAX_OFFERED_FILE, MAX_UNPACKED, PACSAT_TIMING } from './pacsat-timing';
import { type PieceCell, pieceMap } from './piece-map';
import type { IncomingRadioTransfer } from './radio-transfer';
import { RangeSet, splitHoles } from './received-ranges';

/**
 * What is handed out once a file is complete, verified and unpacked.
 */
export interface ReceivedPacsatFile {
  /** The transfer's id. */
  readonly id: string;
  readonly from: string;
  readonly name: string;
  readonly mimeType: string;
  /** Unpacked. */
  readonly body: Uint8Array;
  readonly toAll: boolean;
  readonly info: PacsatFileInfo;
}

/** A part-received file, as kept across a restart. */
export interface IncomingSnapshot {
  readonly id: string;
  readonly from: string;
  readonly fileId: number;
  /** The whole file, header included, with anything where nothing has arrived yet. */
  readonly data: Uint8Array;
  /**
   * Counted within the whole file, so the header's bytes are among them.
   */
  readonly have: readonly ByteSpan[];
  readonly offeredAt: number;
  readonly acceptedAt: number | null;
}

/** A request that waits for the channel to be quiet. */
interface PendingAsk {
  readonly transfer: IncomingTransfer;
  readonly command: RequestCommand;
  /** It answers a header just heard, for which the sender is listening. */
  readonly prompt: boolean;
}

/**
 * In bytes; a frame that reaches beyond it is passed over, which bounds the buffer a sender can
 * make this station allocate.
 */
const LONGEST_HEADER = 8192;
/** Frames carry checks of their own, so a file that is damaged this often was damaged when it was sent. */
const MOST_COPIES = 3;
const IGNORED_KEPT = 500;
/** A file that has arrived stays known, so that it isn't taken for a new one when its sender repeats it. */
const DONE_KEPT = 200;

/**
 * The receiving side of a station. It asks the sender for a file when the operator accepts it, and from then on mostly
 * listens: only the header, heard again, calls for a report of what is missing.
 */
export class PacsatReceiving {
  private readonly side: PacsatSide;
  private readonly onReceived: (file: ReceivedPacsatFile) => void;
  /**
   * By `incomingId`. It also holds transfers whose header is still incomplete and those that are
   * over.
   */
  private readonly incoming = new Map<string, IncomingTransfer>();
  /** Files that are not for this station, or too large. */
  private readonly ignored = new Set<string>();
  /** By transfer, in the order in which they go out. */
  private readonly asks = new Map<string, PendingAsk>();

  constructor(side: PacsatSide, onReceived: (file: ReceivedPacsatFile) => void) {
    this.side = side;
    this.onReceived = onReceived;
  }

  accept(id: string, now: number): void {
    const transfer = this.incoming.get(id);
    if (!transfer || !isAnnounced(transfer)) return;
    const { state } = transfer;
    // An offer not heard for `offerLapseMs` can't be accepted until its header is heard again.
    // Declined and stalled files have no such limit.
    const open = state === 'offered' && now - transfer.offerHeardAt <= PACSAT_TIMING.offerLapseMs;
    if (open || state === 'declined' || state === 'stalled') this.takeIn(transfer, now);
  }

  decline(id: string, now: number): void {
    const transfer = this.incoming.get(id);
    if (!transfer || !isAnnounced(transfer) || transfer.state !== 'offered') return;
    // The others may want it, and the sender doesn't wait for this station.
    if (!isForEveryone(transfer.info)) this.ask(transfer, 'stop');
    // The queued "stop" survives this, since `giveUp` doesn't touch the requests and `request`
    // sends a "stop" in any state.
    this.giveUp(transfer, 'declined', now);
  }

  /**
   * Unlike `decline`, this tells the sender to stop even when the file is for everyone.
   */
  cancel(id: string, now: number): void {
    const transfer = this.incoming.get(id);
    if (!transfer || !isAccepted(transfer)) return;
    this.ask(transfer, 'stop');
    this.giveUp(transfer, 'declined', now);
  }

  /** A request that still waits goes out nevertheless: it may tell the sender to stop. */
  forget(id: string): void {
    const transfer = this.incoming.get(id);
    // A file being received has to be cancelled first.
    if (!transfer || transfer.state === 'receiving') return;
    // Its sender goes on with it for the others, which would pass for a new offer.
    const goesOn = transfer.state === 'declined' && transfer.info !== null && isForEveryone(transfer.info);
    if (goesOn) transfer.isHidden = true;
    else this.incoming.delete(id);
  }

  views(): IncomingRadioTransfer[] {
    // A transfer without a view is left out.
    return [...this.incoming.values()].flatMap((transfer) => viewIncoming(transfer, this.side.air) ?? []);
  }

  view(id: string): IncomingRadioTransfer | null {
    const transfer = this.incoming.get(id);
    return transfer ? viewIncoming(transfer, this.side.air) : null;
  }

  pieceMap(id: string, cells: number): PieceCell[] {
    const transfer = this.incoming.get(id);
    return transfer?.info ? pieceMap(transfer.info.fileSize, this.side.blockSize, cells, incomingCells(transfer)) : [];
  }

  /** The transfers worth keeping across a restart. */
  ids(): string[] {
    return [...this.incoming.values()].filter(isPartial).map(({ id }) => id);
  }

  snapshot(id: string): IncomingSnapshot | null {
    const transfer = this.incoming.get(id);
    if (!transfer || !isPartial(transfer)) return null;
    const { from, fileId, data, have, offeredAt, acceptedAt } = transfer;
    // `data` is the transfer's own buffer and not a copy, so pieces that arrive later show up in
    // it.
    return { id, from: callText(from), fileId, data, have: have.toArray(), offeredAt, acceptedAt };
  }

  /**
   * Takes up a kept file as stalled, so nothing is asked until its sender is heard again or the
   * operator accepts it. Answers its id, or null when the callsign or header can't be read or the
   * length doesn't agree.
   */
  restore(snapshot: IncomingSnapshot, now: number): string | null {
    const from = parseCallsign(snapshot.from);
    const header = parsePacsatHeader(snapshot.data);
    if (!from || !header.ok || header.info.fileSize !== snapshot.data.length) return null;
    const transfer = this.entry(from, snapshot.fileId, now);
    // The file is already known from the air or from an earlier call, and that state wins over the
    // snapshot.
    if (transfer.state !== 'unannounced') return transfer.id;
    const { info } = header;
    transfer.info = info;
    transfer.headerBytes = snapshot.data.slice(0, info.bodyOffset);
    transfer.headerHave.add(0, info.bodyOffset);
    // A copy of its own, as later pieces are written into it.
    transfer.data = snapshot.data.slice();
    transfer.have.add(0, info.bodyOffset);
    for (const { offset, length } of snapshot.have) {
      // Cuts a span that would reach past the end of the file.
      transfer.have.add(offset, Math.min(length, info.fileSize - offset));
    }
    transfer.highest = transfer.have.end;
    transfer.offeredAt = snapshot.offeredAt;
    transfer.acceptedAt = snapshot.acceptedAt;
    transfer.lastFrameAt = now;
    transfer.state = 'stalled';
    this.changed(transfer);
    return transfer.id;
  }

  /** When something of a file was last heard; null for an unknown one. */
  heardAt(id: string): number | null {
    const transfer = this.incoming.get(id);
    return transfer?.info ? Math.max(transfer.offerHeardAt, transfer.lastFrameAt) : null;
  }

  /** Lets another station go on with a file. Answers what there is of it. */
  handOver(id: string): IncomingSnapshot | null {
    // The snapshot has to be taken first: after `remove` there is nothing left to take it from.
    const snapshot = this.snapshot(id);
    const transfer = this.incoming.get(id);
    if (transfer) this.remove(transfer);
    return snapshot;
  }

  /** A piece of a file's header was heard. */
  onDirectory(source: Callsign, frame: DirectoryFrame, now: number): void {
    const id = incomingId(source, frame.fileId);
    // Once this station has read a file's header it keeps following the file, whatever
    // `isElsewhere` says.
    if (!this.incoming.get(id)?.info && this.side.isElsewhere(id)) return;
    const transfer = this.entry(source, frame.fileId, now);
    if (isAnnounced(transfer)) {
      // Only the frame that ends the header counts as hearing it again, so a header of several
      // frames calls for one report.
      if (frame.last) this.onHeaderAgain(transfer, now);
    } else if (addToHeader(transfer, frame)) {
      this.readHeader(transfer, now);
    }
  }

  onPiece(source: Callsign, { fileId, offset, data }: BroadcastFrame, now: number): void {
    const id = incomingId(source, fileId);
    const transfer = this.incoming.get(id);
    if (this.ignored.has(id) || !transfer || !isAnnounced(transfer)) return;
    const { info, state } = transfer;
    // A file for everyone is sent once, so it is collected while the operator still makes up their mind.
    const wanted = isAccepted(transfer) || (state === 'offered' && isForEveryone(info));
    const end = offset + data.length;
    // A piece reaching past the announced size would make `set` throw. One that ends exactly there
    // is fine.
    if (!wanted || end > info.fileSize) return;
    // Verified, and only waiting for the operator: what the sender repeats for others adds nothing.
    if (state === 'offered' && hasWholeFile(transfer)) return;

    // `ensureData` goes first: when it makes the buffer, it also enters the header in `have`.
    ensureData(transfer).set(data, offset);
    transfer.have.add(offset, data.length);
    transfer.highest = Math.max(transfer.highest, end);
    transfer.lastFrameAt = now;
    // The sender is evidently at work, so the full number of nudges is available again.
    transfer.nudges = 0;
    if (state === 'stalled') transfer.state = 'receiving';
    if (hasWholeFile(transfer)) this.complete(transfer, now);
    else this.changed(transfer);
  }

  tick(now: number): void {
    // The transfers come first, so that a request they queue can go out in this same round.
    for (const transfer of this.incoming.values()) this.step(transfer, now);
    for (const [id, ask] of this.asks) {
      if (this.side.air.channelBusy(now, this.clearFor(ask))) continue;
      // Deleting the current entry while looping over a Map is allowed and skips no other.
      this.asks.delete(id);
      this.request(ask);
    }
  }

  /** The radio took nothing, so the senders were not asked. */
  noteRefused(): void {
    // Gives back the nudge that `sendStart` counted, but never goes below 0.
    for (const transfer of this.incoming.values()) transfer.nudges = Math.max(0, transfer.nudges - 1);
  }

  /**
   * The moments at which `tick` could have something to do, in no particular order; some may
   * already have passed.
   */
  wakeTimes(): number[] {
    const times = Array.from(this.asks.values(), (ask) => this.side.air.lastHeardAny + this.clearFor(ask));
    for (const transfer of this.incoming.values()) {
      const { state, report, lastFrameAt } = transfer;
      if (report && (state === 'receiving' || state === 'done')) times.push(report.at);
      if (state !== 'receiving') continue;
      times.push(lastFrameAt + PACSAT_TIMING.stallMs);
      // With no nudges left, only the stall is still to come.
      if (transfer.nudges < PACSAT_TIMING.nudgeTimes) times.push(nudgeAt(transfer));
    }
    return times;
  }

  private step(transfer: IncomingTransfer, now: number): void {
    if (transfer.state === 'receiving') {
      // `sendStart` also renews `askedAt`, which moves the next nudge a full `nudgeMs` away.
      if (transfer.nudges < PACSAT_TIMING.nudgeTimes && now >= nudgeAt(transfer)) this.sendStart(transfer);
      if (now >= transfer.lastFrameAt + PACSAT_TIMING.stallMs) {
        transfer.state = 'stalled';
        // A stalled file reports nothing until its header is heard again.
        transfer.report = null;
        this.changed(transfer);
        return;
      }
    }
    const { report } = transfer;
    if (!report || now < report.at) return;
    // Cleared before asking, so one plan leads to one request; a finished file plans its next one
    // below.
    transfer.report = null;
    if (transfer.state !== 'receiving' && transfer.state !== 'done') return;
    this.ask(transfer, 'holes', report.prompt);
    // Word that the file has arrived may get lost, so it is repeated a limited number of times.
    if (transfer.state === 'done' && transfer.doneRepeatsLeft > 0) {
      transfer.doneRepeatsLeft--;
      transfer.report = { at: now + PACSAT_TIMING.doneRepeatMs, prompt: false };
    }
  }

  /** The sender is listening for what its receivers have to say. */
  private onHeaderAgain(transfer: AnnouncedTransfer, now: number): void {
    // Has to be worked out before `offerHeardAt` is overwritten, or it would always be false.
    const lapsed = now - transfer.offerHeardAt > PACSAT_TIMING.offerLapseMs;
    transfer.offerHeardAt = now;
    switch (transfer.state) {
      case 'receiving':
      case 'stalled':
        transfer.lastFrameAt = now;
        if (transfer.state === 'stalled') {
          transfer.state = 'receiving';
          this.changed(transfer);
        }
        this.scheduleAsk(transfer, now, true);
        break;
      case 'done':
        this.scheduleAsk(transfer, now, true);
        break;
      case 'offered':
        // The offer can be accepted again, which changes what the operator sees.
        if (lapsed) this.changed(transfer);
        break;
      case 'declined':
        // A file sent to this station alone gets another no or becomes a new offer. One for
        // everyone comes back only if it was hidden and its header had been silent for longer than
        // `offerLapseMs`.
        if (destinationOf(transfer.info) === this.side.me) this.onOfferAfterNo(transfer, now);
        else if (transfer.isHidden && lapsed) this.offerAnew(transfer, now);
        break;
    }
  }

  private onOfferAfterNo(transfer: AnnouncedTransfer, now: number): void {
    // Soon after the no, the sender may simply have missed it, so "stop" is sent again. Later the
    // same file counts as a fresh offer.
    if (now - (transfer.finishedAt ?? 0) <= PACSAT_TIMING.reofferAfterMs) {
      this.ask(transfer, 'stop');
      const offer = `${callText(transfer.from)} is still offering ${transfer.info.name}`;
      this.side.onNote(`${offer} after the no: said no again`);
      return;
    }
    this.offerAnew(transfer, now);
  }

  private offerAnew(transfer: AnnouncedTransfer, now: number): void {
    transfer.state = 'offered';
    transfer.isHidden = false;
    transfer.offeredAt = now;
    transfer.finishedAt = null;
    transfer.problem = null;
    transfer.acceptedAt = null;
    transfer.nudges = 0;
    this.changed(transfer);
  }

  private readHeader(transfer: IncomingTransfer, now: number): void {
    const header = parsePacsatHeader(transfer.headerBytes);
    if (!header.ok) {
      // An incomplete header waits for more frames. Any other failure drops the transfer, so the
      // next header frame starts from nothing.
      if (!header.incomplete) this.incoming.delete(transfer.id);
      return;
    }
    const { info } = header;
    const forMe = isForEveryone(info) || destinationOf(info) === this.side.me;
    if (!forMe || info.fileSize > MAX_OFFERED_FILE) {
      this.incoming.delete(transfer.id);
      // The whole set is emptied when full, which keeps it bounded without tracking ages. A
      // forgotten file is judged anew when its header is read again.
      if (this.ignored.size >= IGNORED_KEPT) this.ignored.clear();
      this.ignored.add(transfer.id);
      return;
    }
    // `Object.assign` changes and answers the same object, so the entry in `incoming` gains its
    // `info` too.
    const offer: AnnouncedTransfer = Object.assign(transfer, { info });
    offer.state = 'offered';
    offer.offeredAt = now;
    offer.offerHeardAt = now;
    // The file is entered as done but hidden, and the report planned here tells the sender that
    // nothing is missing.
    if (this.side.isReceived(offer.id)) {
      // The station was closed before its sender had heard that.
      offer.state = 'done';
      offer.isHidden = true;
      this.scheduleAsk(offer, now, true);
      return;
    }
    const earlier = this.sameFileFrom(offer);
    if (!earlier) {
      this.changed(offer);
      return;
    }
    // The bytes have to be moved before the earlier transfer is removed. The new one then goes
    // straight to receiving, without waiting for the operator.
    carryOver(earlier, offer);
    this.remove(earlier);
    offer.resumed = true;
    this.takeIn(offer, now);
  }

  /** A part-received copy of the same file, which its sender now sends under a new number. */
  private sameFileFrom(transfer: AnnouncedTransfer): PartialTransfer | null {
    const { bodySha256, gzip, fileSize, bodyOffset } = transfer.info;
    // Without a digest there is no telling whether two bodies are the same.
    if (!bodySha256) return null;
    for (const other of this.incoming.values()) {
      if (other === transfer || !isPartial(other) || !callsignEquals(other.from, transfer.from)) continue;
      const { info } = other;
      // Only the bodies' sizes are compared, because the headers may differ in length. The digests
      // decide, once sizes and packing agree.
      const sameSize = info.gzip === gzip && info.fileSize - info.bodyOffset === fileSize - bodyOffset;
      if (sameSize && info.bodySha256 && sameBytes(info.bodySha256, bodySha256)) return other;
    }
    return null;
  }

  private takeIn(transfer: AnnouncedTransfer, now: number): void {
    // Creates the buffer if there is none, for instance after `giveUp` let go of it, and counts
    // the header as received.
    ensureData(transfer);
    transfer.state = 'receiving';
    transfer.lastFrameAt = now;
    // A file taken up again after a stall keeps the time of its first acceptance.
    transfer.acceptedAt ??= now;
    transfer.finishedAt = null;
    transfer.nudges = 0;
    // A file for everyone may have been collected whole before the operator said yes.
    if (hasWholeFile(transfer)) {
      this.complete(transfer, now);
    } else {
      this.sendStart(transfer);
      this.changed(transfer);
    }
  }

  /** Every byte is here. */
  private complete(transfer: AnnouncedTransfer, now: number): void {
    const { info, data } = transfer;
    if (!data) return;
    const problem = verifyPacsatFile(data, info);
    if (problem) {
      transfer.problem = problem;
      transfer.restarts++;
      // The third bad copy of an accepted file ends it. An offer nobody has accepted yet is just
      // collected again.
      if (isAccepted(transfer) && transfer.restarts >= MOST_COPIES) {
        this.ask(transfer, 'stop');
        this.giveUp(transfer, 'failed', now);
        return;
      }
      // The header's bytes are dropped as well, since the damage may be anywhere. The buffer stays
      // and is written over from offset 0.
      transfer.have.clear();
      transfer.highest = 0;
      if (transfer.state === 'receiving') this.scheduleAsk(transfer, now, false);
      this.changed(transfer);
      return;
    }
    // Good, but the operator hasn't answered yet. The data waits in the buffer, and `takeIn` comes
    // back here after the acceptance.
    if (!isAccepted(transfer)) {
      this.changed(transfer);
      return;
    }
    const body = this.unpack(data.subarray(info.bodyOffset), info);
    // A text is the reason why there is no content. The carried bytes passed their checks, so
    // another copy wouldn't help.
    if (typeof body === 'string') {
      transfer.problem = body;
      this.ask(transfer, 'stop');
      this.giveUp(transfer, 'failed', now);
      return;
    }
    // The state is settled and announced before `onReceived` runs, so whoever is called finds the
    // transfer done.
    transfer.state = 'done';
    transfer.finishedAt = now;
    transfer.problem = null;
    transfer.doneRepeatsLeft = PACSAT_TIMING.doneRepeats;
    this.scheduleAsk(transfer, now, false);
    this.changed(transfer);
    this.onReceived({
      id: transfer.id,
      from: callText(transfer.from),
      name: info.name,
      mimeType: mimeTypeOf(info),
      body,
      toAll: isForEveryone(info),
      info,
    });
    // The buffer can go, because `unpack` made the body separately. The entry itself stays to
    // recognise repeats.
    transfer.data = null;
    const done = [...this.incoming.values()].filter(({ state }) => state === 'done');
    for (const forgotten of beyond(DONE_KEPT, done, transfer)) this.remove(forgotten);
  }

  /** The content, or why there is none. */
  private unpack(body: Uint8Array, info: PacsatFileInfo): Uint8Array | string {
    // A copy, so the body doesn't keep the whole file's buffer alive.
    if (!info.gzip) return body.slice();
    if (!this.side.codec) return 'compressed, and this station cannot inflate it';
    try {
      const content = this.side.codec.gunzip(body, MAX_UNPACKED);
      // The size in the header was written by the sender and has to match what really came out.
      return content.length === info.originalSize ? content : 'inflated to the wrong size';
    } catch (error) {
      return asError(error).message;
    }
  }

  /**
   * Lets go of the data but keeps the header, so a declined file can still be accepted later and
   * starts from the beginning.
   */
  private giveUp(transfer: IncomingTransfer, state: 'declined' | 'failed', now: number): void {
    transfer.state = state;
    transfer.finishedAt = now;
    transfer.data = null;
    transfer.have.clear();
    transfer.highest = 0;
    transfer.report = null;
    this.changed(transfer);
  }

  /** Plans a report of what is missing. Its delay is random, since other receivers have something to say as well. */
  private scheduleAsk(transfer: AnnouncedTransfer, now: number, prompt: boolean): void {
    const { air, random } = this.side;
    const spread = isForEveryone(transfer.info) ? PACSAT_TIMING.broadcastJitterMs : DIRECT_JITTER_MS;
    // After a header the sender is listening, so a short wait is enough; otherwise the usual quiet
    // time is kept.
    const quiet = prompt ? PACSAT_TIMING.turnMs : air.quietFor();
    // Replaces a report that was already planned, so there is one at most.
    transfer.report = { at: now + quiet + random() * spread, prompt };
  }

  private sendStart(transfer: IncomingTransfer): void {
    // Counted when queued, not when sent; `noteRefused` takes it back if the radio refuses.
    transfer.nudges++;
    this.ask(transfer, 'start');
  }

  private ask(transfer: IncomingTransfer, command: RequestCommand, prompt = false): void {
    transfer.askedAt = this.side.air.clock;
    const waiting = this.asks.get(transfer.id);
    // A "stop" replaces whatever waits, and nothing but another "stop" replaces it. Setting a key
    // that exists keeps its place in the order.
    if (!waiting || command === 'stop') this.asks.set(transfer.id, { transfer, command, prompt });
    else if (waiting.command !== 'stop') {
      // The newer command wins, but it stays prompt only if both were: a prompt "holes" followed
      // by a plain "start" waits for the longer quiet.
      this.asks.set(transfer.id, { transfer, command, prompt: prompt && waiting.prompt });
    }
  }

  private clearFor(ask: PendingAsk): number {
    return ask.prompt ? PACSAT_TIMING.turnMs : this.side.air.quietFor();
  }

  /** Sends what the request has become by now. */
  private request({ transfer, command }: PendingAsk): void {
    if (command === 'stop') {
      this.sendRequest(transfer, 'stop');
    } else if (transfer.state === 'done') {
      // No holes are named, which tells the sender that the whole file is here.
      this.sendRequest(transfer, 'holes');
    } else if (transfer.state === 'receiving' && transfer.info) {
      const { info, have } = transfer;
      // Nothing but the header is here, so a plain "start" will do. With a bodyOffset of 200, a
      // `have.size` of 200 still starts; 445 turns the request into a list of holes.
      if (command === 'start' && have.size <= info.bodyOffset) {
        this.sendRequest(transfer, 'start');
        return;
      }
      const holes = splitHoles(have.gaps(info.fileSize));
      // An empty list must not go out here: the sender would take the file for complete.
      if (holes.length > 0) this.sendRequest(transfer, 'holes', holes);
    }
  }

  private sendRequest({ from, fileId }: IncomingTransfer, command: RequestCommand, holes: readonly ByteSpan[] = []) {
    const { air, blockSize } = this.side;
    const info = encodeRequestFrame({ command, fileId, blockSize, holes });
    air.put({ destination: from, pid: PID_PACSAT_BROADCAST, info });
  }

  /**
   * Finds the transfer or makes one. A new one may push out older offers, but never itself.
   */
  private entry(from: Callsign, fileId: number, now: number): IncomingTransfer {
    const id = incomingId(from, fileId);
    const known = this.incoming.get(id);
    if (known) return known;
    const transfer = newIncoming(id, from, fileId, now);
    this.incoming.set(id, transfer);
    this.limitOffers(transfer);
    return transfer;
  }

  private limitOffers(newest: IncomingTransfer): void {
    // A function, because the first `letGo` may remove some, and the limit for all stations has to
    // count what is left.
    const waiting = () => [...this.incoming.values()].filter(isWaiting);
    const fromThere = waiting().filter((other) => callsignEquals(other.from, newest.from));
    this.letGo(fromThere, PACSAT_TIMING.offersPerStation, newest);
    this.letGo(waiting(), PACSAT_TIMING.offersInAll, newest);
  }

  private letGo(waiting: readonly IncomingTransfer[], most: number, newest: IncomingTransfer): void {
    for (const transfer of beyond(most, waiting, newest)) {
      this.remove(transfer);
      // A transfer whose header was never read has no name to report and goes silently.
      if (!transfer.info) continue;
      const offer = `the unanswered offer of ${transfer.info.name} from ${callText(transfer.from)}`;
      this.side.onNote(`let go of ${offer}: more than ${most} waiting`);
    }
  }

  private remove(transfer: IncomingTransfer): void {
    // A waiting request would otherwise still go out for a file that is no longer followed.
    this.incoming.delete(transfer.id);
    this.asks.delete(transfer.id);
  }

  private changed(transfer: IncomingTransfer): void {
    const view = viewIncoming(transfer, this.side.air);
    if (view) this.side.onChange(view);
  }
}

/** Those that are too many, when the ones offered last are kept, and the newest one in any case. */
function beyond(most: number, transfers: readonly IncomingTransfer[], newest: IncomingTransfer) {
  // `filter` makes a new array, so sorting it leaves the caller's list alone.
  const oldestFirst = transfers.filter((other) => other !== newest).sort((a, b) => a.offerHeardAt - b.offerHeardAt);
  // The newest counts towards the total though it is never answered: with 5 transfers and a limit
  // of 3, the 2 longest unheard go.
  return oldestFirst.slice(0, Math.max(0, transfers.length - most));
}

/** Whether the header has no gap up to the furthest byte that has arrived. */
function addToHeader(transfer: IncomingTransfer, { offset, data }: DirectoryFrame): boolean {
  const end = offset + data.length;
  if (end > LONGEST_HEADER) return false;
  // The buffer grows to the furthest byte heard and no further, so its length tells how far the
  // header is known to reach.
  if (transfer.headerBytes.length < end) {
    const longer = new Uint8Array(end);
    longer.set(transfer.headerBytes);
    transfer.headerBytes = longer;
  }
  transfer.headerBytes.set(data, offset);
  transfer.headerHave.add(offset, data.length);
  // A gap would leave zeros among the items, and parsing those could condemn a good header.
  return transfer.headerHave.covers(0, transfer.headerBytes.length);
}

/** The buffer of the whole file, made when there is something to keep in it. */
function ensureData(transfer: AnnouncedTransfer): Uint8Array {
  if (transfer.data) return transfer.data;
  const { fileSize, bodyOffset } = transfer.info;
  const data = new Uint8Array(fileSize);
  // The header frames may have brought more than the header, so only the part before the body is
  // copied.
  data.set(transfer.headerBytes.subarray(0, bodyOffset));
  transfer.have.add(0, bodyOffset);
  transfer.data = data;
  return data;
}

/** The two headers may differ in length. */
function carryOver(earlier: PartialTransfer, transfer: AnnouncedTransfer): void {
  const data = ensureData(transfer);
  // If the old header had 180 bytes and the new one has 184, body bytes kept at 300 move to 304.
  const shift = transfer.info.bodyOffset - earlier.info.bodyOffset;
  const body = RangeSet.of(earlier.have.toArray());
  // The old header's bytes are left behind: the new header is already in the buffer and may
  // differ.
  body.remove(0, earlier.info.bodyOffset);
  for (const { offset, length } of body.toArray()) {
    data.set(earlier.data.subarray(offset, offset + length), offset + shift);
    transfer.have.add(offset + shift, length);
  }
  transfer.highest = transfer.have.end;
}

function nudgeAt({ lastFrameAt, askedAt }: IncomingTransfer): number {
  // Counts from whichever came later, so a silent sender is asked again only `nudgeMs` after the
  // last request.
  return Math.max(lastFrameAt, askedAt) + PACSAT_TIMING.nudgeMs;
}

function incomingId(from: Callsign, fileId: number): string {
  // The sender is part of the id, since two stations may use the same file number.
  return `in:${callText(from)}:${fileId}`;
}

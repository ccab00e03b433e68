/*
 * Turns a body into a PACSAT file and drives its transmission as a state machine. No timer runs
 * here: the owner calls tick with the current time, in milliseconds, and asks wakeTimes which
 * moments matter next. Requests from receivers do not transmit anything themselves; they change
 * the ranges still owed, the sets of callsigns and the due time nextAt, which a later tick acts
 * upon. What is transmitted goes through side.air, whose air time figures set the next due time.
 * Changes are reported as views through side.onChange.
 */
import { dequal } from 'dequal';
import { type Callsign, parseCallsign } from '../../../core';
import {
  everyoneHasIt,
  isFinished,
  isMoving,
  newOutgoing,
  type OutgoingTransfer,
  outgoingCells,
  viewOutgoing,
} from './outgoing-transfer';
import { callText, type PacsatSide } from './pacsat-air';
import {
  type ByteSpan,
  encodeBroadcastFrame,
  encodeDirectoryFrame,
  MAX_DIRECTORY_BLOCK,
  MAX_HOLES_PER_REQUEST,
  PACSAT_BROADCAST,
  PID_PACSAT_BROADCAST,
  PID_PACSAT_DIRECTORY,
  type RequestFrame,
} from './pacsat-frames';
import { buildPacsatFile, DESTINATION_ALL, parsePacsatHeader } from './pacsat-header';
import { DIRECT_JITTER_MS, MAX_FILE_BODY, MAX_UNPACKED, PACSAT_TIMING } from './pacsat-timing';
import { type PieceCell, pieceMap } from './piece-map';
import { radioBody } from './radio-body';
import type { HoldReason, NoAnswerReason, OutgoingRadioTransfer, TransferTarget } from './radio-transfer';
import { RangeSet } from './received-ranges';

export interface SendRequest {
  readonly body: Uint8Array;
  readonly name: string;
  readonly mimeType: string;
  readonly target: TransferTarget;
  /**
   * In milliseconds. The file header gets it divided by 1000 and rounded down.
   */
  readonly now: number;
  /** False sends the body as it is. */
  readonly compress?: boolean;
}

/** A file being sent, as kept across a restart. */
export interface OutgoingSnapshot {
  readonly kind: 'out';
  readonly id: string;
  readonly fileId: number;
  /** Header and body. */
  readonly file: Uint8Array;
  /** "ALL" or a callsign. */
  readonly to: string;
  /**
   * Ranges still owed to the receivers. They are clipped to the file again when restored.
   */
  readonly toSend: readonly ByteSpan[];
  readonly sentEver: readonly ByteSpan[];
  /**
   * Callsigns that sent a request and have not sent a stop since.
   */
  readonly accepted: readonly string[];
  /**
   * Callsigns whose latest report listed no holes. A start request takes them out again.
   */
  readonly completed: readonly string[];
  readonly createdAt: number;
  /** Some station had asked for it. */
  readonly started: boolean;
}

/**
 * Delay between the request that starts the sending and the first burst. Holes that other
 * receivers report in the meantime can still join that burst.
 */
const FIRST_BURST_MS = 1000;
/**
 * Factor for the random draw. With a draw from 0 up to but not including 1, the highest file
 * number is 2^32 - 2, which fits in 32 unsigned bits.
 */
const FILE_NUMBERS = 2 ** 32 - 1;
/** A file is sent so often at most. A single short request makes the station transmit for minutes, and anybody can ask. */
const MOST_COPIES = 20;

/**
 * The sending side of a station. Files go out one at a time, in the order in which they were queued: the header is
 * offered until somebody asks for the file; then come bursts of pieces, now and then with the header behind them, which
 * the receivers answer with what they lack.
 */
export class PacsatSending {
  private readonly side: PacsatSide;
  /** In the order in which they get their turn. */
  private readonly queue = new Map<string, OutgoingTransfer>();
  /** When each other station was last heard sending a piece of a file. */
  private readonly piecesFrom = new Map<string, number>();
  /**
   * No transmission is tried before this moment. Minus infinity means that nothing holds back the
   * first step.
   */
  private refusedUntil = Number.NEGATIVE_INFINITY;

  constructor(side: PacsatSide) {
    this.side = side;
  }

  /**
   * Only queues the file; the first offer goes out on a tick. It throws before anything is queued,
   * so a failed call leaves no trace in the queue.
   */
  send({ body, name, mimeType, target, now, compress }: SendRequest): string {
    if (body.length > MAX_UNPACKED) {
      throw new Error(`A file sent by radio can be at most ${MAX_UNPACKED} bytes before compression.`);
    }
    // Only an explicit false turns compression off; leaving the field out passes the codec on.
    const packed = radioBody(body, compress === false ? null : this.side.codec);
    // The second limit is needed because a body within the first one may shrink too little, or not
    // at all.
    if (packed.bytes.length > MAX_FILE_BODY) {
      throw new Error(`A file sent by radio can put at most ${MAX_FILE_BODY} bytes on the air.`);
    }
    const fileId = this.freeFileNumber();
    const file = buildPacsatFile({
      body: packed.bytes,
      name,
      mimeType,
      source: this.side.me,
      destination: targetText(target),
      fileNumber: fileId,
      now: Math.floor(now / 1000),
      gzipOf: packed.gzip ? body.length : undefined,
    });
    // The transfer is built from the parsed header rather than from the arguments, just as restore
    // does it, so both ways yield the same kind of record.
    const header = parsePacsatHeader(file);
    if (!header.ok) throw new Error(`Could not read back the header just built: ${header.error}`);
    const given = { id: outgoingId(fileId), fileId, name, mimeType, file, target, createdAt: now };
    return this.enqueue(newOutgoing(given, header.info, now));
  }

  /**
   * The owed ranges and the accepted callsigns stay, so resume can carry on from there. Meanwhile
   * tick passes over this transfer and the next in the queue gets its turn.
   */
  pause(id: string): void {
    const transfer = this.queue.get(id);
    if (!transfer || !isMoving(transfer)) return;
    transfer.state = 'paused';
    transfer.listening = false;
    transfer.held = null;
    this.changed(transfer);
  }

  resume(id: string, now: number): void {
    const transfer = this.queue.get(id);
    if (!transfer) return;
    const { state, accepted } = transfer;
    if (state !== 'paused' && state !== 'no-answer' && state !== 'declined') return;
    // If somebody had already asked for the file, sending goes on without a new offer. After a
    // refusal, or when nobody ever asked, the offer starts again from zero.
    if (state !== 'declined' && accepted.size > 0) {
      startSending(transfer, now);
      transfer.checkInOpen = false;
      transfer.checkInsUnanswered = 0;
    } else {
      transfer.state = 'offering';
      transfer.offersSent = 0;
      transfer.offerStartedAt = now;
      transfer.nextAt = now;
      transfer.finishedAt = null;
      transfer.noAnswer = null;
    }
    transfer.restored = false;
    // Begins a new allowance of copies, since onRequest compares this count with MOST_COPIES times
    // the file size.
    transfer.bytesSent = 0;
    this.changed(transfer);
  }

  /**
   * The transfer stays in the queue as cancelled, where requests for it are ignored and its file
   * number remains taken, until forget removes it.
   */
  cancel(id: string, now: number): void {
    const transfer = this.queue.get(id);
    if (!transfer || transfer.state === 'done' || transfer.state === 'cancelled') return;
    transfer.state = 'cancelled';
    transfer.finishedAt = now;
    this.changed(transfer);
  }

  /**
   * Does nothing while the transfer is still moving; it has to be paused, cancelled or finished
   * first.
   */
  forget(id: string): void {
    const transfer = this.queue.get(id);
    if (transfer && !isMoving(transfer)) this.queue.delete(id);
  }

  views(): OutgoingRadioTransfer[] {
    return Array.from(this.queue.values(), (transfer) => viewOutgoing(transfer, this.side.air));
  }

  view(id: string): OutgoingRadioTransfer | null {
    const transfer = this.queue.get(id);
    return transfer ? viewOutgoing(transfer, this.side.air) : null;
  }

  /** Null when there is no such transfer. */
  pieceMap(id: string, cells: number, now: number): PieceCell[] | null {
    const transfer = this.queue.get(id);
    return transfer ? pieceMap(transfer.file.length, this.side.blockSize, cells, outgoingCells(transfer, now)) : null;
  }

  /** The transfers worth keeping across a restart. */
  ids(): string[] {
    return [...this.queue.values()].filter(isKept).map(({ id }) => id);
  }

  /**
   * The file bytes are shared with the running transfer, not copied. What each receiver holds and
   * the count of bytes sent are not part of the snapshot, so they begin anew after a restart.
   */
  snapshot(id: string): OutgoingSnapshot | null {
    const transfer = this.queue.get(id);
    if (!transfer || !isKept(transfer)) return null;
    const { fileId, file, target, toSend, sentEver, accepted, completed, createdAt } = transfer;
    return {
      kind: 'out',
      id,
      fileId,
      file,
      to: targetText(target),
      toSend: toSend.toArray(),
      sentEver: sentEver.toArray(),
      accepted: [...accepted],
      completed: [...completed],
      createdAt,
      started: accepted.size > 0,
    };
  }

  /**
   * An id already in the queue is returned with its transfer untouched. Null means that the header
   * cannot be read or that the size it states differs from the number of bytes kept.
   */
  restore(snapshot: OutgoingSnapshot, now: number): string | null {
    const { id, fileId, to, createdAt } = snapshot;
    if (this.queue.has(id)) return id;
    const header = parsePacsatHeader(snapshot.file);
    if (!header.ok || header.info.fileSize !== snapshot.file.length) return null;
    const addressee = to === DESTINATION_ALL ? null : parseCallsign(to);
    const target: TransferTarget = addressee ? { kind: 'one', to: addressee } : { kind: 'all' };
    const file = snapshot.file.slice();
    const transfer = newOutgoing({ id, fileId, file, target, createdAt }, header.info, now);
    addWithin(transfer.toSend, snapshot.toSend, file.length);
    addWithin(transfer.sentEver, snapshot.sentEver, file.length);
    for (const call of snapshot.accepted) transfer.accepted.add(call);
    for (const call of snapshot.completed) transfer.completed.add(call);
    transfer.restored = true;
    // A restored transfer does not go on the air by itself: one that somebody had asked for waits
    // as paused, any other as an offer without an answer. Both can be resumed.
    if (snapshot.started) transfer.state = 'paused';
    else {
      transfer.state = 'no-answer';
      transfer.noAnswer = 'offer';
      transfer.finishedAt = now;
    }
    return this.enqueue(transfer);
  }

  /** Another station sends a piece of some file. */
  notePiece(source: Callsign, now: number): void {
    // Clearing out first keeps the map limited to stations heard within yieldMs.
    this.forgetOldPieces(now);
    this.piecesFrom.set(callText(source), now);
  }

  /** A receiver's request, in this information field. */
  onRequest(source: Callsign, request: RequestFrame, info: Uint8Array, now: number): void {
    const transfer = this.queue.get(outgoingId(request.fileId));
    // Comes before all the checks, because any report of holes may say something about the link,
    // even one for a file that is not in the queue.
    if (request.command === 'holes') this.timeAnswer(transfer, info, now);
    if (!transfer || transfer.state === 'cancelled') return;
    const { target, accepted, completed } = transfer;
    const call = callText(source);
    if (target.kind === 'one' && call !== callText(target.to)) return;
    // A report with an empty list of holes means that the receiver has the whole file.
    const hasAll = request.command === 'holes' && request.holes.length === 0;
    if (hasAll && transfer.state === 'done' && completed.has(call)) return;
    // For a file of 1000 bytes this becomes true once 20,000 bytes have gone out. From then on
    // only a complete report or a stop is heeded; requests that would cost air time are dropped.
    const isWorn = transfer.bytesSent >= MOST_COPIES * transfer.file.length;
    if (isWorn && !hasAll && request.command !== 'stop') return;
    // A finished transfer can be started again by a request until answerableUntil, which finish
    // sets. After that the request only leaves a note.
    if (isFinished(transfer) && request.command !== 'stop' && now > transfer.answerableUntil) {
      this.noteLateAnswer(transfer, call);
      return;
    }

    // A request that gets this far shows that somebody is listening, so the count of missed
    // check-ins and the air time since the last answer start over.
    transfer.checkInOpen = false;
    transfer.checkInsUnanswered = 0;
    transfer.airSinceAnswer = 0;
    if (request.command === 'stop') {
      this.onStop(transfer, call, now);
      return;
    }

    accepted.add(call);
    // It wants the file from the beginning, whatever it reported before.
    if (request.command === 'start') completed.delete(call);
    if (transfer.state === 'offering' || isFinished(transfer)) {
      if (request.command === 'start') transfer.toSend.add(0, transfer.file.length);
      // Somebody who has everything needs no burst, so such a report does not start the sending.
      if (!hasAll) startSending(transfer, now + FIRST_BURST_MS);
    }
    if (request.command === 'holes') {
      // Has to come before everyoneHasIt is asked, since it updates who has completed the file.
      noteHoldings(transfer, call, request.holes);
      if (hasAll && everyoneHasIt(transfer)) {
        transfer.toSend.clear();
        // A file offered to a station that already has it ends here without a single piece sent.
        // While sending, the cleared ranges suffice, and carryOn finishes the transfer when it is
        // next due.
        if (transfer.state === 'offering' || transfer.state === 'no-answer') {
          this.finish(transfer, 'done', now);
          return;
        }
      }
    }
    if (transfer.state === 'sending' && transfer.listening) {
      transfer.answered.add(call);
      // With three accepted stations of which one has completed the file, answers from the other
      // two end the wait. The due time is only ever moved forward by this, never back.
      const everyoneAnswered = [...accepted].every((other) => completed.has(other) || transfer.answered.has(other));
      if (target.kind === 'one' || everyoneAnswered) {
        transfer.nextAt = Math.min(transfer.nextAt, now + PACSAT_TIMING.holdMs);
      }
    }
    this.changed(transfer);
  }

  /** Whether the radio took what went out last. Nobody can answer what it refused, so that is due again. */
  noteTaken(isTaken: boolean, now: number): void {
    // Only the first moving transfer gets to transmit, so the radio's verdict belongs to that one.
    const transfer = [...this.queue.values()].find(isMoving);
    if (!transfer) return;
    if (isTaken) {
      if (transfer.held?.why === 'radio') this.hold(transfer, null);
      return;
    }
    this.refusedUntil = now + PACSAT_TIMING.refusedMs;
    // A refused offer was not heard by anybody and must not use up one of the permitted offers.
    if (transfer.state === 'offering') transfer.offersSent = Math.max(0, transfer.offersSent - 1);
    else takeBack(transfer, now);
    this.step(transfer, now);
  }

  /**
   * Only the first moving transfer is stepped; those behind it are marked as waiting for it by
   * name. If the step finishes it, the loop goes on and the next one gets its turn in the same
   * tick.
   */
  tick(now: number): void {
    let ahead: OutgoingTransfer | null = null;
    for (const transfer of this.queue.values()) {
      if (!isMoving(transfer)) continue;
      if (ahead) {
        this.waitFor(transfer, { why: 'queue', name: ahead.name }, now, now);
        continue;
      }
      this.step(transfer, now);
      if (isMoving(transfer)) ahead = transfer;
    }
  }

  /**
   * An offer has two deadlines: the next repeat and the end of the whole wait. Once all repeats
   * are used, only the end remains.
   */
  wakeTimes(): number[] {
    const transfer = [...this.queue.values()].find(isMoving);
    if (!transfer) return [];
    if (transfer.state === 'sending') return [transfer.nextAt];
    const offerEnds = transfer.offerStartedAt + PACSAT_TIMING.offerWaitMs;
    return transfer.offersSent < PACSAT_TIMING.offerTimes ? [transfer.nextAt, offerEnds] : [offerEnds];
  }

  private step(transfer: OutgoingTransfer, now: number): void {
    const other = this.yieldingTo(transfer, now);
    if (other) {
      // Without this, an answer arriving now could pull nextAt ahead of the time until which the
      // other station has the frequency.
      transfer.listening = false;
      this.waitFor(transfer, { why: 'frequency', call: other.call }, other.until, now);
      return;
    }
    if (now < this.refusedUntil) {
      this.waitFor(transfer, { why: 'radio' }, this.refusedUntil, now);
      return;
    }
    // An offer's wait for an answer begins when it can be heard.
    if (transfer.held && transfer.state === 'offering') transfer.offerStartedAt = now;
    // Whether the radio takes something again shows when it is tried.
    if (transfer.held?.why !== 'radio') this.hold(transfer, null);
    if (transfer.state === 'offering') this.offer(transfer, now);
    else if (now >= transfer.nextAt) this.carryOn(transfer, now);
  }

  private offer(transfer: OutgoingTransfer, now: number): void {
    const { air } = this.side;
    if (now >= transfer.offerStartedAt + PACSAT_TIMING.offerWaitMs) {
      this.finish(transfer, 'no-answer', now, 'offer');
    } else if (now >= transfer.nextAt && transfer.offersSent < PACSAT_TIMING.offerTimes) {
      // This delay moves only the next attempt. The offer's overall wait keeps running, unlike in
      // waitFor.
      if (this.waitForQuiet(transfer, now)) return;
      this.announce(transfer);
      transfer.offersSent++;
      transfer.nextAt = air.freeAt(now) + PACSAT_TIMING.offerEveryMs;
    }
  }

  /**
   * The order of the cases matters: completion is checked first so that it needs no quiet channel,
   * and an unanswered check-in is repeated as a bare header before more pieces are spent on it.
   */
  private carryOn(transfer: OutgoingTransfer, now: number): void {
    if (everyoneHasIt(transfer)) {
      this.finish(transfer, 'done', now);
    } else if (this.waitForQuiet(transfer, now)) {
      return;
    } else if (transfer.toSend.isEmpty) {
      this.probe(transfer, now);
    } else if (transfer.listening && transfer.checkInOpen && transfer.checkInRetries < this.retries()) {
      transfer.checkInRetries++;
      this.listenAfter(transfer, this.announce(transfer), now, transfer.checkInRetries);
    } else {
      this.burst(transfer, now);
    }
  }

  /** Everything went out, so the header alone goes out to draw the last reports. */
  private probe(transfer: OutgoingTransfer, now: number): void {
    // The count covers probes in a row, since a burst sets it back to zero. A file for everybody
    // then counts as done, while one for a single station ends as unconfirmed.
    if (transfer.probes >= PACSAT_TIMING.probeTimes) {
      if (transfer.target.kind === 'all') this.finish(transfer, 'done', now);
      else this.finish(transfer, 'no-answer', now, 'unconfirmed');
      return;
    }
    transfer.probes++;
    transfer.listening = true;
    transfer.answered.clear();
    this.listenAfter(transfer, this.announce(transfer), now);
  }

  private burst(transfer: OutgoingTransfer, now: number): void {
    const { air } = this.side;
    // The first burst after a start carries a check-in, and so does each burst once enough piece
    // air time has gone by since the last one.
    const checkIn = !transfer.checkedInOnce || transfer.airSinceCheckIn >= PACSAT_TIMING.checkInAirMs;
    transfer.listening = false;
    // The previous check-in is still open when the next is due, so it counts as missed. Too many
    // misses end the transfer before this burst uses any air time.
    if (checkIn && transfer.checkInOpen) {
      transfer.checkInsUnanswered++;
      if (transfer.checkInsUnanswered >= PACSAT_TIMING.checkInMisses) {
        this.finish(transfer, 'no-answer', now, 'midway');
        return;
      }
    }
    const pieceAir = this.sendPieces(transfer);
    transfer.probes = 0;
    // Set once and then kept. From this moment yieldingTo applies the alphabetical rule instead of
    // giving way to everybody.
    transfer.firstSentAt ??= air.freeAt(now);
    transfer.airSinceAnswer += pieceAir;
    if (checkIn) {
      transfer.airSinceCheckIn = 0;
      transfer.checkInOpen = true;
      transfer.checkedInOnce = true;
      transfer.listening = true;
      transfer.checkInRetries = 0;
      transfer.answered.clear();
      this.listenAfter(transfer, pieceAir + this.announce(transfer), now);
    } else {
      transfer.airSinceCheckIn += pieceAir;
      this.transmitted(transfer, pieceAir, now);
      transfer.nextAt = transfer.inFlightUntil + PACSAT_TIMING.gapMs;
    }
    this.changed(transfer);
  }

  /** Tells their air time. */
  private sendPieces(transfer: OutgoingTransfer): number {
    const { air, blockSize } = this.side;
    const { fileId, fileType, file } = transfer;
    // Holds just this burst, so that takeBack can return exactly these ranges if the radio refuses
    // them.
    transfer.inFlight = new RangeSet();
    let airMs = 0;
    // The limit is tested before each piece, so a burst may run over it by up to one piece.
    while (airMs < PACSAT_TIMING.burstAirMs) {
      const piece = transfer.toSend.takeFirst(blockSize);
      if (!piece) break;
      const { offset, length } = piece;
      const end = offset + length;
      const data = file.subarray(offset, end);
      // The flag marks the piece that reaches the end of the file, not the last piece of the
      // burst.
      const info = encodeBroadcastFrame({ fileId, fileType, offset, data, last: end === file.length });
      airMs += air.put({ destination: PACSAT_BROADCAST, pid: PID_PACSAT_BROADCAST, info });
      transfer.sentEver.add(offset, length);
      transfer.bytesSent += length;
      transfer.inFlight.add(offset, length);
    }
    return airMs;
  }

  /** Sends the header, and tells its air time. */
  private announce({ fileId, header, createdAt }: OutgoingTransfer): number {
    const created = Math.floor(createdAt / 1000);
    let airMs = 0;
    for (let offset = 0; offset < header.length; offset += MAX_DIRECTORY_BLOCK) {
      // May point past the header in the final round: subarray then stops at the real end, and the
      // comparison below marks that block as the last.
      const end = offset + MAX_DIRECTORY_BLOCK;
      const info = encodeDirectoryFrame({
        fileId,
        offset,
        tOld: created,
        tNew: created,
        data: header.subarray(offset, end),
        last: end >= header.length,
      });
      airMs += this.side.air.put({ destination: PACSAT_BROADCAST, pid: PID_PACSAT_DIRECTORY, info });
    }
    return airMs;
  }

  private transmitted(transfer: OutgoingTransfer, airMs: number, now: number): void {
    const { air } = this.side;
    const start = air.freeAt(now);
    air.timeBurst(start, airMs);
    // An estimate of when the transmission ends: the start, the transmitter delay and the air time
    // added up. The next burst or listening window is counted from here.
    transfer.inFlightUntil = start + PACSAT_TIMING.txDelayMs + airMs;
  }

  /** Gives the receivers time to answer the header at the end of what has just been sent. */
  private listenAfter(transfer: OutgoingTransfer, airMs: number, now: number, repeat = 0): void {
    // Must run first, because it sets the inFlightUntil that the next line builds on.
    this.transmitted(transfer, airMs, now);
    transfer.nextAt = transfer.inFlightUntil + this.listenFor(transfer, repeat);
  }

  private listenFor({ target, airSinceAnswer }: OutgoingTransfer, repeat: number): number {
    const window = PACSAT_TIMING.listenMs + (target.kind === 'all' ? PACSAT_TIMING.broadcastJitterMs : 0);
    // A radio that may still be busy with what it was given gets ever more time.
    if (!this.side.air.rate.keepsUp) return window * 2 ** repeat;
    // For a radio that does not keep up, the branch above gives 1, 2, then 4 windows for repeats
    // 0, 1 and 2. Otherwise the first wait grows with the air time since the last answer, and
    // repeats get the plain window.
    return repeat === 0 ? window + PACSAT_TIMING.patienceMeasured * airSinceAnswer : window;
  }

  private retries(): number {
    return this.side.air.rate.keepsUp ? PACSAT_TIMING.checkInRetries : PACSAT_TIMING.checkInRetriesUnmeasured;
  }

  /**
   * A stop from the addressee ends a transfer to one station. With a file for everybody it only
   * removes that station, which may leave nobody who still lacks anything.
   */
  private onStop(transfer: OutgoingTransfer, call: string, now: number): void {
    transfer.accepted.delete(call);
    if (transfer.target.kind === 'one') {
      if (isMoving(transfer) || transfer.state === 'paused') this.finish(transfer, 'declined', now);
    } else if (transfer.state === 'sending' && everyoneHasIt(transfer)) {
      this.finish(transfer, 'done', now);
    } else {
      this.changed(transfer);
    }
  }

  /** How long a report takes to come tells how fast the link is. */
  private timeAnswer(transfer: OutgoingTransfer | undefined, info: Uint8Array, now: number): void {
    const expected = transfer?.state === 'sending' && transfer.listening;
    const jitter = transfer?.target.kind === 'all' ? PACSAT_TIMING.broadcastJitterMs : DIRECT_JITTER_MS;
    // Null tells that no answer was being awaited. Otherwise half the jitter is added, the mean
    // delay if answers are spread evenly over it.
    this.side.air.timeAnswer(info, now, expected ? PACSAT_TIMING.turnMs + jitter / 2 : null);
  }

  private noteLateAnswer(transfer: OutgoingTransfer, call: string): void {
    if (transfer.lateNoted.has(call)) return;
    transfer.lateNoted.add(call);
    const why = transfer.restored ? 'the app was closed since' : 'more than ten minutes ago';
    this.side.onNote(
      `${call} answered for ${transfer.name} after it had stopped (${why}): not started again by itself`,
    );
  }

  private finish(
    transfer: OutgoingTransfer,
    state: 'done' | 'declined' | 'no-answer',
    now: number,
    noAnswer: NoAnswerReason | null = null,
  ): void {
    // The other outcomes keep the owed ranges, so a later resume or request can continue with
    // them.
    if (state === 'done') transfer.toSend.clear();
    transfer.state = state;
    transfer.finishedAt = now;
    transfer.noAnswer = noAnswer;
    transfer.listening = false;
    transfer.held = null;
    transfer.answerableUntil = now + PACSAT_TIMING.offerLapseMs;
    this.changed(transfer);
  }

  /** The station that has the frequency, and until when. Two that have both begun agree that the first in the alphabet has it. */
  private yieldingTo(transfer: OutgoingTransfer, now: number): { call: string; until: number } | null {
    this.forgetOldPieces(now);
    let other: { call: string; until: number } | null = null;
    for (const [call, heardAt] of this.piecesFrom) {
      // Before its own first burst this station gives way to everyone heard lately. Afterwards it
      // gives way only to callsigns that do not sort after its own.
      if (transfer.firstSentAt !== null && this.side.me < call) continue;
      const until = heardAt + PACSAT_TIMING.yieldMs;
      if (!other || until > other.until) other = { call, until };
    }
    return other;
  }

  private forgetOldPieces(now: number): void {
    for (const [call, heardAt] of this.piecesFrom) {
      if (now - heardAt >= PACSAT_TIMING.yieldMs) this.piecesFrom.delete(call);
    }
  }

  private waitFor(transfer: OutgoingTransfer, reason: HoldReason, until: number, now: number): void {
    // Keeps an offer from running out while it is held back and cannot be heard.
    if (transfer.state === 'offering') transfer.offerStartedAt = now;
    transfer.nextAt = until;
    this.hold(transfer, reason);
  }

  private waitForQuiet(transfer: OutgoingTransfer, now: number): boolean {
    const { air } = this.side;
    if (!air.channelBusy(now, PACSAT_TIMING.holdMs)) return false;
    transfer.nextAt = air.lastHeardAny + PACSAT_TIMING.holdMs;
    return true;
  }

  private hold(transfer: OutgoingTransfer, reason: HoldReason | null): void {
    // Compared by content, because a new reason object is built on each tick; comparing references
    // would report a change every time.
    if (dequal(transfer.held, reason)) return;
    transfer.held = reason;
    this.changed(transfer);
  }

  private enqueue(transfer: OutgoingTransfer): string {
    this.queue.set(transfer.id, transfer);
    this.changed(transfer);
    return transfer.id;
  }

  private changed(transfer: OutgoingTransfer): void {
    this.side.onChange(viewOutgoing(transfer, this.side.air));
  }

  private freeFileNumber(): number {
    for (;;) {
      const number = Math.floor(this.side.random() * FILE_NUMBERS);
      // Zero is not given out, and neither is a number in the queue, where restored and cancelled
      // transfers count too.
      if (number !== 0 && !this.queue.has(outgoingId(number))) return number;
    }
  }
}

/** The next burst carries a check-in, since the receivers may have changed meanwhile. */
function startSending(transfer: OutgoingTransfer, at: number): void {
  transfer.state = 'sending';
  transfer.finishedAt = null;
  transfer.noAnswer = null;
  transfer.probes = 0;
  transfer.airSinceCheckIn = 0;
  transfer.listening = false;
  // This is what makes the next burst carry a check-in. Callers must also close checkInOpen, or
  // that burst would count the old check-in as missed.
  transfer.checkedInOnce = false;
  transfer.nextAt = at;
}

/** Has the latest burst sent once more. */
function takeBack(transfer: OutgoingTransfer, at: number): void {
  const { inFlight, toSend, sentEver } = transfer;
  for (const { offset, length } of inFlight.toArray()) {
    toSend.add(offset, length);
    sentEver.remove(offset, length);
  }
  // Refused bytes do not count towards the limit on copies. The empty inFlight below keeps a
  // second refusal from taking back the same burst twice.
  transfer.bytesSent -= inFlight.size;
  transfer.inFlight = new RangeSet();
  transfer.checkInOpen = false;
  startSending(transfer, at);
}

function noteHoldings(transfer: OutgoingTransfer, call: string, holes: readonly ByteSpan[]): void {
  const size = transfer.file.length;
  const has = transfer.receiverHas.get(call) ?? new RangeSet();
  transfer.receiverHas.set(call, has);
  if (holes.length === 0) {
    transfer.completed.add(call);
    has.add(0, size);
    return;
  }
  transfer.completed.delete(call);
  // Holes are added to what is already owed rather than replacing it, since other receivers may
  // still need those ranges.
  addWithin(transfer.toSend, holes, size);
  const missing = RangeSet.of(holes);
  // A full request may have left out what lies beyond its last hole.
  const known = holes.length >= MAX_HOLES_PER_REQUEST ? Math.min(missing.end, size) : size;
  // For a file of 1000 bytes with one hole of 100 at offset 200, the receiver is taken to have 0
  // to 200 and 300 to 1000. If the request was full and its last hole ended at 600, nothing beyond
  // 600 is assumed.
  for (const { offset, length } of missing.gaps(known)) has.add(offset, length);
  // Takes back what an earlier report had credited, in case the receiver no longer has it.
  for (const { offset, length } of holes) has.remove(offset, length);
}

function addWithin(ranges: RangeSet, spans: readonly ByteSpan[], size: number): void {
  // With a size of 1000, a span of 300 bytes at offset 900 is cut to 100 bytes.
  for (const { offset, length } of spans) ranges.add(offset, Math.min(length, size - offset));
}

/**
 * Transfers that are done, declined or cancelled are not kept.
 */
function isKept(transfer: OutgoingTransfer): boolean {
  return isMoving(transfer) || transfer.state === 'paused' || transfer.state === 'no-answer';
}

function outgoingId(fileId: number): string {
  // Derived from the file number alone, so a request finds its transfer without a second index.
  return `out:${fileId}`;
}

function targetText(target: TransferTarget): string {
  return target.kind === 'all' ? DESTINATION_ALL : callText(target.to);
}

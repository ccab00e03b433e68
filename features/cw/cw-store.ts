/*
 * Runs listening and sending on the modem and publishes both, together with the log, as one state.
 * Calls from outside go to the modem, whose answers come back through the handlers that prepare
 * subscribes. Starts by the operator, changes of band and the return after lost sound all go
 * through listen, which lets only one start run at a time. Reports on an unfinished over touch the
 * state alone, while ends and deletions go through setLog, which also writes the file. The stored
 * log has to be loaded before a line is added, so prepare comes first in every start and send.
 */
import { asError } from '../../foundation/as-error';
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { loadState, saveState } from '../../foundation/state/state-file';
import { steadyTimeOfDay, timeOfDay } from '../../foundation/time/timing';
import type * as cw from '../../links/sound/cw';
import type { AudioModemEvents } from '../../native/link-modules/api';
import { Published } from '../../seam/service';
import { Comeback } from '../radio/sound/comeback';
import { inputName } from '../radio/sound/input-name';
import { asCwLog, type CwLogLine, prunedLog, withHeard, withSendFinished, withSent } from './cw-log';
import { CW_SILENCE, type CwListenRequest, type CwSendRequest, type CwState } from './cw-service';
import { effectiveSpacing, listenBand, voxHoldShare } from './cw-settings';

/**
 * The modem is handed in and imported only as a type, so a test can put plain functions in its
 * place.
 */
interface CwStoreDeps {
  readonly modem: Pick<typeof cw, 'isCwAvailable' | 'startCw' | 'stopCw' | 'sendCw' | 'stopSendingCw' | 'subscribeCw'>;
  /** The phone's service need no longer run for Morse code. */
  readonly endService: () => Promise<unknown>;
}

const LOG_FILE = 'cw-log.json';

/** Reads, sends and logs Morse code, from its first use until the process ends. */
export class CwStore {
  readonly state: Published<CwState>;
  private readonly deps: CwStoreDeps;
  /**
   * Once the file has been read the state is ahead of it: reading it again would lose live lines
   * that aren't filed yet.
   */
  private hasLog = false;
  /**
   * Stays true once set. The handlers are meant to last as long as the store, so what subscribeCw
   * returns isn't kept.
   */
  private isFollowing = false;
  /** When the listening began. The modem counts its overs from there. */
  private startedAt = 0;
  /** Of the last start. */
  private request: CwListenRequest | null = null;
  /** Also when it begins again by itself, which shows only once it listens. */
  private isBeginning = false;
  /** Why it shall stop as soon as it has started. */
  private stopReason: string | null = null;
  /**
   * Calls listen directly, so it reuses the last request and doesn't show "starting" while it
   * tries.
   */
  private readonly comeback = new Comeback(() => this.listen());
  /** How it shall go on listening, while it changes that. */
  private next: CwListenRequest | null = null;
  /** The line of the text that the operator stopped last. */
  private stoppedId: string | null = null;

  /**
   * The modem is asked only here whether it can do Morse code, so the answer holds for the life of
   * the store.
   */
  constructor(deps: CwStoreDeps) {
    this.deps = deps;
    this.state = new Published({ ...CW_SILENCE, available: deps.modem.isCwAvailable() });
  }

  /**
   * May be called at any time: the first call reads the file, later ones only drop what has grown
   * too old. The shortened log reaches the file with the next setLog.
   */
  loadCwLog(now = steadyTimeOfDay()): void {
    const lines = this.hasLog ? this.state.get().lines : readLog();
    this.hasLog = true;
    this.change({ lines: prunedLog(lines, now) });
  }

  // Listening

  /** Also while lost sound is awaited: who starts the station anew ends that as well. */
  get isListening(): boolean {
    return this.state.get().listening || this.comeback.isAwaited;
  }

  /**
   * Returns quietly if there is nothing to do. A start that fails doesn't throw either; it shows
   * in the state as the problem.
   */
  async startCwListening(request: CwListenRequest): Promise<void> {
    const { available, listening, starting } = this.state.get();
    if (!available || listening || starting) return;
    this.prepare();
    this.request = request;
    // A reason isn't cleared where it is acted on, so one left from an earlier start would end
    // this one at once.
    this.stopReason = null;
    this.change({ starting: true, problem: null });
    await this.listen();
  }

  /** Answers whether it listens. */
  private async listen(): Promise<boolean> {
    const { request } = this;
    // The operator and the comeback may both get here; a second startCw beside a pending one would
    // leave two starts to one stop.
    if (this.isBeginning || !request) return false;
    this.isBeginning = true;
    const { pitchHz, inputDeviceType, inputDevice } = request;
    try {
      const source = await this.deps.modem.startCw({ ...listenBand(pitchHz), inputDeviceType, inputDevice });
      this.comeback.end();
      // Renewed with each start, so that over 1 of this run doesn't replace over 1 of the run
      // before.
      this.startedAt = timeOfDay();
      noteApp('cw', `listening on ${inputName(source, request)}, ${bandName(pitchHz)}`);
      this.change({ listening: true, starting: false, problem: null, source, listenPitchHz: pitchHz });
    } catch (error) {
      const problem = asError(error).message;
      // Repeated attempts that fail for the same reason are noted once. A start by the operator
      // clears the problem first, so its failure is always noted.
      if (problem !== this.state.get().problem) noteApp('cw', `could not start listening: ${problem}`);
      this.change({ starting: false, problem });
    }
    this.isBeginning = false;
    // A stop that came during the start found nothing listening and ended nothing, so it is
    // repeated now. After a failed start it again finds nothing to do.
    if (this.stopReason !== null) await this.stopCwListening(this.stopReason);
    return this.state.get().listening;
  }

  async stopCwListening(reason: string): Promise<void> {
    // Whoever has left by then doesn't expect the microphone to open behind them.
    if (this.isBeginning) this.stopReason = reason;
    // Tells a change of band that is under way not to start again.
    this.next = null;
    await this.endListening(reason);
    // Last, since the sound may be lost meanwhile.
    this.comeback.end();
  }

  /** Called again and again while somebody steps through the pitches: the last one counts. */
  async relistenCw(request: CwListenRequest): Promise<void> {
    // A request in next means that an earlier call is already in the loop below. Later calls leave
    // theirs there and return before the change is done.
    const isChanging = this.next !== null;
    if (!isChanging && !this.state.get().listening) return;
    this.next = request;
    if (isChanging) return;
    let begun: CwListenRequest | null = null;
    // Compares the objects, not their values. If 710 and 720 arrive while the band is being ended
    // for 700, only 720 is started; if 730 arrives during that start, the loop goes round once
    // more.
    while (this.next !== begun && this.next !== null) {
      const { pitchHz }: CwListenRequest = this.next;
      await this.endListening(`band changed to ${pitchHz > 0 ? `${pitchHz} Hz` : 'the whole band'}`);
      // Read again after the wait, as it may by now be a later request, or null if somebody
      // stopped the listening.
      begun = this.next;
      if (begun) await this.startCwListening(begun);
    }
    this.next = null;
  }

  private async endListening(reason: string): Promise<void> {
    if (!this.state.get().listening) return;
    noteApp('cw', `stopped listening: ${reason}`);
    // A modem that fails to stop must not keep the state at listening or the service running.
    await this.deps.modem.stopCw().catch(() => undefined);
    // Comes before the lines are closed: from here on hear refuses partial reports, which would
    // make a line live again.
    this.change({ listening: false, source: '' });
    this.endHeardLines();
    await this.deps.endService();
  }

  // Sending

  async sendCwText(request: CwSendRequest, at = timeOfDay()): Promise<void> {
    const { available, sending } = this.state.get();
    const text = request.text.trim().toUpperCase();
    // A second text is neither queued nor answered with an error.
    if (!available || sending || text === '') return;
    this.prepare();
    const { wpm, pitchHz, hold, holdDb, outputDevice } = request;
    // At 20 WPM a spacing of 12 is kept, while one of 25 becomes 0, which means no longer gaps.
    const spacingWpm = effectiveSpacing(wpm, request.spacingWpm);
    const lines = withSent(this.state.get().lines, text, wpm, pitchHz, at);
    // Relies on withSent putting the new line at the end.
    const id = lines.at(-1)!.id;
    // Published before the modem is awaited, so that a second call sees a text under way and
    // returns.
    this.change({ sending: { id, text, position: 0 }, problem: null, lines: prunedLog(lines, steadyTimeOfDay()) });
    try {
      const holdLevel = voxHoldShare(holdDb);
      const via = await this.deps.modem.sendCw({ text, wpm, spacingWpm, pitchHz, hold, holdLevel, outputDevice });
      const spaced = spacingWpm > 0 ? ` spaced to ${spacingWpm}` : '';
      const held = hold ? `, held for VOX at ${holdDb} dB` : '';
      const route = outputName(via, request);
      noteApp('cw', `sending ${text.length} characters at ${wpm} WPM${spaced}, ${pitchHz} Hz, ${route}${held}`);
      // A modem that was still opening its sound card had nothing to stop.
      if (this.state.get().sending?.id === this.stoppedId) this.deps.modem.stopSendingCw();
    } catch (error) {
      const problem = asError(error).message;
      noteApp('cw', `could not send: ${problem}`);
      this.change({ sending: null, problem });
      // Takes the lines from the state anew, since overs may have come in while the modem was
      // awaited.
      this.setLog(withSendFinished(this.state.get().lines, id, { result: 'failed', position: 0 }));
      throw error;
    }
  }

  /** How it ended tells the modem. */
  stopSendingCwText(why = 'by the operator'): void {
    const { sending } = this.state.get();
    if (!sending) return;
    // Remembered for sendCwText, which stops the modem once more if sendCw answers only after
    // this. The state keeps the text as being sent until the modem reports its end.
    this.stoppedId = sending.id;
    noteApp('cw', `sending stopped ${why}`);
    this.deps.modem.stopSendingCw();
  }

  clearCwLog(): void {
    const { lines } = this.state.get();
    noteApp('cw', `log cleared, ${lines.length} line${lines.length === 1 ? '' : 's'}`);
    // Live lines stay, because the end of an over or a text still has to be written to them. The
    // count in the note includes them.
    this.setLog(lines.filter(({ live }) => live));
  }

  // What the modem tells

  private prepare(): void {
    if (!this.hasLog) this.loadCwLog();
    if (this.isFollowing) return;
    this.isFollowing = true;
    this.deps.modem.subscribeCw({
      heard: (event) => this.hear(event),
      // Progress that arrives after the end finds null and leaves it so, rather than bringing the
      // text back.
      sendProgress: ({ position }) =>
        this.state.update(({ sending, ...state }) => ({ ...state, sending: sending && { ...sending, position } })),
      sendFinished: (event) => this.finish(event),
      stopped: (reason) => this.endByItself(reason),
    });
  }

  private hear(event: AudioModemEvents['onCwHeard']): void {
    const { listening, lines } = this.state.get();
    const { final, over, wpm, pitchHz } = event;
    // Once listening has ended only a final report counts; a partial one would leave a live line
    // that nothing closes.
    if (!listening && !final) return;
    const heard = withHeard(lines, this.startedAt, event);
    if (!final) {
      this.change({ lines: prunedLog(heard, steadyTimeOfDay()) });
      return;
    }
    this.setLog(heard);
    const { length } = event.text.trim();
    const sound = `${Math.round(wpm)} WPM, ${Math.round(pitchHz)} Hz`;
    noteApp('cw', `over ${over} read${length === 0 ? ' as nothing' : `: ${length} characters at ${sound}`}`);
  }

  private finish(event: AudioModemEvents['onCwSendFinished']): void {
    const { sending, lines } = this.state.get();
    // An end without a text under way has no line to go to, for instance when sendCw has already
    // failed.
    if (!sending) return;
    const { result, reason } = event;
    // Only a failure sets the problem. For other results the spread adds nothing, and the problem
    // stays as it was.
    this.change({ sending: null, ...(result === 'failed' && { problem: reason }) });
    noteApp('cw', outcomeNote(event));
    this.setLog(withSendFinished(lines, sending.id, event));
  }

  private endByItself(reason: string): void {
    noteApp('cw', `stopped listening: ${reason}`);
    // The source is read before the change below empties it, as the comeback decides by it whether
    // to try again.
    const { listening, source } = this.state.get();
    // Somebody may have stopped it just before.
    if (listening) this.comeback.waitFor(source);
    this.change({ listening: false, source: '', problem: reason });
    this.endHeardLines();
    detached('cw.serviceReason', this.deps.endService());
  }

  // The log

  /** Should the modem still tell how an over ended, that replaces its line. */
  private endHeardLines(): void {
    const { lines } = this.state.get();
    // Only what was heard: a text being sent goes on when the listening ends.
    const isOpen = ({ kind, live }: CwLogLine) => kind === 'heard' && live;
    if (lines.some(isOpen)) this.setLog(lines.map((line) => (isOpen(line) ? { ...line, live: false } : line)));
  }

  /**
   * File and state get the same pruned list, so a restart finds what was last filed here.
   */
  private setLog(changed: readonly CwLogLine[]): void {
    const lines = prunedLog(changed, steadyTimeOfDay());
    saveState(LOG_FILE, lines);
    this.change({ lines });
  }

  private change(change: Partial<CwState>): void {
    this.state.update((state) => ({ ...state, ...change }));
  }
}

/**
 * A stored value that isn't a list counts as an empty log.
 */
function readLog(): readonly CwLogLine[] {
  return loadState(LOG_FILE, (value) => (Array.isArray(value) ? asCwLog(value) : null)) ?? [];
}

function bandName(pitchHz: number): string {
  const { minHz, maxHz } = listenBand(pitchHz);
  return pitchHz > 0 ? `${minHz} to ${maxHz} Hz` : 'the whole band';
}

function outputName(via: string, { outputDevice }: CwSendRequest): string {
  // What the modem answers comes before the chosen device, which plays no part on the audio
  // channel.
  if (via === 'audio-channel') return 'through the audio channel';
  if (!outputDevice) return "through the phone's output";
  return `through the computer's ${outputDevice.id === '' ? 'default output' : `output "${outputDevice.name}"`}`;
}

function outcomeNote({ result, via, position, length, reason }: AudioModemEvents['onCwSendFinished']): string {
  if (result === 'sent') return `sent, through the ${via === 'audio-channel' ? 'audio channel' : "phone's output"}`;
  // A stop has already been noted with its cause, so only other ends carry the modem's reason.
  const so = `sending ${result} at ${position} of ${length} characters`;
  return result === 'stopped' ? so : `${so}: ${reason}`;
}

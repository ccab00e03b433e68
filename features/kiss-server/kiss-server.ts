/*
 * Accepts TCP clients that speak KISS, hands them the frames heard on the served channels and
 * transmits what they send back. A heard frame is filtered, encoded once and given to the
 * connected programs. In the other direction bytes are deframed, sorted into APRS packets and
 * connected-mode frames, and queued per program before they go to the links. Both directions
 * update the counters and the tracked sessions, and changes reach the screens as a fresh snapshot
 * through onChange, at once or after a short delay. The options must be in place before the port
 * opens, and are null while the server is stopped.
 */
import { type KissServerSettings, kissServerServes } from '../../config/kiss-server-settings';
import {
  ax25ToFrame,
  ax25ToLinkFrame,
  bytesToLatin1,
  type Callsign,
  describeLinkFrame,
  type Frame,
  formatCallsign,
  frameBlocksInternet,
  frameToAx25,
  KissCommand,
  type KissFrame,
  kissEncode,
  parseCallsign,
  type RawLinkFrame,
  wasDigipeated,
} from '../../core';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { KissTransport } from '../../links/kiss-transport';
import type { listenTcp, TcpClient } from '../../links/streams/tcp-server';
import type { FrameMeta, Provenance, Transport } from '../../links/transport';
import type { TransportHub } from '../../links/transport-hub';
import type { GatewayRuntime, RuntimeOptions } from '../igate/gateway-links';
import { canSend, isTaken, withNewest } from '../igate/gateway-links';
import { isThirdParty, wrapThirdParty } from '../igate/third-party';
import { CirclingFrames } from './circling-frames';
import {
  EMPTY_KISS_SERVER_COUNTERS,
  KISS_SERVER_REFUSAL_LOG,
  type KissServerCounters,
  type KissServerEvent,
  type KissServerRefusal,
  type KissServerState,
} from './kiss-server-state';
import { OpenPort } from './open-port';
import { KissProgram } from './program';
import type { KissServerLink, LinkFrameEvent } from './program-links';
import { ProgramSessions } from './program-sessions';

export interface KissServerDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  readonly tocall: string;
  readonly onChange: (state: KissServerState) => void;
  readonly note: (text: string) => void;
  /** Whether the station reads what was written while it stood still. */
  readonly readsLate: () => boolean;
  /**
   * Called once a connected-mode frame has gone out, not when it is refused; both callsigns are in
   * upper case.
   */
  readonly onProgramLinkFrame: (own: string, remote: string) => void;
  /**
   * The id it resolves to is stored in the event list with the packet, so the event is recorded
   * only after this settles.
   */
  readonly logTransmitted: (
    frame: Frame,
    at: number,
    transports: readonly { readonly id: string; readonly isLocalRF: boolean }[],
  ) => Promise<number | null>;
}

type Options = RuntimeOptions<KissServerSettings>;

/** What became of a frame that a program wants to send. */
type Outcome =
  | { readonly kind: 'sent'; readonly via: readonly Transport[] }
  | { readonly kind: 'refused'; readonly refusal: KissServerRefusal };

const REPAINT_MS = 1_000;

export type KissServerRuntime = Pick<KissServer, keyof KissServer>;

/** Lends the station to other programs as their TNC: they hear what its channels hear, and send on them. */
export class KissServer implements GatewayRuntime<KissServerSettings> {
  private readonly deps: KissServerDeps;
  private readonly port: OpenPort;
  private readonly sessions: ProgramSessions;
  private readonly programs = new Map<string, KissProgram>();
  /**
   * Each direction has its own filter, so bytes on their way to programs are noticed apart from
   * those that programs send.
   */
  private readonly circling = { toPrograms: new CirclingFrames(), fromPrograms: new CirclingFrames() };

  /**
   * Null while stopped. Work that was queued or awaited checks it again, because the server may
   * have stopped in the meantime.
   */
  private options: Options | null = null;
  private counters: KissServerCounters = EMPTY_KISS_SERVER_COUNTERS;
  private events: readonly KissServerEvent[] = [];

  private repaintTimer: TimerHandle | null = null;

  constructor(deps: KissServerDeps, listen: typeof listenTcp) {
    this.deps = deps;
    this.port = new OpenPort({
      timing: deps.timing,
      listen,
      note: deps.note,
      changed: () => this.changed(),
      clients: {
        onConnect: (client) => this.joined(client),
        // Goes through the map by id, so data or a disconnect from a client that was already
        // removed does nothing.
        onData: ({ id }, bytes) => this.withProgram(id, (program) => this.receive(program, bytes)),
        onDisconnect: ({ id }, error) => this.withProgram(id, (program) => this.left(program, error)),
      },
    });
    this.sessions = new ProgramSessions({ note: deps.note, channelName: (id) => this.channelName(id) });
  }

  get state(): KissServerState {
    return {
      status: this.port.status,
      port: this.port.port ?? 0,
      problem: this.port.problem,
      clients: [...this.programs.values()].map(({ client: { id, peer }, since, heard, sent, refused }) => {
        return { id, peer, since, heard, sent, refused };
      }),
      counters: this.counters,
      events: this.events,
      links: this.sessions.current(this.deps.timing.uptime()).map((link) => this.asShown(link)),
    };
  }

  get connected(): number {
    return this.programs.size;
  }

  speaksFor(callsign: string): boolean {
    // Callsigns of programs are stored in upper case, so the lookup must use upper case too.
    return this.hasProgramFor(callsign.toUpperCase());
  }

  start(options: Options): void {
    // Stopping first means that a start with a disabled config leaves the server stopped, with its
    // port closed.
    this.stop();
    if (!options.config.enabled) return;
    this.options = options;
    this.counters = { ...EMPTY_KISS_SERVER_COUNTERS, startedAt: this.now() };
    this.events = [];
    // Must follow the assignment of the options, from which the port and reach are read.
    this.listenAnew();
    this.changed();
  }

  reconfigure(options: Options): void {
    const { config } = options;
    // A server that isn't running, or is to be switched off, takes the full path through start,
    // which resets counters and events when it is enabled. Otherwise both are kept.
    if (!this.options || !config.enabled) {
      this.start(options);
      return;
    }
    // The old port and reach have to be read before the options are replaced, or the comparison
    // below would never find a difference.
    const { port, reach } = this.options.config;
    this.options = options;
    // Programs stay connected through every other change.
    if (config.port !== port || config.reach !== reach) this.listenAnew();
    this.changed();
  }

  stop(): void {
    const wasRunning = this.options !== null;
    // Cleared before listenAnew, which then closes the port instead of opening it again.
    this.options = null;
    if (this.repaintTimer !== null) this.deps.timing.clearTimeout(this.repaintTimer);
    this.repaintTimer = null;
    // The totals stay readable after a stop; only the start time is reset.
    this.counters = { ...this.counters, startedAt: 0 };
    this.listenAnew();
    if (wasRunning) this.deps.note('stopped');
    this.changed();
  }

  // What the channels hear

  noteFrame(frame: Frame, provenance: Provenance): void {
    // Only the first entry of the provenance decides how the frame is passed on; with an empty one
    // nothing is passed.
    const [meta] = provenance;
    if (meta) this.pass(frame, meta);
  }

  noteCopy(frame: Frame, meta: FrameMeta): void {
    // Further copies matter only if a radio heard them; a copy from the internet adds nothing for
    // a program.
    if (meta.isLocalRF) this.pass(frame, meta);
  }

  noteLinkFrame(frame: RawLinkFrame, meta: FrameMeta): void {
    if (!meta.isLocalRF || !this.isPassedOn(meta)) return;
    this.passBytes(frame.bytes);
    // In a heard frame the program's side is the destination; transmitLink takes it from the
    // source instead. Both ways yield the same session.
    const [ours, theirs] = [nameOf(frame.destination), nameOf(frame.source)];
    // Sessions between strangers are passed on as bytes but not tracked: one side must belong to a
    // program, or the session must be known already.
    if (!this.sessions.get(ours, theirs) && !this.hasProgramFor(ours)) return;
    this.track({ at: this.deps.timing.uptime(), ours, theirs, type: frame.type, heardOn: meta.transportId });
  }

  private pass(frame: Frame, meta: FrameMeta): void {
    // The station's own transmissions are not played back to programs as if they had been heard.
    if (meta.sentByUs || !this.isPassedOn(meta)) return;
    const passed = meta.isLocalRF ? frame : this.asHeardOnAir(frame);
    const bytes = passed && encoded(passed);
    if (bytes) this.passBytes(bytes);
  }

  /** A program must never take a packet from the internet for one that a radio heard. */
  private asHeardOnAir(frame: Frame): Frame | null {
    const gateCallsign = parseCallsign(this.options?.stationCallsign ?? '');
    // Null drops the frame: without a valid station callsign there is no gate to name in the
    // wrapper, and a packet that is already third-party is not wrapped a second time.
    if (!gateCallsign || isThirdParty(frame)) return null;
    return wrapThirdParty(frame, { gateCallsign, tocall: this.deps.tocall, path: [] });
  }

  private isPassedOn({ transportId, fromCapture }: FrameMeta): boolean {
    return this.programs.size > 0 && !fromCapture && this.serves(transportId);
  }

  private passBytes(ax25: Uint8Array): void {
    // Checked before encoding and counting, so a circling frame neither reaches a program nor
    // raises the count. A frame counts as heard once, however many programs receive it.
    if (this.circling.toPrograms.notice(ax25, this.deps.timing.uptime())) return;
    const bytes = kissEncode(ax25);
    for (const program of this.programs.values()) program.pass(bytes);
    this.count('heard');
    this.scheduleRepaint();
  }

  // What programs send

  private receive(program: KissProgram, bytes: Uint8Array): void {
    // Only the first bytes of a connection are tested; later data may contain such text as part of
    // a frame.
    if (!program.hasSpoken && isWebRequest(bytes)) {
      program.client.close();
      // Removes the program right away rather than waiting for the disconnect, which then finds no
      // entry and is not noted twice.
      this.left(program, 'it is a web browser');
      return;
    }
    program.hasSpoken = true;
    for (const frame of program.deframer.push(bytes)) this.take(program, frame);
  }

  private take(program: KissProgram, { command, data }: KissFrame): void {
    // Anything but a data frame is a TNC setting. It is counted and dropped before the circling
    // filter sees it.
    if (command !== KissCommand.DataFrame) {
      program.commands += 1;
      program.noteOnce('settings', 'sent TNC settings, which are ignored: each channel keeps its own');
      return;
    }
    if (this.circling.fromPrograms.notice(data, this.deps.timing.uptime())) {
      this.drop(program, 'circling', 'brings back what has just gone out: a channel seems to lead to this port');
      return;
    }
    // APRS is tried first and connected mode second. What is neither is only counted, with the
    // error of the first attempt in the note.
    const packet = ax25ToFrame(data);
    if (packet.ok) {
      this.queue(program, () => this.transmit(program, packet.value));
      return;
    }
    const linkFrame = ax25ToLinkFrame(data);
    if (linkFrame.ok) {
      this.queue(program, () => this.transmitLink(program, linkFrame.value));
      return;
    }
    program.notAprs += 1;
    program.noteOnce('not-aprs', `sent a frame that is not an APRS packet, which is not carried (${packet.error})`);
  }

  private queue(program: KissProgram, transmit: () => Promise<void>): void {
    // Checked on arrival, before the frame takes a place in the queue.
    if (this.deps.readsLate()) {
      this.drop(program, 'late', 'sent frames while the station was halted, which are too old to go out now');
      return;
    }
    // False means that the queue did not take the frame, which is then counted as refused.
    if (program.queued(transmit)) return;
    this.drop(program, 'too-fast', 'sends faster than the channels can: frames are dropped while too many wait');
  }

  private drop(program: KissProgram, key: string, text: string): void {
    program.refused += 1;
    this.count('refused');
    program.noteOnce(key, text);
    this.scheduleRepaint();
  }

  private async transmit(program: KissProgram, frame: Frame): Promise<void> {
    // The queue runs this later than the frame arrived, so the server may have stopped since. The
    // frame is then dropped without being counted.
    if (!this.options) return;
    const at = this.now();
    const source = formatCallsign(frame.source);
    const outcome = await this.send(source, this.targetsFor(frame), 'no-channel', (link) =>
      link.send(frame, { forProgram: true }),
    );
    if (outcome.kind === 'refused') {
      const text = `sent a packet from ${source}`;
      this.refuse(program, outcome.refusal, { at, summary: frame.raw }, { key: 'refused', text });
      return;
    }
    program.sent += 1;
    this.count('sent');
    const via = outcome.via.map(({ id }) => id);
    program.noteOnce('sent', `is sending as ${source}: its first packet went out on ${this.channelNames(via)}`);
    const links = outcome.via.map(({ id, capabilities }) => ({ id, isLocalRF: capabilities.isLocalRF }));
    // The time was taken before sending, so the log and the event both show when the attempt
    // began, not when the last link finished.
    const packetId = await this.deps.logTransmitted(frame, at, links);
    this.record({ at, peer: program.client.peer, summary: frame.raw, via, refused: null, packetId });
  }

  private async transmitLink(program: KissProgram, frame: RawLinkFrame): Promise<void> {
    if (!this.options) return;
    const at = this.now();
    const [ours, theirs] = [nameOf(frame.source), nameOf(frame.destination)];
    program.linkFrames += 1;
    // With served links but no radio among them the refusal is needs-radio; with no served link at
    // all it is no-channel.
    const outcome = await this.send(
      ours,
      this.sessionTargets(ours, theirs),
      this.servedLinks().length > 0 ? 'needs-radio' : 'no-channel',
      async (link) => {
        // Thrown inside an async function, this rejects the promise for this one link and does not
        // interrupt the sending on the others.
        if (!(link instanceof KissTransport)) throw new Error(`${link.id} carries no AX.25 frames`);
        await link.sendLinkFrame(frame.bytes, { forProgram: true });
      },
    );
    if (outcome.kind === 'refused') {
      const text = `sent a connected-mode frame from ${ours}`;
      this.refuse(program, outcome.refusal, { at, summary: describeLinkFrame(frame) }, { key: 'refused-link', text });
      return;
    }
    program.sent += 1;
    // Learned only after a frame went out, so a refused callsign is never claimed. The set decides
    // what speaksFor answers, which heard frames start a session and which sessions end when the
    // program leaves.
    program.callsigns.add(ours);
    this.deps.onProgramLinkFrame(ours, theirs);
    this.count('sent');
    const names = this.channelNames(outcome.via.map(({ id }) => id));
    program.noteOnce('sent-link', `is using connected-mode packet as ${ours}: its first frame went out on ${names}`);
    // Some programs leave before their last frame is out, and nobody would end a session that begins then.
    if (!this.programs.has(program.client.id)) return;
    // A null channel leaves the one where the other station was last heard unchanged, so later
    // frames still go to that radio.
    this.track({ at: this.deps.timing.uptime(), ours, theirs, type: frame.type, heardOn: null });
  }

  /** Sends on all these links at once; those that don't take the frame are left out. */
  private async send(
    source: string,
    links: readonly Transport[],
    without: KissServerRefusal,
    sendOn: (link: Transport) => Promise<void>,
  ): Promise<Outcome> {
    const refused = (refusal: KissServerRefusal): Outcome => ({ kind: 'refused', refusal });
    // The checks run from the general to the particular, so the refusal names the first obstacle:
    // transmitting switched off, then the callsign, then the lack of a link.
    if (!this.options?.config.transmit) return refused('listen-only');
    if (transmitCallsignBlock(source)) return refused('callsign');
    if (links.length === 0) return refused(without);
    const taken = await Promise.all(links.map((link) => isTaken(this.deps.hub.inTime(sendOn(link)))));
    // Results stand in the order of the links. With three links and the results true, false, true,
    // via holds the first and the third, and the frame counts as sent; only if none took it is the
    // outcome failed.
    const via = links.filter((_, place) => taken[place]);
    return via.length > 0 ? { kind: 'sent', via } : refused('failed');
  }

  private refuse(
    program: KissProgram,
    refused: KissServerRefusal,
    event: Pick<KissServerEvent, 'at' | 'summary'>,
    log: { readonly key: string; readonly text: string },
  ): void {
    program.refused += 1;
    this.count('refused');
    const why = `${KISS_SERVER_REFUSAL_LOG[refused]}. Later ones like it are counted, not listed.`;
    // The key joins the kind of frame and the reason, so a program refused for its callsign and
    // later for lack of a channel gets a note for each.
    program.noteOnce(`${log.key}:${refused}`, `${log.text} that was not transmitted: ${why}`);
    this.record({ ...event, peer: program.client.peer, via: [], refused, packetId: null });
  }

  /**
   * What a program repeats or gates for others goes out by radio alone: on APRS-IS it would stand there as if its sender
   * had been connected, and no gate would transmit messages for that station any more.
   */
  private targetsFor(frame: Frame): readonly Transport[] {
    const isForRadios = frameBlocksInternet(frame) || wasDigipeated(frame) || isThirdParty(frame);
    // Radios qualify in either case; other links only when the packet is the program's own and may
    // go to the internet.
    return this.servedLinks().filter(({ capabilities }) => capabilities.isLocalRF || !isForRadios);
  }

  /** The radio that hears the other station; all of them while none does. */
  private sessionTargets(ours: string, theirs: string): readonly Transport[] {
    const radios = this.servedLinks().filter(({ capabilities }) => capabilities.isLocalRF);
    const heardOn = this.sessions.get(ours, theirs)?.channelId;
    // Also empty when the remembered channel is no longer served or can't send, in which case all
    // radios are used again.
    const ofSession = radios.filter(({ id }) => id === heardOn);
    return ofSession.length > 0 ? ofSession : radios;
  }

  private servedLinks(): readonly Transport[] {
    return this.deps.hub.list().filter((link) => canSend(link) && this.serves(link.id));
  }

  private serves(channelId: string): boolean {
    return this.options !== null && kissServerServes(this.options.config, channelId);
  }

  private hasProgramFor(callsign: string): boolean {
    return [...this.programs.values()].some(({ callsigns }) => callsigns.has(callsign));
  }

  private track(event: LinkFrameEvent): void {
    // A change in the session is shown at once; a frame that merely adds to it waits for the next
    // repaint.
    if (this.sessions.track(event)) this.changed();
    else this.scheduleRepaint();
  }

  // Who comes and goes

  /** Hangs up on everybody, and listens by the settings that hold now, if any do. */
  private listenAnew(): void {
    // Programs are removed here because the port ignores the disconnects of an earlier listener's
    // clients, so left would not run for them.
    this.dropPrograms();
    this.port.open(this.options?.config ?? null);
  }

  private dropPrograms(): void {
    for (const program of this.programs.values()) {
      this.deps.note(`hung up on the program at ${program.client.peer}: ${program.describeVisit(this.now())}`);
    }
    this.programs.clear();
    this.sessions.endLinks(() => true, 'the server closed the port');
  }

  private withProgram(id: string, act: (program: KissProgram) => void): void {
    const program = this.programs.get(id);
    if (program) act(program);
  }

  private joined(client: TcpClient): void {
    this.programs.set(client.id, new KissProgram(client, this.now(), this.deps.note));
    this.deps.note(`a program connected from ${client.peer}`);
    this.changed();
  }

  private left(program: KissProgram, error: string | null): void {
    const { client, callsigns } = program;
    // Comes before the search below, which must look only at the programs that remain.
    this.programs.delete(client.id);
    const why = error ? ` (${error})` : '';
    this.deps.note(`the program at ${client.peer} disconnected${why}: ${program.describeVisit(this.now())}`);
    // If two programs use N0CALL and one leaves, its sessions go on, since the other may still
    // answer for that callsign.
    const isOver = (ours: string) => callsigns.has(ours) && !this.hasProgramFor(ours);
    this.sessions.endLinks(isOver, 'its program disconnected');
    this.changed();
  }

  private count(what: 'heard' | 'sent' | 'refused'): void {
    // Replaces the object instead of changing it, so snapshots already handed to onChange keep
    // their numbers.
    this.counters = { ...this.counters, [what]: this.counters[what] + 1 };
  }

  private record(event: KissServerEvent): void {
    this.events = withNewest(event, this.events);
    this.changed();
  }

  private channelNames(ids: readonly string[]): string {
    return ids.map((id) => this.channelName(id)).join(', ');
  }

  private channelName(id: string): string {
    return this.options?.channels.find((channel) => channel.id === id)?.name ?? id;
  }

  /** A busy channel brings many frames a second. */
  private scheduleRepaint(): void {
    // The first call starts the timer and later ones join it: 50 frames within a second cause one
    // repaint. The wait isn't extended by new frames, so steady traffic can't hold the screen
    // back.
    this.repaintTimer ??= this.deps.timing.setTimeout(() => {
      this.repaintTimer = null;
      this.changed();
    }, REPAINT_MS);
  }

  /** Sessions are followed by the uptime; screens show the time of day, to the second. */
  private asShown(link: KissServerLink): KissServerLink {
    const { timing } = this.deps;
    // Now minus uptime is the clock time at uptime zero. With now at 1,000,400, uptime at 60,000
    // and an event at 50,000 this gives 990,400, shown as 990,000.
    const timeOf = (at: number) => Math.round((timing.now() - timing.uptime() + at) / 1000) * 1000;
    return { ...link, since: timeOf(link.since), lastAt: timeOf(link.lastAt) };
  }

  private changed(): void {
    this.deps.onChange(this.state);
  }

  private now(): number {
    return this.deps.timing.now();
  }
}

/**
 * One spelling for session keys and callsign sets; without it the same station in different case
 * would count as two.
 */
function nameOf(callsign: Callsign): string {
  return formatCallsign(callsign).toUpperCase();
}

/** Null for a frame that no radio could carry. */
function encoded(frame: Frame): Uint8Array | null {
  // Encoding throws for what AX.25 can't express; pass then skips the frame, and the caller that
  // reported it isn't disturbed.
  try {
    return frameToAx25(frame);
  } catch {
    return null;
  }
}

/**
 * Any web page may have its browser send a request to a port of this computer, with frames in it for the radio to
 * transmit. No KISS program begins like that.
 */
function isWebRequest(bytes: Uint8Array): boolean {
  // Sixteen bytes are enough for the longest match, "OPTIONS /", which has nine characters.
  return /^(GET|HEAD|POST|PUT|OPTIONS) \//.test(bytesToLatin1(bytes.subarray(0, 16)));
}

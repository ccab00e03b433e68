import {
  ax25ToFrame,
  ax25ToLinkFrame,
  batteryMillivolts,
  bytesToLatin1,
  type Frame,
  frameToAx25,
  KissCommand,
  KissDeframer,
  type KissFrame,
  kissEncode,
  kissHardwareRequest,
  latin1ToBytes,
  parseTnc2,
  TncHardware,
  toTnc2Line,
} from '../core';
import type { UndecodedReport } from '../foundation/logs/link-journal';
import { ListenerSet, type Unsubscribe } from './listener-set';
import { ReconnectingTransport, type ReconnectOptions } from './reconnect';
import type { ByteStream, LinkFraming } from './streams/byte-stream';
import { LineSplitter } from './streams/line-splitter';
import type { FrameMeta, LinkFrameListener, LinkSendOptions, TransportKind } from './transport';

export interface KissTransportOptions extends ReconnectOptions {
  readonly kind?: TransportKind;
  readonly framing?: LinkFraming;
  /** Ends every line on a text link. */
  readonly lineEnding?: string;
  readonly canTransmit?: boolean;
  readonly isLocalRF?: boolean;
  /** The KISS port, 0 to 15. */
  readonly port?: number;
  /** Sent whenever the link comes up. */
  readonly tncConfig?: TncConfig;
  readonly askBattery?: boolean;
  readonly batteryIntervalMs?: number;
  readonly onUndecoded?: (report: UndecodedReport) => void;
}

/** KISS parameters of a TNC, in its own units: times in steps of 10 ms. What is absent isn't sent. */
export interface TncConfig {
  readonly txDelay?: number;
  readonly persistence?: number;
  readonly slotTime?: number;
  readonly txTail?: number;
  readonly fullDuplex?: boolean;
}

export const DEFAULT_TNC_CONFIG = {
  txDelay: 30,
  persistence: 63,
  slotTime: 10,
  txTail: 0,
  fullDuplex: false,
} as const satisfies TncConfig;

/** The longest line that radios take, its line ending included. */
const TNC2_LINE_LIMIT = 252;
const UNDECODED_KINDS_REPORTED = 8;
const UNDECODED_HEAD_BYTES = 40;

const LONGEST_TEXT_LINE = 1024;
const DECODE_FAILURES_KEPT = 50;
/** Many a board starts anew when its serial port is opened, and hears nothing of what it is told until it is up. */
const BOARD_START_MS = 5000;
const BATTERY_INTERVAL_MS = 300_000;
const BATTERY_ATTEMPTS = 3;
/**
 * What is given to a TNC that hangs, or finds its channel busy all the time, goes on the air all at once when it comes
 * back: long after that, and unwanted.
 */
const LONGEST_WRITE_MS = 30_000;
/** On a busy channel a packet may take minutes. A device that hears nothing either for so long has failed. */
const FAILED_AFTER_MS = 300_000;

/** A link to a radio: a KISS TNC, the audio modem, or a device that speaks lines of text. */
export class KissTransport extends ReconnectingTransport<ByteStream> {
  readonly kissPort: number;

  // What was heard and sent since the link was made, reconnects included. For others to read.
  framesReceived = 0;
  framesSent = 0;
  bytesReceived = 0;
  linkFramesReceived = 0;
  linkFramesSent = 0;
  framesUndecoded = 0;
  framesOnOtherPorts = 0;
  lastFrameAt: number | null = null;
  decodeFailures: readonly string[] = [];

  // The battery of the TNC. Whether it tells its voltage is unknown until it answered, or didn't answer often enough.
  batteryMv: number | null = null;
  batteryAt: number | null = null;
  batterySupported: boolean | null = null;

  private readonly options: KissTransportOptions;
  private readonly deframer = new KissDeframer();
  private readonly lines = new LineSplitter(LONGEST_TEXT_LINE, (text) =>
    this.noteUndecoded('text link sent a line with no end', null, latin1ToBytes(text)),
  );
  private readonly linkFrameListeners = new ListenerSet<Parameters<LinkFrameListener>>();
  private readonly heardOnPort = new Map<number, number>();
  private readonly reportedFailures = new Set<string>();

  private framing: LinkFraming;
  private dialing: Promise<void> | null = null;
  private connectsWaiting = 0;
  /** Since when a stream has left a packet without an answer, and how much had been received by then. */
  private writing: { readonly stream: ByteStream; readonly since: number; readonly received: number } | null = null;
  private batteryAskedAt: number | null = null;
  private batteryAttempts = 0;

  constructor(id: string, createStream: () => ByteStream, options: KissTransportOptions = {}) {
    const { kind = 'kiss-tcp', canTransmit = true, isLocalRF = true, port = 0 } = options;
    super(id, kind, { canTransmit, isLocalRF, supportsPath: true }, createStream, options);
    if (!Number.isInteger(port) || port < 0 || port > 15) throw new RangeError(`KISS port must be 0-15, not ${port}.`);
    this.options = options;
    this.kissPort = port;
    this.framing = options.framing ?? 'kiss';
  }

  override get lastError(): Error | null {
    const problem = this.stream?.problem?.();
    return super.lastError ?? (problem ? new Error(problem) : null);
  }

  /** Completes when the dial has ended, also when the device can't be reached: that shows in the link's state. */
  async connect(): Promise<void> {
    this.closing = false;
    this.cancelReconnect();
    while (this.dialing !== null) {
      this.connectsWaiting++;
      await this.dialing.catch(() => {
        // Told to whoever asked for that dial.
      });
      this.connectsWaiting--;
      if (this.closing || this.state === 'connected') return;
      this.cancelReconnect();
    }
    await this.dial();
  }

  async send(frame: Frame, options?: LinkSendOptions): Promise<void> {
    const stream = this.requireStream(options);
    if (this.framing === 'tnc2') {
      if (frame.pid !== undefined) throw new Error(`"${this.id}" carries APRS text only.`);
      await this.write(stream, this.encodeTnc2Line(frame, stream));
    } else {
      await this.write(stream, kissEncode(frameToAx25(frame), KissCommand.DataFrame, this.kissPort));
    }
    this.framesSent++;
  }

  /** Whether it takes whole AX.25 frames: a device that speaks lines of text knows APRS packets only. */
  get carriesLinkFrames(): boolean {
    return this.framing === 'kiss';
  }

  /** Sends a whole AX.25 frame, from its addresses on. */
  async sendLinkFrame(bytes: Uint8Array, options?: LinkSendOptions): Promise<void> {
    const stream = this.requireStream(options);
    if (this.framing === 'tnc2') {
      throw new Error(`Transport "${this.id}" is a text link, which carries APRS packets only.`);
    }
    await this.write(stream, kissEncode(bytes, KissCommand.DataFrame, this.kissPort));
    this.linkFramesSent++;
  }

  onLinkFrame(listener: LinkFrameListener): Unsubscribe {
    return this.linkFrameListeners.add(listener);
  }

  /** Bytes that belonged to no KISS frame: a wrong baud rate, or a device that doesn't speak KISS. */
  get bytesNotKiss(): number {
    return this.deframer.bytesDropped;
  }

  /** The KISS port that most frames for other ports came on. */
  busiestOtherPort(): number | null {
    let busiest: number | null = null;
    let most = 0;
    for (const [port, frames] of this.heardOnPort) {
      if (frames > most) [busiest, most] = [port, frames];
    }
    return busiest;
  }

  silenceMs(): number | null {
    return this.lastFrameAt === null ? null : this.timing.uptime() - this.lastFrameAt;
  }

  maybeAskBattery(): void {
    const interval = this.options.batteryIntervalMs ?? BATTERY_INTERVAL_MS;
    if (this.batteryAskedAt === null || this.timing.uptime() - this.batteryAskedAt >= interval) this.askBattery();
  }

  /** One at a time: Bluetooth and USB carry one connection, and a second attempt would break the first. */
  protected async dial(): Promise<void> {
    if (this.dialing !== null) return;
    this.dialing = this.bringUp().finally(() => {
      this.dialing = null;
      const isWanted = !this.closing && this.state !== 'connected' && this.connectsWaiting === 0;
      if (isWanted) this.scheduleReconnect();
    });
    await this.dialing;
    // Not waited for: a TNC that takes nothing would hold up whoever has just dialled it, and wants to do so again.
    if (this.stream !== null && this.state === 'connected') void this.greetTnc(this.stream);
  }

  protected listenTo(stream: ByteStream): Unsubscribe {
    this.deframer.reset();
    this.lines.reset();
    return stream.onData((bytes) => {
      if (this.stream === stream) this.receive(bytes);
    });
  }

  /** Software TNCs that serve one program at a time hang up on the next without a word. */
  protected override linkLost(error = new Error('The other side has ended the connection.')): void {
    super.linkLost(error);
  }

  private async bringUp(): Promise<void> {
    const stream = await this.openStream();
    if (stream === null) return;
    this.connectedAt = this.timing.uptime();
    this.framing = stream.framing?.() ?? this.options.framing ?? 'kiss';
    this.setCapabilities({ canTransmit: (this.options.canTransmit ?? true) && !stream.receiveOnly?.() });
    this.setState('connected');
  }

  private requireStream(options?: LinkSendOptions): ByteStream {
    this.requireTransmitAllowed(options);
    if (!this.capabilities.canTransmit) throw new Error(`Transport "${this.id}" is receive-only.`);
    if (this.stream === null || this.state !== 'connected') {
      throw new Error(`KISS transport "${this.id}" is ${this.state}`);
    }
    return this.stream;
  }

  private async write(stream: ByteStream, bytes: Uint8Array): Promise<void> {
    const now = this.timing.uptime();
    const unanswered = this.writing?.stream === stream ? this.writing : null;
    const writing = unanswered ?? { stream, since: now, received: this.bytesReceived };
    const waited = now - writing.since;
    if (waited > LONGEST_WRITE_MS) {
      const error = new Error(`"${this.id}" hasn't taken the packets before this one.`);
      if (waited > FAILED_AFTER_MS && this.bytesReceived === writing.received) this.linkLost(error);
      throw error;
    }
    this.writing = writing;
    const { bytesReceived } = this;
    await new Promise<void>((resolve, reject) => {
      // A radio that hears others has the packet and waits for its turn. Told that it failed, its sender would repeat it.
      const timer = this.timing.setTimeout(() => {
        if (this.bytesReceived > bytesReceived) resolve();
      }, LONGEST_WRITE_MS);
      const answered = () => {
        this.timing.clearTimeout(timer);
        if (this.writing?.stream === stream) this.writing = null;
      };
      stream.write(bytes).finally(answered).then(resolve, reject);
    });
  }

  private encodeTnc2Line(frame: Frame, stream: ByteStream): Uint8Array {
    const { lineEnding = '\n' } = this.options;
    const text = toTnc2Line(frame);
    if (/[\r\n]/.test(text)) throw new Error('A packet with a line break cannot be sent as text.');
    const limit = Math.min(TNC2_LINE_LIMIT, stream.maxWriteBytes?.() ?? TNC2_LINE_LIMIT) - lineEnding.length;
    if (text.length > limit) {
      throw new Error(`This packet is ${text.length} bytes; the radio takes at most ${limit}.`);
    }
    return latin1ToBytes(text + lineEnding);
  }

  private receive(bytes: Uint8Array): void {
    this.bytesReceived += bytes.length;
    if (this.framing === 'tnc2') {
      for (const line of this.lines.push(bytesToLatin1(bytes))) this.receiveLine(line);
    } else {
      for (const frame of this.deframer.push(bytes)) this.receiveKissFrame(frame);
    }
  }

  private receiveLine(line: string): void {
    const parsed = parseTnc2(line);
    if (parsed.ok) this.deliver(parsed.value.frame);
    else this.noteUndecoded(parsed.error, null, latin1ToBytes(line));
  }

  private receiveKissFrame({ port, command, data }: KissFrame): void {
    if (command === KissCommand.SetHardware) this.readBattery(data);
    if (command !== KissCommand.DataFrame) return;
    const decoded = ax25ToFrame(data);
    if (port !== this.kissPort) {
      if (!decoded.ok) return;
      this.framesOnOtherPorts++;
      this.heardOnPort.set(port, (this.heardOnPort.get(port) ?? 0) + 1);
      return;
    }
    if (decoded.ok) {
      this.deliver(decoded.value);
      return;
    }
    const linkFrame = ax25ToLinkFrame(data);
    if (linkFrame.ok) {
      this.linkFramesReceived++;
      this.linkFrameListeners.tell(linkFrame.value, this.metaNow());
    } else {
      this.noteUndecoded(decoded.error, (port << 4) | command, data);
    }
  }

  private deliver(frame: Frame): void {
    this.framesReceived++;
    this.emitFrame(frame, this.metaNow());
  }

  private metaNow(): FrameMeta {
    this.lastFrameAt = this.timing.uptime();
    return this.meta(this.timing.now());
  }

  /** Each kind of failure is reported once, so that a noisy link doesn't fill its journal. */
  private noteUndecoded(error: string, commandByte: number | null, bytes: Uint8Array): void {
    this.framesUndecoded++;
    this.decodeFailures = [...this.decodeFailures, error].slice(-DECODE_FAILURES_KEPT);
    const { onUndecoded } = this.options;
    if (!onUndecoded || this.reportedFailures.has(error)) return;
    if (this.reportedFailures.size >= UNDECODED_KINDS_REPORTED) return;
    this.reportedFailures.add(error);
    const last = this.reportedFailures.size === UNDECODED_KINDS_REPORTED;
    onUndecoded({ error, commandByte, length: bytes.length, head: bytes.slice(0, UNDECODED_HEAD_BYTES), last });
  }

  private async greetTnc(stream: ByteStream, isRepeat = false): Promise<void> {
    if (this.framing !== 'kiss' || !this.capabilities.canTransmit) return;
    for (const [command, value] of tncParameters(this.options.tncConfig ?? {})) {
      try {
        await stream.write(kissEncode(Uint8Array.of(value), command, this.kissPort));
      } catch {
        // The TNC keeps the parameters it has. A link that is gone tells so itself.
        break;
      }
    }
    if (this.stream !== stream || isRepeat) return;
    this.batteryAttempts = 0;
    this.askBattery();
    if (this.kind !== 'kiss-serial') return;
    this.timing.setTimeout(() => {
      if (this.stream === stream) void this.greetTnc(stream, true);
    }, BOARD_START_MS);
  }

  private askBattery(): void {
    const { stream, capabilities, state, framing } = this;
    if (this.options.askBattery !== true || framing !== 'kiss' || !capabilities.canTransmit) return;
    if (stream === null || state !== 'connected') return;
    if (this.batteryAttempts >= BATTERY_ATTEMPTS && this.batteryMv === null) {
      this.batterySupported = false;
      return;
    }
    this.batteryAskedAt = this.timing.uptime();
    this.batteryAttempts++;
    stream.write(kissHardwareRequest(TncHardware.GetBatteryLevel, this.kissPort)).catch(() => {
      // Asked again after the interval.
    });
  }

  /** The answer names no port that matters: some TNCs answer on port 0 whatever port asked. */
  private readBattery(data: Uint8Array): void {
    const millivolts = batteryMillivolts(data);
    if (millivolts === null) return;
    this.batteryMv = millivolts;
    this.batteryAt = this.timing.now();
    this.batterySupported = true;
    this.batteryAttempts = 0;
  }
}

function tncParameters(config: TncConfig): readonly (readonly [command: number, value: number])[] {
  const parameters = [
    [KissCommand.TxDelay, config.txDelay],
    [KissCommand.Persistence, config.persistence],
    [KissCommand.SlotTime, config.slotTime],
    [KissCommand.TxTail, config.txTail],
    [KissCommand.FullDuplex, config.fullDuplex],
  ] as const;
  return parameters.flatMap(([command, value]) => (value === undefined ? [] : [[command, Number(value)] as const]));
}
